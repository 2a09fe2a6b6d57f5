/*
 * Steps the objects of icons from one engine task, which is queued when an object is set animating
 * or a pause ends. A pass first settles whether a tempo tick is due, then steps motions and
 * self-animating objects, and reports finished motions after the walk. Its result tells whether
 * another pass is wanted.
 */
#include "player/engine/showing/animation.h"

#include <algorithm>
#include <vector>

#include "platform/system/clock.h"
#include "player/engine/showing/motion.h"
#include "player/engine/state/tasks.h"
#include "player/engine/walk/kernel.h"
#include "player/host/services/notifications.h"
#include "player/script/language/variable_table.h"
#include "player/store/icons/node_record.h"

namespace player {

namespace {

struct Tempo {
    double ticksPerSecond = 0;
    uint32_t lastTick = 0;
} tempo;

// A new tempo begins with a tick.
bool TakeTempoTick() {
    double wanted = ValueToReal(GetSysVarValue(kRootIcon, 0, VariableId("GlobalTempo")));
    uint32_t now = platform::ClockMs();
    // At 20 ticks a second, 49 ms gives 50 * 20 = 1000 and no tick, while 50 ms gives 1020 and a
    // tick. The unsigned difference stays right when the clock wraps. A steady tempo of 0 ends
    // here too.
    if (wanted == tempo.ticksPerSecond && (now - tempo.lastTick + 1.0) * wanted <= 1000) return false;
    tempo = {wanted, now};
    return wanted > 0;
}

}  // namespace

bool AnimationTick() {
    bool isTempoTick = TakeTempoTick();
    if (isTempoTick) static_cast<void>(ZelBroadcastNotification(kZelNotifyAnimationStep));

    bool isActive = false;
    std::vector<NodeId> arrived;
    ForEachIconObject([&](DisplayObject& object) {
        IconObjectTrailer& trailer = TrailerOf(object);
        // Noted before the step, so an object that finishes now still brings one more pass.
        isActive |= trailer.motionState == MotionState::kMoving || trailer.animating;
        if (trailer.motionState == MotionState::kMoving && !StepMotion(object)) {
            if (NodeGetType(trailer.lastMover) == kMotionIcon) arrived.push_back(trailer.lastMover);
            FinishMotion(object);
        }
        if (trailer.animating && object.Step(isTempoTick)) trailer.animating = false;
        return true;
    });
    // Kept until the walk is over, so that what follows an arrival cannot change the objects while
    // they are being walked.
    std::ranges::for_each(arrived, MotionFinished);
    EndWaitForLostMotion();
    return isActive || ZelHasNotifyClients(kZelNotifyAnimationStep);
}

void SetObjectAnimating(DisplayObject& iconObject, bool animating) {
    TrailerOf(iconObject).animating = animating;
    if (animating) QueueAnimationTask();
}

void QueueAnimationTask() { QueueTask(TaskKind::kAnimation, 0, 0, 1); }

void PauseAnimation(bool paused) {
    PauseMotions(paused);
    if (paused) {
        RemoveEngineTask(TaskKind::kAnimation, 0, 0);
    } else {
        QueueAnimationTask();
    }
}

void StartAnimation() {
    SetTaskFunction(TaskKind::kAnimation, [](uint32_t, uint32_t) { return AnimationTick(); });
}

}  // namespace player
