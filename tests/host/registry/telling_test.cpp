// What plug-ins and their registration show to the user.
#include <gtest/gtest.h>

#include "platform/controls/dialogs.h"
#include "platform/system/clock.h"
#include "player/host/registry/player_classes.h"
#include "player/host/registry/session.h"
#include "player/ui/progress.h"
#include "tests/platform/test_screen.h"
#include "zel/implement.h"
#include "zel/services.h"

using namespace player;

namespace {

constexpr int kMessageText = 100, kProgressText = 102;

class TellingTest : public testing::Test {
 protected:
    TellingTest() {
        platform::StartRehearsalClock(5000);
        RegisterProgressClass();
    }
    // A service of the player, from a session without any plug-in file.
    template <typename Service>
    ZelRef<Service> Get() {
        // This sets up and starts the one session of the fixture, so a test calls Get once, before
        // anything else.
        EXPECT_EQ(session_.AddBuiltIn(PlayerEntryPoints()), ZelError::kOk);
        EXPECT_EQ(session_.Start(), ZelError::kOk);
        return ZelQuery<Service>(session_.callback());
    }
    TestScreen screen_;
    ZelSession session_{""};
};

TEST_F(TellingTest, AnAlertIsAMessageWithThePlugInsText) {
    const auto alert = Get<IZelHostAlert>();
    ASSERT_TRUE(alert);
    std::string shown;
    // Has to be set up beforehand: ShowAlert does not return until the message is closed, which
    // the Return key does.
    screen_.Then([&] {
        shown = platform::GetDlgItemText(platform::GetActiveWindow(), kMessageText);
        TestScreen::Key(platform::kVkReturn);
    });
    // A percent sign in the text must come through as it is and not start a format.
    EXPECT_EQ(alert->ShowAlert("100% of the paper is used up"), ZelError::kOk);
    EXPECT_EQ(shown, "100% of the paper is used up");
    EXPECT_EQ(alert->ShowAlert(nullptr), ZelError::kBadArgument);
}

TEST_F(TellingTest, ThereIsOneProgressDialogAndItsStopIsToldOnce) {
    const auto progress = Get<IZelHostProgress>();
    ASSERT_TRUE(progress);
    ASSERT_EQ(progress->ProgressOpen(1), ZelError::kOk);
    // The refused call leaves the first dialog up, which is the active window below.
    EXPECT_EQ(progress->ProgressOpen(1), ZelError::kInUse);
    const platform::WindowId dialog = platform::GetActiveWindow();
    EXPECT_EQ(progress->ProgressSetTitle("Title"), ZelError::kOk);
    EXPECT_EQ(progress->ProgressSetText(std::string(100, 'x').c_str()), ZelError::kOk);
    EXPECT_EQ(progress->ProgressSetPos(3, 0), ZelError::kOk);
    EXPECT_EQ(platform::GetWindowText(dialog), "Title");
    EXPECT_EQ(platform::GetDlgItemText(dialog, kProgressText), std::string(64, 'x'));
    EXPECT_EQ(progress->ProgressCheckCancel(), 0);
    TestScreen::Click(TestScreen::MiddleOf(platform::GetDlgItem(dialog, platform::kIdCancel)));
    // Asking takes the click away: the first answer is 1 and the next 0, so a caller must act on
    // it at once.
    EXPECT_EQ(progress->ProgressCheckCancel(), 1);
    EXPECT_EQ(progress->ProgressCheckCancel(), 0);
    EXPECT_EQ(progress->ProgressClose(), ZelError::kOk);
    EXPECT_FALSE(platform::IsWindow(dialog));
}

// Two classes; the one that registers first takes its time.
uint32_t timeToRegister = 0;
std::vector<bool> progressWasShown;

// Notes whether a window was up when its turn came and only then lets the time pass. So the first
// class can tell nothing of its own delay, and the second shows what that delay caused.
class SlowRegister final : public ZelInterface<SlowRegister, IZelRegister, ZelNoData> {
 public:
    using ZelInterface::ZelInterface;
    ZelError Register(IZelCache*, IZelDict*) override {
        progressWasShown.push_back(platform::GetActiveWindow() != platform::kNoWindow);
        // Moves the clock instead of sleeping, so 600 ms cost the test no real time.
        platform::AdvanceRehearsalClock(timeToRegister);
        return ZelError::kOk;
    }
};

std::span<const ZelClass> SlowClasses() {
    // Static because the returned span only points to it. The two ids differ, so that both classes
    // are registered.
    static const ZelClass classes[] = {
        ZelMakeClass<ZelNoData, SlowRegister>("7B1C6B14-52A4-4E0B-8C7D-6C0B5E1F3A01", 1),
        ZelMakeClass<ZelNoData, SlowRegister>("7B1C6B15-52A4-4E0B-8C7D-6C0B5E1F3A01", 1)};
    return classes;
}

TEST_F(TellingTest, OnlyALongRegistrationShowsItsProgress) {
    // 5 ms must pass without a dialog, 600 ms must bring one.
    for (const auto& [time, isShown] : {std::pair(5u, false), {600u, true}}) {
        timeToRegister = time;
        progressWasShown.clear();
        // A session of its own for each round, since the registration happens in Start.
        ZelSession session("", true);
        ASSERT_EQ(session.AddBuiltIn(PlayerEntryPoints()), ZelError::kOk);
        ASSERT_EQ(session.AddBuiltIn(kBuiltInEntryPoints<SlowClasses>), ZelError::kOk);
        ASSERT_EQ(session.Start(), ZelError::kOk);
        // The first value is false in both rounds, as no time has passed yet when the first class
        // registers.
        EXPECT_EQ(progressWasShown, (std::vector{false, isShown}));
        EXPECT_EQ(platform::GetActiveWindow(), platform::kNoWindow);  // closed again
    }
}

}  // namespace
