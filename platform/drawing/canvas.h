// Drawing. A canvas draws on one surface and keeps the drawing state: origin, clip, pen, brush, colours,
// modes and font. Several canvases may draw on one surface; a canvas never outlives its surface.
//
// Edges follow the classic rules, by which pieces were laid out:
//   - the right and bottom edges of a rectangle are not part of it; a line leaves out its last pixel;
//   - a shape is bordered by the pen along the outermost pixels of its rectangle and filled by the brush
//     within the border; a wider pen has its middle there, unless it is to stay inside the frame; without a
//     pen the filled area is one pixel smaller at the right and at the bottom;
//   - arcs run counter-clockwise; polygons fill by the alternate rule unless the state says otherwise.
//
// Masks (surfaces of 1 bit) mix with colours in the classic way: drawn on a colour surface, bit 0 gives the
// text colour and bit 1 the background colour of the target canvas; a colour surface drawn on a mask gives 1
// where a pixel equals the source canvas's background colour and 0 elsewhere. An 8 x 8 pattern follows the
// first rule and is anchored to the surface, not to the shape.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "platform/drawing/dib.h"
#include "platform/drawing/font.h"
#include "platform/drawing/surface.h"

namespace platform {

// How source, pattern and destination combine. Bits 16 to 23 are the truth table: bit (4 x pattern + 2 x
// source + destination) is the result, so every such code works, named or not.
using RasterOp = uint32_t;
constexpr RasterOp kSrcCopy = 0x00CC0020;
constexpr RasterOp kSrcPaint = 0x00EE0086;
constexpr RasterOp kSrcAnd = 0x008800C6;
constexpr RasterOp kSrcInvert = 0x00660046;
constexpr RasterOp kSrcErase = 0x00440328;
constexpr RasterOp kNotSrcCopy = 0x00330008;
constexpr RasterOp kNotSrcErase = 0x001100A6;
constexpr RasterOp kMergePaint = 0x00BB0226;
constexpr RasterOp kPatCopy = 0x00F00021;
constexpr RasterOp kPatInvert = 0x005A0049;
constexpr RasterOp kDstInvert = 0x00550009;
constexpr RasterOp kBlackness = 0x00000042;
constexpr RasterOp kWhiteness = 0x00FF0062;
constexpr RasterOp kSrcEqual = 0x00990066;           // not (destination xor source)
constexpr RasterOp kPatternSelectsSrc = 0x00CA0749;  // pattern 1: source, 0: destination
constexpr RasterOp kPatternKeepsDst = 0x00AC0744;    // pattern 1: destination, 0: source
constexpr RasterOp kDstOrNotPattern = 0x00AF0229;

// How pens and brushes combine with what is there: a truth table as that of a raster operation, named or not.
enum class DrawMode : uint8_t {
    kCopy = 0xF0,
    kXor = 0x5A,
    kMerge = 0xFA,
    kMask = 0xA0,
    kNot = 0x55,
    kNop = 0xAA
};

// What is inside a polygon that crosses itself: what an odd number of edges surround, or whatever they wind around.
enum class FillMode { kAlternate, kWinding };

enum class BackMode { kTransparent, kOpaque };

// What becomes of rows and columns that a shrinking copy has no room for: combined with the kept ones by
// AND or OR (for masks), or left out.
enum class StretchMode { kBlackOnWhite = 1, kWhiteOnBlack = 2, kColorOnColor = 3 };

// Where the point given to a text call lies: at the left, centre or right; at the top, baseline or bottom.
constexpr unsigned kAlignLeft = 0, kAlignRight = 2, kAlignCenter = 6, kAlignTop = 0, kAlignBottom = 8,
                   kAlignBaseline = 24, kAlignUpdatePosition = 1;

enum class PenStyle { kSolid, kDash, kDot, kDashDot, kDashDotDot, kNull, kInsideFrame };

struct Pen {
    PenStyle style = PenStyle::kSolid;
    int width = 1;
    Color color = kBlack;
};

enum class BrushStyle { kSolid, kNull, kPattern, kHatch, kTile };

enum class Hatch { kHorizontal, kVertical, kForwardDiagonal, kBackwardDiagonal, kCross, kDiagonalCross };

struct Brush {
    BrushStyle style = BrushStyle::kSolid;
    Color color = kWhite;                 // solid and hatched
    std::array<uint8_t, 8> pattern = {};  // row by row, leftmost pixel in the highest bit
    Hatch hatch = Hatch::kHorizontal;
    std::shared_ptr<const Surface> tile =
        nullptr;  // a picture in its own colours, of which 8 x 8 pixels repeat

    static Brush Solid(Color color) { return {BrushStyle::kSolid, color, {}, Hatch::kHorizontal}; }
    static Brush Null() { return {BrushStyle::kNull, 0, {}, Hatch::kHorizontal}; }
    static Brush Pattern(const std::array<uint8_t, 8>& rows) {
        return {BrushStyle::kPattern, 0, rows, Hatch::kHorizontal};
    }
};

// The answer for a pixel that the canvas does not reach.
constexpr Color kNoColor = 0xFFFFFFFF;

class MetafileRecorder;
struct Ink;
struct Shape;
struct CopySource;
enum class SectorKind;

class Canvas {
 public:
    explicit Canvas(Surface& surface);

    Surface& surface() const { return *surface_; }

    // --- State. It is plain: read and set its fields, or save all of it and put it back. ---
    struct State {
        Pen pen;
        Brush brush;
        Point brushOrigin;
        Color textColor = kBlack;
        Color backColor = kWhite;
        BackMode backMode = BackMode::kOpaque;
        DrawMode drawMode = DrawMode::kCopy;
        FillMode fillMode = FillMode::kAlternate;
        StretchMode stretchMode = StretchMode::kBlackOnWhite;
        std::shared_ptr<const Font> font;  // never null
        unsigned textAlign = kAlignLeft | kAlignTop;
        int textExtra = 0;  // pixels added behind each character
        int textAngle = 0;  // tenths of a degree counter-clockwise, around the point given to a text call
        Point position;     // of MoveTo and LineTo

        // Mapping: device = (logical - windowOrigin) x viewportSize / windowSize + viewportOrigin.
        Point windowOrigin;
        Point viewportOrigin;
        Size windowSize = {1, 1};
        Size viewportSize = {1, 1};

        std::optional<Region> clip;  // in surface coordinates; nothing means the whole surface
    };
    State state;

    int Save();                    // returns the level for Restore
    void Restore(int level = -1);  // -1: the last saved one

    // --- Coordinates and clip ---
    Point ToDevice(Point logical) const;
    Point ToLogical(Point device) const;
    Rect ToDevice(const Rect& logical) const;
    void IntersectClip(const Rect& logical);
    void ExcludeClip(const Rect& logical);
    Rect ClipBox() const;  // logical
    bool IsVisible(const Rect& logical) const;

    // A window's canvas can never draw outside the window's visible part, whatever clip is set.
    void SetLimit(const Region& visible) { limit_ = visible; }

    // From now on everything but focus rectangles is also written down (metafile_recorder.h).
    void RecordWith(MetafileRecorder* recorder) { recorder_ = recorder; }

    // --- Pixels and copies ---
    Color PixelAt(int x, int y) const;
    void SetPixel(int x, int y, Color color);
    void Blt(const Rect& target, const Canvas& source, Point sourceOrigin, RasterOp op = kSrcCopy);
    void StretchBlt(const Rect& target, const Canvas& source, const Rect& sourceRect, RasterOp op = kSrcCopy);
    // The same from a picture that nobody draws on. Its background colour, for masks, is white.
    void Blt(const Rect& target, const Surface& picture, Point sourceOrigin, RasterOp op = kSrcCopy);
    void StretchBlt(const Rect& target, const Surface& picture, const Rect& sourceRect,
                    RasterOp op = kSrcCopy);
    // A true-colour picture and its mask: the mask's ones turn white, then the picture is combined by kSrcAnd.
    void MaskedBlt(Point at, const Surface& picture, const Surface& mask);
    void PatBlt(const Rect& target, RasterOp op);
    // The source rectangle counts from the picture's top-left corner, whatever the order of its rows. A
    // target rectangle with right < left or bottom < top mirrors the picture.
    void DrawDib(const Rect& target, const DibView& dib, const Rect& sourceRect, RasterOp op = kSrcCopy);

    // --- Shapes ---
    void MoveTo(Point to) { state.position = to; }
    void LineTo(Point to);
    void Polyline(std::span<const Point> points);
    void Polygon(std::span<const Point> points);
    void PolyPolygon(std::span<const std::vector<Point>> polygons);
    void Rectangle(const Rect& rect);
    void RoundRect(const Rect& rect, Size corner);
    void Ellipse(const Rect& rect);
    void Arc(const Rect& rect, Point from, Point to);
    void Pie(const Rect& rect, Point from, Point to);
    void Chord(const Rect& rect, Point from, Point to);
    void FillRect(const Rect& rect, const Brush& brush);
    void FillRect(const Rect& rect, Color color) { FillRect(rect, Brush::Solid(color)); }
    void FrameRect(const Rect& rect, Color color);  // one pixel wide, inside the rectangle
    void InvertRect(const Rect& rect);
    void DrawFocusRect(const Rect& rect);     // dotted, removed by drawing it again
    void FloodFill(Point from, Color color);  // over the 4-connected area of the pixel's own colour

    // --- Text: no control characters ---
    void TextOut(Point at, std::string_view text);
    void TextOut(Point at, std::string_view text, const Rect& clip, bool fillClip);
    // Each character takes the room that is given for it, in pixels of the surface.
    void TextOut(Point at, std::string_view text, std::span<const int> advances);
    Size TextExtent(std::string_view text) const;

 private:
    Region EffectiveClip() const;  // what all limits leave of the surface
    bool MayTouch(Point device) const;
    Ink InkOf(const Brush& brush) const;
    // The workers of the calls above. Each call tells the surface about one changed rectangle.
    Rect Paint(Region area, const Ink& ink, uint8_t truthTable);
    void Fill(Region area, const Brush& brush, uint8_t truthTable);
    void PaintText(Region clip, Point at, std::string_view text, std::span<const int> advances);
    void PaintShape(const Shape& shape);
    void PaintSector(const Rect& rect, Point from, Point to, SectorKind kind);
    void CopyFrom(const Surface& picture, Color pictureBackColor, const Rect& sourceRect, const Rect& target,
                  RasterOp op);
    void Copy(CopySource& source, RasterOp op);

    Surface* surface_;
    std::optional<Region> limit_;
    std::vector<State> saved_;
    MetafileRecorder* recorder_ = nullptr;
};

}  // namespace platform
