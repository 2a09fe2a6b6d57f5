/*
 * Loads the player's symbols on first use, splits each into a picture and a mask, and draws them
 * through raster operations. LoadSymbolBitmap keeps what it has loaded for the rest of the run, so
 * sizes, anchors and drawing share the same entry. Symbols without holes have no mask and take the
 * plain path. The masked functions combine mask and picture in several steps on the canvas, whose
 * order matters.
 */
#include "player/display/drawing/symbols.h"

#include <map>
#include <optional>
#include <string>

#include "platform/drawing/art.h"

namespace player {

using namespace platform;

namespace {

struct SymbolBitmap {
    Surface picture{0, 0, 1};     // white where it lets through
    std::optional<Surface> mask;  // 1 there
    Point anchor;
};

// Both a 32-bit and a 1-bit picture are filled in one pass, and the first colour other than black
// and white decides for the former. The 1-bit one is preferred because it can be recoloured by the
// canvas.
SymbolBitmap MakeSymbolBitmap(const Art& art) {
    const Surface& drawn = art.picture;
    Surface colored(drawn.width(), drawn.height(), 32);
    Surface plain(drawn.width(), drawn.height(), 1);
    Surface mask = plain;
    bool hasColors = false;
    bool hasHoles = false;
    for (int y = 0; y < drawn.height(); ++y) {
        for (int x = 0; x < drawn.width(); ++x) {
            const bool hole = drawn.PixelAt(x, y) == 0;
            const Color color = hole ? kWhite : drawn.ColorAt(x, y);
            colored.SetPixelAt(x, y, colored.ValueOf(color));
            plain.SetPixelAt(x, y, color == kWhite);
            mask.SetPixelAt(x, y, hole);
            hasColors = hasColors || (color != kBlack && color != kWhite);
            hasHoles = hasHoles || hole;
        }
    }
    return {hasColors ? colored : plain, hasHoles ? std::optional(mask) : std::nullopt, art.hotSpot};
}

// The empty entry is kept when there is no file, so the file is looked for once. References stay
// valid, as a std::map does not move its entries.
const SymbolBitmap& LoadSymbolBitmap(int id) {
    static std::map<int, SymbolBitmap> loaded;
    auto [entry, isNew] = loaded.try_emplace(id);
    if (isNew) {
        if (std::optional<Art> art = LoadArt("symbols/" + std::to_string(id) + ".txt"))
            entry->second = MakeSymbolBitmap(*art);
    }
    return entry->second;
}

RasterOp OperationOf(SymbolMode mode) {
    // In the order of SymbolMode, whose value is the index.
    constexpr RasterOp kOperations[] = {kSrcAnd, kMergePaint, kSrcEqual, kSrcCopy};
    return kOperations[static_cast<int>(mode)];
}

void DrawMask(Canvas& canvas, const Surface& mask, const Rect& destination, const Rect& source,
              RasterOp operation) {
    // The 1-bit mask has to come out as pure black and white, even while DrawSymbolColored has set
    // another text colour.
    canvas.Save();
    canvas.state.textColor = kBlack;
    canvas.state.backColor = kWhite;
    canvas.StretchBlt(destination, mask, source, operation);
    canvas.Restore();
}

// Of the anchor from the top-left corner.
Point GetSymbolOffset(MarkSymbol symbol) { return LoadSymbolBitmap(SymbolBitmapId(symbol)).anchor; }

void DrawSymbolAt(Canvas& canvas, MarkSymbol symbol, Point at) {
    // Puts the anchor on the point: with an anchor of (3, 4), a symbol at (10, 10) starts at (7,
    // 6).
    BlitSymbolMasked(canvas, SymbolBitmapId(symbol), at - GetSymbolOffset(symbol), SymbolMode::kCopy);
}

void StretchSymbol(Canvas& canvas, int id, const Rect& destination, const Rect& source, SymbolMode mode) {
    const Surface& picture = LoadSymbolBitmap(id).picture;
    // The picture of a number without a file has no size and is skipped.
    if (!picture.bounds().empty()) canvas.StretchBlt(destination, picture, source, OperationOf(mode));
}

}  // namespace

void DrawSymbolColored(Canvas& canvas, MarkSymbol symbol, Color color, Point at) {
    canvas.Save();
    canvas.state.textColor = color;
    canvas.state.backColor = kWhite;
    DrawSymbolAt(canvas, symbol, at);
    canvas.Restore();
}

Size GetSymbolSize(int id) {
    const Surface& picture = LoadSymbolBitmap(id).picture;
    return {picture.width(), picture.height()};
}

void BlitSymbol(Canvas& canvas, int id, Point at, SymbolMode mode) {
    const Rect whole = LoadSymbolBitmap(id).picture.bounds();
    StretchSymbol(canvas, id, MoveRectTo(at, whole), whole, mode);
}

void BlitSymbolMasked(Canvas& canvas, int id, Point at, SymbolMode mode) {
    const SymbolBitmap& symbol = LoadSymbolBitmap(id);
    if (!symbol.mask) return BlitSymbol(canvas, id, at, mode);
    const Rect destination = MoveRectTo(at, symbol.picture.bounds());
    // Inverting twice with the same picture restores the ground in the holes, where the mask is
    // white: 0x0F with 0xFF gives 0xF0, and again 0x0F. Elsewhere the black mask clears the pixel
    // in between, so the second step leaves the picture itself.
    canvas.Blt(destination, symbol.picture, {}, kSrcInvert);
    DrawMask(canvas, *symbol.mask, destination, symbol.picture.bounds(), kSrcAnd);
    canvas.Blt(destination, symbol.picture, {}, kSrcInvert);
}

void StretchSymbolMasked(Canvas& canvas, int id, const Rect& destination, const Rect& source,
                         SymbolMode mode) {
    const SymbolBitmap& symbol = LoadSymbolBitmap(id);
    // kMergePaint ors the inverted mask onto the canvas: the symbol's pixels, 0 in the mask, turn
    // white, and the holes stay as they are.
    if (symbol.mask) DrawMask(canvas, *symbol.mask, destination, source, kMergePaint);
    StretchSymbol(canvas, id, destination, source, mode);
}

}  // namespace player
