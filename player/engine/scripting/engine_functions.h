// The functions and variables of the language that act on the flowline. Each family hands in its handlers when the
// player starts.
#pragma once

namespace player {

void StartIconFunctions();
void StartJumpFunctions();
void StartWindowFunctions();  // and variables: window, screen, pointer and keys
void StartTimingFunctions();
void StartFlowVariables();  // about the walk, decisions and time limits

}  // namespace player
