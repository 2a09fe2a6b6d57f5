// Frame movies: pictures of 8 bits in records of the piece, most of them only the change from the one before. An open
// movie holds one frame as a picture and a mask, and gets to another by applying the frames between, or those from the
// nearest key frame on. It knows nothing of time; the movie icon says which frame is wanted.
//
// The first of the icon's records is the header. Frames count from 0, records as in the icon's list.
//
//      0  u16 entries of the frame table      8  u32 place of the frame table
//      4  u16 colour tables                  16  u32 place of the bitmap header that all frames share
//      6  u16 bytes of one of them           20  u32 place of the colour tables: blue, green, red, 0
//
// An entry of the frame table:
//
//      0  u16 FrameFlags    10  u16 colour table                            22  the same three for the mask
//      2  what it changes   12  u16 record, u32 place, u32 size of the bits
//
// Further tables of the header hold palette indexes. They count where PaletteOfIndexes (piece_palette.h) has a palette.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "platform/drawing/canvas.h"
#include "player/core/geometry.h"
#include "player/store/records/record_items.h"

namespace player {

// What a movie icon says of its movie, in kFrameMovieItem or kExternalMovieItem.
struct MovieData {
    int32_t frameCount = 0;
    Point size;
    int16_t rate = 0;    // frames a second
    bool wraps = false;  // of frame movies: one more frame leads from the last picture back to the first
    bool wantsNotice = false;  // of external ones: the driver is told so before it loads the file
};
constexpr uint16_t kFrameMovieTag = 0x1002;
std::optional<MovieData> ReadFrameMovieItem(std::span<const uint8_t> item);  // nothing: it is no movie
std::optional<MovieData> ReadExternalMovieItem(std::span<const uint8_t> item);

enum FrameFlags : uint16_t { kImageIsPacked = 1, kMaskIsPacked = 2, kKeyFrame = 0x40 };

// The values of kMovieTransparency; all others invert.
enum class MovieInk : uint16_t { kKeyed = 0, kMasked = 1, kInverse = 2, kOpaque = 3 };

class FrameMovie {
 public:
    struct Look {
        MovieInk ink = MovieInk::kOpaque;
        bool keysBlack = false;  // black lets through what lies below, not white
    };
    // Nothing when the header is missing or the movie is too large.
    static std::optional<FrameMovie> FrameMovieDecode(IconRecordList records, const MovieData& data,
                                                      Look look);

    // False when a frame on the way is damaged; the picture is then what could be made of it.
    bool DecodeFrame(int32_t frame);
    void FrameMovieDraw(platform::Canvas& canvas, Point at) const;
    Rect FrameMovieBounds(int32_t frame) const;  // what changes on the way to that frame
    void ReadAhead() const;                      // brings the next frame into the record cache

    MovieInk ink() const { return look_.ink; }

 private:
    struct Bits {
        uint16_t record = 0;
        uint32_t place = 0;
        uint32_t size = 0;
    };
    struct Frame {
        uint16_t flags = 0;
        Rect changes;
        uint16_t colorTable = 0;
        Bits image, mask;
    };

    FrameMovie(IconRecordList records, const MovieData& data, Look look);
    void ReadHeader(std::span<const uint8_t> header);
    std::vector<size_t> WayTo(int32_t frame) const;
    bool Apply(const Frame& frame);
    bool SetBits(platform::Surface& surface, const Bits& bits, bool isPacked,
                 std::vector<platform::Color> colors) const;

    IconRecordList records_;
    MovieData data_;
    Look look_;
    std::vector<Frame> frames_;
    std::vector<std::vector<platform::Color>> colorTables_;
    platform::Size storedSize_;
    platform::Surface picture_;
    std::optional<platform::Surface> mask_;
    int32_t shown_ = -1;
};

}  // namespace player
