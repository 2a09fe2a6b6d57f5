// A button on the presentation: that of a Button response, or the one by which the learner continues. It follows the
// pointer by itself and takes its click.
//
// It can be pressed while it is both enabled (by its response's condition) and active (its interaction waits). One
// that stops being active keeps its look until the walk next rests, so that a short response makes nothing flicker.
#pragma once

#include <string>

#include "player/engine/buttons/button_definitions.h"
#include "player/engine/buttons/cursors.h"
#include "player/engine/presentation/icon_objects.h"

namespace player {

class EngineButton : public DisplayObject {
 public:
    ButtonRef definition;
    std::string label;
    CursorRef cursor;
    bool enabled = true;
    bool checked = false;
    bool dims = false;  // when disabled it is drawn dimmed instead of hidden
    bool isDefault = false;

    void TakeFirstLook();  // to be called once it is an icon object
    bool IsLive() const;
    bool IsSeeThrough() const { return traits_.seeThrough; }

    void SetEnabled(bool on);
    void SetActive(bool on);
    void SetChecked(bool on);
    void ShowEnabled(bool on);  // changes only the look; for continue buttons
    void UpdatePendingLook();
    void PressForAMoment(bool takes);
    void PointerIsElsewhere();

    void Draw(Canvas& canvas, DrawPasses passes) override;
    void InvalidateSelf() override;
    void SetBounds(const Rect& rect, int handle) override;

    bool HitTest(Point point) override;
    std::optional<ObjectCursor> CursorAt(Point point) override;
    bool MouseDown(Point point, bool doubleClick) override;
    void MouseDragged(Point point) override;
    void MouseUp(Point point) override;

    void Erase() override;
    ObjectClass objectClass() const override { return ObjectClass::kButton; }
    void Save(ByteWriter& out) const override;
    bool Restore(ByteReader& in) override;

 private:
    struct Traits {  // of its definition
        bool toggles = false;
        bool seeThrough = false;
        bool hasOverLook[2] = {};  // unchecked, checked
        int ring = 0;              // around its face; no part of what is hit
    };
    void ReadTraits();
    bool IsResponse() const { return TrailerOf(*this).kind == ObjectKind::kResponse; }
    ButtonState Resting(bool underPointer) const;
    // To that state, checked or not as `checked` says; false when the button is in it already.
    bool ChangeState(ButtonState state);
    void ShowState(ButtonState state, std::optional<ButtonState> sound = {});
    void Redraw();
    void UpdateLook();
    void CommitClick(bool counts, bool fromMouse);
    void TakeClick();

    Traits traits_;
    ButtonState state_ = ButtonState::kUp;
    bool active_ = true;
    bool lookIsPending_ = false;
    bool isPressed_ = false;   // by the mouse, whose release it waits for
    bool isHandling_ = false;  // an event is at work: its sound or script may bring the next one
};

EngineButton* AsButton(DisplayObject* object);  // null for anything else

constexpr uint32_t kKeyPressTime = 150;  // ms for which a key shows a button or an area pressed

}  // namespace player
