// Icon executors: what icons of each type do. The kernel sends messages; an executor does its work and returns at
// once. An icon that must wait sets kStateWait and is released later by KernelEndWait.
//
// The table is filled by the owners of the types at start-up. A missing executor is an internal error.
// Calculations need none: their script runs when the kernel enters them.
#pragma once

#include <cstdint>
#include <string>

#include "player/store/icons/node_record.h"

namespace player {

enum IconMessageCode : uint16_t {
    kMsgStart = 0,        // do the icon's work; containers and media icons get it when they are entered
    kMsgLeave = 1,        // the container or media icon is left
    kMsgBranch = 2,       // go on into the branches: after kMsgStart, and each time a child is done
    kMsgJumpFrom = 3,     // a jump leads from the icon to `param`
    kMsgStartByJump = 5,  // a jump enters the container from outside
    kMsgErase = 6,        // a jump leaves the icon
    kMsgClick = 7,        // released while the icon waits
    kMsgKey = 8,          // `value`: a key while the icon waits, or what ends a held container
    kMsgCallAway = 9,     // a call leaves the icon, which waits or is held
    kMsgCallBack = 10,    // the call has returned to the icon
    kMsgRun = 11,  // the container or media icon chooses its next child; a waiting decision gets it each step
    kMsgChildDone = 12,   // `param` was left; the answer kHoldWalk keeps the walk here
    kMsgPagesEnded = 13,  // `param`, the last icon of a framework's entry or exit list, was left
    kMsgExitedByJump = 14,
    kMsgEnteredByJump = 15,
};

// Answers to kMsgChildDone and kMsgPagesEnded.
enum IconAnswer : uint16_t { kGoOn = 0, kWalkMoved = 1, kRunPlan = 2, kHoldWalk = 3 };

struct IconExecMessage {
    IconMessageCode code = kMsgStart;
    NodeId icon = 0;   // whose executor gets it
    NodeId param = 0;  // the other icon of codes 3, 12 and 13
    uint32_t value = 0;
    uint16_t flags = 0;  // JumpFlags (jumps.h), of code 3
};

using IconExecutor = uint16_t (*)(const IconExecMessage& message);
void SetIconExecutor(IconType type, IconExecutor executor);
uint16_t CallIconExec(const IconExecMessage& message);  // 0 without an executor

std::string NameOfType(int type);  // as shown to people: "Calc"

bool EndWaitIcon(NodeId icon);  // its time is over, or its button was clicked

void StartPlainExecutors();  // maps and waits
void StartDecisionExecutor();

// The clock that limits a decision has run out.
void DecisionTimeExpired(NodeId decision);
bool RepeatsUntilKeyAround(NodeId icon);  // it lies on a path of a decision that does

}  // namespace player
