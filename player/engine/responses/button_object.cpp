/*
 * Turns pointer and key events into the look, the sound and finally the click of one button. An
 * event first passes the guards (live, not busy with another event), then changes the state
 * through ShowState. A release goes through CommitClick, which settles the check mark, and if it
 * counts on to TakeClick, which hands over to the interaction or the kernel. Enabling and
 * activating come from outside and meet in UpdateLook, which is put off while lookIsPending_ is
 * set. ReadTraits has to run again whenever the definition is set anew.
 */
#include "player/engine/responses/button_object.h"

#include <utility>

#include "platform/system/clock.h"
#include "player/display/objects/screen_pass.h"
#include "player/engine/buttons/button_drawing.h"
#include "player/engine/presentation/presentation.h"
#include "player/engine/responses/clicks.h"
#include "player/engine/responses/interaction.h"
#include "player/engine/responses/response_kinds.h"
#include "player/engine/state/branch_data.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/executors.h"
#include "player/engine/walk/kernel.h"
#include "player/script/language/variable_table.h"

namespace player {

namespace {

using enum ButtonState;

// Marks the button as busy for one scope, early returns included. A sound or script started by an
// event can bring in the next event, which then finds the flag set and turns back.
class Handling {
 public:
    explicit Handling(bool& flag) : flag_(flag) { flag_ = true; }
    ~Handling() { flag_ = false; }

 private:
    bool& flag_;
};

}  // namespace

EngineButton* AsButton(DisplayObject* object) { return dynamic_cast<EngineButton*>(object); }

// --- Its look ---

void EngineButton::ReadTraits() {
    const ButtonDef def = GetButtonDef(definition).value_or(ButtonDef());
    const ButtonStyle style = ButtonStyleOf(def);
    const bool isPicture = def.Has(kPictureButton);
    traits_.toggles = def.Has(kButtonToggles);
    traits_.seeThrough = isPicture
                             ? def.Has(kCheckOrRadio)
                             : style == ButtonStyle::kWindowsCheck || style == ButtonStyle::kWindowsRadio;
    traits_.ring = style == ButtonStyle::kMacPush ? kDefaultRing : 0;
    for (bool half : {false, true}) {
        const ButtonStateEntry& over = def[WithCheck(kOver, half)];
        traits_.hasOverLook[half] = (isPicture && over.Owns(ButtonAspect::kPicture)) ||
                                    !over.Borrows(ButtonAspect::kLabel) || over.Owns(ButtonAspect::kSound);
    }
}

void EngineButton::TakeFirstLook() {
    ReadTraits();
    ChangeState(enabled ? kUp : kDisabled);
    visible = enabled || dims;
}

bool EngineButton::IsLive() const { return visible && !IsDisabled(state_) && !lookIsPending_; }

ButtonState EngineButton::Resting(bool underPointer) const {
    return underPointer && traits_.hasOverLook[checked] ? kOver : kUp;
}

bool EngineButton::ChangeState(ButtonState state) {
    state = WithCheck(state, checked);
    // The exchange hands back the old state, so true means a real change. Passing state_ itself
    // also works: it merely brings the check part in line with `checked`.
    return std::exchange(state_, state) != state;
}

void EngineButton::Redraw() { traits_.seeThrough ? InvalidateBelow() : InvalidateSelf(); }

void EngineButton::ShowState(ButtonState state, std::optional<ButtonState> sound) {
    if (!ChangeState(state)) return;
    if (sound) PlayButtonStateSound(definition, WithCheck(*sound, checked));
    const bool comesWithTransition = TransitionIsAwaited();
    Redraw();
    if (!comesWithTransition) ScreenUpdateNow();
}

void EngineButton::UpdateLook() {
    lookIsPending_ = false;
    const bool usable = enabled && (active_ || ResponseIsPerpetual(TrailerOf(*this).icon));
    const ButtonState state = WithCheck(!usable ? kDisabled : IsDisabled(state_) ? kUp : state_, checked);
    // A dimmed look is only kept, not brought up: a button that was hidden when it became unusable
    // stays hidden even if it dims.
    const bool shows = usable || (dims && visible);
    if (state == state_ && shows == visible) return;
    if (shows) ClearDisplayTransition();
    state_ = state;
    visible = shows;
    // InvalidateSelf does nothing once visible is false, so for a hidden button what lies below
    // has to be drawn anew.
    shows ? Redraw() : InvalidateBelow();
}

void EngineButton::UpdatePendingLook() {
    if (lookIsPending_) UpdateLook();
}

void EngineButton::SetEnabled(bool on) {
    enabled = on;
    if (!lookIsPending_) UpdateLook();
}

void EngineButton::SetActive(bool on) {
    if (std::exchange(active_, on) == on) return;
    // Pending already makes IsLive false, so the button takes no press although it still looks
    // usable. If it is activated again before the flush, UpdateLook finds the same state and
    // nothing is redrawn.
    lookIsPending_ = true;
    if (on) UpdateLook();
}

void EngineButton::SetChecked(bool on) {
    checked = on;
    // A script of the response that runs must not hasten the look of its inactive neighbours.
    if (!lookIsPending_) UpdateLook();
    ChangeState(state_);
    Redraw();
}

void EngineButton::ShowEnabled(bool on) {
    if (ChangeState(on ? kUp : kDisabled)) Redraw();
}

void EngineButton::Draw(Canvas& canvas, DrawPasses) {
    if (redrawSelf.SelectClip(bounds, canvas))
        DrawButton(canvas, definition, label, bounds, {.state = state_, .isDefault = isDefault});
}

void EngineButton::InvalidateSelf() {
    if (visible) DisplayObject::InvalidateSelf();
}

void EngineButton::SetBounds(const Rect& rect, int) { bounds = rect.Inset(-traits_.ring, -traits_.ring); }

// --- Pointer and keys ---

bool EngineButton::HitTest(Point point) {
    return visible && ButtonHitTest(point, bounds.Inset(traits_.ring, traits_.ring), state_, definition);
}

std::optional<ObjectCursor> EngineButton::CursorAt(Point point) {
    if (isHandling_ || isPressed_ || LeftButtonIsTracked() || !visible) return std::nullopt;
    if (!HitTest(point)) {
        PointerIsElsewhere();
        return std::nullopt;
    }
    const bool showsCursor = cursor.number != 0 && !IsDisabled(state_);
    if (showsCursor || (traits_.hasOverLook[checked] && IsLive())) {
        Handling handling(isHandling_);
        ShowState(kOver, kOver);
    }
    // An empty cursor says that the pointer is on the button, which has none to show; nullopt says
    // that the button has no part in it.
    return showsCursor ? ObjectCursor{PackCursorRef(cursor), cursor.slot} : ObjectCursor();
}

void EngineButton::PointerIsElsewhere() {
    if (isHandling_ || isPressed_ || !IsOver(state_)) return;
    Handling handling(isHandling_);
    ShowState(kUp, kUp);
}

bool EngineButton::MouseDown(Point, bool) {
    if (isHandling_ || !IsLive() || IsDown(state_)) return false;
    Handling handling(isHandling_);
    isPressed_ = true;
    ShowState(kDown, kDown);
    return true;
}

void EngineButton::MouseDragged(Point point) {
    if (isHandling_ || !IsLive()) return;
    Handling handling(isHandling_);
    ShowState(HitTest(point) ? kDown : Resting(true));
}

void EngineButton::MouseUp(Point point) {
    // While another event is at work isPressed_ stays set, since the first test ends the condition
    // before the exchange.
    if (isHandling_ || !std::exchange(isPressed_, false)) return;
    Handling handling(isHandling_);
    const bool counts = !IsDisabled(state_) && HitTest(point);
    CommitClick(counts, true);
    if (counts) TakeClick();
}

void EngineButton::PressForAMoment(bool takes) {
    if (isHandling_ || !IsLive()) return;
    Handling handling(isHandling_);
    ShowState(kDown, kDown);
    platform::Sleep(kKeyPressTime);
    if (!takes) return ShowState(kUp, kUp);
    CommitClick(true, false);
    TakeClick();
}

void EngineButton::CommitClick(bool counts, bool fromMouse) {
    if (traits_.toggles) {
        // Flips only for a click that counts: checked and counting gives unchecked, checked and
        // not counting stays checked. The new value has to be in place before ShowState, which
        // picks look and sound by it.
        checked = checked != counts;
        IconRunStateSet(TrailerOf(*this).icon, IconField::kChecked, checked);
        NoteVariableChanged(VariableId("Checked"));
    }
    // One that was disabled under the pointer stays so.
    if (!IsDisabled(state_)) ShowState(Resting(fromMouse || checked), kUp);
}

void EngineButton::TakeClick() {
    const NodeId icon = TrailerOf(*this).icon;
    if (IsResponse()) return TakeClickedResponse(icon);
    // A continue button of an icon that is no longer the current one does nothing. A wait is ended
    // by EndWaitIcon; when that declines, and for other icons, the hold is released.
    if (icon != KernelCurrentIcon()) return;
    if (NodeGetType(icon) != kWaitIcon || !EndWaitIcon(icon)) KernelReleaseHold(true);
}

// --- Its end, and the learner's records ---

void EngineButton::Erase() {
    DisplayObject::Erase();
    if (IsResponse()) DropResponseTriggers(TrailerOf(*this).icon);
}

void EngineButton::Save(ByteWriter& out) const {
    DisplayObject::Save(out);
    out.U16(definition.slot);
    out.U16(definition.number);
    out.I16(PackCursorRef(cursor));
    out.U16(cursor.slot);
    // The last flag is derived from state_ and has no field of its own; Restore reads it
    // separately, after the other six. Both orders must stay alike.
    for (bool flag : {enabled, active_, checked, dims, isDefault, lookIsPending_, IsDisabled(state_)})
        out.U8(flag);
    out.ZeroEnded(label);
}

bool EngineButton::Restore(ByteReader& in) {
    const bool isSound = DisplayObject::Restore(in);
    definition = {in.U16(), in.U16()};
    // Read ahead of the call because C++ leaves the order of argument evaluation open; in the
    // braces above it is left to right.
    const int cursorNumber = in.I16();
    cursor = MakeCursorRef(in.U16(), cursorNumber);
    for (bool* flag : {&enabled, &active_, &checked, &dims, &isDefault, &lookIsPending_})
        *flag = in.U8() != 0;
    ChangeState(in.U8() != 0 ? kDisabled : kUp);  // no press outlives a session
    label = in.ZeroEnded();
    ReadTraits();
    return isSound && in.ok() && IsSlot(definition.slot);
}

}  // namespace player
