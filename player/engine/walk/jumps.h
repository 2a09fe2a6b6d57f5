// Jumps and calls. A jump leaves the icons around the place it starts from and enters those around its target; on
// the way a framework's exit and entry lists may have to run first. So the steps are worked out beforehand and
// queued as a plan (step_plan.h), which stops whenever an icon must run and goes on after it.
// jumps.cpp works it out, step_plan.cpp queues it and jump_steps.cpp runs it.
//
// A call (calls.cpp) remembers where the walk was, and returns there when the called icon is finished. A page is called
// together with its framework: the call is on the list from before the entry pane until after the exit pane.
#pragma once

#include "player/store/records/record_id.h"

namespace player {

enum JumpFlags : uint16_t {
    kEraseLeft = 1,     // erases what the icons that are left have displayed
    kCountsTry = 2,     // for an interaction whose response is entered: it counts a try,
    kKeepsJudging = 4,  // or goes on with the answer that it has judged already
    kNoPageHistory = 8,
    kFromOutside = 16,  // the link is no part of the framework that it leads into

    kPageTurn = kEraseLeft | kCountsTry,
};

void GoTo(NodeId target, uint16_t flags);
void JumpToIcon(NodeId icon);          // a call when the icon is a response that returns
void FinishIcon(NodeId icon);          // leaves what runs inside it, and then the icon itself
bool ExitFramework(NodeId framework);  // false when the walk is not inside, or on its way out already
// A jump within a container, from it to one of its icons.
void KernelJumpTo(NodeId from, NodeId to, uint16_t flags);

void CallIcon(NodeId icon, bool countsTry);
void CallPage(NodeId page);
bool CallReturn(NodeId icon);
// A response that returns has run. False when it was not called: then its interaction is entered anew.
bool ReturnFromCall(NodeId response);
// A called response that was to return has run, and now leads on from its interaction: the walk leaves what it would
// have come back to. False when nothing is there.
bool StayAfterCall(NodeId response);
bool IsOnCallList(NodeId icon);
bool IsCalledIcon(NodeId icon);  // the same, but for an icon that calls pages
bool InCalledScope(NodeId page);

bool JumpToList(NodeId framework);  // its entry list; false when that is empty

// The display of a response that returned stays until the learner goes on.
void SetPendingReturn(NodeId icon);
void FlushPendingSequence();

void StartStepPlan();  // start-up: hands in the plan's part of the run state

}  // namespace player
