// The presentation's part of the run state: what is shown, the palette, and which object is active.
#pragma once

namespace player {

void StartPresentationState();  // start-up

}  // namespace player
