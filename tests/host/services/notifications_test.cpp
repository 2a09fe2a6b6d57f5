/*
 * Tests the notification calls, by which clients register for an event and are called on a
 * broadcast, and the tables that translate error codes. The timer test drives a rehearsal clock by
 * hand, so its delays are exact. Clients live on the stack, and each test must unregister or
 * release them before it ends, or the registry would keep pointers to clients that are gone.
 */
#include "player/host/services/notifications.h"

#include <gtest/gtest.h>

#include <functional>
#include <limits>
#include <vector>

#include "platform/system/clock.h"
#include "player/host/runtime/error_map.h"

using namespace player;

namespace {

// Counts its references but never deletes itself, so a test can still read the count after the
// last Release.
class TestClient final : public IZelNotifyClient {
 public:
    explicit TestClient(std::function<void()> then = [] {}) : then_(std::move(then)) {}
    ZelError QueryInterface(const ZelID&, void**) override { return ZelError::kNoInterface; }
    uint32_t AddRef() override { return ++references; }
    uint32_t Release() override { return --references; }
    ZelError Notify(const ZelID*, const int32_t* parameter, intptr_t) override {
        // A missing parameter is noted as -1, to tell it from a real value.
        calls.push_back(parameter == nullptr ? -1 : *parameter);
        then_();
        return ZelError::kOk;
    }
    std::vector<int32_t> calls;
    uint32_t references = 0;

 private:
    std::function<void()> then_;
};

TEST(Notifications, TheTimerWaitsForTheClientsInterval) {
    platform::StartRehearsalClock(std::numeric_limits<uint32_t>::max() - 50);  // the clock wraps on the way
    // With no timer client registered there is nothing to wait for, and the delay is the largest
    // value.
    EXPECT_EQ(ZelTimerNotifyDelay(true), 0xFFFFFFFFu);
    const int32_t interval = 6;  // 96 ms
    TestClient client;
    ASSERT_EQ(ZelRegisterNotifyClient(&client, &kZelNotifyTimer, &interval, 0), ZelError::kOk);
    platform::AdvanceRehearsalClock(50);
    // After 50 ms the delay is 44, so it runs out at 94 ms. The broadcast at 90 ms must therefore
    // reach nobody, while the one at 96 ms calls the client once, with its interval of 6 as the
    // parameter.
    EXPECT_EQ(ZelTimerNotifyDelay(true), 44u);
    platform::AdvanceRehearsalClock(40);
    (void)ZelBroadcastNotification(kZelNotifyTimer);
    EXPECT_TRUE(client.calls.empty());
    platform::AdvanceRehearsalClock(4);
    EXPECT_EQ(ZelTimerNotifyDelay(true), 0u);
    platform::AdvanceRehearsalClock(2);
    (void)ZelBroadcastNotification(kZelNotifyTimer);
    EXPECT_EQ(client.calls, std::vector<int32_t>{6});
    EXPECT_EQ(ZelUnregisterNotifyClient(&client, &kZelNotifyTimer, &interval), ZelError::kOk);
    EXPECT_EQ(client.references, 0u);
}

TEST(Notifications, ClientsMayComeAndGoDuringABroadcast) {
    TestClient early, late;
    TestClient* self = nullptr;
    TestClient leaving([&] {
        (void)ZelUnregisterNotifyClient(self, &kZelNotifyPalette, nullptr);
        (void)ZelUnregisterNotifyClient(&early, &kZelNotifyPalette, nullptr);
        (void)ZelRegisterNotifyClient(&late, &kZelNotifyPalette, nullptr, 0);
        EXPECT_GT(self->references, 0u);  // until its call is over
    });
    // The callback reads self only during a broadcast, so it is enough to set it before the first
    // one.
    self = &leaving;
    (void)ZelRegisterNotifyClient(&early, &kZelNotifyPalette, nullptr, 0);
    (void)ZelRegisterNotifyClient(&leaving, &kZelNotifyPalette, nullptr, 0);
    EXPECT_EQ(ZelBroadcastNotification(kZelNotifyPalette), ZelError::kOk);
    EXPECT_EQ(leaving.calls.size(), 1u);
    // The client leaving was registered after early but is called first, and it removes early
    // before its turn. The client late was added during the broadcast and has to wait for the next
    // one.
    EXPECT_EQ(early.calls.size() + late.calls.size(), 0u);
    EXPECT_EQ(leaving.references + early.references, 0u);
    EXPECT_EQ(ZelBroadcastNotification(kZelNotifyPalette), ZelError::kOk);
    EXPECT_EQ(late.calls.size(), 1u);
    ZelNotifyReleaseAll();
    EXPECT_EQ(late.references, 0u);
}

TEST(ErrorMap, TurnsResultsIntoThePlayersCodesAndBack) {
    const struct {
        uint32_t result;
        int code;
    } kResults[] = {{0, 0},
                    {0x80040002, 12},
                    {0x80040006, 2},
                    {0x80040389, 6},
                    {0x800412C1, 8011},
                    {0x800412C2, 8012},
                    {0x800413CC, 5003},
                    {0x80041234, 8008},
                    {0x80050002, 8008}};
    // The whole result decides, not just its low half: 0x80040002 gives 12, but 0x80050002 gives
    // 8008.
    for (const auto& [result, code] : kResults)
        EXPECT_EQ(Number(ZelErrorToPlayer(static_cast<ZelError>(result))), code) << std::hex << result;
    EXPECT_EQ(ZelErrorFromPlayer(static_cast<ErrorCode>(8012)), ZelError::kUnsupportedFormat);
    EXPECT_EQ(ZelErrorFromPlayer(static_cast<ErrorCode>(9)), ZelError::kWrongState);
    EXPECT_EQ(static_cast<uint32_t>(ZelErrorFromScriptError(10)), 0x8004136Eu);
    EXPECT_EQ(ZelErrorFromScriptError(11), ZelError::kNoMemory);
    EXPECT_EQ(ZelErrorFromScriptError(18), ZelErrorFromScriptError(99));
}

}  // namespace
