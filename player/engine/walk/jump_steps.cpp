// Carrying out the steps of a jump's plan.
#include "player/engine/state/branch_data.h"
#include "player/engine/walk/calls.h"
#include "player/engine/showing/erasing.h"
#include "player/engine/walk/executors.h"
#include "player/engine/walk/jumps.h"
#include "player/engine/walk/kernel.h"
#include "player/engine/state/sequences.h"
#include "player/engine/walk/stage.h"
#include "player/engine/walk/step_plan.h"
#include "player/engine/state/triggers.h"

namespace player {

namespace {

constexpr uint16_t kBranchKind = 0x100, kBranchKindSpec = 0x430;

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
        stage.forgetJudging(icon);
    }
    CallIconExec({.code = kMsgJumpFrom, .icon = icon, .param = child, .flags = MarksOfFlags(flags)});
}

// What comes behind the child in its map has not been reached yet: nothing of it may show or play.
void PassMap(NodeId child, uint16_t flags) {
    if ((flags & kEraseLeft) == 0) return;
    stage.clearTransition();
    NodeForEachChild(child, NodeWalk::kNextSiblings, [](NodeId icon) {
        if (unsigned number = GetIconSequence(icon); number != 0) {
            stage.eraseSequences(number, number);
            FreeSequenceRange(number, number);
        }
        if (NodeIsAncestor(stage.playingSound(), icon)) stage.stopSound();
        if (NodeIsAncestor(stage.openVideo(), icon)) stage.closeVideo();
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
    RaiseIfWatched(icon);
}

// --- On the way out ---

void EraseInteraction(NodeId icon) {
    constexpr uint16_t kTransitionName = 67;
    stage.setTransition(NodeGetProperty(icon, 0x406, 1), icon, kTransitionName);
    for (ObjectKind kind : {ObjectKind::kDisplay, ObjectKind::kFunctionPicture, ObjectKind::kHotSpots}) {
        stage.eraseObject(icon, kind);
    }
}

// The display of an icon that is left without erasing belongs to a container from now on.
void HandOverDisplay(NodeId icon, NodeId target) {
    if (GetIconSequence(icon) == CurrentSequenceNumber()) NextSequenceNumber();
    NodeId parent = NodeGetParent(icon);
    NodeId container = NodeContainerAncestor(target);
    bool staysHere = container == 0 || container == parent || NodeIsInBranch(icon) ||
                     NodeGetProperty(icon, kBranchKind, kBranchKindSpec) != kBranchReturns;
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
    if (erases && type == kInteractionIcon && EraseLevel(icon) <= kLevelLeave) EraseInteraction(icon);
    stage.eraseObject(icon, ObjectKind::kContinueButton);
    if (erases && NodeIsContainerType(type)) {
        EraseContainerLevel(icon, kLevelLeave);
    } else if (NodeHangsInContainer(icon)) {
        HandOverDisplay(icon, target);
    }
    RaiseIfWatched(icon);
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
        case StepKind::kDisarmResponses: stage.disarmResponsesUnder(step.a); return true;
        case StepKind::kNavigation:
            KernelNavigation() = {step.a, step.b, step.flags};
            RaiseEvent(EngineEvent::kNavigation);
            return true;
        case StepKind::kDropCall: DropCall(step.a); return true;
        case StepKind::kRetargetCall: RetargetCall(step.a, step.b); return true;
        case StepKind::kEraseLevel: EraseContainerLevel(step.a, step.flags); return true;
        case StepKind::kArrive:
            KernelSetCurrent(step.a, static_cast<EngineState>(step.argument));
            if (NodeIsInBranch(step.a)) stage.notePageShown(step.a, step.flags);
            return true;
        case StepKind::kArriveAndCall:
            KernelSetCurrent(step.a, static_cast<EngineState>(step.argument));
            CallIcon(step.b, true);
            return true;
        case StepKind::kReturn:
            if (!CallReturn(step.a)) KernelSetCurrent(NodeGetParent(step.a), kStateLeave);
            return false;
        case StepKind::kLeave: KernelSetCurrent(step.a, kStateLeave); return false;
    }
    return true;
}

}  // namespace player
