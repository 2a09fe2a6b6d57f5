// The kernel walks the flowline of the running piece, one step at a time. It knows the current icon and what is to
// happen with it (EngineState): the icon is entered, run by the executor of its type (executors.h), waited for and
// left for its first child, its next sibling or its parent. Between two steps the state is whole, so a piece can be
// saved there and go on another day.
//
//     message loop -> ExecIdleLoop -> ExecIdleStep -> kernel steps, due tasks, screen -> sleep   (idle.h)
//
// Scripts and plug-ins never move the walk themselves, since one of its icons may be at work. They post a request,
// which is carried out when the step is over. Jumps and calls are in jumps.h.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "player/store/icons/icon_items.h"

namespace player {

constexpr NodeId kRootIcon = MakeId(kPieceSlot, kPieceRootNumber);
constexpr unsigned kLastFixedNode = 6;  // the nodes up to this number are the file's own, no author's icons

enum EngineState : uint16_t {
    kStateEnter = 0,            // the current icon is entered next
    kStateLeave = 1,            // it is finished
    kStateWait = 2,             // it waits for media, time or the learner; KernelEndWait ends that
    kStatePaused = 3,           // by a script
    kStateRun = 4,              // it has been entered and runs next
    kStateHold = 5,             // it is finished and stays until the learner continues
    kStateAdvance = 6,          // the walk moves on from it
    kStateEnd = 7,              // the root was left
    kStateHeldInContainer = 8,  // a container kept the walk after one of its icons
    kStateSyncWait = 9,
    kStatePreloadWait = 10,
};

// --- Steps ---
// True when there is nothing to do now: the piece waits, is paused or has ended.
bool ExecKernelStep();

// --- Requests; of several that are posted in one step the first one counts ---
enum class ExecRequestKind : uint16_t { kNone = 0, kJump = 1, kRestart = 3, kCall = 5 };
struct ExecRequest {
    ExecRequestKind kind = ExecRequestKind::kNone;
    NodeId icon = 0;                 // kJump
    std::function<void()> callback;  // kCall
};
void PostExecRequest(ExecRequest request);
// When the walk has left a script that waited, what that asks for afterwards is carried out once the walk returns, and
// forgotten if it never does.
void PostScriptRequest(ExecRequest request);
void PostSaveRequest();  // saves the learner's records after this step, beside any other request

// --- State ---
NodeId KernelCurrentIcon();
uint8_t KernelCurrentType();
EngineState KernelState();
bool KernelIsBusy();        // steps are due
bool KernelCanInterrupt();  // keys and plug-in events may act now; a response that was chosen begins first
bool KernelIsEnded();
bool RunIsPaused();  // the whole run stands still, as while records are saved; KernelPause is another matter
void KernelStopUntilClosed();  // the piece has ended: no step may change what is still to be saved

// What an icon waited for is over, whether it is current or was left by a call.
bool KernelEndWait(NodeId icon);
void KernelPause();  // by a script: kStatePaused
bool KernelResume();
void KernelBeginSyncWait();
bool KernelEndSyncWait();
// The running script has waited, and meanwhile the walk went elsewhere. The rest of it runs before the next step.
void KernelNoteScriptLeft();
bool KernelHasLeftScript();
// After a script of the current icon: it may have waited, and meanwhile the walk went elsewhere, or begins the icon anew.
bool KernelStaysAt(NodeId icon);
// The call that has interrupted this icon's waiting script is to return to this state; false when there is none.
bool KernelReturnTo(NodeId icon, EngineState state);
void KernelBeginPreloadWait();
bool KernelEndPreloadWait();  // true when the current sound icon is now entered; one that a call has left will be
uint16_t KernelSendInput(uint32_t key);  // to the icon that waits; what its executor answered
uint16_t KernelSendClick();
bool KernelResumeHeld(uint32_t value);
void KernelHoldAfterLeave(NodeId icon);
bool KernelReleaseHold(bool force);

// --- For executors and jumps ---
void KernelSetState(EngineState state);
void KernelSetCurrent(NodeId icon, EngineState state);  // sets the last current icon as well
void KernelGoOnIn(NodeId container);                    // one of its icons has run
NodeId KernelLastCurrentIcon();                         // most recently current; differs only during a hold
void KernelSetLastCurrentIcon(NodeId icon);
void NoteContainerEntered(NodeId icon);
// Announces that event before it is so: triggers see it when they are looked at next.
void MarkIfWatched(NodeId icon);
void GiveSequenceNumber(NodeId icon);  // the next one, by which displays are ordered and erased

// --- Containers entered last; 0 after a new start ---
NodeId GetLastInteractionIcon();
NodeId GetLastDecisionIcon();
NodeId GetLastFrameworkIcon();

// --- Icons entered by a call, which must return ---
struct KernelPlace {
    NodeId icon = 0;
    uint16_t type = 0;
    EngineState state = kStateEnter;
    NodeId lastDecision = 0;
    NodeId lastInteraction = 0;
    NodeId lastFramework = 0;
};
struct HistoryMark {  // where the page history stands (page_history.h)
    int32_t newest = 0;
    int32_t position = 0;
};
struct CallListEntry {
    KernelPlace caller;
    NodeId interaction = 0;       // the called icon's parent, when that is an interaction,
    NodeId interactionValue = 0;  // and the response that it had selected
    NodeId called = 0;
    HistoryMark history;  // before the call
    ExecRequest request;  // of a script that the call has interrupted
};
const std::vector<CallListEntry>& KernelCallList();  // the newest call last
NodeId GetCalledFrom(NodeId icon);
std::string CallStackText();

// --- Navigation ---
struct NavigationContext {
    NodeId from = 0;
    NodeId to = 0;
    uint16_t navigating = 0;
};
const NavigationContext& KernelNavigation();
void KernelSetNavigation(const NavigationContext& navigation);

// --- For decisions ---
// The key that ends a decision's repeats.
void ArmRepeatKey(bool armed);
bool TakeRepeatKey();  // offers it a key; true when it was used up
bool RepeatKeyTaken();

// --- Settings of the run ---
void SetIconLogDepth(int depth);  // of the last icons entered, 0 to 100
int GetIconLogDepth();
NodeId GetIconLogEntry(int back);
void SetResumeIcon(NodeId icon);  // a calculation that runs when the piece is resumed
NodeId GetResumeIcon();
void RunResumeIcon();
bool GetAutoSave();
void SetAutoSave(bool save);
bool GetTrackAllInteractions();
void SetTrackAllInteractions(bool track);

void StartKernel();  // start-up: hands in the kernel's part of the run state

}  // namespace player
