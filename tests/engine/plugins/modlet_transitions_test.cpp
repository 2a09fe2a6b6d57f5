/*
 * Runs transitions that modlets provide, first in the real program and then by calling the
 * player's own transition code. The played pieces are shot halfway through, when old and new
 * picture must share the window. For the failing case a small asset is registered in a session of
 * its own and put in the place of a known transition. Its actor writes each call into a shared
 * string, which the test compares at the end together with the picture that was left.
 */
#include "modlets/framework/asset.h"
#include "player/display/transitions/transitions.h"
#include "player/host/host.h"
#include "player/host/registry/instance.h"
#include "player/host/registry/player_classes.h"
#include "player/host/registry/session.h"
#include "player/host/runtime/plain_object.h"
#include "player/store/icons/icon_items.h"
#include "tests/display/open_piece.h"
#include "tests/engine/played_piece.h"
#include "tests/platform/test_screen.h"

using namespace player;

namespace {

constexpr uint32_t kRed = 0xFF0000, kWhite = 0xFFFFFF;

TEST(ModletTransitions, AJumpBringsTheOtherPieceThroughOne) {
    PlayedPiece piece(R"(
piece "From"
    modlet_transition "Wipe Down"
    transition_time = "4"
display "Red"
    rectangle 0,0 200,200 fill red
wait "A moment"
    time = "1"
calculation "Jump"
    script
        JumpFile("OTHER")
)");
    piece.Add("OTHER.Q6R", R"(
piece "To"
display "Dot"
    rectangle 0,0 5,5 fill red
wait "Stay"
    ends_by_key
)");
    piece.Play("wait 2000\nshot half.png\nwait 4000\nshot end.png\n");
    // Halfway down, the top already shows the second piece's white ground while the bottom is
    // still the first one's red. The dot lies away from all the points looked at.
    EXPECT_EQ(piece.Shot("half.png").At(100, 20), kWhite);
    EXPECT_EQ(piece.Shot("half.png").At(100, 180), kRed);
    EXPECT_EQ(piece.Shot("end.png").At(100, 180), kWhite);
}

TEST(ModletTransitions, SymbolsCountInAnyCaseAndAMissingOneIsToldOnce) {
    PlayedPiece piece(R"(
piece "Names"
display "Once"
    modlet_transition "Ripple" "ripple"
    rectangle 300,0 310,10 fill red
display "Again"
    modlet_transition "Ripple" "ripple"
    rectangle 320,0 330,10 fill red
display "Wiped"
    modlet_transition "Any title" "PLMQLTRANSWIPELEFT"
    transition_time = "4"
    transition_settings = hex 01 02 03
    rectangle 0,0 200,200 fill red
wait "Stay"
    ends_by_key
)");
    piece.Play("wait 2000\nshot half.png\nwait 3000\n");
    const std::string& told = piece.output();
    EXPECT_NE(told.find("Ripple"), std::string::npos);
    // First and last place are the same, so there is one message, though two icons ask for the
    // missing transition.
    EXPECT_EQ(told.find("message"), told.rfind("message")) << told;
    const ShotPicture half = piece.Shot("half.png");
    // An icon whose transition is missing is still displayed.
    EXPECT_EQ(half.At(325, 5), kRed);
    // The wipe comes from the right, so the right half is drawn and the left is not. The symbol in
    // capitals was therefore found.
    EXPECT_EQ(half.At(150, 100), kRed);
    EXPECT_EQ(half.At(50, 100), kWhite);
}

// A transition that fails at every turn, draws nothing and keeps the window's context.
std::string calls;
// Outlives the transition on purpose, so that the test can see what became of the context.
ZelRef<IZelMMGC> keptContext;

// Lets itself be cued without complaint, so that the failures come when the transition is already
// under way.
struct FailingActor final : PlainObject<IZelMMTransitionActor> {
    static ZelError Fail(const char* call) {
        calls += call;
        return ZelError::kNoMemory;
    }
    ZelError Notify(int32_t, void*) override { return ZelError::kOk; }
    ZelError Cue(IZelMMGC* window, IZelMMGC*, const ZelRect&, const TransitionParams&) override {
        // Takes a reference of its own, which keeps the object alive after the caller has let go
        // of it.
        keptContext = ZelRef<IZelMMGC>::Share(window);
        return ZelError::kOk;
    }
    ZelError Continue(IZelMMGC*, IZelMMGC*, const ZelRect&, const TransitionParams&, int32_t*) override {
        return Fail(" continue");
    }
    ZelError Finish(IZelMMGC*, IZelMMGC*, const ZelRect&, const TransitionParams&) override {
        return Fail(" finish");
    }
};

struct FailingAsset final : ModletAsset<FailingAsset, ZelNoData> {
    using ModletAsset::ModletAsset;
    // Starts the record with the icon's four bytes of settings, which shows that they reached the
    // asset before any call to the actor. The string must have its size before the stream writes
    // into it.
    ZelError StreamInProps(IZelStream* stream) override {
        calls.resize(4);
        return stream->Read(calls.data(), 4, nullptr);
    }
    ZelError NewXActor(void** actor) override {
        *actor = static_cast<IZelMMTransitionActor*>(new FailingActor);
        return ZelError::kOk;
    }
};

constexpr ZelID kFailing = "0C1A5E10-6D0B-4F3C-9B57-2E0F7A4D8C77";
std::span<const ZelClass> FailingClasses() {
    // Static, because the span only points at the array and is used after the function has
    // returned.
    static const ZelClass classes[] = {ZelMakeClass<ZelNoData, FailingAsset>(kFailing, 1)};
    return classes;
}

TEST(ModletTransitions, OneThatFailsStillLeavesTheNewPicture) {
    const TestScreen screen;
    const OpenedPiece opened(R"(
piece "Failing"
display "Picture"
    modlet_transition "Any title" "plMqlTransWipeUp"
    transition_settings = chars "mine"
)");
    ZelSession own("");
    // The class is added before the session starts, and the failing asset is created from this
    // session below.
    ASSERT_EQ(own.AddBuiltIn(kBuiltInEntryPoints<FailingClasses>), ZelError::kOk);
    (void)own.Start();
    ZelSessionInit();
    // Swaps the instance behind the symbol that the icon names. The player then finds its
    // transition in the usual way but gets the failing asset.
    ZelGetRegistry()->VisitEntries([&](RegistryEntry& entry) {
        if (entry.GetText(kZelKeySymbolString) == "plMqlTransWipeUp")
            entry.savedInstance = ZelCreate<IUnknown>(own, kFailing);
    });

    platform::Surface shown(4, 4, 32), next(4, 4, 32);
    platform::Canvas window(shown), picture(next);
    picture.FillRect(next.bounds(), platform::kWhite);
    const NodeId icon = MakeId(kPieceSlot, 7);
    RunTransition(window, picture, next.bounds(), next.bounds(),
                  ResolveTransitionKind(kTransitionKindModlet, icon, kTransitionTitleItem), icon,
                  kTransitionTitleItem);
    // After the failed Continue there is no second try, but Finish is still called.
    EXPECT_EQ(calls, "mine continue finish");
    // The actor drew nothing, so the white can only have come from the player itself.
    EXPECT_EQ(shown.ColorAt(3, 3), platform::kWhite);
    ZelGCDescriptor held;
    // The kept object still answers, but it has lost its device context and can no longer draw
    // into the window.
    EXPECT_TRUE(keptContext && keptContext->GetDescriptor(&held) == ZelError::kOk && held.dc == nullptr);
    // Let go before the shutdown; as a global it would otherwise be released only at the end of
    // the program.
    keptContext = {};
    ZelSessionShutdown();
}

}  // namespace
