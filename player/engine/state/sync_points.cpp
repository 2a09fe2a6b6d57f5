/*
 * Lets the children of a movie or sound icon take over at a set time or when a condition turns
 * true. Arming a child starts a clock or attaches a trigger; the trigger's handler and the other
 * callers come back through SyncSendTo, which ends in a kernel jump to the child when it fires. In
 * between, a jump and a suspension can each hold a child. Separately, a stack with one count per
 * nesting level tells SyncNextChild which child comes next, and each SyncPush needs its SyncPop.
 */
#include "player/engine/state/sync_points.h"

#include <vector>

#include "player/engine/responses/response_kinds.h"
#include "player/engine/state/branch_data.h"
#include "player/engine/state/clocks.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/jumps.h"
#include "player/engine/walk/kernel.h"
#include "player/script/language/property_value.h"
#include "player/store/icons/icon_items.h"

namespace player {

namespace {

constexpr size_t kMostLevels = 10;

std::vector<int> levels;  // children taken, the innermost icon last
// Counts the pushes beyond ten levels, so that each still has its pop: after 12 pushes the first 2
// pops only lower this number, and the third takes a level away.
int refusedLevels = 0;

bool WaitsForTime(NodeId child) { return Setting(child, kSyncKind) == SyncKind::kTime; }
bool ConditionHolds(NodeId child) { return IconPropBool(child, kSyncConditionExpression, false); }

void Fire(NodeId child) { KernelJumpTo(NodeGetParent(child), child, kEraseLeft); }

void Arm(NodeId child) {
    IconRunStateSet(child, IconField::kArmed, 1);
    if (WaitsForTime(child)) {
        ClockStart(child, ClockTicks(IconPropReal(child, kSyncTimeExpression, 0)), false,
                   ClockOwner::kResponse);
    } else if (AttachIconTrigger(TriggerKind::kSyncPoint, child, kSyncConditionExpression, kTruthOnly)) {
        SetTriggerValue(child, kSyncConditionExpression,
                        int32_t{ConditionHolds(child)});  // only a change counts
    }
}

void Disarm(NodeId child) {
    IconRunStateSet(child, IconField::kArmed, 0);
    if (WaitsForTime(child)) return ClockErase(child);
    // Both reasons are cleared, or the child would still count as held when it is armed again.
    IconRunStateSet(child, IconField::kSyncJumped, 0);
    IconRunStateSet(child, IconField::kSyncSuspended, 0);
    RescanTriggers(TriggerKind::kSyncPoint, child);
}

// The reason is noted only for a condition; a clock is just suspended.
void Hold(NodeId child, IconField reason) {
    if (WaitsForTime(child)) return ClockSuspend(child);
    IconRunStateSet(child, reason, 1);
    EnableTrigger(child, kSyncConditionExpression, false);
}

// False while the other reason still holds it.
bool Unhold(NodeId child, IconField reason, IconField other) {
    if (WaitsForTime(child)) {
        ClockUnsuspend(child);
        // There is no condition to compare for a child that waits for time, so the caller must not
        // go on to CompareAfterJump.
        return false;
    }
    IconRunStateSet(child, reason, 0);
    // A child held by a jump and a suspension loses only the second with kResume; its trigger
    // stays off until kRearm.
    if (IconRunStateGet(child, other) != 0) return false;
    EnableTrigger(child, kSyncConditionExpression, true);
    return true;
}

// A condition that has become true during the jump or call fires now.
void CompareAfterJump(NodeId child) {
    bool before = ValueIsTrue(GetTriggerValue(child, kSyncConditionExpression)), now = ConditionHolds(child);
    if (now && !before) {
        MarkTriggerPending(child, kSyncConditionExpression);
    } else {
        // A condition that has become false must be noted, or its next turn to true would not
        // count as a change.
        SetTriggerValue(child, kSyncConditionExpression, int32_t{now});
    }
}

void SyncTriggerHandler(NodeId owner, uint16_t property, const ScriptValue& value, uint32_t) {
    if (property == kSyncConditionExpression)
        SyncSendTo(owner, SyncMessage::kConditionChanged, ValueIsTrue(value));
    if (property == kActiveExpression)
        CallResponseHandler(owner, {ValueIsTrue(value) ? ResponseMsg::kActivate : ResponseMsg::kDeactivate});
}

}  // namespace

bool SyncPush() {
    if (levels.size() >= kMostLevels) {
        ++refusedLevels;
        return false;
    }
    levels.push_back(0);
    return true;
}

bool SyncPop() {
    if (refusedLevels > 0) {
        --refusedLevels;
        return true;
    }
    if (levels.empty()) return false;
    levels.pop_back();
    return true;
}

void SyncClear() {
    levels.clear();
    refusedLevels = 0;
}

NodeId SyncNextChild(NodeId media) {
    // The levels aren't saved: a piece that goes on within a movie knows the child that it was in.
    if (levels.empty()) levels.push_back(NodeBranchPosition(BranchDataOf(media).value));
    // The count is raised before use: a new level at 0 asks for child 1, and a run that goes on in
    // child 3 asks for child 4.
    return NodeNthChild(++levels.back(), media, kChildrenList);
}

void SyncSend(NodeId media, SyncMessage message) {
    NodeForEachChild(media, NodeWalk::kChildren, [message](NodeId child) {
        SyncSendTo(child, message);
        // True keeps the walk going, so that every child gets the message.
        return true;
    });
}

void SyncSendIfAwaited(SyncMessage message) {
    bool isMedia = KernelCurrentType() == kMovieIcon || KernelCurrentType() == kSoundIcon;
    if (isMedia && KernelState() == kStateWait) SyncSend(KernelCurrentIcon(), message);
}

void SyncSendTo(NodeId child, SyncMessage message, bool value) {
    switch (message) {
        case SyncMessage::kArm: return Arm(child);
        case SyncMessage::kDisarm:
        case SyncMessage::kDisarmAgain: return Disarm(child);
        case SyncMessage::kJumped: return Hold(child, IconField::kSyncJumped);
        case SyncMessage::kSuspend: return Hold(child, IconField::kSyncSuspended);
        case SyncMessage::kRearm:
            if (Unhold(child, IconField::kSyncJumped, IconField::kSyncSuspended)) CompareAfterJump(child);
            return;
        case SyncMessage::kResume:
            if (Unhold(child, IconField::kSyncSuspended, IconField::kSyncJumped)) CompareAfterJump(child);
            return;
        case SyncMessage::kTimeReached: return Fire(child);
        case SyncMessage::kConditionChanged:
            if (value) Fire(child);
            return;
    }
}

void StartSyncPoints() { SetTriggerHandler(TriggerKind::kSyncPoint, SyncTriggerHandler); }

}  // namespace player
