// The responses that need no input: conditions, limits of time and limits of tries.
#include "platform/controls/dialogs.h"
#include "platform/system/clock.h"
#include "platform/windows/windows.h"
#include "player/engine/presentation/presentation.h"
#include "player/engine/responses/clicks.h"
#include "player/engine/responses/entry_field.h"
#include "player/engine/responses/interaction.h"
#include "player/engine/responses/keys.h"
#include "player/engine/responses/response_handlers.h"
#include "player/engine/state/branch_data.h"
#include "player/engine/state/tasks.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/clocks.h"
#include "player/engine/walk/idle.h"
#include "player/engine/walk/jumps.h"
#include "player/script/language/property_value.h"
#include "player/store/icons/icon_items.h"

namespace player {

namespace {

// --- Conditions ---

bool ConditionHolds(NodeId response) { return IconPropBool(response, kConditionExpression, false); }

AutoMatch AutoMatchOf(NodeId response) {
    return ResponseIsPerpetual(response) ? AutoMatch::kBecomesTrue : Setting(response, kConditionAutoMatch);
}

void TellPolled(NodeId response, ResponseMsg code) {
    switch (code) {
        case ResponseMsg::kArm:
        case ResponseMsg::kRearm:
        case ResponseMsg::kReshow: return QueueTask(TaskKind::kCondition, 0, response, 1);
        case ResponseMsg::kDisarm:
        case ResponseMsg::kDisable:
        case ResponseMsg::kEraseDisplays: return RemoveEngineTask(TaskKind::kCondition, 0, response);
        default: return;
    }
}

// Conditions that stay true, or come true in turn, are taken again and again, and each round is to be seen. But the
// first ones after a rest may still prepare a page, and what a round has shown by itself is erased by now: that would leave
// a gap.
void ShowRoundBefore(NodeId response) {
    constexpr uint32_t kPreparation = 100, kPause = 4;
    static unsigned flushesBefore = 0, restsBefore = 0;
    static uint32_t firstRound = 0;
    const BranchData& data = BranchDataOf(NodeGetParent(response));
    const bool isNextRound =
        data.value != 0 && NodeGetKind(data.value) == kConditionalResponse && WalkRests() == restsBefore;
    if (!isNextRound) firstRound = platform::ClockMs();
    if (isNextRound && TimerElapsed(data.timeInIcon) > kPreparation) {
        const bool prepares = platform::ClockMs() - firstRound <= kPreparation;
        const bool hasShownItself = DisplayFlushes() != flushesBefore;
        if (!prepares && !hasShownItself) FlushDisplay();
        if (!hasShownItself || TimerElapsed(data.timeOfTry) < kPause)
            prepares ? platform::PassTime(kPause) : platform::Sleep(kPause);  // which shows what is drawn
    }
    flushesBefore = DisplayFlushes();
    restsBefore = WalkRests();
}

// The learner lets go of what a condition may watch. Keys typed before that are for what comes then.
bool ReleaseIsWaiting() {
    platform::Message next;
    return LeftButtonIsTracked() && !KeyIsWaiting() &&
           platform::PeekMessage(next, platform::kNoWindow, 0, 0, platform::Peek::kKeep) &&
           next.message == platform::kWmLButtonUp;
}

// The two reasons for which a condition's trigger rests.
constexpr IconField kDisabled = IconField::kSyncJumped, kSuspended = IconField::kSyncSuspended;
// What its trigger saw last. A trigger forgets that between two sessions.
constexpr IconField kWasFalse = IconField::kLastCondition;

void SetResting(NodeId response, IconField reason, bool rests) {
    IconRunStateSet(response, reason, rests);
    EnableTrigger(response, kConditionExpression,
                  IconRunStateGet(response, kDisabled) == 0 && IconRunStateGet(response, kSuspended) == 0);
}

bool WatchCondition(NodeId response) {
    return AttachIconTrigger(TriggerKind::kResponse, response, kConditionExpression, kTruthOnly);
}

void NoteCondition(NodeId response) {
    bool holds = ConditionHolds(response);
    SetTriggerValue(response, kConditionExpression, int32_t{holds});
    IconRunStateSet(response, kWasFalse, !holds);
}

// A condition that has become true while the trigger rested, or between two sessions, fires now.
void CatchUp(NodeId response) {
    if (IconRunStateGet(response, kWasFalse) != 0 && ConditionHolds(response)) {
        MarkTriggerPending(response, kConditionExpression);
    } else {
        NoteCondition(response);
    }
}

// The trigger outlives the erasing of the interaction's displays: the next try needs it, and its value.
void TellWatched(NodeId response, ResponseMsg code) {
    switch (code) {
        case ResponseMsg::kArm:
            SetResting(response, kDisabled, false);
            SetResting(response, kSuspended, false);
            if (WatchCondition(response)) NoteCondition(response);
            return;
        case ResponseMsg::kRearm: SetResting(response, kSuspended, false); [[fallthrough]];
        case ResponseMsg::kReshow:
            SetResting(response, kDisabled, false);
            if (WatchCondition(response)) CatchUp(response);
            return;
        case ResponseMsg::kDisable: return SetResting(response, kDisabled, true);
        case ResponseMsg::kSuspend: return SetResting(response, kSuspended, true);
        case ResponseMsg::kResume: return SetResting(response, kSuspended, false);
        case ResponseMsg::kDisarm:
            IconRunStateSet(response, kWasFalse, 0);
            return DropResponseTriggers(response);
        default: return;
    }
}

// --- Time limits ---

uint32_t TimeLimitOf(NodeId response) { return ClockTicks(IconPropReal(response, kTimeLimitExpression, 0)); }

void StartLimit(NodeId response) {
    if (WorldGetNodeItemPtr(response, kTimeLimitExpression).empty()) return;
    ClockStart(response, TimeLimitOf(response), Setting(response, kTimeLimitShowsCountdown),
               ClockOwner::kResponse);
}

void RearmLimit(NodeId response) {
    if (ClockOf(response, ClockOwner::kResponse) == nullptr) {
        SetResponseArmed(response, true);
        StartLimit(response);
    } else if (Setting(response, kTimeLimitRestartsEachTry)) {
        ClockRestartWith(response, TimeLimitOf(response));
    }
}

// An exit response has stopped the clocks for good.
bool IsAnswered(NodeId interaction) {
    NodeId taken = BranchDataOf(interaction).value;
    return taken != 0 && ResponseBranchOf(taken) == ResponseBranch::kExitInteraction;
}

void SuspendLimit(NodeId response) {
    if (Setting(response, kTimeLimitInterruption) != Interruption::kKeepsCounting &&
        !IsAnswered(NodeGetParent(response)))
        ClockPauseOwn(response);
}

void ResumeLimit(NodeId response) {
    const Clock* clock = ClockOf(response, ClockOwner::kResponse);
    if (clock == nullptr || !clock->timer.IsPausedForSecond()) return;
    Interruption mode = Setting(response, kTimeLimitInterruption);
    bool staysOver = clock->timer.held && !Setting(response, kTimeLimitRestartsEachTry);
    ClockResumeOwn(response);
    if (mode == Interruption::kRestarts || (mode == Interruption::kRestartsIfRunning && !staysOver)) {
        ClockRestartWith(response, TimeLimitOf(response));
    }
}

}  // namespace

bool HandleConditional(NodeId response, const ResponseMessage& message) {
    if (message.code == ResponseMsg::kMatchTest) return ConditionHolds(response);
    if (message.code == ResponseMsg::kArm) SetResponseArmed(response, true);
    if (message.code == ResponseMsg::kConditionChanged) {
        IconRunStateSet(response, kWasFalse, !message.value);
        if (message.value) LeaveInteractionIcon(response, false);
    }
    if (AutoMatchOf(response) == AutoMatch::kWhileTrue) TellPolled(response, message.code);
    if (AutoMatchOf(response) == AutoMatch::kBecomesTrue) TellWatched(response, message.code);
    return false;
}

bool PollCondition(uint32_t, NodeId response) {
    if (!NodeParentIsType4(response)) return false;
    if (!ConditionHolds(response) || ReleaseIsWaiting()) return true;
    ShowRoundBefore(response);
    LeaveInteractionIcon(response, false);
    return false;
}

void RecallCondition(NodeId response) {
    if (NodeGetKind(response) != kConditionalResponse || AutoMatchOf(response) != AutoMatch::kBecomesTrue)
        return;
    if (!GetTriggerValue(response, kConditionExpression).IsCleared()) return;
    // What was true when the response was called, such as where the walk is, is true again on the way back.
    if (IsOnCallList(response) && IconRunStateGet(response, kWasFalse) == 0) {
        SetTriggerValue(response, kConditionExpression, int32_t{1});
    } else {
        CatchUp(response);
    }
}

bool HandleTimeLimit(NodeId response, const ResponseMessage& message) {
    switch (message.code) {
        case ResponseMsg::kArm: SetResponseArmed(response, true); [[fallthrough]];
        case ResponseMsg::kRestore: StartLimit(response); break;
        case ResponseMsg::kRearm: RearmLimit(response); break;
        case ResponseMsg::kDisarm:
        case ResponseMsg::kHide: ClockErase(response); break;
        case ResponseMsg::kMatched: ClockHoldIfOver(response); break;
        case ResponseMsg::kSuspend: SuspendLimit(response); break;
        case ResponseMsg::kResume: ResumeLimit(response); break;
        case ResponseMsg::kShow:
            if (Setting(response, kTimeLimitShowsCountdown)) {
                ClockStart(response, TimeLimitOf(response), true, ClockOwner::kIcon);
            }
            break;
        default: break;
    }
    return false;
}

void TimeLimitReached(NodeId response) {
    if (!ResponseIsActive(response)) return ClockHoldIfOver(response);
    if (ClockOf(response, ClockOwner::kResponse)->shown) platform::MessageBeep(platform::BoxIcon::kNone);
    CommitEntryText(NodeGetParent(response));
    GoTo(response, 0);
}

bool HandleTriesLimit(NodeId response, const ResponseMessage& message) {
    return message.code == ResponseMsg::kMatchTest &&
           IconRunStateGet(response, IconField::kTimesTaken) == 0 &&
           int64_t{BranchDataOf(NodeGetParent(response)).count} >=
               IconPropLong(response, kTriesLimitExpression, 0);
}

}  // namespace player
