#include "player/engine/engine.h"

#include "player/engine/state/branch_data.h"
#include "player/engine/state/clocks.h"
#include "player/engine/walk/engine_functions.h"
#include "player/engine/walk/executors.h"
#include "player/engine/walk/jumps.h"
#include "player/engine/walk/kernel.h"
#include "player/engine/walk/piece_jumps.h"
#include "player/engine/state/run_state.h"
#include "player/engine/state/score.h"
#include "player/engine/walk/script_host.h"
#include "player/engine/state/sequences.h"
#include "player/engine/state/sync_points.h"
#include "player/engine/state/tasks.h"
#include "player/engine/state/timing.h"
#include "player/engine/state/triggers.h"

namespace player {

void StartEngine() {
    InitTasks();
    StartScriptHost();
    StartKernel();
    StartStepPlan();
    StartClocks();
    StartIconRunState();
    StartSequences();
    StartTiming();
    StartScore();
    StartTriggers();
    StartSyncPoints();

    StartPlainExecutors();
    StartDecisionExecutor();

    StartIconFunctions();
    StartJumpFunctions();
    StartTimingFunctions();
    StartFlowVariables();

    StartRunState();
}

void StopEngine() {
    FreeJumpStack();
    FreeTasks();
}

}  // namespace player
