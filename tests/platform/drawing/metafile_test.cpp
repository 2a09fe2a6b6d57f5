/*
 * Builds Windows metafiles from lists of records, plays them on a white canvas of 100 by 100
 * pixels and looks at where a colour lands. Stored turns the records into bytes,
 * Metafile::FromBytes parses them, and Play draws them through OnWhite, after which BoundsOf
 * measures the result. The last test goes the other way: it draws through a MetafileRecorder and
 * expects the finished metafile to give the same pixels as drawing directly.
 */
#include "platform/drawing/metafile.h"

#include <gtest/gtest.h>

#include <functional>

#include "platform/drawing/metafile_recorder.h"

namespace platform {
namespace {

using enum MetaKind;

constexpr Color kRed = Rgb(255, 0, 0), kBlue = Rgb(0, 0, 255);

// One record before it is stored. The words are its parameters in the order of the file, which for
// most calls is the reverse of the call's: a clip is bottom, right, top, left. A size other than 0
// replaces the true one, to make damaged records.
struct Record {
    MetaKind kind;
    std::vector<int> words;
    int size = 0;  // 0: the true one
};

std::vector<uint8_t> Stored(const std::vector<Record>& records) {
    // The header takes nine words. The totals after the version stay 0, so the parser has to
    // manage without them.
    std::vector<int> words = {1, 9, 0x300, 0, 0, 0, 0, 0, 0};
    for (const Record& record : records) {
        // Sizes count words and include the record's own head, two words of size and one of kind:
        // a record with one parameter has size 4.
        const int size = record.size != 0 ? record.size : 3 + static_cast<int>(record.words.size());
        words.insert(words.end(), {size, 0, static_cast<int>(record.kind)});
        words.insert(words.end(), record.words.begin(), record.words.end());
    }
    std::vector<uint8_t> bytes;
    // Words are stored low byte first, and negative ones in two's complement: -200 becomes 38 FF.
    for (int word : words)
        bytes.insert(bytes.end(), {static_cast<uint8_t>(word), static_cast<uint8_t>(word >> 8)});
    return bytes;
}

Surface OnWhite(const std::function<void(Canvas&)>& draw) {
    Surface surface(100, 100, 32);
    Canvas canvas(surface);
    canvas.FillRect(surface.bounds(), kWhite);
    // Window and viewport are equal, so one unit is one pixel until a record changes the mapping.
    canvas.state.windowSize = canvas.state.viewportSize = {100, 100};
    draw(canvas);
    return surface;
}

// value() throws when the bytes are refused, so a record list that should parse cannot pass
// unnoticed as an empty picture.
Surface Played(const std::vector<Record>& records) {
    return OnWhite([&](Canvas& canvas) { Metafile::FromBytes(Stored(records)).value().Play(canvas); });
}

Rect BoundsOf(const Surface& surface, Color color) {
    Rect bounds;
    for (int y = 0; y < surface.height(); ++y) {
        for (int x = 0; x < surface.width(); ++x) {
            if (surface.ColorAt(x, y) == color) bounds = Union(bounds, {x, y, x + 1, y + 1});
        }
    }
    return bounds;
}

// The words are the style, the colour with its low word first, and the hatch; 255 in the low word
// is pure red.
const Record kRedBrush = {kCreateBrush, {0, 255, 0, 0}};
// Objects are known by the place they took when created, so this works as long as the brush is the
// first one made.
const Record kSelectFirst = {kSelectObject, {0}};
// The first two words are the operation 0x00F00021, low word first, which copies the brush to the
// target.
Record Paints(int x, int y, int width, int height) { return {kPatBlt, {0x21, 0xF0, height, width, y, x}}; }

TEST(MetafileTest, RecordsPaintWhereTheyShould) {
    const Record square = Paints(10, 10, 20, 20);
    // Each case gives records and the bounds of the red they must leave, empty for none. In the
    // upside-down window, the origin is y 200 and the size 50 by -200: x from 10 to 30 doubles to
    // 20 to 60, while y 10 becomes (10 - 200) * 100 / -200 = 95 and y 30 becomes 85. With a
    // viewport of 9000 the frame still decides the scale, so a window of 50 just doubles the
    // square.
    const struct {
        const char* what;
        std::vector<Record> records;
        Rect red;
    } kCases[] = {
        {"the frame is the window", {square}, {10, 10, 30, 30}},
        {"a window upside down",
         {{kSetWindowOrigin, {200, 0}}, {kSetWindowSize, {-200, 50}}, square},
         {20, 85, 60, 95}},
        {"a viewport of its own",
         {{kSetWindowSize, {50, 50}}, {kSetViewportSize, {9000, 9000}}, square},
         {20, 20, 60, 60}},
        {"a window of no size", {{kSetWindowSize, {0, 0}}, square}, {10, 10, 30, 30}},
        {"a clip", {{kIntersectClip, {20, 25, 0, 0}}, square}, {10, 10, 25, 20}},
        {"saved state",
         {{kSaveState, {}}, {kIntersectClip, {}}, {kOffsetWindow, {5, 5}}, {kRestoreState, {-1}}, square},
         {10, 10, 30, 30}},
        {"palettes take places, and free ones are used again",
         {{kCreatePalette, {0x300, 1, 255, 0}},
          {kCreateBrush, {}},
          {kSelectObject, {2}},
          {kDeleteObject, {0}},
          {kSelectPalette, {1}},
          {kCreateBrush, {0, 0, 0x100, 0}},
          kSelectFirst,
          square},
         {10, 10, 30, 30}},
        {"a copy without a bitmap", {{kDibBitBlt, {0x21, 0xF0, 0, 0, 0, 4, 3, 2, 1}}}, {1, 2, 4, 6}},
        {"a flood up to a colour",
         {{kPolyline, {5, 10, 10, 30, 10, 30, 40, 10, 40, 10, 10}}, {kFloodFill, {0, 0, 20, 20}}},
         {11, 11, 30, 40}},
        {"a flood over a colour, within a clip",
         {{kPatBlt, {0x42, 0, 20, 20, 10, 10}},
          {kIntersectClip, {25, 99, 5, 5}},
          {kExtFloodFill, {1, 0, 0, 20, 20}}},
         {10, 10, 30, 25}},
        {"a flood that begins on its border", {{kFloodFill, {0xFFFF, 0xFF, 20, 20}}}, {}},
        {"the frame of a region, seen along its right edge",
         {{kCreateRegion, {0, 6, 0, 0, 0, 1, 2, 10, 10, 30, 40, 2, 10, 40, 10, 30, 2}},
          {kIntersectClip, {38, 99, 12, 13}},
          {kFrameRegion, {1, 0, 2, 3}}},
         {27, 12, 30, 38}},
        {"a bitmap of places in the palette",
         {{kCreatePalette, {0x300, 2, 0, 255, 255, 0}},
          {kSelectPalette, {1}},
          {kStretchDib,
           {0x20, 0xCC, 1,    1, 2, 0, 0, 5, 20, 10, 10,  // operation, table, source, target
            40,   0,    2,    0, 1, 0, 1, 1, 0,  0,  0,  0, 0, 0, 0, 0, 0, 0, 0, 0,  // 2 x 1 of 1 bit
            1,    0,    0x80, 0}}},
         {20, 10, 30, 15}},
        {"a clip that moves",
         {{kIntersectClip, {30, 30, 10, 10}}, {kOffsetClip, {5, -5}}, Paints(0, 0, 99, 99)},
         {5, 15, 25, 35}},
        {"changed entries of the palette",
         {{kCreatePalette, {0x300, 2, 0, 0, 0, 0}},
          {kSelectPalette, {1}},
          {kResizePalette, {3}},
          {kSetPaletteEntries, {2, 1, 255, 0}},
          {kCreateBrush, {0, 2, 0x100, 0}},
          {kSelectObject, {2}},
          square},
         {10, 10, 30, 30}},
        {"a display's own bitmap of true colours",
         {{kBitBlt, {0x20, 0xCC, 0, 0, 1, 2, 10, 10, 0, 2, 1, 6, 0x1801, 0, 0xFF, 0, 0xFF}}},
         {10, 10, 11, 11}},
        {"a display's own mask, in the colours for text and ground",
         {{kSetTextColor, {255, 0}},
          {kStretchBlt, {0x20, 0xCC, 1, 2, 0, 0, 5, 20, 10, 10, 0, 2, 1, 2, 0x0101, 0x80}}},
         {20, 10, 30, 15}},
        {"a record that is too short ends it", {{kSaveState, {}, 2}, square}, {}},
        {"so does one that passes the end", {{kPatBlt, square.words, 10}}, {}},
    };
    for (const auto& each : kCases) {
        // The red brush takes place 0 in each case, so the objects that a case creates are counted
        // from 1, unless it frees a place first.
        std::vector<Record> records = {kRedBrush, kSelectFirst};
        records.insert(records.end(), each.records.begin(), each.records.end());
        EXPECT_EQ(BoundsOf(Played(records), kRed), each.red) << each.what;
    }
    EXPECT_FALSE(Metafile::FromBytes(std::vector<uint8_t>(40, 'x')));
    // A part that is drawn again shows the same as the whole.
    const Surface part = OnWhite([&](Canvas& canvas) {
        // This clip belongs to the caller. The metafile's own clip moves from (10, 10, 30, 30) to
        // (5, 15, 25, 35) and is then cut by the caller's, which must not move along; otherwise
        // the red would end up elsewhere.
        canvas.IntersectClip({5, 15, 20, 25});
        Metafile::FromBytes(Stored({kRedBrush,
                                    kSelectFirst,
                                    {kIntersectClip, {30, 30, 10, 10}},
                                    {kOffsetClip, {5, -5}},
                                    Paints(0, 0, 99, 99)}))
            ->Play(canvas);
    });
    EXPECT_EQ(BoundsOf(part, kRed), Rect(5, 15, 20, 25));
}

TEST(MetafileTest, TheFillModeDecidesAboutTheMiddleOfAStar) {
    // The star's lines wind twice around its middle. Counting crossings gives an even number there
    // and leaves it white; the winding rule fills it.
    const Record star = {kPolygon, {5, 50, 0, 80, 90, 0, 35, 99, 35, 20, 90}};
    EXPECT_EQ(Played({kRedBrush, kSelectFirst, star}).ColorAt(50, 50), kWhite);
    EXPECT_EQ(Played({kRedBrush, kSelectFirst, {kSetFillMode, {kMetaWinding}}, star}).ColorAt(50, 50), kRed);
}

TEST(MetafileTest, TextTurnsAroundItsPoint) {
    // Angles are in tenths of a degree, so 900 is a quarter turn anticlockwise. Around (50, 50)
    // this takes column x to row 100 - x and row y to column y, which gives the rectangle expected
    // below.
    auto inkAt = [](int angle) {
        return BoundsOf(
            Played({{kCreateFont, {-16, 0, angle}}, kSelectFirst, {kTextOut, {4, 0x4848, 0x4848, 50, 50}}}),
            kBlack);
    };
    const Rect level = inkAt(0);
    ASSERT_FALSE(level.empty());
    EXPECT_EQ(inkAt(900), Rect(level.top, 100 - level.right, level.bottom, 100 - level.left));
}

TEST(MetafileTest, JustifiedTextHasWiderBlanks) {
    const Record text = {kTextOut, {5, 0x2048, 0x2048, 0x48, 50, 5}};  // "H H H"
    auto inkOf = [&](const std::vector<Record>& records) { return BoundsOf(Played(records), kBlack); };
    const Rect plain = inkOf({text});
    // Nine extra pixels are shared by two blanks. They do not divide evenly, yet the text must
    // grow by the full 9, so the remainder may not be lost.
    EXPECT_EQ(inkOf({{kSetTextJustification, {2, 9}}, text}),
              Rect(plain.left, plain.top, plain.right + 9, plain.bottom));
}

TEST(MetafileTest, WhatIsRecordedPlaysToTheSamePixels) {
    // Runs unchanged on both the recorder's canvas and a real one. It sets its state before the
    // drawing that needs it, so the recorder has to notice changes of pen, brush, mode and clip by
    // itself.
    auto draw = [](Canvas& canvas) {
        Canvas::State& state = canvas.state;
        state.windowOrigin = {-3, -2};
        state.pen = {PenStyle::kSolid, 3, kBlue};
        state.brush = Brush::Pattern({1, 2, 4, 8, 16, 32, 64, 255});
        state.textColor = kRed;
        canvas.ExcludeClip({20, 20, 30, 30});
        canvas.Ellipse({0, 0, 60, 40});
        state.brush = Brush::Solid(kRed);
        canvas.RoundRect({50, 50, 90, 90}, {20, 10});
        // From here on the result depends on the pixels beneath, so shapes that are missing, moved
        // or out of order show up in the comparison.
        state.drawMode = DrawMode::kXor;
        canvas.Pie({30, 30, 80, 80}, {80, 55}, {40, 30});
        canvas.Polygon(std::vector<Point>{{0, 90}, {30, 60}, {40, 95}});
        canvas.LineTo({90, 20});
        canvas.InvertRect({70, 0, 80, 60});
        canvas.TextOut({5, 45}, "Odd");
        Surface picture(4, 4, 1);
        picture.SetPixelAt(1, 2, 1);
        // The target runs from right to left, which mirrors the picture, and the source reaches
        // one pixel past its right and bottom edges.
        canvas.StretchBlt({96, 0, 84, 12}, picture, {1, 1, 5, 5});
    };
    // The same size as the surface in OnWhite, so recorded units play back as single pixels.
    MetafileRecorder recorder({100, 100});
    draw(recorder.canvas());
    const Metafile metafile = recorder.Finish();
    const Surface played = OnWhite([&](Canvas& canvas) { metafile.Play(canvas); });
    EXPECT_TRUE(MakeDib(played, 24) == MakeDib(OnWhite(draw), 24));
}

}  // namespace
}  // namespace platform
