/*
 * Checks what a Canvas draws by reading the Surface under it pixel by pixel. The expected pixels
 * come from plain loops that work out one at a time, from a second way of drawing the same
 * picture, or from the extent of one colour. Reproducible noise serves as the ground where a wrong
 * or doubly drawn pixel has to show. In the fixture, drawing and state go through the canvas, and
 * its state lasts until the test changes it, so the order of steps within a test matters.
 */
#include "platform/drawing/canvas.h"

#include <gtest/gtest.h>

#include <functional>
#include <random>

namespace platform {
namespace {

constexpr Color kRed = Rgb(255, 0, 0);
constexpr Color kGreen = Rgb(0, 192, 0);
constexpr Color kBlue = Rgb(0, 0, 255);

// Compares raw pixel values over the size of the first surface, so both need the same depth and
// the second must be at least as large.
bool SamePixels(const Surface& a, const Surface& b) {
    for (int y = 0; y < a.height(); ++y) {
        for (int x = 0; x < a.width(); ++x) {
            if (a.PixelAt(x, y) != b.PixelAt(x, y)) return false;
        }
    }
    return true;
}

// The smallest rectangle around all pixels of the colour.
Rect ExtentOf(const Surface& surface, Color color) {
    // Starts empty and stays so if the colour does not occur, which the tests compare with Rect().
    // Right and bottom lie one past the last pixel.
    Rect extent;
    for (int y = 0; y < surface.height(); ++y) {
        for (int x = 0; x < surface.width(); ++x) {
            if (surface.ColorAt(x, y) == color) extent = Union(extent, {x, y, x + 1, y + 1});
        }
    }
    return extent;
}

std::string TextOf(const Surface& surface, const Rect& area) {
    std::string text;
    for (int y = area.top; y < area.bottom; ++y) {
        for (int x = area.left; x < area.right; ++x) text += surface.ColorAt(x, y) == kWhite ? '.' : '#';
        text += '\n';
    }
    return text;
}

class CanvasTest : public testing::Test {
 protected:
    CanvasTest() { Clear(); }
    // Goes through the canvas, so origin and clip apply and the rest of the state survives. With a
    // window origin of {-3, -5} the fill starts at pixel (3, 5) and leaves the strips before it
    // alone.
    void Clear() { canvas.FillRect(surface.bounds(), kWhite); }

    Surface surface{120, 100, 32};
    Canvas canvas{surface};
};

void FillWithNoise(Surface& surface, unsigned seed) {
    std::mt19937 random(seed);
    // Keeps to the bits a pixel has: 8 bits give 255, 1 bit gives 1. From 24 bits up it is the
    // three colour bytes, because shifting a 32-bit value by 32 is undefined.
    const uint32_t mask = surface.bitsPerPixel() >= 24 ? 0xFFFFFF : (1U << surface.bitsPerPixel()) - 1;
    for (int y = 0; y < surface.height(); ++y) {
        for (int x = 0; x < surface.width(); ++x) {
            surface.SetPixelAt(x, y, static_cast<uint32_t>(random()) & mask);
        }
    }
}

TEST_F(CanvasTest, EveryRasterOperationFollowsItsTruthTable) {
    for (int depth : {1, 8, 24, 32}) {
        Surface source(21, 9, depth);
        FillWithNoise(source, 1);
        for (int table = 0; table < 256; ++table) {
            Surface target(21, 9, depth);
            FillWithNoise(target, 2);
            const Surface before = target;
            Canvas drawing(target);
            drawing.state.brush = Brush::Pattern({0x0F, 0x33, 0x55, 0xC1, 0x00, 0xFF, 0x18, 0x42});
            drawing.state.textColor = kBlack;
            drawing.state.backColor = kWhite;
            const uint32_t ones = target.ValueOf(kWhite);
            const uint32_t zeros = target.ValueOf(kBlack);
            // At one bit per pixel the edges 2 and 19 fall inside bytes, and the source starts one
            // pixel further left than the target, so its bits have to be shifted.
            drawing.Blt({2, 1, 19, 9}, Canvas(source), {1, 0}, static_cast<RasterOp>(table) << 16);
            for (int y = 1; y < 9; ++y) {
                for (int x = 2; x < 19; ++x) {
                    // The pattern counts from the surface's corner, not from the target's, with
                    // the highest bit leftmost. A set bit takes the background colour, here white.
                    const bool set = (drawing.state.brush.pattern[y & 7U] >> (7 - (x & 7)) & 1) != 0;
                    const uint32_t p = set ? ones : zeros;
                    const uint32_t s = source.PixelAt(x - 1, y - 1);
                    const uint32_t d = before.PixelAt(x, y);
                    uint32_t expected = 0;
                    // At 32 bits the byte above the colours stays 0 in the expected value, so even
                    // the table that sets everything must read back as 0xFFFFFF.
                    for (int bit = 0; bit < std::min(depth, 24); ++bit) {
                        // The operation's bits 16 to 23 are a truth table indexed by pattern,
                        // source and target bit. For table 0xCC with p 0, s 1 and d 0 the row is
                        // 2, and 0xCC >> 2 & 1 is 1: that table copies the source.
                        const uint32_t row = (p >> bit & 1) * 4 + (s >> bit & 1) * 2 + (d >> bit & 1);
                        expected |= (static_cast<uint32_t>(table) >> row & 1) << bit;
                    }
                    ASSERT_EQ(target.PixelAt(x, y), expected) << depth << " bits, table " << table;
                }
            }
            ASSERT_EQ(target.PixelAt(1, 4), before.PixelAt(1, 4));
            ASSERT_EQ(target.PixelAt(19, 4), before.PixelAt(19, 4));
        }
    }
}

TEST_F(CanvasTest, PixelsThatShareAByteKeepTheirNeighbours) {
    for (int bits : {1, 4}) {
        Surface noise(40, 3, bits), other = noise;
        FillWithNoise(noise, 1);
        FillWithNoise(other, 2);
        // Ten left edges reach every position within a byte, at one bit as well as at four, and
        // the right edges run from a single pixel to the full width.
        for (int left = 0; left < 10; ++left) {
            for (int right = left + 1; right <= 40; ++right) {
                const Rect area(left, 0, right, 3);
                Surface filled = noise, copied = noise, wantFilled = noise, wantCopied = noise;
                Canvas(filled).FillRect(area, kWhite);
                // The source is moved back to begin at 0, so its pixels sit at another place in
                // their bytes than the target's unless left is a multiple of a byte.
                Canvas(copied).StretchBlt(area, other, area.Offset(-left, 0));
                for (int y = 0; y < 3; ++y) {
                    for (int x = left; x < right; ++x) {
                        wantFilled.SetPixelAt(x, y, noise.ValueOf(kWhite));
                        wantCopied.SetPixelAt(x, y, other.PixelAt(x - left, y));
                    }
                }
                ASSERT_TRUE(SamePixels(filled, wantFilled)) << bits << " bits, " << left << " to " << right;
                ASSERT_TRUE(SamePixels(copied, wantCopied)) << bits << " bits, " << left << " to " << right;
            }
        }
    }
}

TEST_F(CanvasTest, MasksAndColoursMix) {
    Surface maskSurface(2, 1, 1);
    Canvas mask(maskSurface);
    // Pixel 0 is left as a new surface has it, which the test takes to be 0. Going to colour, a 0
    // becomes the text colour and a 1 the background colour.
    maskSurface.SetPixelAt(1, 0, 1);
    canvas.state.textColor = kRed;
    canvas.state.backColor = kBlue;
    canvas.Blt({0, 0, 2, 1}, mask, {0, 0});
    EXPECT_EQ(canvas.PixelAt(0, 0), kRed);
    EXPECT_EQ(canvas.PixelAt(1, 0), kBlue);

    // Back again: 1 where the source shows its background colour.
    canvas.state.backColor = kRed;
    // The source's background colour decides, not the target's: red matches and gives 1, blue
    // gives 0. The mask is now the reverse of what it was at the start and is used that way below.
    mask.Blt({0, 0, 2, 1}, canvas, {0, 0});
    EXPECT_EQ(maskSurface.PixelAt(0, 0), 1U);
    EXPECT_EQ(maskSurface.PixelAt(1, 0), 0U);

    // A transparent picture: the mask makes room, the picture fills it.
    Clear();
    canvas.state.textColor = kBlack;
    canvas.state.backColor = kWhite;
    canvas.FillRect({0, 0, 2, 1}, kGreen);
    // Needs black as text and white as background colour: white under AND keeps the green, black
    // clears the pixel for a picture to be added.
    canvas.Blt({0, 0, 2, 1}, mask, {0, 0}, kSrcAnd);
    EXPECT_EQ(canvas.PixelAt(0, 0), kGreen);
    EXPECT_EQ(canvas.PixelAt(1, 0), kBlack);
}

TEST_F(CanvasTest, CopiesWithinOneSurfaceBehaveAsIfBuffered) {
    for (int depth : {1, 8, 32}) {
        for (bool holed : {false, true}) {
            for (RasterOp op : {kSrcCopy, kSrcInvert}) {
                for (Point by :
                     {Point(3, 0), Point(-3, 0), Point(0, 2), Point(0, -2), Point(5, 4), Point(-5, -4)}) {
                    Surface own(60, 40, depth);
                    FillWithNoise(own, 3);
                    Surface expected = own;
                    Surface source = own;
                    const Rect target(10 + by.x, 10 + by.y, 50 + by.x, 30 + by.y);
                    // Draws the same thing twice: once from the surface onto itself, once from an
                    // untouched copy, which shows what a buffered copy would give.
                    for (auto [to, from] : {std::pair(&own, &own), std::pair(&expected, &source)}) {
                        Canvas drawing(*to);
                        // The hole splits the target into pieces. A piece drawn early must not
                        // overwrite pixels that a later one still has to read, whichever way the
                        // copy moves.
                        if (holed) drawing.ExcludeClip({20, 15, 30, 20});
                        drawing.Blt(target, Canvas(*from), {10, 10}, op);
                    }
                    ASSERT_TRUE(SamePixels(own, expected)) << depth << " bits, by " << by.x << ", " << by.y;
                }
            }
        }
    }
}

TEST_F(CanvasTest, StretchesAndMirrors) {
    Surface small(4, 3, 32);
    FillWithNoise(small, 4);
    const Canvas source(small);
    canvas.StretchBlt({40, 50, 60, 65}, source, {0, 0, 4, 3});
    for (int y = 0; y < 15; ++y) {
        for (int x = 0; x < 20; ++x) {
            ASSERT_EQ(surface.PixelAt(40 + x, 50 + y), small.PixelAt(x / 5, y / 5)) << x << ", " << y;
        }
    }
    // A left edge beyond the right one mirrors the picture. It covers columns 10 to 13, the same
    // as {10, 14} would, with source column 3 at 10.
    canvas.StretchBlt({14, 10, 10, 13}, source, {0, 0, 4, 3});
    canvas.StretchBlt({20, 13, 24, 10}, source, {0, 0, 4, 3});
    for (int y = 0; y < 3; ++y) {
        for (int x = 0; x < 4; ++x) {
            ASSERT_EQ(surface.PixelAt(10 + x, 10 + y), small.PixelAt(3 - x, y));
            ASSERT_EQ(surface.PixelAt(20 + x, 10 + y), small.PixelAt(x, 2 - y));
        }
    }
    // What overhangs the source changes nothing, at the usual size and stretched.
    for (int scale : {1, 2}) {
        Clear();
        canvas.StretchBlt({10, 10, 10 + 10 * scale, 10 + 10 * scale}, source, {-3, -3, 7, 7});
        Rect drawn;
        for (int y = 0; y < 40; ++y) {
            for (int x = 0; x < 40; ++x) {
                if (surface.ColorAt(x, y) != kWhite) drawn = Union(drawn, {x, y, x + 1, y + 1});
            }
        }
        // The source rectangle begins 3 pixels before the picture, so the picture begins 3 * scale
        // into the target. At scale 2 its 4 x 3 pixels cover 16 to 24 across and 16 to 22 down.
        EXPECT_EQ(drawn, Rect(10 + 3 * scale, 10 + 3 * scale, 10 + 7 * scale, 10 + 6 * scale));
    }
}

TEST_F(CanvasTest, ShrinkingMasksKeepsTheChosenPixels) {
    Surface maskSurface(8, 2, 1);
    // Four blocks of 2 x 2 shrink to a dot each. The first block is all ones, the second and third
    // are mixed, the last is all zeros. Keeping black turns the mixed ones black, \".###\";
    // keeping white turns them white, \"...#\".
    for (int x : {0, 1, 2, 5}) maskSurface.SetPixelAt(x, 0, 1);
    for (int x : {0, 1, 3}) maskSurface.SetPixelAt(x, 1, 1);
    const Canvas mask(maskSurface);
    Surface small(4, 1, 1);
    Canvas drawing(small);
    const std::pair<StretchMode, const char*> cases[] = {{StretchMode::kBlackOnWhite, ".###\n"},
                                                         {StretchMode::kWhiteOnBlack, "...#\n"}};
    for (const auto& [mode, expected] : cases) {
        drawing.state.stretchMode = mode;
        drawing.StretchBlt({0, 0, 4, 1}, mask, {0, 0, 8, 2});
        EXPECT_EQ(TextOf(small, small.bounds()), expected);

        // A bitmap whose 0 is white and whose 1 is black shows the same picture, and so keeps the same dots.
        Surface turned = maskSurface;
        Canvas(turned).InvertRect(turned.bounds());
        std::vector<uint8_t> packed = MakeDib(turned, 1);
        // Swaps the two palette entries of four bytes each that follow the 40-byte header. With
        // the bits inverted too, the colours are as before, so the stretch mode has to go by
        // colour and not by raw bit.
        std::swap_ranges(packed.begin() + 40, packed.begin() + 44, packed.begin() + 44);
        drawing.DrawDib({0, 0, 4, 1}, *ParseDib(packed), {0, 0, 8, 2});
        EXPECT_EQ(TextOf(small, small.bounds()), expected);
    }
}

// Extents as the player's shapes rely on them, its own arithmetic included.
TEST_F(CanvasTest, ShapesKeepTheirEdges) {
    const Pen noPen{PenStyle::kNull, 1, kBlack};
    // With a pen the outline includes the points at 20, so the extent ends at 21. Without one the
    // fill stops before them, at 20.
    const std::vector<Point> square = {{10, 10}, {20, 10}, {20, 20}, {10, 20}};
    // The pen draws in black and the brush in green, so the two extents can be told apart. An
    // empty one means that the colour must not appear.
    struct Case {
        const char* what;
        Pen pen;
        std::function<void()> draw;
        Rect border;
        Rect fill;
    };
    const Case cases[] = {
        {"rectangle",
         {},
         [&] {
             canvas.Rectangle({10, 10, 70, 50});
         },
         {10, 10, 70, 50},
         {11, 11, 69, 49}},
        {"without pen",
         noPen,
         [&] {
             // Without a pen the shape loses its last column and row, so 71 and 51 are needed to
             // fill up to 70 and 50.
             canvas.Rectangle({10, 10, 71, 51});
         },
         {},
         {10, 10, 70, 50}},
        {"wide pen",
         {PenStyle::kSolid, 3, kBlack},
         [&] {
             // The pen is centred on the outline, which runs through columns 11 and 68. Three
             // pixels wide, it covers 10 to 12 and 67 to 69.
             canvas.Rectangle({11, 11, 69, 49});
         },
         {10, 10, 70, 50},
         {13, 13, 67, 47}},
        {"even pen",
         {PenStyle::kSolid, 2, kBlack},
         [&] {
             // An even width has no middle pixel, and the extra one goes to the left and top:
             // columns 11 and 69 become 10 to 11 and 68 to 69.
             canvas.Rectangle({11, 11, 70, 50});
         },
         {10, 10, 70, 50},
         {12, 12, 68, 48}},
        {"inside frame",
         {PenStyle::kInsideFrame, 3, kBlack},
         [&] {
             canvas.Rectangle({10, 10, 70, 50});
         },
         {10, 10, 70, 50},
         {13, 13, 67, 47}},
        {"ellipse",
         noPen,
         [&] {
             canvas.Ellipse({10, 10, 91, 71});
         },
         {},
         {10, 10, 90, 70}},
        {"round",
         {},
         [&] {
             canvas.RoundRect({10, 10, 70, 50}, {12, 12});
         },
         {10, 10, 70, 50},
         {11, 11, 69, 49}},
        {"line",
         {},
         [&] {
             // A thin line leaves out its end point, so it stops at column 59. The wide one below
             // reaches a pixel beyond both of its ends.
             canvas.MoveTo({20, 90}), canvas.LineTo({60, 90});
         },
         {20, 90, 60, 91},
         {}},
        {"wide line",
         {PenStyle::kSolid, 3, kBlack},
         [&] {
             canvas.MoveTo({40, 50}), canvas.LineTo({40, 90});
         },
         {39, 49, 42, 92},
         {}},
        {"wide line as a box",
         noPen,
         [&] {
             canvas.Rectangle({39, 49, 43, 93});
         },
         {},
         {39, 49, 42, 92}},
        {"polygon", {}, [&] { canvas.Polygon(square); }, {10, 10, 21, 21}, {11, 11, 20, 20}},
        {"polygon without pen", noPen, [&] { canvas.Polygon(square); }, {}, {10, 10, 20, 20}},
        {"frame",
         {},
         [&] {
             canvas.FrameRect({10, 10, 20, 20}, kBlack);
         },
         {10, 10, 20, 20},
         {}},
    };
    canvas.state.brush = Brush::Solid(kGreen);
    for (const Case& one : cases) {
        Clear();
        canvas.state.pen = one.pen;
        one.draw();
        EXPECT_EQ(ExtentOf(surface, kBlack), one.border) << one.what;
        EXPECT_EQ(ExtentOf(surface, kGreen), one.fill) << one.what;
    }
}

TEST_F(CanvasTest, EllipsesAreSymmetricAndClosed) {
    canvas.state.brush = Brush::Solid(kGreen);
    for (int penWidth : {1, 2, 3, 5}) {
        canvas.state.pen = {PenStyle::kInsideFrame, penWidth, kBlack};
        for (int width = 1; width < 40; ++width) {
            for (int height : {1, 2, 7, 12, 25, 38}) {
                Clear();
                const Rect box(20, 20, 20 + width, 20 + height);
                canvas.Ellipse(box);
                // A small box may be all border and no fill, so it takes both colours together to
                // measure the ellipse.
                ASSERT_EQ(Union(ExtentOf(surface, kBlack), ExtentOf(surface, kGreen)), box);
                for (int y = 0; y < height; ++y) {
                    for (int x = 0; x < width; ++x) {
                        const uint32_t pixel = surface.PixelAt(20 + x, 20 + y);
                        ASSERT_EQ(pixel, surface.PixelAt(20 + width - 1 - x, 20 + y))
                            << width << " x " << height;
                        ASSERT_EQ(pixel, surface.PixelAt(20 + x, 20 + height - 1 - y))
                            << width << " x " << height;
                    }
                }
                // The flood starts outside the box and replaces connected white. Red beside green
                // would mean a gap in the border. Looking left and up is enough, since the
                // symmetry checked above covers the other two sides.
                canvas.FloodFill({0, 0}, kRed);
                for (int y = 19; y <= 20 + height; ++y) {
                    for (int x = 19; x <= 20 + width; ++x) {
                        if (surface.ColorAt(x, y) != kGreen) continue;
                        ASSERT_NE(surface.ColorAt(x - 1, y), kRed) << width << " x " << height;
                        ASSERT_NE(surface.ColorAt(x, y - 1), kRed) << width << " x " << height;
                    }
                }
            }
        }
    }
}

// Every shape, whatever the pen: inverting twice restores the picture, and drawing it in two parts gives the
// same pixels as drawing it whole.
TEST_F(CanvasTest, ShapesHitEachPixelOnceAndDoNotDependOnTheClip) {
    const std::vector<Point> star = {{60, 5}, {90, 95}, {10, 40}, {110, 40}, {30, 95}};
    const std::vector<std::function<void(Canvas&)>> shapes = {
        [](Canvas& c) {
            c.Rectangle({10, 10, 100, 80});
        },
        [](Canvas& c) {
            c.Ellipse({-10, 10, 100, 80});
        },
        [](Canvas& c) {
            c.RoundRect({10, 10, 100, 120}, {30, 20});
        },
        [](Canvas& c) {
            c.Arc({10, 10, 100, 80}, {0, 0}, {100, 50});
        },
        [](Canvas& c) {
            c.Pie({10, 10, 100, 80}, {100, 50}, {0, 0});
        },
        [](Canvas& c) {
            // The box is far larger than the surface: its width of 60000 squared no longer fits
            // into a signed 32-bit number.
            c.Pie({-30000, 20, 30000, 30000}, {100, 0}, {-100, 0});
        },
        [](Canvas& c) {
            c.Chord({10, 10, 100, 80}, {100, 50}, {0, 0});
        },
        [&](Canvas& c) { c.Polygon(star); },
        [&](Canvas& c) { c.Polyline(star); },
        [](Canvas& c) {
            c.MoveTo({-300, -200}), c.LineTo({400, 300});
        },
        [](Canvas& c) {
            c.MoveTo({3, 90}), c.LineTo({17, -1000});
        },
    };
    const Pen pens[] = {{PenStyle::kSolid, 1, kWhite},
                        {PenStyle::kSolid, 4, kRed},
                        {PenStyle::kDashDot, 1, kBlue},
                        {PenStyle::kNull, 1, 0}};
    for (size_t i = 0; i < shapes.size(); ++i) {
        for (const Pen& pen : pens) {
            Surface whole(120, 100, 32);
            FillWithNoise(whole, 5);
            const Surface before = whole;
            Surface parts = whole;
            Canvas wholeCanvas(whole);
            wholeCanvas.state.pen = pen;
            wholeCanvas.state.brush = Brush::Solid(kGreen);
            // XOR makes a double hit visible, since a pixel drawn twice returns to what it was.
            wholeCanvas.state.drawMode = DrawMode::kXor;
            shapes[i](wholeCanvas);
            // A shape that draws nothing would pass the other checks. The null pen is left out
            // because lines and arcs rightly draw nothing with it.
            ASSERT_FALSE(pen.style != PenStyle::kNull && SamePixels(whole, before)) << "shape " << i;

            Canvas partsCanvas(parts);
            partsCanvas.state = wholeCanvas.state;
            partsCanvas.IntersectClip({30, 20, 70, 61});
            shapes[i](partsCanvas);
            // The first clip has to go before the rectangle is excluded, or nothing would be left
            // to draw in. The two passes together then cover the surface once, without overlap.
            partsCanvas.state.clip.reset();
            partsCanvas.ExcludeClip({30, 20, 70, 61});
            shapes[i](partsCanvas);
            EXPECT_TRUE(SamePixels(whole, parts)) << "shape " << i << ", pen " << static_cast<int>(pen.style);

            shapes[i](wholeCanvas);
            EXPECT_TRUE(SamePixels(whole, before))
                << "shape " << i << ", pen " << static_cast<int>(pen.style);
        }
    }
}

TEST_F(CanvasTest, ArcsRunCounterClockwise) {
    // From the right to the top: the upper right quarter only.
    canvas.Arc({10, 10, 51, 51}, {60, 30}, {30, 0});
    // The two points give directions from the centre (30, 30) and need not lie on the ellipse.
    EXPECT_EQ(ExtentOf(surface, kBlack), Rect(30, 10, 51, 31));
    Clear();
    canvas.state.brush = Brush::Solid(kGreen);
    // The same two points in the other order leave the remaining three quarters, so (40, 20) stays
    // white.
    canvas.Pie({10, 10, 51, 51}, {30, 0}, {60, 30});
    EXPECT_EQ(canvas.PixelAt(20, 20), kGreen);
    EXPECT_EQ(canvas.PixelAt(40, 40), kGreen);
    EXPECT_EQ(canvas.PixelAt(40, 20), kWhite);
}

TEST_F(CanvasTest, PatternsAreAnchoredToTheSurface) {
    const std::array<uint8_t, 8> rows = {0x80, 0x40, 0x20, 0x10, 0x08, 0x04, 0x02, 0x01};
    canvas.state.textColor = kWhite;
    canvas.state.backColor = kBlack;
    canvas.state.windowOrigin = {-3, -5};
    // The window origin moves the square to pixel (3, 5), but the pattern must not move with it.
    // In row 9 the pattern's row 1, 0x40, sets column 1 of 8, so pixel (9, 9) is black, where x -
    // y is 0.
    canvas.FillRect({0, 0, 9, 9}, Brush::Pattern(rows));
    for (int y = 5; y < 14; ++y) {
        for (int x = 3; x < 12; ++x) {
            ASSERT_EQ(surface.ColorAt(x, y), (x - y) % 8 == 0 ? kBlack : kWhite) << x << ", " << y;
        }
    }
    // Between the lines of a hatch a transparent ground keeps what is there.
    Clear();
    canvas.state.backMode = BackMode::kTransparent;
    canvas.state.brush = {BrushStyle::kHatch, kRed, {}, Hatch::kHorizontal};
    canvas.state.pen.style = PenStyle::kNull;
    canvas.Rectangle({0, 0, 17, 17});
    // Without a pen the rectangle covers rows 5 to 20, and the hatch has its lines where y % 8 is
    // 3, at 11 and 19. Black, the background colour, must not show between them.
    EXPECT_EQ(ExtentOf(surface, kRed), Rect(3, 11, 19, 20));
    EXPECT_EQ(ExtentOf(surface, kBlack), Rect());
}

TEST_F(CanvasTest, FloodFillStopsAtEdgesAndCorners) {
    canvas.FrameRect({10, 10, 20, 20}, kBlack);
    canvas.SetPixel(10, 10, kWhite);  // a corner is no way in
    canvas.FloodFill({15, 15}, kRed);
    EXPECT_EQ(ExtentOf(surface, kRed), Rect(11, 11, 19, 19));
    // The start already has the fill colour, and the call still has to come to an end.
    canvas.FloodFill({15, 15}, kRed);
    canvas.IntersectClip({0, 0, 30, 30});
    canvas.FloodFill({0, 0}, kBlue);
    EXPECT_EQ(ExtentOf(surface, kBlue), Rect(0, 0, 30, 30));
    // From outside the corner is reached over its left and upper neighbours. From inside it
    // touched the area at a corner only.
    EXPECT_EQ(canvas.PixelAt(10, 10), kBlue);
    canvas.FloodFill({50, 50}, kGreen);  // outside the clip
    EXPECT_EQ(ExtentOf(surface, kGreen), Rect());
}

TEST_F(CanvasTest, KeepsToClipAndLimitAndReportsOneRectangle) {
    Region visible({0, 0, 60, 60});
    visible.Subtract({20, 20, 30, 30});
    canvas.SetLimit(visible);
    canvas.state.viewportOrigin = {5, 5};
    const int level = canvas.Save();
    canvas.IntersectClip({10, 10, 40, 100});
    // The limit counts in pixels of the surface, the clip in logical units. Shifted by 5, the clip
    // would reach down to 105, the limit cuts it at 60, and that is 55 in logical units.
    EXPECT_EQ(canvas.ClipBox(), Rect(10, 10, 40, 55));
    EXPECT_FALSE(canvas.IsVisible({16, 16, 24, 24}));
    EXPECT_EQ(canvas.PixelAt(16, 16), kNoColor);

    Region changes;
    surface.ReportChangesTo(&changes);
    canvas.FillRect({-100, -100, 200, 200}, kRed);
    // Takes the pointer back, because the surface belongs to the fixture and outlives the local
    // region.
    surface.ReportChangesTo(nullptr);
    // The hole is not painted, yet the report is the one rectangle around what was.
    EXPECT_EQ(changes, Region({15, 15, 45, 60}));
    EXPECT_EQ(ExtentOf(surface, kRed), Rect(15, 15, 45, 60));
    EXPECT_EQ(surface.ColorAt(25, 25), kWhite);

    canvas.Restore(level);
    // Restoring drops the clip but not the limit, nor the viewport origin, which was set before
    // Save. The 60 x 60 limit thus shows as -5 to 55.
    EXPECT_EQ(canvas.ClipBox(), Rect(-5, -5, 55, 55));
}

TEST_F(CanvasTest, MapsWithScale) {
    canvas.state.windowSize = {100, 100};
    canvas.state.viewportSize = {50, -200};
    canvas.state.windowOrigin = {10, 0};
    canvas.state.viewportOrigin = {0, 80};
    // Across (30 - 10) * 50 / 100 + 0 = 10, down (10 - 0) * -200 / 100 + 80 = 60. The negative
    // size turns the vertical axis round, so the fill below has its edges swapped and must still
    // be drawn.
    EXPECT_EQ(canvas.ToDevice(Point(30, 10)), Point(10, 60));
    EXPECT_EQ(canvas.ToLogical(Point(10, 60)), Point(30, 10));
    canvas.FillRect({30, 10, 50, 20}, kRed);
    EXPECT_EQ(ExtentOf(surface, kRed), Rect(10, 40, 20, 60));
    canvas.state.windowSize = {0, 0};  // a damaged mapping is none
    // A window size of 0 cannot be divided by, so the scale counts as 1 while the origins still
    // apply: 30 - 10 = 20 and 10 + 80 = 90.
    EXPECT_EQ(canvas.ToDevice(Point(30, 10)), Point(20, 90));
}

}  // namespace
}  // namespace platform
