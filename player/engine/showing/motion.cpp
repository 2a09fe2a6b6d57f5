/*
 * Moves icon objects along paths and keeps their state, pass and motion data in step. StartMotion
 * stores the parameters in the object's trailer and queues the animation task; StepMotion turns
 * the elapsed time into a fraction of the path and places the object there. FinishMotion is the
 * common end of motions and drags. Save and Restore carry a motion over by its elapsed time, since
 * a clock reading would mean nothing in a later run.
 */
#include "player/engine/showing/motion.h"

#include <algorithm>
#include <utility>

#include "player/engine/playing/movie_icon.h"
#include "player/engine/presentation/presentation.h"
#include "player/engine/showing/animation.h"
#include "player/engine/showing/positioning.h"
#include "player/engine/state/triggers.h"

namespace player {

void MoveIconObjectTo(ObjectKind kind, NodeId icon, Point centre, uint32_t time, bool stops) {
    DisplayObjectPtr object = FindIconObject(kind, icon);
    if (!object || GetRectCenter(object->bounds) == centre) return;
    if (time != 0) {
        MotionParams params = {.duration = time, .path = MotionPath(GetRectCenter(object->bounds), centre)};
        TimerControl(params.timer, TimerOperation::kStart);
        return StartMotion(*object, std::move(params));
    }
    ClearDisplayTransition();
    MoveObjectCenterTo(*object, centre);
    if (stops) FinishMotion(*object);
}

void StopMotion(ObjectKind kind, NodeId icon) {
    if (DisplayObjectPtr object = FindIconObject(kind, icon)) FinishMotion(*object);
}

MotionParams* GetObjectMotionParams(const DisplayObject& object) {
    IconObjectTrailer& trailer = TrailerOf(object);
    return trailer.motionState == MotionState::kMoving ? &trailer.motion : nullptr;
}

void StartMotion(DisplayObject& object, MotionParams params) {
    IconObjectTrailer& trailer = TrailerOf(object);
    trailer.position.fraction = params.start;
    trailer.motion = std::move(params);
    // A motion that replaces another skips this, because the object has already been prepared; a
    // dragged object does not.
    if (trailer.motionState != MotionState::kMoving) PrepareMovingObject(object, MotionState::kMoving);
    QueueAnimationTask();
}

void PrepareMovingObject(DisplayObject& object, MotionState state) {
    TrailerOf(object).motionState = state;
    MovieMotionBegan(object);
    // Only an opaque object of the window pass keeps its pass.
    if (object.pass != kWindowPass || !object.opaque) object.SetPass(kMiddlePass);
    RaiseEvent(EngineEvent::kMotion, TrailerOf(object).icon);
}

// It arrives one step after it has reached the end, so that the end has been shown.
bool StepMotion(DisplayObject& object) {
    IconObjectTrailer& trailer = TrailerOf(object);
    MotionParams& motion = trailer.motion;
    Fixed part = TimerElapsedScaled(motion.timer, motion.duration);
    bool hasArrived = motion.duration == 0;
    if (part > kFixedOne) {
        part = kFixedOne;
        if (motion.repeats) {
            TimerControl(motion.timer, TimerOperation::kStart);
            // Only the first round may begin part of the way along; later rounds start at the
            // beginning of the path. This step still shows the end, as part is one.
            motion.start = 0;
        } else {
            // The fraction is still that of the step before. The first step past the time
            // therefore only puts the object at the end, and the next one finds it there.
            hasArrived = trailer.position.fraction == motion.end;
        }
    }
    // From 0.25 to 1, half the time gives 0.25 + 0.75 * 0.5 = 0.625. The product needs 64 bits:
    // kFixedOne times itself does not fit in 32.
    trailer.position.fraction =
        static_cast<Fixed>(motion.start + (int64_t{motion.end} - motion.start) * part / kFixedOne);
    MoveObjectCenterTo(object, motion.path.PathPointAtFraction(trailer.position.fraction));
    return !hasArrived;
}

void FinishMotion(DisplayObject& object) {
    IconObjectTrailer& trailer = TrailerOf(object);
    trailer.motion = {};
    trailer.drag = {};
    trailer.motionState = MotionState::kIdle;
    object.SetPass(trailer.homePass);
    RaiseEvent(EngineEvent::kMotion, trailer.icon);
}

void PauseMotions(bool paused) {
    ForEachIconObject([paused](DisplayObject& object) {
        // Dragged objects are passed over, as they have no clock to pause.
        if (MotionParams* motion = GetObjectMotionParams(object)) {
            TimerControl(motion->timer, paused ? TimerOperation::kPauseFirst : TimerOperation::kResumeFirst);
        }
        return true;
    });
}

// --- In the learner's records ---

void MotionParams::Save(ByteWriter& out) const {
    // Restore reads these fields in the same order, and the byte count has to precede the points.
    out.U32(duration);
    out.U32(TimerElapsed(timer));
    out.I32(start);
    out.I32(end);
    out.U8(repeats);
    Bytes points = path.Stored();
    out.U32(static_cast<uint32_t>(points.size()));
    out.Raw(points);
}

void MotionParams::Restore(ByteReader& in) {
    duration = in.U32();
    TimerControl(timer, TimerOperation::kStart);
    // The timer stays paused at the saved time, so the motion does not run on while the rest is
    // being restored.
    TimerControl(timer, TimerOperation::kPauseFirst);
    TimerSetElapsed(timer, std::min(in.U32(), duration));
    start = in.I32();
    end = in.I32();
    repeats = in.U8() != 0;
    path = MotionPath(in.Span(in.U32()));
}

}  // namespace player
