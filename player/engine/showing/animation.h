// The animation task: one engine task that steps every moving object and every object that animates itself, and ends
// when none is left. Motions go by the clock, so a slow machine skips ahead. The variable GlobalTempo paces only the
// tempo ticks, which animating objects and plug-ins are told of.
#pragma once

#include "player/display/objects/display_object.h"

namespace player {

// While it is animating, the object gets DisplayObject::Step.
void SetObjectAnimating(DisplayObject& iconObject, bool animating);
void QueueAnimationTask();
void PauseAnimation(bool paused);  // the task, and the clocks of motions
bool AnimationTick();              // false when nothing wants another

void StartAnimation();  // start-up: hands in the task's function

}  // namespace player
