// Functions with which scripts wait, save the learner's records from time to time, and press keys.
#include <algorithm>

#include "platform/windows/windows.h"
#include "player/core/player_state.h"
#include "player/engine/walk/engine_functions.h"
#include "player/engine/walk/kernel.h"
#include "player/engine/responses/keys.h"
#include "player/engine/walk/stage.h"
#include "player/engine/state/tasks.h"
#include "player/engine/state/timing.h"
#include "player/script/language/function_table.h"

namespace player {

namespace {

// What SyncWait counts from: now, or the moment when the icon has done its work.
ScriptValue SyncPoint(const CallArguments& arguments) {
    // An argument of 1 or 2 counts from the end of the icon's work, and anything else from now. On
    // an interaction icon 2 becomes kAfterInteraction, while on other icons it means the same as
    // 1.
    constexpr uint16_t kNow = 1, kAfterIcon = 2, kAfterInteraction = 3;
    NodeId icon = KernelCurrentIcon();
    uint8_t type = KernelCurrentType();
    int32_t when = arguments.Integer(0);
    uint16_t mode = when == 1 || when == 2 ? kAfterIcon : kNow;
    if (when == 2 && type == kInteractionIcon) mode = kAfterInteraction;
    StartPerfTiming(mode, icon);
    // The first test relies on the order of the icon types in their enum.
    bool isDone = (type >= kInteractionIcon && type <= kCalculationIcon) || type == kMentorixIcon;
    if (mode == kNow && isDone) StopPerfTiming(mode, type, icon);
    return 0;
}

ScriptValue SyncWait(const CallArguments& arguments) {
    constexpr uint32_t kLongestNap = 10;
    double seconds = arguments.Real(0);
    // Tested before the wait begins, so that a moment already past never enters the kernel's sync
    // wait.
    if (PerfTimeoutReached(seconds)) return 0;
    NodeId icon = KernelCurrentIcon();
    KernelBeginSyncWait();
    // The tasks and messages handled in this loop can move the walk to another icon, which ends
    // the wait early.
    while (!PerfTimeoutReached(seconds) && KernelCurrentIcon() == icon && !PlayerIsQuitting()) {
        ExecIdleStep(kAllTasks);
        // The nap is capped so that the timeout is looked at again even when the next task is far
        // off.
        platform::WaitForMessage(std::min(TaskTimeToNext(), kLongestNap));
        // Leaves by break, not return, so that KernelEndSyncWait still runs.
        if (!stage.pumpMessages()) break;
    }
    KernelEndSyncWait();
    return 0;
}

ScriptValue SaveRecords(const CallArguments& arguments) {
    constexpr uint32_t kMinute = 60000;
    constexpr int32_t kMostMinutes = 35000;  // the clock's half round
    // The upper limit keeps the product in range: 35000 * 60000 is 2,100,000,000, just under 2^31.
    auto minutes = static_cast<uint32_t>(std::clamp(arguments.Integer(0), 0, kMostMinutes));
    // Removes a repeating and a single save alike, so a new call replaces the earlier one. Then 5
    // queues a repeating task of 300000 ms, while 0 or less queues one save after 1 ms.
    for (uint32_t repeats : {0, 1}) RemoveEngineTask(TaskKind::kSave, 0, repeats);
    QueueTask(TaskKind::kSave, 0, minutes > 0, minutes > 0 ? minutes * kMinute : 1);
    return 0;
}

ScriptValue ForgetKeys(const CallArguments&) {
    using namespace platform;
    Message key;
    while (PeekMessage(key, kNoWindow, kWmKeyDown, kWmKeyDown + 8, Peek::kRemove)) continue;
    // The window's waiting key messages go first, then the keys that the player has queued itself.
    FlushKeys();
    return 0;
}

ScriptValue PressKey(const CallArguments& arguments) {
    constexpr size_t kLongestName = 15;
    KeyCode key = ParseKeyName(arguments.Text(0).substr(0, kLongestName));
    // A name that ParseKeyName does not know gives 0, and the call then does nothing.
    if (key != 0) QueueKeyRecord({KeyEvent::Kind::kDown, key, false});
    return 0;
}

constexpr FunctionHandler kFunctions[] = {
    {FunctionId("SyncPoint"), SyncPoint},     {FunctionId("SyncWait"), SyncWait},
    {FunctionId("SaveRecords"), SaveRecords}, {FunctionId("FlushKeys"), ForgetKeys},
    {FunctionId("PressKey"), PressKey},
};

}  // namespace

void StartTimingFunctions() { SetFunctionHandlers(kFunctions); }

}  // namespace player
