// Icon objects on their way. An object is idle, moving along a path against the clock, or dragged (dragging.h); what
// it needs for that lies in its trailer. While it is not idle it is drawn in the middle pass, so that the pictures
// below it need not be drawn again. The animation task (animation.h) steps whatever moves.
#pragma once

#include "player/engine/presentation/icon_objects.h"

namespace player {

// Moves the object's centre straight there in `time` milliseconds. With a time of 0 it is there at once, and `stops`
// says whether that ends a motion that it was in.
void MoveIconObjectTo(ObjectKind kind, NodeId icon, Point centre, uint32_t time, bool stops = true);
inline void PlaceIconObjectAt(ObjectKind kind, NodeId icon, Point centre) {
    MoveIconObjectTo(kind, icon, centre, 0);
}
// Nothing in the player uses this.
void StopMotion(ObjectKind kind, NodeId icon);  // leaves the object where it is

MotionParams* GetObjectMotionParams(const DisplayObject& object);  // null unless it moves
void StartMotion(DisplayObject& object, MotionParams params);
bool StepMotion(DisplayObject& object);  // of one that moves; false when it has arrived
// Ends a motion or drag: the object is idle again, and in its own pass.
void FinishMotion(DisplayObject& object);
void PrepareMovingObject(DisplayObject& object, MotionState state);
void PauseMotions(bool paused);

// --- The Motion icon (motion_icon.cpp) ---
void MotionFinished(NodeId motionIcon);
// The walk goes on from a Motion icon whose object has been erased, stopped or seized on its way.
void EndWaitForLostMotion();
void StartMotionIcons();      // start-up: the executor and the trigger handler
void StartMotionVariables();  // start-up: what scripts can ask of moving objects

}  // namespace player
