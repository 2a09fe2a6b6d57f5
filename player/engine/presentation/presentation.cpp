/*
 * Decides when waiting screen changes are revealed and through which effect, and tracks which
 * object has the keyboard. SetDisplayTransition names the effect and may first flush what waits
 * for another one; the next flush that has something to show runs it and, if asked to, resets
 * `pending` and `updatesDeferred`. Zoom kinds do not count as awaited, so their flushes go through
 * the ordinary reveal hook. The active object and its activation are kept apart, because the
 * object stays chosen while the window is inactive.
 */
#include "player/engine/presentation/presentation.h"

#include "platform/windows/windows.h"
#include "player/display/objects/screen_pass.h"
#include "player/display/transitions/transitions.h"
#include "player/engine/state/timing.h"
#include "player/engine/state/triggers.h"
#include "player/store/icons/icon_items.h"
#include "player/ui/player_window.h"

namespace player {

namespace {

PendingTransition pending;
bool updatesDeferred = false;
unsigned flushes = 0;

IconObjectRef activeObject;
bool activeObjectIsActivated = false;

void EndMeasurements(MeasureMode mode) {
    StopPerfTiming(mode, kDisplayIcon, 0);
    StopPerfTiming(mode, kEraseIcon, 0);
}

// The effect runs once, over the bounding rectangle of the changed areas: two small changes in
// opposite corners take everything between them along. The rectangle that RunTransition returns
// joins the caller's areas.
void RevealThroughTransition(RList& areas, Canvas& picture, Canvas& window) {
    if (areas.empty()) return;
    areas.AddRect(RunTransition(window, picture, areas.Bounds(), ClientRect(), pending.kind, pending.icon,
                                pending.item));
    areas.Coalesce();
}

bool Activate(IconObjectRef ref, bool active) {
    DisplayObjectPtr object = FindIconObject(ref.kind, ref.icon);
    return object && object->Activate(active);
}

// A sprite may have a window of its own, which keeps the focus.
void TakeFocusFor(NodeId icon) {
    if (icon != 0 && NodeGetType(icon) != kSpriteIcon) SetFocusTracked(ScreenWindow());
}

}  // namespace

void FlushDisplay() { FlushDisplayEx(true); }

void FlushDisplayEx(bool clearsTransition) {
    // Returning here leaves `pending` as it was, so a flush with nothing to show does not use up
    // the transition.
    if (IconObjectsAreWalked() || !UpdatePending()) return;
    ++flushes;
    EndMeasurements(kMeasureFromStart);
    ScreenUpdateNow(TransitionIsAwaited() ? RevealThroughTransition : RevealHook());
    if (clearsTransition) {
        pending = {};
        updatesDeferred = false;
    }
    EndMeasurements(kMeasureFromEnd);
}

unsigned DisplayFlushes() { return flushes; }

void InvalidatePresentationRect() { ScreenInvalidateRect(ClientRect(), kBottomPass); }

// --- The pending transition ---

const PendingTransition& GetPendingTransition() { return pending; }

void SetDisplayTransition(int kind, NodeId icon, uint16_t item) {
    kind = ResolveTransitionKind(kind, icon, item);
    // With an equal kind the first icon's settings and item stay, and changes go on collecting.
    if (kind == pending.kind) return;
    if (pending.kind != kTransitionUnset) {
        if (kind == kTransitionKindNone && updatesDeferred) return;
        // This must precede the assignment below: the flush runs the old effect and then resets
        // `pending`. A pending zoom is replaced without a flush.
        if (!IsZoom(pending.kind)) FlushDisplay();
    }
    pending = {kind, icon, item};
}

bool TransitionIsAwaited() { return pending.kind > kZoomFromLine && UpdatePending(); }

void ClearDisplayTransition() { SetDisplayTransition(kTransitionKindNone, 0, 0); }

void ForgetDisplayTransition(int kind) {
    pending = {kind, 0, 0};
    updatesDeferred = kind > kTransitionKindNone;
}

void SetDisplayUpdatesDeferred(bool deferred) { updatesDeferred = deferred; }

bool DisplayUpdatesDeferred() { return updatesDeferred; }

// --- The active object ---

IconObjectRef GetActiveIconObject() { return activeObject; }

bool SetActiveIconObject(ObjectKind kind, NodeId icon) {
    IconObjectRef wanted = {icon, kind};
    if (wanted == activeObject) {
        TakeFocusFor(icon);
        return true;
    }
    if (icon == 0) {
        ClearActiveIconObject();
        return true;
    }
    // The new object is asked before the old one is deactivated, so a refusal leaves the old one
    // active.
    if (ScreenWindow() == platform::kNoWindow || !Activate(wanted, true)) return false;
    Activate(activeObject, false);
    activeObject = wanted;
    activeObjectIsActivated = PresentationIsActiveWindow();
    RaiseEvent(EngineEvent::kActiveObject);
    if (activeObjectIsActivated) TakeFocusFor(icon);
    return true;
}

void ClearActiveIconObject() { RestoreActiveIconObject({}); }

void SetActiveObjectActivation(bool active) {
    // RestoreActiveIconObject leaves the flag false, so the first call with true still reaches a
    // resumed object; repeating a value does not.
    if (activeObject.icon == 0 || active == activeObjectIsActivated) return;
    activeObjectIsActivated = active;
    Activate(activeObject, active);
}

void RestoreActiveIconObject(IconObjectRef object) {
    activeObject = object;
    activeObjectIsActivated = false;
}

bool PresentationIsActiveWindow() {
    return ScreenWindow() != platform::kNoWindow && platform::GetActiveWindow() == ScreenWindow();
}

}  // namespace player
