// Keys on their way to the piece. They wait in a queue until the flowline can take them: a waiting icon, a hold that
// a key ends, a decision that repeats until a key comes. What nobody wants yet stays at the front.
#pragma once

#include "platform/system/types.h"
#include "player/core/keys.h"

namespace player {

void QueueKeyRecord(const KeyEvent& event);  // each key message of the presentation window
void FlushKeys();
bool KeyIsWaiting();
bool ProcessKeyQueue();  // offers the next key; false when none was taken

// A click that no object and no response took goes where a key would go, at once; false when nobody wants it.
bool OfferClick(platform::Point point);

}  // namespace player
