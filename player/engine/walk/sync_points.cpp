/*
 * Lets the children of a media icon be entered when a time is reached or a condition becomes true.
 * Messages reach a child through SyncSendTo: arming starts a clock or attaches a trigger, jumps
 * and suspensions hold it, and the clock or trigger reports back by the same way. What a condition
 * was last is kept in the icon's run state, so that only a change from false to true makes the
 * walk jump from the media icon to the child.
 */
#include "player/engine/walk/sync_points.h"

#include "player/engine/responses/response_kinds.h"
#include "player/engine/state/branch_data.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/clocks.h"
#include "player/engine/walk/jumps.h"
#include "player/engine/walk/kernel.h"
#include "player/script/language/property_value.h"
#include "player/store/icons/icon_items.h"

namespace player {

namespace {

// What its condition was when it was looked at last. Its trigger forgets that between two sessions.
constexpr IconField kHeldBefore = IconField::kLastCondition;

bool WaitsForTime(NodeId child) { return Setting(child, kSyncKind) == SyncKind::kTime; }
bool ConditionHolds(NodeId child) { return IconPropBool(child, kSyncConditionExpression, false); }

void Fire(NodeId child) { KernelJumpTo(NodeGetParent(child), child, kEraseLeft); }

// Icon and trigger have to agree on the last value, or the next comparison would see a change that
// wasn't one, or miss one.
void NoteCondition(NodeId child, bool holds) {
    IconRunStateSet(child, kHeldBefore, holds);
    SetTriggerValue(child, kSyncConditionExpression, int32_t{holds});
}

void Arm(NodeId child) {
    IconRunStateSet(child, IconField::kArmed, 1);
    IconRunStateSet(child, IconField::kAvailable, 1);
    if (WaitsForTime(child)) {
        ClockStart(child, ClockTicks(IconPropReal(child, kSyncTimeExpression, 0)), false,
                   ClockOwner::kResponse);
    } else if (AttachIconTrigger(TriggerKind::kSyncPoint, child, kSyncConditionExpression, kTruthOnly)) {
        // A condition that already holds is noted as true and doesn't fire; it has to become false
        // and then true again.
        NoteCondition(child, ConditionHolds(child));  // only a change counts
    } else {
        IconRunStateSet(child, IconField::kAvailable, 0);  // nothing can change it
    }
}

void Disarm(NodeId child) {
    IconRunStateSet(child, IconField::kArmed, 0);
    if (WaitsForTime(child)) return ClockErase(child, ClockOwner::kResponse);
    IconRunStateSet(child, IconField::kSyncJumped, 0);
    IconRunStateSet(child, IconField::kSyncSuspended, 0);
    RescanTriggers(TriggerKind::kSyncPoint, child);
}

// A condition can be held by a jump and by a suspension at once, so each reason has its own flag.
// A timed point leaves that to its clock.
void Hold(NodeId child, IconField reason) {
    if (WaitsForTime(child)) return ClockSuspend(child);
    IconRunStateSet(child, reason, 1);
    EnableTrigger(child, kSyncConditionExpression, false);
}

// False while the other reason still holds it.
bool Unhold(NodeId child, IconField reason, IconField other) {
    // The false also tells the caller that a timed point has no condition to compare.
    if (WaitsForTime(child)) {
        ClockUnsuspend(child);
        return false;
    }
    IconRunStateSet(child, reason, 0);
    // If a point was both jumped and suspended, kRearm clears the first flag but finds the second
    // and leaves the trigger off; kResume then turns it on.
    if (IconRunStateGet(child, other) != 0) return false;
    EnableTrigger(child, kSyncConditionExpression, true);
    return true;
}

// Changes nothing, so WhatSyncPointAwaits can ask without using up the change.
bool HasBecomeTrue(NodeId child) { return ConditionHolds(child) && IconRunStateGet(child, kHeldBefore) == 0; }

// A condition that has become true during the jump or call fires now.
void CompareAfterJump(NodeId child) {
    if (HasBecomeTrue(child)) {
        // The old value stays at false on purpose: ConditionChanged compares with it when the
        // trigger is handled, and noting true here would keep it from firing.
        MarkTriggerPending(child, kSyncConditionExpression);
    } else {
        NoteCondition(child, ConditionHolds(child));
    }
}

void ConditionChanged(NodeId child, bool holds) {
    const bool held = IconRunStateGet(child, kHeldBefore) != 0;
    // Noted before the jump, so that the jump already finds the new value.
    IconRunStateSet(child, kHeldBefore, holds);
    if (holds && !held) Fire(child);
}

void SyncTriggerHandler(NodeId owner, uint16_t property, const ScriptValue& value, uint32_t) {
    if (property == kSyncConditionExpression)
        SyncSendTo(owner, SyncMessage::kConditionChanged, ValueIsTrue(value));
    if (property == kActiveExpression)
        CallResponseHandler(owner, {ValueIsTrue(value) ? ResponseMsg::kActivate : ResponseMsg::kDeactivate});
}

}  // namespace

// From now on WhatSyncPointAwaits gives kNothing for it, until it is armed again.
void SyncNoteEntered(NodeId child) { IconRunStateSet(child, IconField::kAvailable, 0); }

SyncAwaited WhatSyncPointAwaits(NodeId child) {
    if (IconRunStateGet(child, IconField::kArmed) == 0 || IconRunStateGet(child, IconField::kAvailable) == 0)
        return SyncAwaited::kNothing;
    // Older records have points that were entered and still count as available.
    if (IconRunStateGet(child, IconField::kTimesTaken) != 0) return SyncAwaited::kNothing;
    if (WaitsForTime(child)) {
        const Clock* clock = ClockOf(child, ClockOwner::kResponse);
        if (clock == nullptr || clock->timer.held) return SyncAwaited::kNothing;
        // With no time left it is the point's turn, even though its clock hasn't reported yet.
        return ClockTimeLeft(child) == 0 ? SyncAwaited::kItsTurn : SyncAwaited::kTime;
    }
    if (HasBecomeTrue(child)) return SyncAwaited::kItsTurn;
    return TriggerListensFor(child, kSyncConditionExpression, EngineEvent::kMediaPosition,
                             NodeGetParent(child))
               ? SyncAwaited::kPosition
               : SyncAwaited::kCondition;
}

// Reaches the direct children only, not what lies below them.
void SyncSend(NodeId media, SyncMessage message) {
    NodeForEachChild(media, NodeWalk::kChildren, [message](NodeId child) {
        SyncSendTo(child, message);
        return true;
    });
}

void SyncSendTo(NodeId child, SyncMessage message, bool value) {
    switch (message) {
        case SyncMessage::kArm: return Arm(child);
        case SyncMessage::kDisarm: return Disarm(child);
        case SyncMessage::kJumped: return Hold(child, IconField::kSyncJumped);
        case SyncMessage::kSuspend: return Hold(child, IconField::kSyncSuspended);
        case SyncMessage::kRearm:
            if (Unhold(child, IconField::kSyncJumped, IconField::kSyncSuspended)) CompareAfterJump(child);
            return;
        case SyncMessage::kResume:
            if (Unhold(child, IconField::kSyncSuspended, IconField::kSyncJumped)) CompareAfterJump(child);
            return;
        case SyncMessage::kTimeReached: return Fire(child);
        case SyncMessage::kConditionChanged: return ConditionChanged(child, value);
    }
}

void StartSyncPoints() { SetTriggerHandler(TriggerKind::kSyncPoint, SyncTriggerHandler); }

}  // namespace player
