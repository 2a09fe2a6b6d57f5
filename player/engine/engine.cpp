#include "player/engine/engine.h"

#include "player/engine/branch_data.h"
#include "player/engine/clocks.h"
#include "player/engine/engine_functions.h"
#include "player/engine/executors.h"
#include "player/engine/jumps.h"
#include "player/engine/kernel.h"
#include "player/engine/piece_jumps.h"
#include "player/engine/run_state.h"
#include "player/engine/score.h"
#include "player/engine/script_host.h"
#include "player/engine/sequences.h"
#include "player/engine/sync_points.h"
#include "player/engine/tasks.h"
#include "player/engine/timing.h"
#include "player/engine/triggers.h"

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
