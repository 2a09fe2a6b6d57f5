// Decisions send the walk down their paths, one at a time, until they have repeated enough.
#include <algorithm>
#include <utility>
#include <vector>

#include "platform/system/clock.h"
#include "player/engine/presentation/presentation.h"
#include "player/engine/responses/keys.h"
#include "player/engine/state/branch_data.h"
#include "player/engine/state/timing.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/clocks.h"
#include "player/engine/walk/executors.h"
#include "player/engine/walk/idle.h"
#include "player/engine/walk/jumps.h"
#include "player/engine/walk/kernel.h"
#include "player/script/language/property_value.h"
#include "player/script/values/random.h"

namespace player {

namespace {

// --- Paths ---

void SetAll(NodeId decision, IconField field, unsigned value) {
    NodeForEachChild(decision, NodeWalk::kChildren, [field, value](NodeId path) {
        IconRunStateSet(path, field, value);
        return true;
    });
}

bool IsAvailable(NodeId path) { return IconRunStateGet(path, IconField::kAvailable) != 0; }

// The n-th available path; with n = 0 how many there are, in `count`.
NodeId NthAvailable(NodeId decision, int n, int* count = nullptr) {
    int found = 0;
    NodeId path = NodeForEachChild(decision, NodeWalk::kChildren,
                                   [&](NodeId each) { return !IsAvailable(each) || ++found != n; });
    if (count != nullptr) *count = found;
    return path;
}

int OneOf(int count) { return 1 + NextRandom() % count; }

NodeId ChoosePath(NodeId decision) {
    int available = 0;
    Branching branching = Setting(decision, kDecisionBranching);
    if (branching != Branching::kSequential) NthAvailable(decision, 0, &available);
    NodeId first = NthAvailable(decision, 1);
    if (first == 0) {
        SetAll(decision, IconField::kAvailable, 1);
        first = NodeFirstChild(decision);
        available = NodeCountBranch2(decision);
    }
    switch (branching) {
        case Branching::kSequential: return first;
        case Branching::kRandomUnused: return available > 0 ? NthAvailable(decision, OneOf(available)) : 0;
        case Branching::kRandomAny:
            return NodeNthChild(OneOf(NodeCountBranch2(decision)), decision, kChildrenList);
        case Branching::kCalculated: break;
    }
    int32_t number = IconPropLong(decision, kPathNumberExpression, 0);
    return number > 0 ? NodeNthChild(number, decision, kChildrenList) : 0;
}

bool HasRepeatedEnough(NodeId decision) {
    switch (Setting(decision, kDecisionRepeat)) {
        case Repeat::kAllPaths:
            return NodeForEachChild(decision, NodeWalk::kChildren, [](NodeId path) {
                       return IconRunStateGet(path, IconField::kTimesTaken) != 0;
                   }) == 0;
        case Repeat::kFixed:
            return std::cmp_greater_equal(BranchDataOf(decision).count,
                                          IconPropLong(decision, kRepeatCountExpression, 1));
        case Repeat::kUntilKey: return RepeatKeyTaken();
        case Repeat::kUntilTrue: return IconPropBool(decision, kRepeatUntilExpression, true);
        case Repeat::kOnce: break;
    }
    return BranchDataOf(decision).count > 0;
}

// --- Waiting ---

bool RepeatsUntilKey(NodeId icon) {
    return NodeGetType(icon) == kDecisionIcon && Setting(icon, kDecisionRepeat) == Repeat::kUntilKey;
}

// Whether the walk is inside another such decision, or was called from inside one.
bool AnotherAwaitsKey(NodeId decision) {
    auto liesInOne = [decision](NodeId icon) {
        auto goesOn = [decision](NodeId each) { return each == decision || !RepeatsUntilKey(each); };
        return !goesOn(icon) || NodeForEachChild(icon, NodeWalk::kAncestors, goesOn) != 0;
    };
    auto cameFromOne = [&](const CallListEntry& call) { return liesInOne(call.caller.icon); };
    return liesInOne(decision) || std::ranges::any_of(KernelCallList(), cameFromOne);
}

bool IsEmptyPath(NodeId path) {
    bool isPlain = NodeGetType(path) == kMapIcon || NodeGetType(path) == kCalculationIcon;
    return isPlain && NodeFirstChild(path) == 0 && !Setting(path, kIconRunsScript);
}

// Authors wait by repeating nothing until a key comes or a condition holds. A loop that merely counts its turns is over
// long before it is taken for one of these.
bool OnlyWaits(NodeId decision) {
    constexpr uint32_t kPatience = 500;
    Repeat repeat = Setting(decision, kDecisionRepeat);
    return (repeat == Repeat::kUntilKey || repeat == Repeat::kUntilTrue) &&
           !Setting(decision, kIconRunsScript) &&
           NodeForEachChild(decision, NodeWalk::kChildren, IsEmptyPath) == 0 &&
           TimerElapsed(BranchDataOf(decision).timeInIcon) > kPatience;
}

// --- Messages ---

void Start(NodeId decision) {
    if (NodeFirstChild(decision) == 0) return;
    if (Setting(decision, kDecisionResetsPaths)) SetAll(decision, IconField::kAvailable, 1);
    SetAll(decision, IconField::kTimesTaken, 0);
    BranchData& data = ChangeBranchData(decision);
    data.count = 0;
    data.value = 0;
    data.timeExpired = false;
    TimerControl(data.timeInIcon, TimerOperation::kStart);
    StartTimeLimit(decision);
    if (RepeatsUntilKey(decision)) ArmRepeatKey(true);
}

void Leave(NodeId decision) {
    ClockErase(decision, ClockOwner::kIcon);
    TimerControl(ChangeBranchData(decision).timeInIcon, TimerOperation::kHold);
    RaiseEvent(EngineEvent::kDecision, decision);
    if (RepeatsUntilKey(decision)) ArmRepeatKey(AnotherAwaitsKey(decision));
    StopPerfTiming(kMeasureFromEnd, kDecisionIcon, decision);
}

void GoOn(NodeId decision) {
    ChangeBranchData(decision).goesOn = false;
    if (NodeFirstChild(decision) == 0 || HasRepeatedEnough(decision)) return;
    ChangeBranchData(decision).goesOn = true;
    if (IconRunOnEnter(decision)) RunPendingTriggers();
}

void NotePath(NodeId decision, NodeId path) {
    BranchData& data = ChangeBranchData(decision);
    data.value = path;
    ++data.count;
    IconRunStateSet(path, IconField::kAvailable, 0);
    IconRunStateAdd(path, IconField::kTimesTaken, 1);
    RaiseEvent(EngineEvent::kDecision, decision);
}

// A decision that repeats lets window messages and keys through between its paths.
bool MayTakePath(NodeId decision) {
    if (Setting(decision, kDecisionRepeat) == Repeat::kOnce || KernelEndWait(decision)) return true;
    if (KeyIsWaiting() || InputIsWaiting()) {
        KernelSetState(kStateWait);
        return false;
    }
    constexpr uint32_t kNap = 2;
    FlushDisplay();
    if (OnlyWaits(decision)) platform::Sleep(kNap);
    return true;
}

void TakePath(NodeId decision) {
    if (!MayTakePath(decision) || !BranchDataOf(decision).goesOn) return;
    if (NodeId path = ChoosePath(decision); path != 0) KernelJumpTo(decision, path, kEraseLeft);
}

uint16_t ExecDecisionIcon(const IconExecMessage& message) {
    switch (message.code) {
        case kMsgStart:
        case kMsgStartByJump: Start(message.icon); break;
        case kMsgLeave:
        case kMsgErase: Leave(message.icon); break;
        case kMsgBranch: GoOn(message.icon); break;
        case kMsgJumpFrom: NotePath(message.icon, message.param); break;
        case kMsgRun: TakePath(message.icon); break;
        default: break;
    }
    return 0;
}

}  // namespace

void DecisionTimeExpired(NodeId decision) {
    ChangeBranchData(decision).timeExpired = true;
    FinishIcon(decision);
}

bool RepeatsUntilKeyAround(NodeId icon) {
    return NodeForEachChild(icon, NodeWalk::kAncestors, [](NodeId each) { return !RepeatsUntilKey(each); }) !=
           0;
}

void StartDecisionExecutor() { SetIconExecutor(kDecisionIcon, ExecDecisionIcon); }

}  // namespace player
