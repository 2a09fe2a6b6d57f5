// Keys on their way to the piece. They wait in a queue until the flowline can take them. Each goes to the object that has
// the keyboard, and then to the first that wants it: a menu's shortcut, a response, Ctrl+Q, Tab, a waiting icon, a hold,
// a decision that repeats until a key comes. What nobody wants yet waits for a field to come and is offered first, but the
// keys behind it are offered too.
#pragma once

#include "player/core/keys.h"

namespace player {

void QueueKeyRecord(const KeyEvent& event);  // each key message of the presentation window
void PostKey(KeyCode key);                   // as if it were pressed and let go
void FlushKeys();
bool KeyIsWaiting();
bool ProcessKeyQueue();     // offers what waits until a record is taken; false when none was
void DropTypedCharacter();  // that of the key which is being offered

KeyCode LastKey();               // offered last; 0 before the first
KeyCode NormalKey(KeyCode key);  // as pieces name it: without Caps Lock, a character without Shift
bool IsQuitKey(KeyCode key);
bool QuitKeyIsPressed();  // and still with the machine; not when it is the piece's own

void StartKeyFunctions();  // start-up: what scripts may ask of keys and the keyboard

}  // namespace player
