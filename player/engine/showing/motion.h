// Icon objects on their way. An object is idle, moving along a path against the clock, or dragged (dragging.h); what
// it needs for that lies in its trailer. While it is not idle it is drawn in the middle pass, so that the pictures
// below it need not be drawn again. The animation task (animation.h) steps whatever moves.
#pragma once

#include "player/engine/showing/icon_objects.h"

namespace player {

// Straight to that centre: in that many milliseconds, or at once; then `stops` ends a motion that it was in.
void MoveIconObjectTo(ObjectKind kind, NodeId icon, Point centre, uint32_t time, bool stops = true);
inline void PlaceIconObjectAt(ObjectKind kind, NodeId icon, Point centre) {
    MoveIconObjectTo(kind, icon, centre, 0);
}
void StopMotion(ObjectKind kind, NodeId icon);  // where it is

MotionParams* GetObjectMotionParams(const DisplayObject& object);  // null unless it moves
void StartMotion(DisplayObject& object, MotionParams params);
bool StepMotion(DisplayObject& object);    // of one that moves; false when it has arrived
void FinishMotion(DisplayObject& object);  // or a drag: it is idle again, and in its own pass
void PrepareMovingObject(DisplayObject& object, MotionState state);
void PauseMotions(bool paused);

// --- The Motion icon (motion_icon.cpp) ---
void MotionFinished(NodeId motionIcon);
// The walk goes on from a Motion icon whose object has been erased, stopped or seized on its way.
void EndWaitForLostMotion();
void StartMotionIcons();      // start-up: the executor and the trigger handler
void StartMotionVariables();  // start-up: what scripts can ask of moving objects

}  // namespace player
