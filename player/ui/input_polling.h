// For operations that run long without a message loop of their own: whether the learner wants to stop them.
#pragma once

#include "platform/system/types.h"

namespace player {

// Ctrl+Break is down. Whatever else was typed and clicked meanwhile is then forgotten.
bool IsBreakKeyPressed();

// The player is ending, or a request to close it waits. Nothing is taken or carried out.
bool IsClosingAskedFor();

// A press of Esc waits for the window; it is taken. Other keys and the mouse stay in the queue.
bool CheckEscapeKey(platform::WindowId window);

// Whether a wait for the network is to end: by Esc, Ctrl+Break, or what closes the player.
bool LearnerGivesUp();

// The left button is held, and nothing that it did since waits in the queue.
bool IsMouseStillDown();

}  // namespace player
