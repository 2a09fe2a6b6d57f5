// Carrying out the steps of a jump's plan.
#include "player/engine/pages/navigation.h"
#include "player/engine/plugins/modlet_events.h"
#include "player/engine/presentation/presentation.h"
#include "player/engine/presentation/sequences.h"
#include "player/engine/responses/arming.h"
#include "player/engine/responses/interaction.h"
#include "player/engine/responses/judging.h"
#include "player/engine/state/branch_data.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/calls.h"
#include "player/engine/walk/erasing.h"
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
        // Behind what a button on the way here has left, all is the container's own, and goes with it.
        if (BranchDataOf(icon).eraseList.Count() != 0)
            AddContainerEraseEntry(icon, GetIconSequence(icon), kLevelLeave);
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
        EraseIconAndMedia(icon);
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
        case kMovieIcon:
        case kSoundIcon:
            if (GetIconSequence(icon) == 0)
                GiveSequenceNumber(icon);  // else it would begin after the sync point
            GiveSequenceNumber(child);     // by which its display goes
            break;
        default: break;
    }
    MarkIfWatched(icon);
}

// --- On the way out ---

// What an icon has displayed goes with the jump, or belongs to a container from now on.
void HandOverDisplay(NodeId icon, NodeId target, bool erases) {
    unsigned number = GetIconSequence(icon);
    if (number == CurrentSequenceNumber()) NextSequenceNumber();
    NodeId parent = NodeGetParent(icon);
    NodeId container = NodeContainerAncestor(target);
    bool staysHere = container == 0 || container == parent || NodeIsInBranch(icon) ||
                     Setting(icon, kResponseBranch) != ResponseBranch::kReturn;
    if (staysHere) {
        MarkContainerErase(parent, icon);
    } else if (number != 0 && erases && EraseLevelOfShown(icon) <= kLevelJump) {
        ClearDisplayTransition();
        EraseSequenceRange(number, CurrentSequenceNumber());
    } else if (number != 0) {
        RecordDisplayInContainer(container, icon);
        AddContainerEraseEntry(parent, number, kLevelNever);  // it is no longer that one's
        // What the jump will display is no part of it, and lasts as long as the branch in which the walk goes on. On the way
        // to a container that is yet to be entered, it is what lies around that.
        const bool isEntered = GetIconSequence(container) != 0;
        AddContainerEraseEntry(container, NextSequenceNumber(),
                               isEntered ? EraseLevel(ChildOnPath(container, target)) : kLevelNever);
    }
}

void ExitIcon(NodeId icon, NodeId target, uint16_t flags) {
    bool erases = (flags & kEraseLeft) != 0;
    uint8_t type = NodeGetType(icon);
    CallIconExec({.code = kMsgErase, .icon = icon});
    EventResetSuspended(icon);
    if (erases && type == kInteractionIcon && EraseLevel(icon) <= kLevelLeave) EraseInteractionDisplays(icon);
    EraseIconObject(icon, ObjectKind::kContinueButton);
    if (erases && NodeIsContainerType(type)) EraseContainerLevel(icon, kLevelLeave);
    if (NodeHangsInContainer(icon)) {
        HandOverDisplay(icon, target, erases);
    } else {
        ForgetUnusedSequence(icon);
    }
    MarkIfWatched(icon);
}

}  // namespace

bool RunStep(const PlanStep& step) {
    switch (step.kind) {
        case StepKind::kPassThrough:
            PassThrough(step.icon, step.other, step.argument, step.flags);
            return true;
        case StepKind::kExit: ExitIcon(step.icon, step.other, step.flags); return true;
        case StepKind::kRunList: KernelSetCurrent(step.other, kStateEnter); return false;
        case StepKind::kNumber:
            if (step.icon != 0) {
                GiveSequenceNumber(step.icon);
            } else {
                NextSequenceNumber();
            }
            return true;
        case StepKind::kDisarmResponses: DisarmPerpetualResponsesUnder(step.icon); return true;
        case StepKind::kNavigation:
            KernelSetNavigation({step.icon, step.other, step.flags});
            RaiseEvent(EngineEvent::kNavigation);
            return true;
        case StepKind::kDropCall: LeaveCall(step.icon); return true;
        case StepKind::kRetargetCall: RetargetCall(step.icon, step.other); return true;
        case StepKind::kEraseLevel: EraseContainerLevel(step.icon, step.flags); return true;
        case StepKind::kArrive:
            KernelSetCurrent(step.icon, static_cast<EngineState>(step.argument));
            if (NodeIsInBranch(step.icon)) NotePageShown(step.icon, step.flags);
            return false;
        case StepKind::kArriveAndCall:
            KernelSetCurrent(step.icon, static_cast<EngineState>(step.argument));
            CallIcon(step.other, true);
            return false;
        case StepKind::kArriveInCall:
            NextSequenceNumber();
            KernelJumpTo(step.icon, step.other, kCountsTry);
            NotePageShown(step.other, 0);
            return false;
        case StepKind::kReturn:
            if (!CallReturn(step.icon)) KernelSetCurrent(NodeGetParent(step.icon), kStateLeave);
            return false;
        case StepKind::kLeave: KernelSetCurrent(step.icon, kStateLeave); return false;
        case StepKind::kAwaitPane: return true;  // it has ended
        case StepKind::kGoOnBehind:
            ChangeBranchData(NodeGetParent(step.icon)).value = step.icon;
            KernelGoOnIn(NodeGetParent(step.icon));
            return false;
    }
    return true;
}

}  // namespace player
