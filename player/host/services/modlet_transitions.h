// The transitions that plug-ins offer. They are listed by their symbols once, when the session starts, and handed to
// player/display/transitions, which finds and runs them by their place in that list.
#pragma once

namespace player {

void RegisterModletTransitions();
void FreeModletTransitions();

}  // namespace player
