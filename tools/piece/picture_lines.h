// Pictures in a piece's text. Each of these lines, below an icon that shows something, adds to the icon's picture:
//
//     rectangle 10,10 110,60 fill red              # `corners 12,12` rounds it
//     ellipse 10,10 110,60 fill 0x2040C0 pattern bricks ground yellow pen black
//     pie 10,10 110,60 from 110,35 to 60,10        # counter-clockwise; `arc` likewise
//     polygon 10,10 60,10 35,50 width 2            # `open` leaves out the last edge
//     line 10,10 90,40 pen blue width 3 arrow end  # or start, both
//     bitmap "logo.bmp" at 20,20 mask white        # or `bitmap data "NAME"`, of a packed bitmap
//     bitmap at 20,20 size 30,20                   # drawn below it as in platform/drawing/art.h; `none` gives a mask
//         . = none
//         o = FF0000
//         .o.
//         ooo
//     frame 0,0 200,100                            # last; without it, the rectangle around everything
//
// A shape has a black outline unless it has a `fill`; `pen` or `width` gives it one all the same. `ink` is matted
// (the usual one), transparent, inverse, erase or opaque. Colours are names or 0xRRGGBB, patterns names or eight
// numbers; picture_words.h lists the names.
//
// A bitmap may have `size W,H`, `part L,T R,B`, `mask COLOR` (all pixels of that colour are left out), `matte COLOR`
// (only those joined to the border), `bits N`, and `apart`, which puts it into a record of its own. One of two colours
// is drawn in its `ground` and its `fill`.
#pragma once

#include "player/display/pictures/picture_stream.h"
#include "tools/piece/piece_lines.h"

namespace piece {

void ReadShape(const Statement& statement, Icon& icon, Making& making);
void ReadBitmap(const Statement& statement, Icon& icon, Making& making);
void ReadPictureFrame(const Statement& statement, Icon& icon, Making& making);

// --- For lines that put texts and media into pictures ---

// Goes through the words of a line, from the second on.
class PictureWords {
 public:
    explicit PictureWords(const Statement& statement) : statement_(statement) {}

    bool atEnd() const { return next_ >= statement_.size(); }
    bool Take(std::string_view word);  // true when it was the next one
    bool NextIs(Token::Kind kind) const { return !atEnd() && statement_.At(next_).kind == kind; }
    int TakeNumber() { return static_cast<int16_t>(statement_.Number(next_++)); }
    const std::string& TakeText() { return statement_.Name(next_++); }
    const std::string& TakeWord() { return statement_.At(next_++).text; }
    player::Point TakePoint();
    player::Rect TakeRect();
    player::Color TakeColor();
    // One of the words for fill, pen and ink, with what belongs to it.
    bool TakeStyle(player::DrawStyle& style);
    [[noreturn]] void FailAtNext() const;

 private:
    template <class Names>
    auto TakeNamed(const Names& names);

    const Statement& statement_;
    size_t next_ = 1;
    bool penNamed_ = false;
};

// A packed bitmap, and perhaps its mask.
struct Bitmap {
    player::Bytes packed;
    std::optional<platform::Surface> mask;

    platform::DibView View() const { return *platform::ParseDib(packed); }
};
Bitmap TakeBitmap(const Statement& statement, PictureWords& words, const DataNames& names);
platform::Surface Unpacked(const platform::DibView& dib);  // in true colours

// Adds a record of kPigText, kPigOle or kPigMedia, behind those that set the style.
void AddPictureItem(Making& making, const Icon& icon, const player::PictureItem& item);

}  // namespace piece
