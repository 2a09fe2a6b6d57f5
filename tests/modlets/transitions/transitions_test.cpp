/*
 * Runs the transitions of the catalog between two marked pictures and checks pixel by pixel what
 * the screen shows. Cue makes the screen and the new picture, finds the transition by its title in
 * the registry and prepares an actor; Continue then moves it on, and Finish ends it. The colour of
 * a pixel tells which picture it is from and where it lay there, so a shifted, missing or stray
 * pixel can be found.
 */
#include "modlets/transitions/catalog.h"
#include "player/host/services/change_collector.h"
#include "player/host/services/graphics_context.h"
#include "tests/modlets/modlet_fixture.h"

using namespace platform;
using namespace player;
using transitions::kCatalog;

namespace {

// Each pixel tells its picture and where it came from.
constexpr int kOld = 0, kNew = 255;
// Red holds the mark, green the column and blue the row. A colour part ends at 255, so places are
// told apart up to 256 pixels; the widest area of the size test needs 200 + 14.
Surface Marked(int mark, Size size) {
    Surface surface(size.width, size.height, 32);
    for (int y = 0; y < size.height; ++y) {
        for (int x = 0; x < size.width; ++x) surface.SetPixelAt(x, y, surface.ValueOf(Rgb(mark, x, y)));
    }
    return surface;
}

class TransitionsTest : public ModletTest {
 protected:
    // The area lies this far inside the screen on all sides, so that drawing outside it changes
    // pixels which are counted.
    static constexpr int kMargin = 7;
    TransitionsTest() { StartWith({"Palvesk"}); }

    void Cue(std::string_view title, Size size, int chunk, int duration = 2000) {
        const Size whole = {size.width + 2 * kMargin, size.height + 2 * kMargin};
        EXPECT_EQ(CreateBitmapContext(session_->callback(), Marked(kOld, whole), screen_.Out()),
                  ZelError::kOk);
        EXPECT_EQ(CreateBitmapContext(session_->callback(), Marked(kNew, whole), picture_.Out()),
                  ZelError::kOk);
        area_ = Rect(0, 0, size.width, size.height).Offset(kMargin, kMargin);
        // Setting only these two puts the elapsed time back to its default for the new run.
        params_ = {chunk, duration};
        ZelRef<IZelMMXAsset> asset;
        // EntryOf gives null for a title that is not registered. A failed ASSERT leaves only Cue,
        // not the test that called it.
        ASSERT_EQ(session_->registry().GetSavedInstance(EntryOf(title), nullptr, asset.OutAny()),
                  ZelError::kOk);
        ASSERT_EQ(asset->NewXActor(actor_.OutAny()), ZelError::kOk);
        ASSERT_EQ(actor_->Cue(screen_.get(), picture_.get(), ZelRectFrom(area_), params_), ZelError::kOk);
    }
    // The default says that all the time has passed, so a step is due whatever the duration.
    bool Continue(int elapsed = INT32_MAX) {  // false when it is done
        int32_t done = 0;
        params_.elapsed = elapsed;
        EXPECT_EQ(actor_->Continue(screen_.get(), picture_.get(), ZelRectFrom(area_), params_, &done),
                  ZelError::kOk);
        return done == 0;
    }
    void Finish() {
        EXPECT_EQ(actor_->Finish(screen_.get(), picture_.get(), ZelRectFrom(area_), params_), ZelError::kOk);
    }
    void RunHalf() {
        // Small steps of time up to and including the half, so that no step of the transition is
        // skipped.
        for (int time = 0; time <= params_.duration / 2; time += 2) Continue(time);
    }

    RegistryEntry* EntryOf(std::string_view title) {
        RegistryEntry* found = nullptr;
        session_->registry().VisitEntries([&](RegistryEntry& entry) {
            if (entry.GetText("displayNameString") == title) found = &entry;
        });
        return found;
    }
    const Surface& Screen() const {
        ZelGCDescriptor held;
        (void)screen_->GetDescriptor(&held);
        return held.dc->surface();
    }
    // The pixel of the area shows that of the picture which lay at `from`.
    bool Shows(Point at, int mark, Point from) const {
        // Both points count from the corner of the area, so both get the margin.
        return Screen().ColorAt(at.x + kMargin, at.y + kMargin) ==
               Rgb(mark, from.x + kMargin, from.y + kMargin);
    }
    // Counts over the whole screen, margin included, the pixels of one picture that lie where they
    // lay in it.
    int CountInPlace(int mark) const {
        int count = 0;
        for (int y = 0; y < Screen().height(); ++y) {
            for (int x = 0; x < Screen().width(); ++x) count += Screen().ColorAt(x, y) == Rgb(mark, x, y);
        }
        return count;
    }

    ZelRef<IZelMMGC> screen_, picture_;
    ZelRef<IZelMMTransitionActor> actor_;
    Rect area_;
    TransitionParams params_;
};

TEST_F(TransitionsTest, EntriesNameOnlyWhatCanBeChosen) {
    EXPECT_EQ(session_->registry().AllEntries().size(), std::size(kCatalog));
    const RegistryEntry &bits = *EntryOf("Dissolve, Bits Fast"), &pixels = *EntryOf("Dissolve, Pixels");
    EXPECT_EQ(bits.GetText(kZelKeySymbolString), "plMqlTransDissolveBitsFast");
    EXPECT_EQ(bits.GetLong("transID"), 14);
    EXPECT_EQ(bits.GetLong("transitionDefaultChunkSize"), 8);
    // An entry leaves out the default for what its transition does not let one choose: here the
    // duration, below the chunk size.
    EXPECT_EQ(bits.Find("transitionDefaultDuration"), nullptr);
    EXPECT_EQ(pixels.Find("transitionDefaultChunkSize"), nullptr);
    EXPECT_EQ(pixels.GetLong("transitionDefaultDuration"), 2000);
}

TEST_F(TransitionsTest, EachEndsWithTheNewPictureAndTouchesNothingElse) {
    for (const auto& transition : kCatalog) {
        // The sizes include an empty area, single pixels and lines, and sides that the chunks do
        // not divide. A chunk may also be 0 or larger than the area.
        for (const Size size : {Size{0, 5}, {1, 1}, {2, 1}, {200, 1}, {3, 97}, {101, 67}, {64, 64}}) {
            for (const int chunk : {0, 3, 16, 128, 1000}) {
                SCOPED_TRACE(testing::Message()
                             << transition.title << " " << size.width << "x" << size.height << " " << chunk);
                Cue(transition.title, size, chunk);
                // The limit turns a transition that never ends into a failure.
                for (int steps = 0; Continue(); ++steps) ASSERT_LT(steps, 1000);
                Finish();
                const int inside = size.width * size.height;
                ASSERT_EQ(CountInPlace(kNew), inside);
                // What is outside the area must still be the old picture, at its old place.
                ASSERT_EQ(CountInPlace(kOld), Screen().width() * Screen().height() - inside);
            }
        }
    }
}

// The last copy would hide a family that leaves holes.
TEST_F(TransitionsTest, FamiliesDoTheirWorkBeforeTheLastCopy) {
    for (const auto& transition : kCatalog) {
        const bool isZoom =
            transition.family == transitions::kZoomOpen || transition.family == transitions::kZoomClose;
        Cue(transition.title, {96, 72}, 2);
        while (Continue()) {
        }
        // Finish is not called here. A zoom has brought no new pixel by then, and the sum below
        // shows that it left the old picture whole: 110 * 86 is the area with its margins.
        EXPECT_EQ(CountInPlace(kNew), isZoom ? 0 : 96 * 72) << transition.title;
        EXPECT_EQ(CountInPlace(kNew) + CountInPlace(kOld), 110 * 86) << transition.title;
    }
}

TEST_F(TransitionsTest, HalfWayEachSlideStandsWhereItsNameSays) {
    // Each case gives a point on the screen and the point of the picture seen there, for both
    // pictures. At half time an edge across 100 x 60 stands near column 50 or row 30. A wipe moves
    // neither picture; in "Push Up" row 30 shows row 0 of the new one, and row 0 shows row 30 of
    // the old.
    const struct {
        const char* title;
        Point newAt, newFrom, oldAt, oldFrom;
    } cases[] = {
        {"Wipe Left", {50, 0}, {50, 0}, {49, 0}, {49, 0}},
        {"Wipe Down", {0, 29}, {0, 29}, {0, 30}, {0, 30}},
        {"Reveal Up-Right", {51, 0}, {51, 0}, {52, 29}, {52, 29}},
        {"Cover Right", {0, 0}, {50, 0}, {50, 0}, {50, 0}},
        {"Cover Down-Left", {48, 0}, {0, 30}, {48, 30}, {48, 30}},
        {"Push Up", {3, 30}, {3, 0}, {3, 0}, {3, 30}},
        {"Push Right", {49, 3}, {99, 3}, {99, 3}, {49, 3}},
        {"Push Left", {50, 3}, {0, 3}, {0, 3}, {50, 3}},
    };
    for (const auto& each : cases) {
        Cue(each.title, {100, 60}, 5);
        RunHalf();
        EXPECT_TRUE(Shows(each.newAt, kNew, each.newFrom)) << each.title;
        EXPECT_TRUE(Shows(each.oldAt, kOld, each.oldFrom)) << each.title;
    }
}

TEST_F(TransitionsTest, StepsComeWhenDueAndTheFirstTakesTheRest) {
    Cue("Wipe Right", {100, 50}, 16);
    // After 100 of 2000 ms the first of the six steps is not yet due.
    Continue(100);
    EXPECT_EQ(CountInPlace(kNew), 0);
    // Steps are 16 wide and the first takes the rest as well: 100 - 5 * 16 = 20.
    for (const int width : {20, 36, 52, 68, 84, 100}) {
        EXPECT_TRUE(Continue());
        EXPECT_EQ(CountInPlace(kNew), width * 50);
    }
    // The end is told only by the call after the last step, and that call needs no time to have
    // passed.
    EXPECT_FALSE(Continue(0));

    // With less time the steps must be larger, so the first one covers more columns.
    for (const auto& [duration, width] : {std::pair{2000, 14}, {100, 108}}) {  // the second plans with 250 ms
        Cue("Wipe Right", {640, 1}, 2, duration);
        Continue();
        EXPECT_EQ(CountInPlace(kNew), width);
    }
}

TEST_F(TransitionsTest, DissolvesKeepTheirOrder) {
    Cue("Dissolve, Boxy Squares", {3, 2}, 1);
    int count = 0;
    // Two squares of one pixel change at each step, in an order that must stay the same from run
    // to run.
    for (const auto& [first, second] :
         {std::pair<Point, Point>{{0, 0}, {2, 1}}, {{1, 1}, {0, 1}}, {{2, 0}, {1, 0}}}) {
        Continue();
        EXPECT_TRUE(Shows(first, kNew, first) && Shows(second, kNew, second));
        EXPECT_EQ(CountInPlace(kNew), count += 2);
    }
    Cue("Dissolve, Patterns", {16, 16}, 2);
    // Cue itself draws the first level. Each level adds 4 of the 256 pixels, so after 31 more it
    // is 4 * 32 = 128, half of them; the points tried all have an even sum of column and row.
    EXPECT_EQ(CountInPlace(kNew), 4);
    for (int level = 1; level <= 31; ++level) Continue();
    for (const Point at : {Point(0, 0), {1, 1}, {2, 0}, {5, 7}}) EXPECT_TRUE(Shows(at, kNew, at));
    EXPECT_EQ(CountInPlace(kNew), 128);
}

}  // namespace
