#include "player/engine/playing/stuck_waits.h"

#include "player/engine/playing/media_icon.h"
#include "player/engine/walk/clocks.h"
#include "player/engine/walk/executors.h"
#include "player/engine/walk/kernel.h"
#include "player/store/icons/node_record.h"

namespace player {

namespace {

// A time-limit response or sync point that is itself a timed wait had no second clock.
void StartMissingClock(NodeId icon) {
    const Clock* limit = ClockOf(icon, ClockOwner::kResponse);
    const bool isTimed = NodeGetType(icon) == kWaitIcon || NodeGetType(icon) == kDecisionIcon;
    if (isTimed && limit != nullptr && limit->timer.held && ClockOf(icon, ClockOwner::kIcon) == nullptr)
        StartTimeLimit(icon);
}

bool Wake(NodeId icon) {
    StartMissingClock(icon);
    CallIconExec({.code = kMsgEnteredByJump, .icon = icon});  // a call had put it to rest
    return true;
}

}  // namespace

void FreeStuckWaits() {
    KernelEndPreloadWait();  // no sound plays yet that one could wait for
    EndIdleMediaWaits();
    Wake(KernelCurrentIcon());
    NodeForEachChild(KernelCurrentIcon(), NodeWalk::kAncestors, Wake);
}

}  // namespace player
