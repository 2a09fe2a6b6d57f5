// Carrying out the steps of a jump's plan.
#include "player/engine/pages/navigation.h"
#include "player/engine/playing/sound_channel.h"
#include "player/engine/playing/video_icon.h"
#include "player/engine/responses/arming.h"
#include "player/engine/responses/interaction.h"
#include "player/engine/responses/judging.h"
#include "player/engine/showing/erasing.h"
#include "player/engine/showing/presentation.h"
#include "player/engine/state/branch_data.h"
#include "player/engine/state/sequences.h"
#include "player/engine/state/sync_points.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/calls.h"
#include "player/engine/walk/executors.h"
#include "player/engine/walk/jumps.h"
#include "player/engine/walk/kernel.h"
#include "player/engine/walk/step_plan.h"

namespace player {

namespace {

// --- On the way in ---

void PassContainer(NodeId icon, NodeId child, bool inside, uint16_t flags) {
    unsigned number = GetIconSequence(icon);
    if ((flags & kEraseLeft) != 0 && (number != 0 || BranchDataOf(icon).childIsCalled)) {
        EraseContainerLevel(icon, kLevelJump);
    }
    if (number == 0 || (!inside && NodeGetType(icon) != kFrameworkIcon)) GiveSequenceNumber(icon);
    GiveSequenceNumber(child);
    if (!inside) {
        CallIconExec({.code = kMsgStartByJump, .icon = icon});
    } else if (NodeGetType(icon) == kInteractionIcon) {
        JudgeForgetRecord(icon);
    }
    CallIconExec({.code = kMsgJumpFrom, .icon = icon, .param = child, .flags = flags});
}

// What comes behind the child in its map has not been reached yet: nothing of it may show or play.
void PassMap(NodeId child, uint16_t flags) {
    if ((flags & kEraseLeft) == 0) return;
    ClearDisplayTransition();
    NodeForEachChild(child, NodeWalk::kNextSiblings, [](NodeId icon) {
        if (unsigned number = GetIconSequence(icon); number != 0) {
            EraseObjectsInSequenceRange(number, number);
            FreeSequenceRange(number, number);
        }
        if (NodeIsAncestor(CurrentSoundIcon(), icon)) StopSound();
        if (NodeIsAncestor(GetVideoIcon(), icon)) VideoClose();
        return true;
    });
}

void PassThrough(NodeId icon, NodeId child, NodeId common, uint16_t flags) {
    switch (NodeGetType(icon)) {
        case kInteractionIcon:
        case kDecisionIcon:
        case kFrameworkIcon:
            NoteContainerEntered(icon);
            PassContainer(icon, child, icon == common, flags);
            break;
        case kMapIcon:
        case kMentorixIcon: PassMap(child, flags); break;
        default: break;
    }
    MarkIfWatched(icon);
}

// --- On the way out ---

// The display of an icon that is left without erasing belongs to a container from now on.
void HandOverDisplay(NodeId icon, NodeId target) {
    if (GetIconSequence(icon) == CurrentSequenceNumber()) NextSequenceNumber();
    NodeId parent = NodeGetParent(icon);
    NodeId container = NodeContainerAncestor(target);
    bool staysHere = container == 0 || container == parent || NodeIsInBranch(icon) ||
                     Setting(icon, kResponseBranch) != ResponseBranch::kReturn;
    if (staysHere) {
        MarkContainerErase(parent, icon);
    } else {
        RecordDisplayInContainer(container, icon);
    }
}

void ExitIcon(NodeId icon, NodeId target, uint16_t flags) {
    bool erases = (flags & kEraseLeft) != 0;
    uint8_t type = NodeGetType(icon);
    CallIconExec({.code = kMsgErase, .icon = icon});
    if (erases && type == kInteractionIcon && EraseLevel(icon) <= kLevelLeave) EraseInteractionDisplays(icon);
    EraseIconObject(icon, ObjectKind::kContinueButton);
    if (erases && NodeIsContainerType(type)) {
        EraseContainerLevel(icon, kLevelLeave);
    } else if (NodeHangsInContainer(icon)) {
        HandOverDisplay(icon, target);
    }
    MarkIfWatched(icon);
}

}  // namespace

bool RunStep(const PlanStep& step) {
    switch (step.kind) {
        case StepKind::kPassThrough: PassThrough(step.a, step.b, step.argument, step.flags); return true;
        case StepKind::kExit: ExitIcon(step.a, step.b, step.flags); return true;
        case StepKind::kRunList: KernelSetCurrent(step.b, kStateEnter); return false;
        case StepKind::kNumber:
            if (step.a != 0) {
                GiveSequenceNumber(step.a);
            } else {
                NextSequenceNumber();
            }
            return true;
        case StepKind::kDisarmResponses: DisarmPerpetualResponsesUnder(step.a); return true;
        case StepKind::kNavigation:
            KernelSetNavigation({step.a, step.b, step.flags});
            RaiseEvent(EngineEvent::kNavigation);
            return true;
        case StepKind::kDropCall: DropCall(step.a); return true;
        case StepKind::kRetargetCall: RetargetCall(step.a, step.b); return true;
        case StepKind::kEraseLevel: EraseContainerLevel(step.a, step.flags); return true;
        case StepKind::kArrive:
            KernelSetCurrent(step.a, static_cast<EngineState>(step.argument));
            if (NodeIsInBranch(step.a)) NotePageShown(step.a, step.flags);
            return true;
        case StepKind::kArriveAndCall:
            KernelSetCurrent(step.a, static_cast<EngineState>(step.argument));
            if (step.b != 0) {
                CallIcon(step.b, true);
            } else {
                SyncSendIfAwaited(SyncMessage::kResume);
            }
            return false;
        case StepKind::kReturn:
            if (!CallReturn(step.a)) KernelSetCurrent(NodeGetParent(step.a), kStateLeave);
            return false;
        case StepKind::kLeave: KernelSetCurrent(step.a, kStateLeave); return false;
    }
    return true;
}

}  // namespace player
