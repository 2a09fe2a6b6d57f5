// The plan of a jump: a queue of steps, worked out before the first one runs. A step that lets an icon run stops the
// plan; what is left goes on later, also in another session. A plan that is made while another one runs comes before
// the steps that are still waiting.
#pragma once

#include <vector>

#include "player/store/records/record_id.h"

namespace player {

enum class StepKind : uint16_t {
    kPassThrough = 1,  // container or map `a` on the way to its icon `b`; argument: what contains both ends
    kExit = 2,         // leaves `a` for the target `b`
    kRunList = 3,      // `b`, the first icon of a framework's list, is entered, and the plan stops
    kNumber = 4,       // `a` (or nobody) gets the next sequence number
    kDisarmResponses = 5,  // the perpetual ones below `a`
    kNavigation = 6,       // from `a` to `b`; flags: navigating
    kDropCall = 7,         // `a`, which was called, won't return
    kRetargetCall = 8,     // `b` returns in the place of `a`
    kEraseLevel = 9,       // of container `a`; flags: the level
    kArrive = 10,          // at `a`; argument: the engine's state
    kArriveAndCall = 11,   // the same, and calls `b` from there; older plans wait for its return
    kReturn = 12,          // from the called `a`
    kLeave = 13,           // `a` is finished
};

struct PlanStep {
    StepKind kind;
    NodeId a = 0;
    uint32_t argument = 0;
    NodeId b = 0;
    uint16_t flags = 0;
};

enum class OldPlan { kDrop, kKeep };
void PlanReset(OldPlan old);  // before the first step of a plan
void PlanPush(const PlanStep& step);
void PlanWithdraw();  // the steps since PlanReset
bool PlanIsEmpty();
bool PlanPop(PlanStep& step);  // false when there is none
// The wait of an icon is over while the entry pane of a page runs that is to be called from it.
bool PlanEndWait(NodeId caller);
// That entry pane leads to another page, or to none (0): then the walk only goes back to the caller. False when no call
// of the page waits.
bool PlanRedirectCall(NodeId page, NodeId instead);
std::vector<PlanStep> PlanWaitingCalls();  // all that wait for an entry pane, the latest last
void PlanDropKept();                       // the steps from before PlanReset

// --- Parts of plans ---
// Leaves icons from the inside out, through calls back to their callers, up to the one that holds the target or, with
// `stopAt`, until an icon that hangs on it has been left. Either may be 0. The frameworks of `waitingCalls` count as
// called already.
struct ExitEnd {
    NodeId icon = 0;         // that one; 0 when the way led past the root
    bool wasCalled = false;  // the icon that hangs on `stopAt`: its call is still to be ended
};
ExitEnd ExitSteps(NodeId from, NodeId target, NodeId stopAt, uint16_t flags,
                  std::vector<PlanStep> waitingCalls = {});
// Lets one of the framework's lists run, while scripts see the page that is left or entered.
void EnterListSteps(int list, NodeId framework, NodeId from, NodeId to);

bool RunStep(const PlanStep& step);  // false: the plan stops here

}  // namespace player
