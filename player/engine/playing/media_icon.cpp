/*
 * Walks the sync points of movie and sound icons and passes script calls on to the functions that
 * each icon type has registered. One executor takes the walk's messages: a start arms the sync
 * points and begins the medium, a branch numbers the movie and clears the level, and a run decides
 * whether the walk must wait. Between messages the state lies in the icon's branch data, whose
 * value is the sync point last entered, or 0. When a medium ends or a call comes back, the wait is
 * weighed again and ended if nothing holds it.
 */
#include "player/engine/playing/media_icon.h"

#include <array>
#include <functional>

#include "player/engine/plugins/modlet_events.h"
#include "player/engine/presentation/icon_objects.h"
#include "player/engine/presentation/sequences.h"
#include "player/engine/responses/interaction.h"
#include "player/engine/state/branch_data.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/erasing.h"
#include "player/engine/walk/executors.h"
#include "player/engine/walk/kernel.h"
#include "player/engine/walk/sync_points.h"
#include "player/script/language/function_table.h"
#include "player/script/language/property_value.h"
#include "player/script/language/variable_table.h"

namespace player {

namespace {

// Indexed by icon type. A type that has registered nothing keeps null pointers, which is why Tell
// and Ask test before they call.
std::array<IconMedia, 256> mediaOfType;

const IconMedia& MediaOf(NodeId icon) { return mediaOfType[NodeGetType(icon)]; }

// --- The executor ---

void Begin(NodeId icon) {
    // Only an icon with children needs its branch data, timer and sync points reset. This is done
    // before the medium starts, so that they are ready from its first moment.
    if (NodeFirstChild(icon) != 0) {
        BranchData& data = ChangeBranchData(icon);
        data.count = 0;
        data.value = 0;
        NodeForEachChild(icon, NodeWalk::kChildren, [](NodeId child) {
            IconRunStateSet(child, IconField::kTimesTaken, 0);
            return true;
        });
        TimerControl(data.timeInIcon, TimerOperation::kStart);
        SyncSend(icon, SyncMessage::kArm);
    }
    MediaOf(icon).start(icon);
}

void Start(NodeId icon) {
    IconRunOnEnter(icon);
    // Entering the icon can turn the walk elsewhere; then nothing may be armed or started for it.
    if (KernelStaysAt(icon)) Begin(icon);
}

void Leave(NodeId icon) {
    FlushPendingInteractionErase();
    SyncSend(icon, SyncMessage::kDisarm);
}

// The icon gets its number only after its movie has started. With an older one the movie would outlast its page.
void NumberMovie(NodeId icon) {
    const DisplayObjectPtr movie = FindIconObject(ObjectKind::kDisplay, icon);
    // A number of 0 means that the icon has none yet, and the movie then keeps the one it has.
    if (const unsigned number = GetIconSequence(icon); movie && number != 0)
        TrailerOf(*movie).sequence = number;
}

void Branch(NodeId icon) {
    NumberMovie(icon);
    // While the level is being erased the icon counts as not going on. Afterwards the answer
    // depends on whether it has children.
    ChangeBranchData(icon).goesOn = false;
    EraseContainerLevel(icon, kLevelBranch);
    ChangeBranchData(icon).goesOn = NodeFirstChild(icon) != 0;
}

void JumpToSyncPoint(NodeId icon, NodeId child) {
    FlushPendingInteractionErase();
    // Run looks at this value later: once it is not 0, a sync point has been entered and the
    // others must be armed again.
    ChangeBranchData(icon).value = child;
    SyncNoteEntered(child);
    if (NodeGetType(icon) == kMovieIcon) IconRunStateAdd(child, IconField::kTimesTaken, 1);
    SyncSend(icon, SyncMessage::kJumped);
    EventSetSuspendedFromIcon(child);
}

// The walk over the children goes on while the callback returns true, so the predicate is negated:
// the first child that meets it ends the walk, and a result other than 0 means that one was found.
bool AnySyncPoint(NodeId icon, const std::function<bool(SyncAwaited)>& predicate) {
    return NodeForEachChild(icon, NodeWalk::kChildren, [&predicate](NodeId child) {
               return !predicate(WhatSyncPointAwaits(child));
           }) != 0;
}

// The position of a medium that has ended, or could not play at all, changes no more. Times and other conditions may
// still come.
bool AwaitsSyncPoint(NodeId icon, bool plays) {
    return AnySyncPoint(icon, [plays](SyncAwaited awaited) {
        return awaited != SyncAwaited::kNothing && (awaited != SyncAwaited::kPosition || plays);
    });
}

void Run(NodeId icon) {
    // A call, or the session's end, came while its script waited.
    if (IconRunStateGet(icon, IconField::kSequence) == 0) {
        // This repeats what the start has done, with the entry actions left out. The sequence
        // number must be given before Branch, which copies it to the movie.
        Begin(icon);
        GiveSequenceNumber(icon);
        // What the call has shown goes now, and the movie stays.
        AddContainerEraseEntry(icon, GetIconSequence(icon), kLevelNever);
        Branch(icon);
    }
    // Unlike in Tell and Ask, isPlaying and holdsWalk are called here without a test, so a type
    // that registers start must supply both.
    const bool awaitsSyncPoint = AwaitsSyncPoint(icon, MediaOf(icon).isPlaying(icon));
    if (awaitsSyncPoint || MediaOf(icon).holdsWalk(icon)) KernelSetState(kStateWait);
    // On the first pass no sync point has been entered and the value is 0, so the arming done by
    // Begin still stands. Later passes arm again, and only while something is still awaited.
    if (!awaitsSyncPoint || BranchDataOf(icon).value == 0) return;
    SyncSend(icon, SyncMessage::kRearm);
    RaiseEvent(EngineEvent::kAwaitsInput, icon);
}

uint16_t ExecMediaIcon(const IconExecMessage& message) {
    switch (message.code) {
        case kMsgStart: Start(message.icon); break;
        case kMsgLeave:
        case kMsgErase: Leave(message.icon); break;
        case kMsgBranch: Branch(message.icon); break;
        case kMsgJumpFrom: JumpToSyncPoint(message.icon, message.param); break;
        case kMsgRun: Run(message.icon); break;
        // A sync point that was entered during a call would keep that from ever returning.
        case kMsgCallAway: SyncSend(message.icon, SyncMessage::kSuspend); break;
        // The sync points resume first, and then every waiting place is tested, as more than this
        // icon may have lost its medium.
        case kMsgCallBack:
            SyncSend(message.icon, SyncMessage::kResume);
            EndIdleMediaWaits();  // the call may have erased the movie
            break;
        case kMsgChildDone: EventResetSuspended(message.param); break;
        default: break;
    }
    return kGoOn;
}

// --- Scripts ---

template <typename... Arguments>
int32_t Tell(void (*IconMedia::*action)(NodeId, Arguments...), int32_t number, Arguments... arguments) {
    const auto icon = static_cast<NodeId>(number);
    // The field is chosen by a member pointer, so one template serves play, pause and seek.
    // Scripts get 0 whether or not the type has such an action.
    if (const auto act = MediaOf(icon).*action) act(icon, arguments...);
    return 0;
}

// Serves questions with a bool or a number for an answer; a bool reaches the script as 0 or 1.
template <typename Answer>
int32_t Ask(Answer (*IconMedia::*question)(NodeId), NodeId icon) {
    const auto ask = MediaOf(icon).*question;
    return ask ? ask(icon) : 0;
}

constexpr FunctionHandler kFunctions[] = {
    FUNCTION_ROW("MediaPlay", Tell(&IconMedia::play, arguments.Integer(0))),
    FUNCTION_ROW("MediaPause", Tell(&IconMedia::pause, arguments.Integer(0), arguments.Integer(1) != 0)),
    FUNCTION_ROW("MediaSeek", Tell(&IconMedia::seek, arguments.Integer(0), arguments.Integer(1))),
};

constexpr VariableHandler kVariables[] = {
    VARIABLE_ROW("MediaPlaying", Ask(&IconMedia::isPlaying, call.icon)),
    VARIABLE_ROW("MediaPosition", Ask(&IconMedia::position, call.icon)),
    VARIABLE_ROW("MediaLength", Ask(&IconMedia::length, call.icon)),
    VARIABLE_ROW("MediaRate", Ask(&IconMedia::rate, call.icon)),
};

}  // namespace

void SetIconMedia(IconType type, const IconMedia& media) {
    mediaOfType[type] = media;
    // Without a start function a type answers scripts only, and its executor is left as it is.
    if (media.start != nullptr) SetIconExecutor(type, ExecMediaIcon);
}

// A sync point that awaits a position never holds the walk here, and one that awaits its turn
// always does. Say a time and a condition are left: if the walk has waited at this icon, unpaused,
// for a medium that played, neither holds and the wait ends. If the medium could not play,
// hasPlayed is false and both hold.
void MediaEnded(NodeId icon, bool hasPlayed) {
    const Concurrency concurrency =
        NodeGetType(icon) == kMovieIcon ? Setting(icon, kMovieConcurrency) : Setting(icon, kSoundConcurrency);
    const bool wasAwaited = hasPlayed && concurrency == Concurrency::kWaits;
    const bool isWatched = KernelCurrentIcon() == icon && !RunIsPaused();
    const bool holdsWalk = AnySyncPoint(icon, [=](SyncAwaited awaited) {
        switch (awaited) {
            case SyncAwaited::kItsTurn: return true;
            case SyncAwaited::kTime: return !(wasAwaited && isWatched);
            case SyncAwaited::kCondition: return !wasAwaited;
            default: return false;
        }
    });
    if (!holdsWalk) KernelEndWait(icon);
}

void EndIdleMediaWaits() {
    const auto endIdle = [](const KernelPlace& place) {
        const bool isMedia = place.type == kMovieIcon || place.type == kSoundIcon;
        // The type is tested first, since holdsWalk may be null for other icons.
        if (!isMedia || place.state != kStateWait || MediaOf(place.icon).holdsWalk(place.icon)) return;
        if (!AwaitsSyncPoint(place.icon, MediaOf(place.icon).isPlaying(place.icon)))
            KernelEndWait(place.icon);
    };
    // Waits can also lie with the callers of the present place, so the whole call list is gone
    // through after it.
    endIdle({KernelCurrentIcon(), KernelCurrentType(), KernelState()});
    for (const CallListEntry& call : KernelCallList()) endIdle(call.caller);
}

void StartMediaFunctions() {
    SetFunctionHandlers(kFunctions);
    SetVariableHandlers(kVariables);
}

}  // namespace player
