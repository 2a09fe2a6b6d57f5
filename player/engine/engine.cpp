/*
 * Brings the parts of the engine up in one fixed sequence and takes down the few that need it. The
 * code holds no state of its own; each part keeps its own and is reached here through a single
 * call. StartEngine has to run before a piece is played, and StopEngine is its counterpart at the
 * end.
 */
#include "player/engine/engine.h"

#include "player/engine/pages/pages.h"
#include "player/engine/playing/media_icon.h"
#include "player/engine/playing/media_member.h"
#include "player/engine/playing/movie_icon.h"
#include "player/engine/playing/ole_member.h"
#include "player/engine/playing/preload.h"
#include "player/engine/playing/print_screen.h"
#include "player/engine/playing/sound_channel.h"
#include "player/engine/playing/sprite_icon.h"
#include "player/engine/playing/video_icon.h"
#include "player/engine/plugins/back_door.h"
#include "player/engine/plugins/external_object.h"
#include "player/engine/plugins/net_waits.h"
#include "player/engine/plugins/plugin_services.h"
#include "player/engine/presentation/presentation.h"
#include "player/engine/presentation/sequences.h"
#include "player/engine/responses/buttons.h"
#include "player/engine/responses/interaction.h"
#include "player/engine/scripting/engine_functions.h"
#include "player/engine/scripting/rubber_band.h"
#include "player/engine/showing/animation.h"
#include "player/engine/showing/display_functions.h"
#include "player/engine/showing/display_icon.h"
#include "player/engine/showing/drawing_functions.h"
#include "player/engine/showing/motion.h"
#include "player/engine/showing/presentation_state.h"
#include "player/engine/showing/text_member.h"
#include "player/engine/state/branch_data.h"
#include "player/engine/state/misc_state.h"
#include "player/engine/state/run_state.h"
#include "player/engine/state/score.h"
#include "player/engine/state/tasks.h"
#include "player/engine/state/timing.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/clock_face.h"
#include "player/engine/walk/clocks.h"
#include "player/engine/walk/erasing.h"
#include "player/engine/walk/executors.h"
#include "player/engine/walk/jumps.h"
#include "player/engine/walk/kernel.h"
#include "player/engine/walk/piece_jumps.h"
#include "player/engine/walk/script_host.h"
#include "player/engine/walk/sync_points.h"
#include "player/media/import/smooth_text.h"

namespace player {

// The tasks are set up before all else and the run state comes last. No result of these calls is
// looked at, so a part has no way to report here that its start failed. A new part needs its call
// added in this list, at a place after whatever its own start relies on.
void StartEngine() {
    InitTasks();
    StartScriptHost();
    StartPluginServices();
    StartNetWaits();
    StartKernel();
    StartStepPlan();
    StartClocks();
    StartIconRunState();
    StartSequences();
    StartTiming();
    StartScore();
    StartMiscState();
    StartTriggers();
    StartSyncPoints();
    StartPresentationState();

    StartPlainExecutors();
    StartDecisionExecutor();
    StartInteractions();
    StartButtons();
    StartDisplayIcons();
    StartEraseIcons();
    StartMotionIcons();
    StartAnimation();
    StartTextMembers();
    StartSpriteIcons();
    StartMediaMembers();
    StartOleMembers();
    StartSmoothText();
    StartMediaFunctions();
    InitSoundChannel();
    StartMovieIcons();
    StartVideoIcons();
    StartPreloading();
    StartClockFaces();
    StartPages();

    StartIconFunctions();
    StartJumpFunctions();
    StartWindowFunctions();
    StartTimingFunctions();
    StartFlowVariables();
    StartDrawingFunctions();
    StartDisplayFunctions();
    StartMotionVariables();
    StartRubberBands();
    StartPrinting();
    StartExternalObjects();
    StartBackDoor();

    StartRunState();
}

// This isn't the full reverse of the start: only video, the jump stack and the tasks are dealt
// with here. The tasks, which were set up first, are freed last, so they still exist while the
// other two are cleared away.
void StopEngine() {
    VideoShutdown();
    FreeJumpStack();
    FreeTasks();
}

}  // namespace player
