// What the engine knows of the presentation beside its objects. Changes collect until FlushDisplay shows them all at
// once, through the pending transition; so icons in a row that name the same transition appear together. The active
// object is the one that has the keyboard.
//
// All that shows is part of the run state (showing/presentation_state.cpp).
#pragma once

#include "player/display/transitions/effects.h"
#include "player/engine/presentation/icon_objects.h"

namespace player {

void FlushDisplay();  // and no transition is pending afterwards
void FlushDisplayEx(bool clearsTransition);
unsigned DisplayFlushes();          // how often changes were shown
void InvalidatePresentationRect();  // everything is drawn anew

// --- The pending transition ---
// Kinds above the zooms are built-in effects; from kTransitionKindModlet on they are those of plug-ins.
constexpr int kTransitionUnset = -1;  // none since the run started
constexpr bool IsZoom(int kind) { return kind == kZoomFromPoint || kind == kZoomFromLine; }

struct PendingTransition {
    int kind = 0;
    NodeId icon = 0;    // whose settings it has,
    uint16_t item = 0;  // and the item that names it: kTransitionTitleItem or kEraseTransitionTitleItem
};
const PendingTransition& GetPendingTransition();
// What waits for a transition of another kind is shown first.
void SetDisplayTransition(int kind, NodeId icon, uint16_t item);
void ClearDisplayTransition();
// It is about to show what has changed: who shows a change of his own at once would spoil it.
bool TransitionIsAwaited();
// Without showing anything. `kind` is pending instead, also for icons without a transition: a piece that was jumped to
// comes through it with its first page.
void ForgetDisplayTransition(int kind = 0);

// Until the next flush, icons without a transition join the pending one.
void SetDisplayUpdatesDeferred(bool deferred);
bool DisplayUpdatesDeferred();

// --- The active object ---
IconObjectRef GetActiveIconObject();
bool SetActiveIconObject(ObjectKind kind, NodeId icon);  // false: the object refuses the keyboard
void ClearActiveIconObject();
void SetActiveObjectActivation(bool active);         // as the window gains or loses the keyboard
void RestoreActiveIconObject(IconObjectRef object);  // of a resumed run; it is not told
bool PresentationIsActiveWindow();

}  // namespace player
