// For work that runs long and takes no messages: whether the desktop wants the program to end. Such an event is
// carried out in its turn, so the input in front of it would hide it from anybody who only peeks at the queue.
#pragma once

namespace platform {

// The close box or the end of the session waits among the input that has been taken in. It stays there.
bool ClosingEventWaits();

}  // namespace platform
