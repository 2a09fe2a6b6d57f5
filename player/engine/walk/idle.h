// How the idle loop shares the processor: the walk runs in short spans, between which messages and due tasks get
// their turn.
#pragma once

namespace player {

// Whether a window message waits. Looks at most once a millisecond, so that every step of the walk may ask.
bool InputIsWaiting();

}  // namespace player
