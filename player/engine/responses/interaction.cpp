/*
 * Carries an interaction icon through its life: it shows the display and arms the responses,
 * waits, notes the response that was taken, and then waits again or moves on. The walk drives this
 * by messages to ExecInteractionIcon, while input enters through LeaveInteractionIcon, which jumps
 * to, calls or goes to a response. Between messages the state lives in the icon's branch data:
 * Take stores the response there, Branch decides from it, and AwaitInput reads from it whether
 * this is a further try. The erasing of a response's display can be put off, and the next entry,
 * response or exit must flush it first.
 */
#include "player/engine/responses/interaction.h"

#include <utility>

#include "player/engine/presentation/presentation.h"
#include "player/engine/responses/arming.h"
#include "player/engine/responses/buttons.h"
#include "player/engine/responses/entry_field.h"
#include "player/engine/responses/hot_keys.h"
#include "player/engine/responses/judging.h"
#include "player/engine/responses/keys.h"
#include "player/engine/responses/response_handlers.h"
#include "player/engine/showing/display_icon.h"
#include "player/engine/state/branch_data.h"
#include "player/engine/state/misc_state.h"
#include "player/engine/state/score.h"
#include "player/engine/state/timing.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/calls.h"
#include "player/engine/walk/clocks.h"
#include "player/engine/walk/erasing.h"
#include "player/engine/walk/executors.h"
#include "player/engine/walk/jumps.h"
#include "player/engine/walk/kernel.h"
#include "player/engine/walk/script_host.h"
#include "player/script/language/property_value.h"
#include "player/script/language/variable_table.h"
#include "player/store/pieces/library_links.h"
#include "player/store/records/record_store.h"

namespace player {

InteractionHooks interactionHooks;

namespace {

NodeId pendingInteraction = 0;  // its last response's display is still to be erased

// --- Answers for the course's records ---

bool IsTracked(NodeId interaction) {
    // Both the switch for the whole course and the interaction's own one must be on.
    return GetTrackAllInteractions() && IconRunStateGet(interaction, IconField::kTracked) != 0;
}

void SetTrackedAnswer(NodeId interaction, std::string_view answer) {
    if (VariablePlace* place = RunVariables().FindPlace(interaction, interaction, kTrackedAnswer))
        place->value = answer;
}

// Collects the answers of all tries, parted by commas. Fill-in interactions add the entry text,
// others the position of the response: taking the second and then the third gives "2,3". Types
// beyond kOther are not recorded.
void RecordTrackedAnswer(NodeId interaction, NodeId response) {
    TrackingType type = Setting(interaction, kInteractionTrackingType);
    if (type > TrackingType::kOther) return;
    std::string answers = TrackedAnswerOf(interaction);
    if (!answers.empty()) answers += ',';
    answers += type == TrackingType::kFillIn ? EntryTextOf(interaction)
                                             : std::to_string(NodeBranchPosition(response));
    SetTrackedAnswer(interaction, answers);
}

// --- Entering and waiting ---

void ShowInteraction(NodeId icon, bool again) {
    // A missing or unavailable picture skips only the display; the marks are still shown. On a
    // further try the display is drawn without kErasesFirst.
    if (RecordId picture = ResolveIconRef(icon); picture != 0 && IsRecordAvailable(picture)) {
        DisplayExec(icon, again ? kKeepsSequence : kKeepsSequence | kErasesFirst);
    }
    ShowHotSpotMarks(icon);
}

// Shared by a normal start and a start by jump. The count of tries is not touched here: Enter sets
// it to zero itself, so a start by jump keeps it.
void Begin(NodeId icon) {
    FlushPendingInteractionErase();
    CountJudgedInteraction(icon);
    NodeForEachChild(icon, NodeWalk::kChildren, [](NodeId response) {
        IconRunStateSet(response, IconField::kTimesTaken, 0);
        return true;
    });
    BranchData& data = ChangeBranchData(icon);
    // Zero says that no response has been taken yet, which AwaitInput and Branch rely on.
    data.value = 0;
    data.timeOfLastTry = 0;
    TimerControl(data.timeInIcon, TimerOperation::kStart);
    TimerControl(data.timeOfTry, TimerOperation::kStart);
    JudgeDeleteWordSets(icon);
    RaiseEvent(EngineEvent::kInteraction, icon);
    RaiseEvent(EngineEvent::kEntryText, icon);
    if (!TrackedAnswerOf(icon).empty()) SetTrackedAnswer(icon, "");
}

void Enter(NodeId icon) {
    ChangeBranchData(icon).count = 0;
    Begin(icon);
    IconRunOnEnter(icon);
    // The script may have waited, and meanwhile the walk went elsewhere. After a call it comes back.
    const bool isAway = !KernelStaysAt(icon);
    // When the walk cannot be brought back, nothing is shown or armed. Otherwise the state to
    // return to depends on whether there is a response to wait for.
    if (isAway && !KernelReturnTo(icon, AllResponsesPerpetual(icon) ? kStateRun : kStateWait)) return;
    ShowInteraction(icon, false);
    SendToResponses(icon, ResponseMsg::kArm);
    RaiseEvent(EngineEvent::kAwaitsInput, icon);
    if (!isAway) return;
    // The walk is still elsewhere, so the responses just armed are put into the same state that
    // kMsgCallAway would have left them in. kMsgCallBack can then undo it as usual.
    for (ResponseMsg code : {ResponseMsg::kSuspend, ResponseMsg::kDisable}) SendToResponses(icon, code);
}

void AwaitInput(NodeId icon) {
    // No wait begins when Branch has decided to move on, when there are only perpetual responses,
    // or when JudgeJudgeString has dealt with the try. That call comes last, so it is made only if
    // the interaction would really wait.
    if (!BranchDataOf(icon).goesOn || AllResponsesPerpetual(icon) || JudgeJudgeString(icon)) return;
    KernelSetState(kStateWait);
    // On the first try Enter has already shown and armed everything. On a later one the responses
    // are still disabled by EndTry, so the display, the field text and the responses must be
    // brought back.
    bool isNextTry = BranchDataOf(icon).value != 0;
    if (isNextTry) {
        ShowInteraction(icon, true);
        SetFieldText(icon, EntryTextOf(icon));
        SendToResponses(icon, ResponseMsg::kRearm);
        RaiseEvent(EngineEvent::kAwaitsInput, icon);
    } else {
        RebuildHotKeys(icon);  // a perpetual response, or saving, may have come since it was armed
    }
    // The first try keeps the field's text as it is; a later one selects it all, so that typing
    // replaces it.
    ActivateField(icon, !isNextTry, false);
}

// --- A response is taken ---

void EndTry(NodeId icon) {
    BranchData& data = ChangeBranchData(icon);
    // Must be read before the next line restarts the clock, or the time of the try would be lost.
    data.timeOfLastTry = TimerElapsed(data.timeOfTry);
    TimerControl(data.timeOfTry, TimerOperation::kStart);
    KeepVariable(VariableId("JudgeString"), "");
    KeepVariable(VariableId("PresetEntry"), "");
    ExecMiscSetFlag(true);
    // They stay disabled until AwaitInput sends kRearm for another try.
    SendToResponses(icon, ResponseMsg::kDisable);
}

// Runs when the walk jumps to a response. With kKeepsJudging the jump comes from AfterResponse and
// belongs to the same try, so the try is not ended and its response not counted a second time.
void Take(NodeId icon, NodeId response, uint16_t flags) {
    bool judges = (flags & kKeepsJudging) == 0;
    FlushPendingInteractionErase();
    if ((flags & kCountsTry) != 0) ++ChangeBranchData(icon).count;
    if (judges) EndTry(icon);
    // Only displays due before the exit go here; those due on exit are left to Leave.
    if ((flags & kEraseLeft) != 0 && Setting(icon, kIconEraseTime) < EraseTime::kOnExit) {
        EraseInteractionDisplays(icon);
        SendToResponses(icon, ResponseMsg::kEraseDisplays);
    }
    CallResponseHandler(response, {ResponseMsg::kMatched});
    interactionHooks.responseRuns(response, true);

    BranchData& data = ChangeBranchData(icon);
    data.value = response;
    // Must come before UpdateHotSpotMarks below, which reads this number to choose the matched
    // mark.
    IconRunStateAdd(response, IconField::kTimesTaken, 1);
    if (IsTracked(icon)) RecordTrackedAnswer(icon, response);
    IconRunStateSet(response, IconField::kAvailable, 0);
    // This response ends the interaction, so the time it runs no longer counts as time in the
    // icon.
    if (ResponseBranchOf(response) == ResponseBranch::kExitInteraction) {
        HoldChildClocks(icon);
        TimerControl(data.timeInIcon, TimerOperation::kHold);
    }
    if (judges) CountJudgedResponse(icon, response);
    // The first judgement other than zero stays: responses that match later in the same try do not
    // change it.
    if (data.status == 0) data.status = static_cast<uint8_t>(Setting(response, kResponseJudgement));
    UpdateHotSpotMarks(icon);
    StopPerfTiming(kMeasureFromExit, kInteractionIcon, icon);
    RaiseEvent(EngineEvent::kInteraction);
}

// --- It has run ---

// False when the interaction waits again.
bool AfterResponse(NodeId icon, NodeId response) {
    ResponseBranch branch = ResponseBranchOf(response);
    // Only a response that continues lets judging look for a further match of the same input. Zero
    // means that there is none, and the record of the input can be forgotten below.
    if (NodeId next = branch == ResponseBranch::kContinue ? JudgeFindNextResponse(icon, response) : 0) {
        // Counted here because Take skips the counting for jumps that keep judging.
        CountJudgedResponse(icon, next);
        KernelJumpTo(icon, next, kKeepsJudging);
        return true;
    }
    JudgeForgetRecord(icon);
    if (branch == ResponseBranch::kReturn) {
        ReturnFromCall(response);
        return true;
    }
    if (branch == ResponseBranch::kExitInteraction) {
        if (Setting(icon, kIconPausesAfter) && AllResponsesPerpetual(icon)) KernelHoldAfterLeave(icon);
        return true;
    }
    // Out of tries, the interaction jumps to the limit's response as part of the same try. Zero
    // means that no limit was reached and it waits again.
    NodeId limit = JudgeTriesLimits(icon);
    if (limit != 0) KernelJumpTo(icon, limit, kKeepsJudging);
    return limit != 0;
}

void Branch(NodeId icon) {
    // Set before any return, so that the interaction waits unless AfterResponse reports that the
    // walk moves on.
    ChangeBranchData(icon).goesOn = true;
    NodeId response = BranchDataOf(icon).value;
    if (response == 0) return;
    const bool returns = ResponseBranchOf(response) == ResponseBranch::kReturn;
    // A response that was called, but does not return by its branch, may keep the walk where it
    // is. Then nothing is decided here.
    if (!returns && IsCalledIcon(response) && StayAfterCall(response)) return;
    if (AfterResponse(icon, response)) {
        ChangeBranchData(icon).goesOn = false;
        return;
    }
    // If this interaction is pending, its last response's display stays until the next flush, so
    // the learner still sees it while waiting.
    if (icon != pendingInteraction) EraseContainerLevel(icon, kLevelBranch);
    // The script on entering runs before each further try too, not only in Enter.
    IconRunOnEnter(icon);
}

// --- Leaving ---

void Leave(NodeId icon, bool erases) {
    FlushPendingInteractionErase();
    TimerControl(ChangeBranchData(icon).timeInIcon, TimerOperation::kHold);
    SendToResponses(icon, ResponseMsg::kDisarm);
    // Includes the earlier erase times as well, because a display may have been shown again for a
    // further try since Take erased it.
    if (erases && Setting(icon, kIconEraseTime) <= EraseTime::kOnExit) {
        EraseInteractionDisplays(icon);
        SendToResponses(icon, ResponseMsg::kEraseDisplays);
    }
    for (MeasureMode mode : {kMeasureFromExit, kMeasureFromEnd}) StopPerfTiming(mode, kInteractionIcon, icon);
    // Comes after the clock is held, so the time in the icon no longer grows when the hook is
    // called.
    if (IsTracked(icon)) interactionHooks.report(icon);
}

// The walk goes elsewhere for a while, or is back.
void Interrupt(NodeId icon, std::initializer_list<ResponseMsg> codes, bool isBack) {
    // Responses hear of the interruption only while the interaction waits; the look of the
    // continue button changes in any state.
    if (KernelState() == kStateWait) {
        for (ResponseMsg code : codes) SendToResponses(icon, code);
    }
    SetContinueButtonLook(icon, isBack);
}

uint16_t ExecInteractionIcon(const IconExecMessage& message) {
    NodeId icon = message.icon;
    switch (message.code) {
        case kMsgStart: Enter(icon); break;
        case kMsgStartByJump: Begin(icon); break;
        case kMsgRun: AwaitInput(icon); break;
        case kMsgJumpFrom: Take(icon, message.param, message.flags); break;
        case kMsgChildDone: interactionHooks.responseRuns(message.param, false); break;
        case kMsgBranch: Branch(icon); break;
        case kMsgLeave:
        case kMsgErase: Leave(icon, message.code == kMsgLeave); break;
        case kMsgCallAway: Interrupt(icon, {ResponseMsg::kSuspend, ResponseMsg::kDisable}, false); break;
        case kMsgCallBack: Interrupt(icon, {ResponseMsg::kReshow, ResponseMsg::kResume}, true); break;
        case kMsgExitedByJump: Interrupt(icon, {ResponseMsg::kSuspend}, false); break;
        case kMsgEnteredByJump:  // its wait may have ended meanwhile
            SendToResponses(icon, ResponseMsg::kResume);
            SetContinueButtonLook(icon, true);
            break;
        case kMsgKey: return 1;  // what no response wants is used up
        default: break;
    }
    return 0;
}

}  // namespace

// Takes a response from wherever the walk is. From the waiting interaction it jumps; a response
// that returns may be called, so that the walk comes back afterwards; in the remaining cases the
// walk goes there for good.
void LeaveInteractionIcon(NodeId response, bool countsTry) {
    NodeId interaction = NodeGetParent(response);
    auto flags = static_cast<uint16_t>(countsTry ? kEraseLeft | kCountsTry : kEraseLeft);
    // The walk has come back to it and will enter it next. So far only its perpetual responses are armed.
    const bool isAhead = interaction == KernelCurrentIcon() && KernelState() == kStateEnter;
    if (interaction == KernelCurrentIcon() && !isAhead) {
        // The hold must be released before the jump.
        KernelReleaseHold(true);
        return KernelJumpTo(interaction, response, flags);
    }
    if (ResponseBranchOf(response) == ResponseBranch::kReturn) {
        // It is running as a call already, so a second request is dropped.
        if (IsCalledIcon(response)) return;
        if (isAhead || !NodeIsAncestor(KernelCurrentIcon(), interaction)) {
            EraseLastBranchDisplay(interaction);
            return CallIcon(response, countsTry);
        }
    }
    GoTo(response, flags);
}

// A perpetual response of another interaction is taken without judging. All others are judged by
// kind and target, and the response taken is the one that judging names, which need not be the
// clicked one.
void TakeClickedResponse(NodeId response) {
    if (!NodeParentIsType4(response)) return;
    if (ResponseIsPerpetual(response) && NodeGetParent(response) != KernelCurrentIcon()) {
        return LeaveInteractionIcon(response, true);
    }
    auto kind = static_cast<ResponseKind>(NodeGetKind(response));
    if (std::optional<JudgeResult> found = JudgeFindResponse({.kind = kind, .target = response})) {
        LeaveInteractionIcon(found->taken, true);
    }
}

// False means that nothing was done, as there is no live default button of a response.
bool TakeDefaultButton() {
    IconObjectRef button = GetDefaultButton();
    if (button.kind != ObjectKind::kResponse || !IsResponseButtonLive(button.kind, button.icon)) return false;
    ShowButtonPressed(button.kind, button.icon);
    // Must come before leaving, so that the response finds what was typed. The false below means
    // that the try is not counted.
    CommitEntryText(KernelCurrentIcon());
    LeaveInteractionIcon(button.icon, false);
    return true;
}

void NoteObjectMatched(NodeId response, IconObjectRef object) {
    ChangeBranchData(NodeGetParent(response)).matchedObject = object.icon;
    NoteVariableChanged(VariableId("ObjectMatched"));
}

void PrepareResponseJump(NodeId response) {
    // Settles an older pending interaction first; overwriting the variable would leave its display
    // standing.
    FlushPendingInteractionErase();
    if (ResponseBranchOf(response) != ResponseBranch::kReturn) {
        pendingInteraction = NodeGetParent(response);
    } else if (EraseLevel(response) == kLevelBranch) {
        SetPendingReturn(response);  // a display that is to stay longer would take all later ones with it
    }
}

void FlushPendingInteractionErase() {
    // The variable is cleared before the erasing starts, so a flush that comes in the meantime
    // does not erase again.
    if (NodeId interaction = std::exchange(pendingInteraction, 0))
        EraseContainerLevel(interaction, kLevelBranch);
    FlushPendingSequence();
}

void ForgetPendingInteraction() { pendingInteraction = 0; }

NodeId WaitingInteraction() {
    return KernelState() == kStateWait && KernelCurrentType() == kInteractionIcon ? KernelCurrentIcon() : 0;
}

// The loop gives the first child for which the function is false, or 0. An interaction without
// responses therefore counts as all perpetual.
bool AllResponsesPerpetual(NodeId interaction) {
    return NodeForEachChild(interaction, NodeWalk::kChildren, ResponseIsPerpetual) == 0;
}

void EraseInteractionDisplays(NodeId interaction) {
    // Set first, because the erasing below is to use this transition. The displays of the
    // responses are not touched here; callers send kEraseDisplays for them.
    SetDisplayTransition(Setting(interaction, kInteractionEraseTransition), interaction,
                         kEraseTransitionTitleItem);
    for (ObjectKind kind : {ObjectKind::kDisplay, ObjectKind::kFunctionPicture, ObjectKind::kHotSpots}) {
        EraseIconObject(interaction, kind);
    }
}

// Empty also when the variable does not exist or holds something other than a string.
std::string TrackedAnswerOf(NodeId interaction) {
    const VariablePlace* place = RunVariables().FindPlace(interaction, interaction, kTrackedAnswer);
    return place != nullptr && place->value.IsString() ? std::string(place->value.text()) : std::string();
}

void StartInteractions() {
    SetIconExecutor(kInteractionIcon, ExecInteractionIcon);
    StartResponseKinds();
    StartArming();
    StartJudging();
    StartHotKeys();
    StartEntryFields();
    StartKeyFunctions();
    StartInteractionRows();
}

}  // namespace player
