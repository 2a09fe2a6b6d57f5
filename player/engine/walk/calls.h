// The call list as jumps need it. What other modules call is in jumps.h.
#pragma once

#include <cstddef>

#include "player/store/records/record_id.h"

namespace player {

// The first half of a call: the walk has yet to get there.
void PushCall(NodeId called);
// Forgets the call and stands at the caller as if it had never been away. False when that is gone.
bool UndoCall(NodeId called);
// Forgets the call for a jump that goes on from the caller: what the call had put to rest wakes, since the jump may
// stay within it.
void LeaveCall(NodeId called);
// What is entered and left by a call. A page is called together with its framework.
NodeId ScopeOf(NodeId called);
void RetargetCall(NodeId called, NodeId target);  // both hang on the same container

// A call is left by a jump to elsewhere, but not to another page of the called framework or to another response that
// returns. Gives how many of the calls remain after a jump to the target.
size_t CallsLeftAt(NodeId target);
// Where the walk is within the first `calls` of the calls: the current icon, or one that a call has left.
struct CallPlace {
    NodeId icon = 0;
    bool isAhead = false;  // it has yet to be entered
    bool isOver = false;   // it is finished, and current only until somebody moves on
};
CallPlace PlaceWithin(size_t calls);

// The walk gets from one icon to the other: triggers on the icons that it leaves or enters become pending.
void MarkWatchedBetween(NodeId from, NodeId to);

}  // namespace player
