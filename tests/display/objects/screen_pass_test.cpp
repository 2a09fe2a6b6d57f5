/*
 * Checks that updating just the invalidated parts of the window gives the same picture as drawing
 * it all again. The fixture attaches a window and works on the display list that the whole program
 * shares: a test changes objects, invalidates their areas, runs an update and reads the window's
 * pixels back. Further tests cover how nearby areas are merged, what a transition callback
 * receives, and how a group of shapes is saved and restored.
 */
#include "player/display/objects/screen_pass.h"

#include <random>

#include "player/display/objects/group_object.h"
#include "player/display/objects/shape_objects.h"
#include "tests/platform/window_fixture.h"

namespace player {
namespace {

using platform::Rgb;

std::vector<Rect> Merged(std::initializer_list<Rect> rects) {
    RList list;
    for (const Rect& rect : rects) list.AddRect(rect);
    list.Coalesce();
    return {list.rects().begin(), list.rects().end()};
}

TEST(UpdateList, MergesWhatLiesWithinTwentyPixels) {
    // From 10 to 29 the gap is 19 and the two areas become one; from 40 to 60 it is exactly 20 and
    // they stay apart.
    EXPECT_EQ(Merged({{0, 0, 10, 10}, {29, 0, 40, 10}, {60, 0, 70, 10}}),
              (std::vector<Rect>{{0, 0, 40, 10}, {60, 0, 70, 10}}));
    // The last one bridges the two before it.
    EXPECT_EQ(Merged({{0, 0, 10, 10}, {60, 0, 70, 10}, {25, 0, 45, 10}}),
              (std::vector<Rect>{{0, 0, 70, 10}}));
}

class ScreenPass : public platform::WindowTest {
 protected:
    ScreenPass() { ScreenAttachWindow(Make({20, 30, 200, 150})); }
    // The list, the attached window, the scroll origin and the buffer mode outlive the fixture, so
    // they are put back here for the next test.
    ~ScreenPass() override {
        list.Clear();
        ScreenDetachWindow();
        ScreenSetScrollOrigin({});
        SetScreenBufferMode(3);
    }

    DisplayObjectPtr Add(DisplayObjectPtr object, DrawPass pass, const DisplayObject* before = nullptr) {
        object->pass = pass;
        list.Insert(object, before);
        object->InvalidateSelf();
        return object;
    }
    // Without a pen the block has no outline, so its pixels show the fill colour right up to the
    // edge.
    static DisplayObjectPtr Block(const Rect& rect, Color color) {
        return MakeShapeObject(ShapeKind::kRectangle, {.fillForeground = color, .penOn = false},
                               rect.origin(), {rect.right, rect.bottom});
    }
    // Brings the window up to date first, then returns its pixels row by row, so two results can
    // be compared as a whole.
    static std::vector<Color> Shown() {
        ScreenUpdateNow();
        Canvas window = *ScreenGetDC();
        std::vector<Color> pixels;
        for (int y = 0; y < 150; ++y) {
            for (int x = 0; x < 200; ++x) pixels.push_back(window.PixelAt(x, y));
        }
        return pixels;
    }

    DisplayList& list = PresentationDisplayList();
};

// Inverting shapes show up whatever is drawn twice.
TEST_F(ScreenPass, AfterAnyChangesShowsWhatAWholeRedrawWould) {
    for (int mode : {3, 2, 1}) {
        SetScreenBufferMode(mode);
        // Seeding with the mode makes a failing step come up again on the next run.
        std::mt19937 random(static_cast<unsigned>(mode));
        auto below = [&](size_t limit) { return static_cast<int>(random() % limit); };
        // Points run from -10 to 209 across and from -10 to 159 down, so shapes can reach over the
        // edges of the 200 by 150 pixels that are compared.
        auto anyPoint = [&] { return Point(below(220) - 10, below(170) - 10); };
        // Without a buffer for each pass, only the order of the list counts.
        auto anyPass = [&] { return mode == 3 && below(2) == 0 ? kMiddlePass : kBottomPass; };
        auto anyObject = [&] { return list.objects()[static_cast<size_t>(below(list.objects().size()))]; };
        auto anyShape = [&] {
            DrawStyle style = {.mode = below(2) == 0 ? InkMode::kInverse : InkMode::kOpaque,
                               .lineEnds = kArrowAtEnd,
                               .fillForeground = static_cast<Color>(below(0xFFFFFF))};
            return MakeShapeObject(static_cast<ShapeKind>(below(3)), style, anyPoint(), anyPoint());
        };
        for (int step = 0; step < 200; ++step) {
            // Below five objects the step always adds one. The other changes therefore find a list
            // that is not empty, which anyObject needs because it takes a remainder by the list's
            // size.
            int change = list.objects().size() < 5 ? 0 : below(7);
            if (change == 0) {
                auto group = std::make_shared<GroupObject>();
                group->pass = anyPass();
                group->AddMember(anyShape());
                Add(group, group->pass, list.empty() ? nullptr : anyObject().get());
            } else if (DisplayObjectPtr object = anyObject(); change == 1) {
                MarkObjectErased(*object);
            } else if (change == 5) {
                DisplayObjectPtr shape = anyShape();
                // The cast holds because change 0 is the one place that adds to the list, and it
                // adds groups. The new member invalidates its own area, as adding it is a separate
                // step.
                static_cast<GroupObject&>(*object).AddMember(shape);
                shape->InvalidateSelf();
            } else if (change == 6) {
                auto members = object->members()->objects();
                MarkObjectErased(*members[static_cast<size_t>(below(members.size()))]);
            } else if (change == 2) {
                list.MoveDisplayObject(*object, anyObject().get());
            } else if (change == 3) {
                object->SetPass(anyPass());
            } else {
                object->TakeNatural();
                // The area is invalidated before the move and again after it: the first call
                // uncovers what lay under the old place, the second draws the object at the new
                // one.
                object->InvalidateBelow();
                object->SetBounds(object->bounds.Offset(below(41) - 20, below(41) - 20));
                object->InvalidateBelow();
            }
            std::vector<Color> partly = Shown();
            // Invalidating the whole client area from the bottom pass up forces a full redraw. If
            // the change above left some area unmarked, the two pictures differ.
            ScreenInvalidateRect(ClientRect(), kBottomPass);
            ASSERT_TRUE(partly == Shown()) << "mode " << mode << ", step " << step << ", change " << change;
        }
        list.Clear();
    }
}

TEST_F(ScreenPass, ComposesOnlyWhatChangedAndHandsItToTheTransition) {
    constexpr Color kRed = Rgb(255, 0, 0), kBlue = Rgb(0, 0, 255), kScribble = Rgb(1, 2, 3);
    ScreenSetScrollOrigin({0, 20});
    // The blue block goes into the list first but belongs to the window pass, so it still lies
    // over the red one. With the scroll origin at (0, 20), a block at y = 30 shows at y = 10 in
    // the window.
    Add(Block({40, 40, 60, 60}, kBlue), kWindowPass);
    DisplayObjectPtr under = Add(Block({30, 30, 70, 70}, kRed), kBottomPass);
    ScreenUpdateNow();
    Canvas window = platform::WindowCanvas(ScreenWindow());
    EXPECT_EQ(window.PixelAt(35, 15), kRed);
    EXPECT_EQ(window.PixelAt(50, 30), kBlue);

    // This pixel is set on the window itself, behind the display list's back and outside the
    // changed area. It survives only if the update leaves the rest of the window alone.
    window.SetPixel(150, 100, kScribble);
    MarkObjectErased(*under);
    Rect revealed;
    ScreenUpdateNow([&](const RList& areas, Canvas& picture, Canvas& target) {
        revealed = areas.Bounds();
        // The callback has to copy the picture to the target itself. The areas are in the
        // coordinates of the objects, before scrolling, and both canvases take them as they are.
        target.Blt(revealed, picture, revealed.origin());
        ScreenUpdateNow();                                  // ignored
        ScreenInvalidateRect({0, 20, 5, 25}, kWindowPass);  // not lost
    });
    EXPECT_EQ(revealed, Rect(30, 30, 70, 70));
    EXPECT_EQ(window.PixelAt(35, 15), platform::kWhite);
    EXPECT_EQ(window.PixelAt(50, 30), kBlue);
    EXPECT_EQ(window.PixelAt(150, 100), kScribble);
    // The update has taken the erased object out of the list; the blue block remains.
    EXPECT_EQ(list.objects().size(), 1u);
    EXPECT_TRUE(UpdatePending());
}

TEST(SavedObjects, ComeBackAsTheyWereOrNotAtAll) {
    StartShapeObjects();
    GroupObject group;
    // The line runs from top right to bottom left. Its bounds alone would not tell which diagonal
    // it is, so the hit tests below try (80, 20) on the line and (20, 20) on the other diagonal.
    group.AddMember(MakeShapeObject(ShapeKind::kLine, {.penWidth = 3, .penHeight = 3}, {90, 10}, {10, 90}));
    ByteWriter out;
    group.Save(out);

    GroupObject restored;
    ByteReader in(out.bytes());
    ASSERT_TRUE(restored.Restore(in));
    EXPECT_EQ(restored.bounds, group.bounds);
    EXPECT_TRUE(restored.HitTest({80, 20}));
    EXPECT_FALSE(restored.HitTest({20, 20}));

    // Each shorter beginning of the saved bytes, from none to all but the last, must be refused.
    for (size_t size = 0; size < out.size(); ++size) {
        ByteReader cut(std::span(out.bytes()).first(size));
        EXPECT_FALSE(GroupObject().Restore(cut)) << size;
    }
}

}  // namespace
}  // namespace player
