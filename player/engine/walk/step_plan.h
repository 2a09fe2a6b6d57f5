// The plan of a jump: its steps, worked out before the first one runs. A step that lets a framework's pane run stops the
// plan; what is left waits for the end of that pane, also until another session. Plans may wait for several panes, since
// a pane can be left by a call, or hold another framework: the one made last goes on first.
#pragma once

#include <vector>

#include "player/store/records/record_id.h"

namespace player {

enum class StepKind : uint16_t {
    kPassThrough = 1,  // container or map `icon`, towards its `other`; argument: what holds both ends
    kExit = 2,         // leaves `icon` for the target `other`
    kRunList = 3,  // `other`, the first icon of a pane of framework `icon`, is entered, and the plan stops
    kNumber = 4,   // `icon` (or nobody) gets the next sequence number
    kDisarmResponses = 5,  // the perpetual ones below `icon`
    kNavigation = 6,       // from `icon` to `other`; flags: navigating
    kDropCall = 7,         // `icon`, which was called, won't return
    kRetargetCall = 8,     // `other` returns in the place of `icon`
    kEraseLevel = 9,       // of container `icon`; flags: the level
    kArrive = 10,          // at `icon`; argument: the engine's state
    kArriveAndCall = 11,   // the same, and calls `other` from there; only in older records
    kReturn = 12,          // from the called `icon`
    kLeave = 13,           // `icon` is finished
    kAwaitPane = 14,       // what comes behind this waits for the end of the pane that begins with `icon`
    kArriveInCall = 15,    // at page `other` of framework `icon`, whose call is on the list already
    kGoOnBehind = 16,      // in the interaction of response `icon`, which has run
};

struct PlanStep {
    StepKind kind;
    NodeId icon = 0;
    uint32_t argument = 0;
    NodeId other = 0;
    uint16_t flags = 0;
};
using Plan = std::vector<PlanStep>;

void RunPlan(const Plan& plan);    // until a step stops it
void GoOnWithPlan();               // the pane that it waits for has ended
bool PlanAwaitsPane(NodeId head);  // that begins with this icon
bool PlanLeaves(NodeId icon);      // one that waits is about to leave it
// Before a jump to the target: gives up what waits for a pane that the walk will then neither be in nor come back to by
// one of the first `callsLeft` calls.
void GiveUpPlansFor(NodeId target, size_t callsLeft);

bool RunStep(const PlanStep& step);  // false: the plan stops here

}  // namespace player
