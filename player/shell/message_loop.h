// Every message of the player passes here. Before a key message becomes a character, the filter decides whose it
// is: a form's that is open, or the window's that has the focus. It also follows accents that are composed from
// two keys, whose parts nobody else may see.
//
// After each message ExecIdleLoop works until the next one waits or the player may sleep. Before a press or a release
// the walk comes to its rest, so that what the learner does meanwhile is judged in its turn.
#pragma once

#include "platform/windows/messages.h"

namespace player {

int RunMessageLoop();  // until the end; the exit code

// A dead key and a further key are down: their character is still to come.
bool IsComposingDeadKey();

// For loops that wait while the windows stay alive: handles one message.
enum class Pumped {
    kNothing = 0,  // none was waiting
    kOne = 1,
    kClosing = 2,  // the player is to close: the loop must end
};
Pumped PumpMessages();
// Until none waits, or one has given the walk something to do: what comes behind it is judged later. False when the player
// is to close.
bool PumpAllMessages();

}  // namespace player
