// The call list as jumps need it. What other modules call is in jumps.h.
#pragma once

#include "player/store/records/record_id.h"

namespace player {

// Whether a jump from a called icon to the target, which hangs on the same parent, stays within the call.
bool SameCallScope(NodeId target, NodeId called, NodeId parent);
void RetargetCall(NodeId called, NodeId target);
void DropCall(NodeId called);  // without going back

// The walk gets from one icon to the other: triggers on the icons that it leaves or enters become pending.
void MarkWatchedBetween(NodeId from, NodeId to);

}  // namespace player
