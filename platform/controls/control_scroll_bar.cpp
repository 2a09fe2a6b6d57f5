/*
 * Lays out, paints and runs an upright scroll bar that lives inside another window. All geometry
 * is worked out afresh from the place, range and position, so painting and hit testing cannot
 * disagree. A press records the part and takes the mouse capture; then a timer repeats line and
 * page requests, or mouse moves drag the thumb, until release or cancel clears the press. Requests
 * go to the owner through a callback that may destroy the window, hence the checks after it.
 */
#include "platform/controls/control_scroll_bar.h"

#include <algorithm>

#include "platform/controls/control_paint.h"
#include "platform/controls/dialog_state.h"
#include "platform/windows/cursors.h"

namespace platform {

namespace {

constexpr int kRepeatTimer = 0x5B01;    // far from the numbers that controls use otherwise
constexpr uint32_t kFirstRepeat = 350;  // milliseconds
constexpr uint32_t kNextRepeat = 50;

}  // namespace

void ScrollBar::SetRange(int minimum, int maximum) {
    minimum_ = minimum;
    // A maximum below the minimum is raised to it, since std::clamp needs ordered bounds.
    // SetRange(5, 2) gives 5 to 5, which cannot scroll.
    maximum_ = std::max(minimum, maximum);
    SetPosition(position_);
}

void ScrollBar::SetPosition(int position) { position_ = std::clamp(position, minimum_, maximum_); }

// Arrows are square until the bar gets too short for two of them: 16 wide and 20 long, each is 10.
int ScrollBar::ArrowLength() const { return std::min(Thickness(), Length() / 2); }

// The thumb is a square, whatever the range. Without a range, or with a track no longer than the
// bar is wide, it is 0 and not painted.
int ScrollBar::ThumbLength() const {
    int track = Length() - 2 * ArrowLength();
    return CanScroll() && track > Thickness() ? Thickness() : 0;
}

// With a bar 16 wide and 100 long, the arrows and thumb leave room for 52 pixels of travel.
// Position 5 of 0 to 10 then starts at 16 + 5 * 52 / 10 = 42. The early return also keeps an empty
// range out of the division.
int ScrollBar::ThumbStart() const {
    int room = Length() - 2 * ArrowLength() - ThumbLength();
    if (!CanScroll() || room <= 0) return ArrowLength();
    int64_t range = int64_t{maximum_} - minimum_;
    return ArrowLength() + static_cast<int>((int64_t{position_} - minimum_) * room / range);
}

Rect ScrollBar::Piece(int from, int to) const {
    return {place_.left, place_.top + from, place_.right, place_.top + to};
}

ScrollBar::Part ScrollBar::PartAt(Point point) const {
    if (!place_.Contains(point)) return Part::kNone;
    int at = Along(point);
    if (at < ArrowLength()) return Part::kLineUp;
    if (at >= Length() - ArrowLength()) return Part::kLineDown;
    if (at < ThumbStart()) return Part::kPageUp;
    return at < ThumbStart() + ThumbLength() ? Part::kThumb : Part::kPageDown;
}

void ScrollBar::Paint(Canvas& canvas, bool enabled) const {
    if (place_.empty()) return;
    bool works = enabled && CanScroll();
    int arrow = ArrowLength();

    // The track: every second pixel light, so that it lies between the thumb and a white field.
    canvas.state.textColor = GetSysColor(kColorBtnFace);
    canvas.state.backColor = GetSysColor(kColorBtnHighlight);
    canvas.FillRect(Piece(arrow, Length() - arrow),
                    Brush::Pattern({0x55, 0xAA, 0x55, 0xAA, 0x55, 0xAA, 0x55, 0xAA}));

    auto paintArrow = [&](int from, Part part, Mark mark) {
        bool pressed = pressed_ == part && pointerOnPart_;
        Rect inner = PaintButton(canvas, Piece(from, from + arrow), pressed, false);
        // The arrow moves with the button's face as it goes down.
        if (pressed) inner = inner.Offset(1, 1);
        PaintMark(canvas, inner, mark, works ? GetSysColor(kColorBtnText) : GetSysColor(kColorBtnShadow));
    };
    paintArrow(0, Part::kLineUp, Mark::kArrowUp);
    paintArrow(Length() - arrow, Part::kLineDown, Mark::kArrowDown);
    if (works && ThumbLength() > 0) {
        PaintButton(canvas, Piece(ThumbStart(), ThumbStart() + ThumbLength()), false, false);
    }
}

void ScrollBar::Repeat(WindowId window, const Ask& ask) {
    // Indexed by Part, whose order differs from that of the kSb numbers; the zeros fill the places
    // of kNone and kThumb.
    constexpr int kRequests[] = {0, kSbLineUp, kSbPageUp, 0, kSbPageDown, kSbLineDown};
    ask(kRequests[static_cast<int>(pressed_)], position_);
    if (IsWindow(window)) InvalidateRect(window, &place_, false);
}

// The inverse of ThumbStart, rounded to the nearest position: in a room of 52 over 0 to 10, pixel
// 26 gives (260 + 26) / 52 = 5. Unlike Repeat, it sets the position itself before asking.
void ScrollBar::DragThumb(WindowId window, Point point, const Ask& ask) {
    int room = Length() - 2 * ArrowLength() - ThumbLength();
    int at = std::clamp(Along(point) - grip_ - ArrowLength(), 0, std::max(0, room));
    int64_t range = int64_t{maximum_} - minimum_;
    int position = minimum_ + static_cast<int>(room > 0 ? (at * range + room / 2) / room : 0);
    if (position == position_) return;
    position_ = position;
    ask(kSbThumbTrack, position);
    if (IsWindow(window)) InvalidateRect(window, &place_, false);
}

bool ScrollBar::TakeMessage(WindowId window, MessageNumber message, WParam wParam, LParam lParam,
                            const Ask& ask) {
    switch (message) {
        case kWmLButtonDown:
        case kWmLButtonDblClk: {
            Point point = PointOf(lParam);
            if (!place_.Contains(point)) return false;
            // The bar still claims the click, but no press begins.
            if (!CanScroll()) return true;
            pressed_ = PartAt(point);
            pointerOnPart_ = true;
            SetCapture(window);
            if (pressed_ == Part::kThumb) {
                // Keeps the thumb from jumping its start to the pointer when the drag begins.
                grip_ = Along(point) - ThumbStart();
            } else {
                // Started before the first request, because the window may be gone once that
                // returns.
                SetTimer(window, kRepeatTimer, kFirstRepeat);
                Repeat(window, ask);
            }
            return true;
        }
        case kWmMouseMove:
            if (pressed_ == Part::kNone) return false;
            if (pressed_ == Part::kThumb) {
                DragThumb(window, PointOf(lParam), ask);
            } else if (bool isOn = PartAt(PointOf(lParam)) == pressed_; isOn != pointerOnPart_) {
                // Leaving the part pauses the repeats without ending the press; coming back
                // resumes them.
                pointerOnPart_ = isOn;
                InvalidateRect(window, &place_, false);
            }
            return true;
        case kWmTimer:
            // Other timers are left for the owner to handle.
            if (wParam != kRepeatTimer) return false;
            if (pressed_ == Part::kNone) {
                KillTimer(window, kRepeatTimer);
            } else {
                SetTimer(window, kRepeatTimer, kNextRepeat);
                if (pointerOnPart_) Repeat(window, ask);
            }
            return true;
        case kWmLButtonUp:
        case kWmCancelMode: {
            if (pressed_ == Part::kNone) return false;
            // Cleared before the calls below, so that a further release or cancel finds no press
            // and kSbEndScroll is sent once.
            pressed_ = Part::kNone;
            KillTimer(window, kRepeatTimer);
            if (GetCapture() == window) ReleaseCapture();
            InvalidateRect(window, &place_, false);
            if (IsWindow(window)) ask(kSbEndScroll, position_);
            return true;
        }
        default: return false;
    }
}

}  // namespace platform
