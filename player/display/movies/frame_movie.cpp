/*
 * Decodes frame movies into a picture and, for two of the inks, a mask, both of which are carried
 * from frame to frame. FrameMovieDecode checks the size, reads the tables of the header and loads
 * the first frame's records ahead. DecodeFrame asks WayTo which entries lead from the shown frame
 * to the wanted one and runs Apply on them in order. FrameMovieDraw then puts the result on a
 * canvas. FrameMovieBounds depends on the shown frame too, so it has to be asked before
 * DecodeFrame moves on.
 */
#include "player/display/movies/frame_movie.h"

#include <algorithm>

#include "player/display/drawing/piece_palette.h"

namespace player {

using platform::Color;
using platform::kBlack;
using platform::kWhite;
using platform::Surface;

namespace {

constexpr size_t kHeaderRecord = 1;
constexpr size_t kFrameEntrySize = 32;
constexpr size_t kColors = 256;
constexpr int64_t kMostPixels = 4096 * 4096;

// Braces guarantee that x is read before y; arguments in parentheses could be read in either
// order.
Point ReadPoint(ByteReader& in) { return {in.I16(), in.I16()}; }

}  // namespace

std::optional<MovieData> ReadFrameMovieItem(std::span<const uint8_t> item) {
    constexpr size_t kSizeAt = 16, kRateAt = 34;
    ByteReader in(item);
    const uint16_t tag = in.U16();
    MovieData data;
    data.frameCount = in.I32();
    in.Seek(kSizeAt);
    data.size = ReadPoint(in);
    data.wraps = in.U16() != 0;
    in.Seek(kRateAt);
    data.rate = in.I16();
    if (tag != kFrameMovieTag || data.frameCount < 1 || data.size.x < 1 || data.size.y < 1)
        return std::nullopt;
    return data;
}

std::optional<MovieData> ReadExternalMovieItem(std::span<const uint8_t> item) {
    if (item.empty()) return std::nullopt;
    ByteReader in(item);
    in.Skip(sizeof(uint16_t));
    MovieData data;
    // A negative count becomes 0. Unlike for a frame movie, neither count nor size makes the item
    // invalid.
    data.frameCount = std::max(in.I32(), 0);
    data.rate = in.I16();
    data.size = ReadPoint(in);
    data.wantsNotice = (in.U16() & 1) != 0;
    return data;
}

// --- Opening ---

FrameMovie::FrameMovie(IconRecordList records, const MovieData& data, Look look)
    : records_(std::move(records)), data_(data), look_(look), picture_(data.size.x, data.size.y, 32) {
    // kKeyed and kMasked need a mask; the inks above them are drawn with a single operation.
    if (look.ink <= MovieInk::kMasked) mask_.emplace(data.size.x, data.size.y, 1);
}

std::optional<FrameMovie> FrameMovie::FrameMovieDecode(IconRecordList records, const MovieData& data,
                                                       Look look) {
    const RecordPtr header = IconRecordListLoadRecord(records, kHeaderRecord);
    // Tested before the surfaces are created, and multiplied in 64 bits so that the product cannot
    // overflow.
    if (!header || int64_t{data.size.x} * data.size.y > kMostPixels) return std::nullopt;
    FrameMovie movie(std::move(records), data, look);
    movie.ReadHeader(header->bytes);
    movie.ReadAhead();
    return movie;
}

// Takes what is there; a frame that needs more fails when its turn comes.
void FrameMovie::ReadHeader(std::span<const uint8_t> header) {
    // Gives every table a reader of its own, so that reading one does not move the place in
    // another.
    const auto from = [header](size_t place) {
        ByteReader part(header);
        part.Seek(place);
        return part;
    };
    ByteReader fixed = from(4);
    const uint16_t tableCount = fixed.U16(), tableSize = fixed.U16();
    ByteReader entries = from(fixed.U32());
    fixed.Skip(sizeof(uint32_t));
    ByteReader bitmap = from(fixed.U32());
    ByteReader tables = from(fixed.U32());

    // Skips the header's own size; width and height follow.
    bitmap.Skip(sizeof(uint32_t));
    storedSize_ = {bitmap.I32(), bitmap.I32()};

    // A movie of 10 frames that wraps needs 11 entries, the last of which, number 10, leads back
    // to picture 0.
    const size_t wanted = static_cast<size_t>(data_.frameCount) + data_.wraps;
    frames_.resize(std::min(wanted, entries.left() / kFrameEntrySize));
    for (Frame& frame : frames_) {
        frame.flags = entries.U16();
        frame.changes = {entries.I16(), entries.I16(), entries.I16(), entries.I16()};
        frame.colorTable = entries.U16();
        for (Bits* bits : {&frame.image, &frame.mask}) *bits = {entries.U16(), entries.U32(), entries.U32()};
    }
    // With a shortened table the entry that leads back is missing, so wrapping is switched off.
    data_.wraps &= frames_.size() == wanted;

    // Stops at the first table that is not there in full. An entry that names a later one fails in
    // Apply.
    while (colorTables_.size() < tableCount && tableSize != 0 && tables.left() >= tableSize) {
        ByteReader table(tables.Span(tableSize));
        for (Color& color : colorTables_.emplace_back(kColors)) {
            const int blue = table.U8(), green = table.U8(), red = table.U8();
            table.Skip(1);
            color = platform::Rgb(red, green, blue);
        }
    }

    // The fixed part has been read up to 24. The checksum of the palette stands at 26 and the
    // place of the indexes at 30.
    fixed.Skip(sizeof(uint16_t));
    const platform::Palette* palette = PaletteOfIndexes(fixed.U32());
    ByteReader indexes = from(fixed.U32());
    // All tables are replaced or none: two of them need 2 * 256 * 2 = 1024 bytes of indexes.
    if (palette == nullptr || indexes.left() < colorTables_.size() * kColors * sizeof(uint16_t)) return;
    for (std::vector<Color>& table : colorTables_) {
        for (Color& color : table) color = palette->ColorAt(indexes.U16());
    }
}

// --- Decoding ---

// The entries to apply, in their order; none for a frame that the table lacks.
std::vector<size_t> FrameMovie::WayTo(int32_t frame) const {
    std::vector<size_t> way;
    // Before the first frame shown_ is -1, which makes entry 0 the next one.
    const auto last = static_cast<size_t>(frame), next = static_cast<size_t>(shown_ + 1);
    if (frame == shown_ || last >= frames_.size()) return way;
    // Goes back to the nearest key frame, to the entry after the shown frame, or to 0. With 4
    // shown and 7 wanted this gives 5, 6, 7, or just 6, 7 if 6 is a key frame.
    size_t first = last;
    while (first > 0 && first != next && (frames_[first].flags & kKeyFrame) == 0) --first;
    // Going back in a wrapping movie runs on over its end. With 11 entries, 8 shown and 2 wanted,
    // the way is 9, 10, 1, 2; entry 10 has already made picture 0, so entry 0 is left out.
    if (first == 0 && data_.wraps && shown_ > frame) {
        for (size_t n = next; n < frames_.size(); ++n) way.push_back(n);
        first = 1;
    }
    for (size_t n = first; n <= last; ++n) way.push_back(n);
    return way;
}

bool FrameMovie::SetBits(Surface& surface, const Bits& bits, bool isPacked, std::vector<Color> colors) const {
    const RecordPtr record = IconRecordListLoadRecord(records_, bits.record);
    const auto [width, height] = storedSize_;
    // The sides are limited before they are multiplied below, and a height below 1 is refused.
    if (!record || std::min(width, height) < 1 || std::max(width, height) > Surface::kLargestSide)
        return false;
    ByteReader in(record->bytes);
    in.Seek(bits.place);
    const platform::DibView dib = {
        .width = width,
        .height = height,
        .bitsPerPixel = 8,
        .packing = isPacked ? platform::DibPacking::kRunLength8 : platform::DibPacking::kPlain,
        .colors = std::move(colors),
        .bits = in.Span(isPacked ? bits.size : static_cast<size_t>(platform::DibStride(width, 8) * height))};
    // Nothing is drawn unless all the bytes were there. The stored size of the bits counts just
    // for packed ones; plain ones take their length from the stride and height.
    if (in.ok()) platform::SetDibPixels(surface, dib);
    return in.ok();
}

bool FrameMovie::Apply(const Frame& frame) {
    if (frame.colorTable >= colorTables_.size()) return false;
    const std::vector<Color>& colors = colorTables_[frame.colorTable];
    const bool isPacked = (frame.flags & kImageIsPacked) != 0;
    if (mask_) {
        // Where the movie shows, its mask has the key's colour: there it prepares the ground for the picture.
        const Color key = look_.keysBlack ? kBlack : kWhite, clear = key ^ kWhite;
        // The mask is made by decoding 8-bit pixels with a table that knows two colours, `key` and
        // `clear`.
        std::vector<Color> values(kColors, key);
        if (look_.ink == MovieInk::kMasked) {
            // In a stored mask, index 0 is where the ground shows through, and all other indexes
            // belong to the movie.
            values[0] = clear;
            if (!SetBits(*mask_, frame.mask, (frame.flags & kMaskIsPacked) != 0, std::move(values)))
                return false;
        } else {
            // Without a stored mask the image's own bits are decoded a second time. With white as
            // key, white entries become black in the mask and all others white.
            std::ranges::transform(colors, values.begin(),
                                   [=](Color color) { return color == key ? clear : key; });
            if (!SetBits(*mask_, frame.image, isPacked, std::move(values))) return false;
        }
    }
    return SetBits(picture_, frame.image, isPacked, colors);
}

bool FrameMovie::DecodeFrame(int32_t frame) {
    if (frame == shown_) return true;
    const std::vector<size_t> way = WayTo(frame);
    // The shown frame was dealt with above, so an empty way means that the table has no such
    // entry; shown_ then stays as it is.
    if (way.empty()) return false;
    shown_ = frame;  // also after a failure, so that the frames behind a damaged one are reached
    // Entries build on one another, so they are applied in order, and the first failure ends the
    // way.
    return std::ranges::all_of(way, [this](size_t n) { return Apply(frames_[n]); });
}

void FrameMovie::ReadAhead() const {
    const auto next = static_cast<size_t>(shown_ + 1);
    // After the last picture of a wrapping movie the next entry is the one that leads back;
    // otherwise there is nothing to load.
    if (next >= frames_.size()) return;
    (void)IconRecordListLoadRecord(records_, frames_[next].image.record);
    if (look_.ink == MovieInk::kMasked) (void)IconRecordListLoadRecord(records_, frames_[next].mask.record);
}

// --- Drawing ---

Rect FrameMovie::FrameMovieBounds(int32_t frame) const {
    const std::vector<size_t> way = WayTo(frame);
    // What a key frame changes is told against the frame before it, not against the one that is shown.
    if (way.empty() || shown_ < 0 || way.front() != static_cast<size_t>(shown_ + 1)) return picture_.bounds();
    // The way starts right after the shown frame here, so the changes of its entries together
    // cover all that differs.
    Rect changes;
    for (const size_t n : way) changes = Union(changes, frames_[n].changes);
    return Intersect(changes, picture_.bounds());
}

void FrameMovie::FrameMovieDraw(platform::Canvas& canvas, Point at) const {
    const Rect place = MoveRectTo(at, picture_.bounds());
    if (!mask_) {
        canvas.Blt(place, picture_, {},
                   look_.ink == MovieInk::kOpaque ? platform::kSrcCopy : platform::kSrcEqual);
    } else if (!look_.keysBlack) {
        canvas.MaskedBlt(at, picture_, *mask_);
    } else {
        // These colours turn the 1-bit mask into black where the movie shows and white elsewhere.
        // kSrcAnd then blackens the ground under the movie, and kSrcPaint adds the picture, whose
        // black pixels leave the ground as it is.
        canvas.state.textColor = kBlack;
        canvas.state.backColor = kWhite;
        canvas.Blt(place, *mask_, {}, platform::kSrcAnd);
        canvas.Blt(place, picture_, {}, platform::kSrcPaint);
    }
}

}  // namespace player
