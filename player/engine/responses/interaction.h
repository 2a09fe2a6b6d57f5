// Interaction icons. The walk waits at one until an input matches one of its icons, the responses; that one runs, and its
// branch decides whether the interaction waits again, goes on judging, or is left.
//
//     click, key, drop, button, menu -> JudgeFindResponse -> LeaveInteractionIcon -> the response is the current icon
//
// Perpetual responses stay armed when their interaction is left (arming.h) and interrupt whatever runs then.
// Whatever takes a response may move the walk: look at the kernel again afterwards.
#pragma once

#include <string>

#include "player/engine/presentation/icon_objects.h"

namespace player {

// --- Taking a response ---
void LeaveInteractionIcon(NodeId response, bool countsTry);
void TakeClickedResponse(NodeId response);  // a button or menu item; judged, so an earlier response may win
bool TakeDefaultButton();                   // Enter; false when there is none that can be pressed
void NoteObjectMatched(NodeId response, IconObjectRef object);  // before a hot object or target area is taken
void TimeLimitReached(NodeId response);                         // by its clock

// --- A perpetual response that is taken by the pointer keeps its display until the pointer leaves ---
void PrepareResponseJump(NodeId response);
void FlushPendingInteractionErase();
void ForgetPendingInteraction();  // the run is over

NodeId WaitingInteraction();  // 0 when the walk does anything else
bool AllResponsesPerpetual(NodeId interaction);
void EraseInteractionDisplays(NodeId interaction);  // its own, through its erase transition
// The learner's answers since it was entered, parted by commas.
std::string TrackedAnswerOf(NodeId interaction);

// What other folders do at moments of an interaction; they fill these in at start-up.
struct InteractionHooks {
    // A tracked interaction is left while the course's records want all of them.
    void (*report)(NodeId interaction) = [](NodeId) {};
    // A response begins to run, and is done; one of them may hold back the events of plug-ins meanwhile.
    void (*responseRuns)(NodeId response, bool runs) = [](NodeId, bool) {};
};
extern InteractionHooks interactionHooks;

void StartInteractions();  // start-up: everything of this folder

}  // namespace player
