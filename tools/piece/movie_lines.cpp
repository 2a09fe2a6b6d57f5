/*
 * Builds a movie out of the `frame` lines below a statement. ReadFrames passes each line to
 * MovieWriter::Add, which packs the picture as 8-bit runs, mostly as differences from the frame
 * before, and collects an entry, a colour table and a record for it. Finish must come last: it
 * puts the header record in front, hands the list to the icon and writes the movie item.
 */
#include "tools/piece/movie_lines.h"

#include <algorithm>

#include "player/display/movies/frame_movie.h"
#include "player/display/objects/object_codec.h"
#include "player/store/icons/icon_items.h"
#include "player/store/records/record_types.h"
#include "tools/piece/picture_lines.h"

namespace piece {

using namespace player;
using platform::Surface;

namespace {

constexpr size_t kKeyInterval = 16, kColors = 256;
constexpr int16_t kBitsRecord = 58;
constexpr int kLongestRun = 255;
// As in run-length coded bitmaps, a count of 0 announces a command, and a skip is followed by the
// steps across and up.
constexpr uint8_t kEscape = 0, kEndOfRow = 0, kEndOfPicture = 1, kSkip = 2;

// Runs of `indexAt`, from the bottom row up; places where it is below 0 are skipped.
Bytes PackRuns(const Surface& picture, const std::function<int(int x, int y)>& indexAt) {
    Bytes packed;
    for (int y = picture.height() - 1; y >= 0; --y) {
        for (int x = 0, run = 1; x < picture.width(); x += run) {
            const int index = indexAt(x, y);
            // A count must fit in a byte, so 300 equal pixels become runs of 255 and 45.
            for (run = 1; run < kLongestRun && x + run < picture.width() && indexAt(x + run, y) == index;)
                ++run;
            // Five pixels of colour 7 are packed as 5 7, and five skipped ones as 0 2 5 0. The
            // last 0 is the step up, which is why the index is raised to 0 below.
            if (index < 0) packed.insert(packed.end(), {kEscape, kSkip});
            packed.insert(packed.end(),
                          {static_cast<uint8_t>(run), static_cast<uint8_t>(std::max(index, 0))});
        }
        packed.insert(packed.end(), {kEscape, y == 0 ? kEndOfPicture : kEndOfRow});
    }
    return packed;
}

class MovieWriter {
 public:
    explicit MovieWriter(Making& making) : making_(making) {}

    void Add(const Statement& statement) {
        PictureWords words(statement);
        const Bitmap bitmap = TakeBitmap(statement, words, making_.names);
        const Surface picture = Unpacked(bitmap.View());
        if (before_ && before_->bounds() != picture.bounds()) statement.Fail("all frames must have one size");
        // Frames 0, 16, 32 and so on are key frames. The count is right because the header joins
        // the list only in Finish.
        const bool isKey = records_.size() % kKeyInterval == 0;

        std::vector<uint32_t> colors;
        Rect changes;
        // PackRuns asks twice for a pixel that ends a run, so this function must answer alike each
        // time; the union and the search before adding a colour see to that.
        Bytes bits = PackRuns(picture, [&](int x, int y) {
            const uint32_t color = picture.PixelAt(x, y);
            const bool isSame = before_ && color == before_->PixelAt(x, y);
            // The right and bottom edges lie outside: a single change at 5,3 gives 5,3 to 6,4. The
            // first frame has nothing to compare with and counts as changed throughout.
            if (!isSame) changes = Union(changes, {x, y, x + 1, y + 1});
            // A key frame holds its unchanged pixels too, so it can be drawn without the frames
            // before it.
            if (isSame && !isKey) return -1;
            if (std::ranges::find(colors, color) == colors.end()) colors.push_back(color);
            if (colors.size() > kColors) statement.Fail("this frame has more than 256 colours");
            return static_cast<int>(std::ranges::find(colors, color) - colors.begin());
        });
        // Filled up to 256 entries, so each frame's table takes 1024 bytes.
        colors.resize(kColors);
        for (const uint32_t color : colors) tables_.U32(color);
        const Bytes mask = PackRuns(picture, [&](int x, int y) {
            return bitmap.mask ? static_cast<int>(bitmap.mask->PixelAt(x, y)) : 1;
        });

        entries_.U16(kImageIsPacked | kMaskIsPacked | (isKey ? kKeyFrame : 0));
        SaveRect(bitmap.mask ? picture.bounds() : changes, entries_);
        entries_.U16(static_cast<uint16_t>(records_.size()));
        // Image and mask share one record, the mask behind the image. The sizes must be taken
        // before the mask is appended to `bits`.
        for (const auto& [place, size] :
             {std::pair(size_t{0}, bits.size()), std::pair(bits.size(), mask.size())}) {
            // Counts from 1 with the header as record 1, so the first frame names record 2.
            entries_.U16(static_cast<uint16_t>(records_.size() + 2));  // the header is the first
            entries_.U32(static_cast<uint32_t>(place));
            entries_.U32(static_cast<uint32_t>(size));
        }
        bits.insert(bits.end(), mask.begin(), mask.end());
        records_.push_back(making_.AddRecord(kBitsRecord, std::move(bits)));
        // Set last, because the comparisons above need the previous picture.
        before_ = picture;
    }

    void Finish(const Statement& statement, Icon& icon) {
        if (!before_) statement.Fail("a movie needs a frame");
        // Header() runs before the insertion and so counts only the frames; from here on the list
        // is one longer.
        records_.insert(records_.begin(), making_.AddRecord(kFrameMovieRecord, Header()));
        SetRecordList(statement, icon, records_);

        ByteWriter item;
        item.U16(kFrameMovieTag);
        item.U32(static_cast<uint32_t>(records_.size() - 1));
        item.Zeros(10);
        SavePoint({before_->width(), before_->height()}, item);
        item.Zeros(14);
        item.U16(statement.Number(1));
        SetItem(statement, icon, kFrameMovieItem, item.bytes());
        making_.Set(icon, kMovieTransparency, static_cast<uint16_t>(MovieInk::kOpaque));
    }

 private:
    Bytes Header() const {
        constexpr size_t kFixedSize = 34, kBitmapHeaderSize = 40;
        // The entries start at byte 34, the bitmap header follows them, and the colour tables come
        // 40 bytes after that.
        const size_t bitmapAt = kFixedSize + entries_.size();
        ByteWriter header;
        for (const size_t word : {records_.size(), size_t{0}, records_.size(), kColors * sizeof(uint32_t)})
            header.U16(static_cast<uint16_t>(word));
        for (const size_t place : {kFixedSize, bitmapAt, bitmapAt, bitmapAt + kBitmapHeaderSize})
            header.U32(static_cast<uint32_t>(place));
        // Four words and four places make 24 bytes, so 10 zeros follow.
        header.Zeros(kFixedSize - header.size());
        header.Raw(entries_.bytes());
        // Only the header of this bitmap is used. The last frame can stand for all, as they have
        // one size.
        header.Raw(std::span<const uint8_t>(platform::MakeDib(*before_, 8)).first(kBitmapHeaderSize));
        header.Raw(tables_.bytes());
        return header.Take();
    }

    Making& making_;
    std::optional<Surface> before_;
    ByteWriter entries_, tables_;
    std::vector<uint16_t> records_;
};

}  // namespace

void ReadFrames(const Statement& statement, Icon& icon, Making& making) {
    MovieWriter writer(making);
    for (const Line& line : statement.line().block) {
        if (const Statement frame(line); frame.Is("frame")) {
            writer.Add(frame);
        } else if (!frame.empty()) {
            frame.Fail("only frames stand here");
        }
    }
    writer.Finish(statement, icon);
}

}  // namespace piece
