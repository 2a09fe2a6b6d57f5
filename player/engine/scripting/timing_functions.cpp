// Functions with which scripts wait, and save the learner's records from time to time.
#include <algorithm>

#include "player/core/player_state.h"
#include "player/engine/scripting/engine_functions.h"
#include "player/engine/state/tasks.h"
#include "player/engine/state/timing.h"
#include "player/engine/walk/idle.h"
#include "player/engine/walk/kernel.h"
#include "player/script/language/function_table.h"

namespace player {

namespace {

// What SyncWait counts from: now, or the moment when the icon has done its work.
ScriptValue SyncPoint(const CallArguments& arguments) {
    NodeId icon = KernelCurrentIcon();
    uint8_t type = KernelCurrentType();
    int32_t when = arguments.Integer(0);
    MeasureMode mode = when == 1 || when == 2 ? kMeasureFromEnd : kMeasureFromStart;
    if (when == 2 && type == kInteractionIcon) mode = kMeasureFromExit;
    StartPerfTiming(mode, icon);
    bool isDone = (type >= kInteractionIcon && type <= kCalculationIcon) || type == kMentorixIcon;
    if ((mode == kMeasureFromStart && isDone) || KernelHasLeftScript()) StopPerfTiming(mode, type, icon);
    return 0;
}

ScriptValue SyncWait(const CallArguments& arguments) {
    constexpr uint32_t kLongestNap = 10;
    double seconds = arguments.Real(0);
    // Where the walk has already gone, the rest of the script is not to hold it up.
    if (KernelHasLeftScript() || PerfTimeoutReached(seconds)) return 0;
    NodeId icon = KernelCurrentIcon();
    KernelBeginSyncWait();
    while (!PerfTimeoutReached(seconds) && KernelStaysAt(icon) && !PlayerIsQuitting()) {
        if (!IdleWithinScript(kAllTasks, kLongestNap)) break;
    }
    if (!KernelStaysAt(icon)) KernelNoteScriptLeft();
    KernelEndSyncWait();
    return 0;
}

ScriptValue SaveRecords(const CallArguments& arguments) {
    constexpr uint32_t kMinute = 60000;
    constexpr int32_t kMostMinutes = 35000;  // the clock's half round
    auto minutes = static_cast<uint32_t>(std::clamp(arguments.Integer(0), 0, kMostMinutes));
    for (uint32_t repeats : {0, 1}) RemoveEngineTask(TaskKind::kSave, 0, repeats);
    QueueTask(TaskKind::kSave, 0, minutes > 0, minutes > 0 ? minutes * kMinute : 1);
    return 0;
}

constexpr FunctionHandler kFunctions[] = {
    {FunctionId("SyncPoint"), SyncPoint},
    {FunctionId("SyncWait"), SyncWait},
    {FunctionId("SaveRecords"), SaveRecords},
};

}  // namespace

void StartTimingFunctions() { SetFunctionHandlers(kFunctions); }

}  // namespace player
