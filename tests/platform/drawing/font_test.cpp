/*
 * Checks the fonts that GetFont chooses for a request, and the text that a Canvas draws with them.
 * The font tests look at metrics, advances and glyph coverage directly. The canvas tests share a
 * fixture whose text has an opaque background, so the cell of a text can be measured from the
 * pixels: Cell joins the areas of background and ink. A test that draws several times and measures
 * each result must first paint the surface white again.
 */
#include "platform/drawing/font.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "platform/drawing/canvas.h"

using namespace platform;

namespace {

// The sign of the height matters: a positive one asks for the height of the whole cell, a negative
// one for that of the em square.
FontRequest Request(const char* face, int height, bool smooth = false) {
    FontRequest request;
    request.face = face;
    request.height = height;
    request.smooth = smooth;
    return request;
}

// The smallest rectangle around all pixels of the colour.
Rect AreaOf(const Surface& surface, Color color) {
    // Starts empty and stays so when the colour is absent; the first match replaces it and later
    // ones widen it.
    Rect area;
    for (int y = 0; y < surface.height(); ++y) {
        for (int x = 0; x < surface.width(); ++x) {
            if (surface.ColorAt(x, y) == color) area = Union(area, Rect(x, y, x + 1, y + 1));
        }
    }
    return area;
}

// Paper and ink differ from each other and from the white ground, so an exact comparison tells
// what painted a pixel.
constexpr Color kPaper = Rgb(0, 0, 255);
constexpr Color kInk = Rgb(255, 0, 0);

class TextOnCanvas : public testing::Test {
 protected:
    TextOnCanvas() {
        canvas.FillRect({0, 0, 200, 100}, kWhite);
        canvas.state.backColor = kPaper;
        canvas.state.textColor = kInk;
    }
    // The cell of the text, which its opaque background shows.
    Rect Cell() const { return Union(AreaOf(surface, kPaper), AreaOf(surface, kInk)); }

    // Must stay declared before the canvas, since members are built in this order and the canvas
    // is built on the surface.
    Surface surface{200, 100, 32};
    Canvas canvas{surface};
};

}  // namespace

TEST(Fonts, TheSystemFontHasFixedMeasures) {
    const FontMetrics& metrics = GetFont(StockFont::kSystem)->metrics();
    EXPECT_EQ(metrics.height, 16);
    EXPECT_EQ(metrics.ascent, 13);
    EXPECT_EQ(metrics.descent, 3);
    FontRequest bolder = Request("system", 16);
    // Extra weight has to widen the character as well as darken it.
    bolder.weight = 900;
    EXPECT_GT(GetFont(bolder)->Advance('n'), GetFont(StockFont::kSystem)->Advance('n'));
}

TEST(Fonts, HeightIsThatOfTheEmSquareOrOfTheCell) {
    for (const char* face : {"Arial", "Times New Roman", "Courier New", "a face that nobody has"}) {
        for (int height : {8, 13, 20, 75}) {
            const FontMetrics& byEm = GetFont(Request(face, -height))->metrics();
            // The em square is the cell without its internal leading, so a request of -20 must
            // give exactly 20 here. A positive request is an upper limit that the cell may miss by
            // up to 2.
            EXPECT_EQ(byEm.height - byEm.internalLeading, height) << face;
            const FontMetrics& byCell = GetFont(Request(face, height))->metrics();
            EXPECT_LE(byCell.height, height) << face;
            EXPECT_GE(byCell.height, height - 2) << face;
        }
    }
    // The old bitmap faces have their own sizes and whole multiples of them.
    EXPECT_EQ(GetFont(Request("Helv", 14))->metrics().height, 13);
    EXPECT_EQ(GetFont(Request("MS Sans Serif", -16))->metrics().height, 20);
    EXPECT_EQ(GetFont(Request("Helv", -48))->metrics().height, 58);
}

TEST(Fonts, SmoothingChangesThePictureAndNoWidth) {
    auto plain = GetFont(Request("Arial", -16));
    auto smooth = GetFont(Request("Arial", -16, true));
    bool greys = false;
    for (int c = 0; c < 256; ++c) {
        auto character = static_cast<uint8_t>(c);
        EXPECT_EQ(plain->Advance(character), smooth->Advance(character)) << c;
        // Coverage runs from 0 for no ink to 255 for full ink. The plain font may use just these
        // two values, while the smooth one needs some value between them in at least one
        // character.
        auto isGrey = [](uint8_t share) { return share != 0 && share != 255; };
        const auto& ink = plain->GlyphOf(character).coverage;
        EXPECT_TRUE(std::none_of(ink.begin(), ink.end(), isGrey)) << c;
        const auto& soft = smooth->GlyphOf(character).coverage;
        greys = greys || std::any_of(soft.begin(), soft.end(), isGrey);
    }
    EXPECT_TRUE(greys);
    // Advances simply add up: no kerning draws the pairs AV and VA together.
    EXPECT_EQ(plain->TextWidth("AVAV"), 2 * (plain->Advance('A') + plain->Advance('V')));
}

TEST(Fonts, FacesByName) {
    EXPECT_TRUE(IsFaceInstalled("tms rmn"));
    EXPECT_FALSE(IsFaceInstalled("a face that nobody has"));
    FontRequest unknown = Request("a face that nobody has", -16);
    // With a face that is not installed, pitchAndFamily guides the substitute; this value must
    // lead to one in which a narrow and a wide letter advance equally.
    unknown.pitchAndFamily = 0x31;
    EXPECT_EQ(GetFont(unknown)->Advance('i'), GetFont(unknown)->Advance('M'));
    for (const char* fixed : {"Lucida Console", "Monaco"}) {
        EXPECT_EQ(GetFont(Request(fixed, -16))->Advance('i'), GetFont(Request(fixed, -16))->Advance('M'));
    }
    // Symbol shows Greek letters.
    EXPECT_NE(GetFont(Request("Symbol", -16))->GlyphOf('S').coverage,
              GetFont(Request("Times New Roman", -16))->GlyphOf('S').coverage);
}

TEST(Fonts, AbsurdSizesGiveAUsableFont) {
    // The ends of the 16-bit range and the smallest sizes of either sign, used for height and
    // width alike. The bound on the glyph's width below keeps its bitmap from growing with the
    // request.
    for (int size : {-32768, 32767, -1, 1}) {
        FontRequest request = Request("Arial", size);
        request.width = size;
        request.italic = true;
        auto font = GetFont(request);
        EXPECT_GT(font->metrics().height, 0) << size;
        EXPECT_LE(font->GlyphOf('W').width, 3000) << size;
    }
}

TEST_F(TextOnCanvas, LiesWhereItsAlignmentSays) {
    int width = canvas.TextExtent("Hxg").width;
    struct Case {
        unsigned align;
        int left;
        int top;
    };
    // The tops follow from a cell 16 high with an ascent of 13: bottom alignment gives 50 - 16 =
    // 34 and baseline alignment 50 - 13 = 37.
    for (const Case& c :
         {Case{kAlignLeft | kAlignTop, 100, 50}, Case{kAlignRight | kAlignBottom, 100 - width, 34},
          Case{kAlignCenter | kAlignBaseline, 100 - width / 2, 37}}) {
        // Wipes the previous text, which Cell would otherwise count in.
        canvas.FillRect({0, 0, 200, 100}, kWhite);
        canvas.state.textAlign = c.align;
        canvas.TextOut({100, 50}, "Hxg");
        EXPECT_EQ(Cell(), Rect(c.left, c.top, c.left + width, c.top + 16)) << c.align;
    }
}

TEST_F(TextOnCanvas, GoesOnFromItsPosition) {
    // Measured before textExtra is set, so the expected end adds the extra space itself: 2
    // characters times 3 is 6.
    int width = canvas.TextExtent("ab").width;
    canvas.state.textAlign = kAlignUpdatePosition;
    canvas.state.textExtra = 3;
    canvas.MoveTo({10, 10});
    // With kAlignUpdatePosition the point given here is ignored; the text starts at the current
    // position (10, 10) and leaves it at its end.
    canvas.TextOut({0, 0}, "ab");
    EXPECT_EQ(canvas.state.position, Point(10 + width + 6, 10));
    EXPECT_EQ(Cell().right, 10 + width + 6);
}

TEST_F(TextOnCanvas, StaysInsideTheClip) {
    Region changes;
    surface.ReportChangesTo(&changes);
    canvas.IntersectClip({12, 12, 60, 20});
    canvas.TextOut({10, 10}, "Wide text that is cut");
    EXPECT_EQ(Cell(), Rect(12, 12, 60, 20));
    // The reported change must be cut to the clip too, not cover the whole text.
    EXPECT_EQ(changes.Bounds(), Rect(12, 12, 60, 20));
    // Both texts lie wholly outside the clip, one far to the left and the other starting far to
    // the right, and must leave the cell as it was.
    canvas.TextOut({-32000, 10}, "far away");
    canvas.TextOut({32000, 10}, std::string(5000, 'W'));
    canvas.TextOut({10, 10}, "x", {20, 14, 40, 90}, true);
    // The last pixel that the opaque rectangle and the clip share: the rectangle ends at column
    // 40, the clip at row 20.
    EXPECT_EQ(surface.ColorAt(39, 19), kPaper);
    EXPECT_EQ(Cell(), Rect(12, 12, 60, 20));
}

TEST_F(TextOnCanvas, UnderlineRunsAcrossBlanks) {
    FontRequest request = Request("Arial", -16);
    request.underline = true;
    canvas.state.font = GetFont(request);
    // Without a background, and with blanks that have no ink of their own, the underline is all
    // that paints.
    canvas.state.backMode = BackMode::kTransparent;
    canvas.TextOut({10, 10}, "     ");
    EXPECT_EQ(AreaOf(surface, kInk).width(), canvas.TextExtent("     ").width);
    EXPECT_EQ(AreaOf(surface, kInk).height(), 1);
    // 10 + ascent is the first row below the baseline; the line has to lie lower still.
    EXPECT_GT(AreaOf(surface, kInk).top, 10 + canvas.state.font->metrics().ascent);
}

TEST_F(TextOnCanvas, GrowsWithTheMapping) {
    canvas.state.font = GetFont(Request("Arial", -16));
    Size plain = canvas.TextExtent("Hello");
    // One logical unit now covers three pixels. TextExtent answers in logical units and so stays
    // about the same, while the drawn cell grows threefold; the tolerances allow for glyph widths
    // that do not scale exactly.
    canvas.state.viewportSize = {3, 3};
    Size scaled = canvas.TextExtent("Hello");
    EXPECT_NEAR(scaled.width, plain.width, 4);
    canvas.TextOut({5, 5}, "Hello");
    EXPECT_NEAR(Cell().width(), 3 * plain.width, 10);
}
