#include "player/engine/walk/kernel.h"

#include <algorithm>
#include <utility>

#include "player/engine/playing/sound_channel.h"
#include "player/engine/playing/sprite_object.h"
#include "player/engine/presentation/icon_objects.h"
#include "player/engine/presentation/sequences.h"
#include "player/engine/responses/buttons.h"
#include "player/engine/responses/interaction.h"
#include "player/engine/state/branch_data.h"
#include "player/engine/state/run_state.h"
#include "player/engine/state/timing.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/erasing.h"
#include "player/engine/walk/executors.h"
#include "player/engine/walk/jumps.h"
#include "player/engine/walk/kernel_data.h"
#include "player/engine/walk/step_plan.h"
#include "player/script/language/interpreter.h"
#include "player/script/language/property_value.h"

namespace player {

KernelData kernel;

namespace {

KernelPlace& place = kernel.place;

bool IsMedia(uint16_t type) { return type == kMovieIcon || type == kSoundIcon; }
bool HasBranches(uint16_t type) {
    return type == kInteractionIcon || type == kDecisionIcon || type == kFrameworkIcon || IsMedia(type);
}

// --- Requests ---

bool CarryOutRequest() {
    if (kernel.request.kind == ExecRequestKind::kNone && !kernel.saveRequested) return false;
    if (std::exchange(kernel.saveRequested, false)) static_cast<void>(SaveRecordSession(true));
    ExecRequest request = std::exchange(kernel.request, {});
    switch (request.kind) {
        case ExecRequestKind::kNone: return false;
        case ExecRequestKind::kJump: JumpToIcon(request.icon); break;
        case ExecRequestKind::kRestart: RestartRunState(); break;
        case ExecRequestKind::kCall: request.callback(); break;
    }
    return true;
}

// --- Entering ---

void LogIcon(NodeId icon) {
    if (kernel.log.ring.empty()) return;
    kernel.log.Add(icon);
}

void RunCalculation(NodeId icon) {
    if (IconRunOnEnter(icon)) RunPendingTriggers();
}

// A script that pauses the engine while its container is entered has the container left.
void LeaveInsteadOfPausing() {
    if (place.state == kStatePaused || place.state == kStateSyncWait || place.state == kStatePreloadWait) {
        place.state = kStateLeave;
    }
}

void EnterContainer(NodeId icon) {
    const bool isMedia = IsMedia(place.type);
    if (!isMedia) {
        GiveSequenceNumber(icon);
        NoteContainerEntered(icon);
    }
    CallIconExec({.code = kMsgStart, .icon = icon});
    if (!KernelStaysAt(icon)) return;
    if (isMedia) GiveSequenceNumber(icon);
    place.state = kStateRun;
    CallIconExec({.code = kMsgBranch, .icon = icon});
    LeaveInsteadOfPausing();
}

bool MustWaitForSound(NodeId icon) {
    return place.type == kSoundIcon && Setting(icon, kSoundWaitsForPrevious) && CurrentSoundIcon() != 0;
}

// Tells triggers at once that the icon became or stopped being current.
void RaiseIfWatched(NodeId icon) {
    if (IconRunStateGet(icon, IconField::kWatched) != 0) RaiseIconEvent(EngineEvent::kCurrentIcon, icon);
}

void Enter() {
    NodeId icon = place.icon;
    LogIcon(icon);
    RaiseIfWatched(icon);
    if (place.icon != icon) return;  // a perpetual response was waiting for this
    place.state = kStateRun;
    if (IsMedia(place.type)) IconRunStateSet(icon, IconField::kSequence, 0);  // until it plays
    if (MustWaitForSound(icon)) {
        KernelBeginPreloadWait();
        SetSoundPreloadIcon(icon);
    } else if (HasBranches(place.type)) {
        EnterContainer(icon);
    } else {
        IconRunStateSet(icon, IconField::kSequence, ComingSequenceNumber());
        RunCalculation(icon);
    }
}

void Run() {
    place.state = kStateLeave;
    if (place.type == kCalculationIcon) return;
    CallIconExec({.code = HasBranches(place.type) ? kMsgRun : kMsgStart, .icon = place.icon});
}

// --- Leaving ---

bool CanHoldAfter(NodeId icon) {
    if (NumberOf(icon) == NumberOf(kRootIcon)) return false;
    if (place.type == kInteractionIcon) return NodeFirstChild(icon) == 0 || !AllResponsesPerpetual(icon);
    return NodeParentIsType5(icon);
}

void NoteMoved(NodeId left, uint8_t type) {
    RaiseIfWatched(left);
    bool isPlain = type == kMapIcon || type == kWaitIcon || type == kCalculationIcon || type == kMentorixIcon;
    if (isPlain) StopPerfTiming(kMeasureFromEnd, type, left);
}

void KernelHoldInContainer() { place.state = kStateHeldInContainer; }

bool Advance() {
    NodeId icon = place.icon;
    auto type = static_cast<uint8_t>(place.type);
    if (HasBranches(type)) {
        EraseContainerLevel(icon, kLevelLeave);
        CallIconExec({.code = kMsgLeave, .icon = icon});
    }
    NodeId parent = NodeGetParent(icon);
    if (NumberOf(icon) == NumberOf(kRootIcon) || parent == 0) {
        place.state = kStateEnd;
        return true;
    }
    uint8_t parentType = NodeGetType(parent);
    bool keepsWalk = parentType == kInteractionIcon || parentType == kDecisionIcon || IsMedia(parentType) ||
                     (parentType == kFrameworkIcon && NodeBranchSlot(parent, icon) == kChildrenList);
    if (keepsWalk) {
        MarkContainerErase(parent, icon);
        if (CallIconExec({.code = kMsgChildDone, .icon = parent, .param = icon}) == kHoldWalk) {
            KernelHoldInContainer();
            return true;
        }
        KernelGoOnIn(parent);
        if (place.state == kStatePaused) place.state = kStateLeave;
        if (place.state == kStateSyncWait) place.state = kStateRun;
    } else if (NodeId next = NodeNextSibling(icon); next != 0) {
        ForgetUnusedSequence(icon);
        KernelSetCurrent(next, kStateEnter);
    } else {
        ForgetUnusedSequence(icon);
        if (parentType == kFrameworkIcon) {
            switch (CallIconExec({.code = kMsgPagesEnded, .icon = parent, .param = icon})) {
                case kWalkMoved: return false;
                case kRunPlan: GoOnWithPlan(); return false;
                case kHoldWalk: KernelHoldInContainer(); return true;
                default: break;
            }
        }
        KernelSetCurrent(parent, place.state);  // to be finished next
    }
    NoteMoved(icon, type);
    return false;
}

bool Leave() {
    NodeId icon = place.icon;
    IconRunStateSet(icon, IconField::kLeft, 1);
    RaiseEvent(EngineEvent::kIconLeft, icon);
    if (Setting(icon, kIconPausesAfter) && CanHoldAfter(icon)) {
        KernelHoldAfterLeave(icon);
        return true;
    }
    return Advance();
}

bool Act() {
    switch (place.state) {
        case kStateEnter: Enter(); return false;
        case kStateRun: Run(); return false;
        case kStateLeave: return Leave();
        case kStateAdvance: return Advance();
        case kStatePaused:
        case kStateSyncWait:
        case kStatePreloadWait: return true;
        case kStateWait:
            if (place.type == kDecisionIcon) {
                CallIconExec({.code = kMsgRun, .icon = place.icon});
                return false;
            }
            break;
        default: break;
    }
    SendIdleToSprites();
    return true;
}

}  // namespace

bool ExecKernelStep() {
    if (kernel.stopped) return true;
    // An icon that has been entered runs first: what interrupts it then finds it whole.
    if (place.state != kStateRun && TriggersArePending()) RunPendingTriggers();
    if (CarryOutRequest()) return false;
    kernel.leftScript = 0;
    bool idle = Act();
    return !CarryOutRequest() && idle;
}

void PostExecRequest(ExecRequest request) {
    if (kernel.request.kind == ExecRequestKind::kNone) kernel.request = std::move(request);
}

void PostScriptRequest(ExecRequest request) {
    if (!KernelHasLeftScript()) return PostExecRequest(std::move(request));
    const auto call = std::ranges::find(kernel.calls, kernel.leftScript,
                                        [](const CallListEntry& each) { return each.caller.icon; });
    if (call != kernel.calls.end() && call->request.kind == ExecRequestKind::kNone)
        call->request = std::move(request);
}

void PostSaveRequest() { kernel.saveRequested = true; }

// --- State ---

NodeId KernelCurrentIcon() { return place.icon; }
uint8_t KernelCurrentType() { return static_cast<uint8_t>(place.type); }
EngineState KernelState() { return place.state; }

bool KernelIsBusy() {
    if (kernel.paused || kernel.stopped || !RecordSessionIsActive()) return false;
    switch (place.state) {
        case kStateEnter:
        case kStateLeave:
        case kStateRun:
        case kStateAdvance: return true;
        default: return kernel.request.kind != ExecRequestKind::kNone || kernel.saveRequested;
    }
}

bool KernelCanInterrupt() {
    const bool responseBegins = place.state == kStateEnter && NodeParentIsType4(place.icon);
    return !responseBegins && place.state != kStatePaused && place.state != kStateRun &&
           place.state != kStateSyncWait;
}

bool KernelIsEnded() { return place.state == kStateEnd; }
bool RunIsPaused() { return kernel.paused; }
void KernelStopUntilClosed() { kernel.stopped = true; }

namespace {

bool EndState(KernelPlace& where, EngineState state, EngineState next) {
    if (where.state != state) return false;
    where.state = next;
    return true;
}

}  // namespace

// While a call is on its way, the icon stands in both places.
bool KernelEndWait(NodeId icon) {
    bool hasWaited = place.icon == icon && EndState(place, kStateWait, kStateLeave);
    for (CallListEntry& call : kernel.calls)
        hasWaited |= call.caller.icon == icon && EndState(call.caller, kStateWait, kStateLeave);
    return hasWaited;
}

bool KernelStaysAt(NodeId icon) { return place.icon == icon && place.state != kStateEnter; }
void KernelPause() { place.state = kStatePaused; }
bool KernelResume() { return EndState(place, kStatePaused, kStateRun); }
void KernelBeginSyncWait() { place.state = kStateSyncWait; }
bool KernelEndSyncWait() { return EndState(place, kStateSyncWait, kStateRun); }
void KernelNoteScriptLeft() { kernel.leftScript = GetEvalIcon(); }
bool KernelHasLeftScript() { return kernel.leftScript != 0 && kernel.leftScript == GetEvalIcon(); }

bool KernelReturnTo(NodeId icon, EngineState state) {
    return std::ranges::any_of(kernel.calls, [=](CallListEntry& call) {
        return call.caller.icon == icon && EndState(call.caller, kStateSyncWait, state);
    });
}

void KernelBeginPreloadWait() { place.state = kStatePreloadWait; }

bool KernelEndPreloadWait() {
    for (CallListEntry& call : kernel.calls) EndState(call.caller, kStatePreloadWait, kStateEnter);
    return EndState(place, kStatePreloadWait, kStateEnter);
}

uint16_t KernelSendInput(uint32_t key) {
    if (place.state != kStateWait) return 0;
    return CallIconExec({.code = kMsgKey, .icon = place.icon, .value = key});
}

uint16_t KernelSendClick() {
    if (place.state != kStateWait) return 0;
    return CallIconExec({.code = kMsgClick, .icon = place.icon});
}

bool KernelResumeHeld(uint32_t value) {
    if (place.state != kStateHeldInContainer) return false;
    CallIconExec({.code = kMsgKey, .icon = place.icon, .value = value});
    return true;
}

void KernelHoldAfterLeave(NodeId icon) {
    NodeId previous = kernel.lastCurrent;
    KernelSetCurrent(icon, kStateHold);
    if (!NodeIsAncestor(icon, previous)) {
        RaiseIfWatched(previous);
        RaiseIfWatched(icon);
    }
    bool hasButton = place.type != kInteractionIcon || Setting(icon, kInteractionShowsButton);
    if (hasButton) CreateEngineButton(true, icon, ObjectKind::kContinueButton);
}

bool KernelReleaseHold(bool force) {
    if (place.state != kStateHold) return false;
    if (!force && IconHasObject(ObjectKind::kContinueButton, place.icon)) return false;
    EraseIconObject(place.icon, ObjectKind::kContinueButton);
    place.state = kStateAdvance;
    return true;
}

void KernelSetState(EngineState state) { place.state = state; }

void KernelSetCurrent(NodeId icon, EngineState state) {
    place.icon = kernel.lastCurrent = icon;
    place.type = NodeGetType(icon);
    place.state = state;
}

void KernelGoOnIn(NodeId container) {
    KernelSetCurrent(container, kStateRun);
    NoteContainerEntered(container);
    CallIconExec({.code = kMsgBranch, .icon = container});
}

NodeId KernelLastCurrentIcon() { return kernel.lastCurrent; }
void KernelSetLastCurrentIcon(NodeId icon) { kernel.lastCurrent = icon; }

void NoteContainerEntered(NodeId icon) {
    auto note = [icon](NodeId& last, EngineEvent event) {
        if (std::exchange(last, icon) != icon) RaiseEvent(event);
    };
    switch (NodeGetType(icon)) {
        case kInteractionIcon: return note(place.lastInteraction, EngineEvent::kInteraction);
        case kDecisionIcon: return note(place.lastDecision, EngineEvent::kDecision);
        case kFrameworkIcon: return note(place.lastFramework, EngineEvent::kFramework);
        default: return;
    }
}

void MarkIfWatched(NodeId icon) {
    if (IconRunStateGet(icon, IconField::kWatched) != 0) RaiseEvent(EngineEvent::kCurrentIcon, icon);
}

void GiveSequenceNumber(NodeId icon) { IconRunStateSet(icon, IconField::kSequence, NextSequenceNumber()); }

// --- What scripts ask ---

NodeId GetLastInteractionIcon() { return place.lastInteraction; }
NodeId GetLastDecisionIcon() { return place.lastDecision; }
NodeId GetLastFrameworkIcon() { return place.lastFramework; }

const std::vector<CallListEntry>& KernelCallList() { return kernel.calls; }
const NavigationContext& KernelNavigation() { return kernel.navigation; }
void KernelSetNavigation(const NavigationContext& navigation) { kernel.navigation = navigation; }

bool GetTrackAllInteractions() { return kernel.trackAll; }
void SetTrackAllInteractions(bool track) { kernel.trackAll = track; }

// --- For decisions ---

void ArmRepeatKey(bool armed) {
    kernel.repeatKeyArmed = armed;
    kernel.repeatKeyTaken = false;
}

bool TakeRepeatKey() {
    if (!kernel.repeatKeyArmed || kernel.repeatKeyTaken) return false;
    return kernel.repeatKeyTaken = true;
}

bool RepeatKeyTaken() { return kernel.repeatKeyArmed && kernel.repeatKeyTaken; }

}  // namespace player
