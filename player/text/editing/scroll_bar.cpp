/*
 * Places, paints and operates an upright scroll bar. A few small methods give the pixel sizes of
 * both looks, and from them come the rectangles that Draw paints and Track tests, so that drawing
 * and hitting agree. Track chooses between arrow, thumb and track by the place of the press, then
 * stays in a polling loop until the button is up. Every new position passes through SetPosition,
 * which keeps it between 0 and the maximum.
 */
#include "player/text/editing/scroll_bar.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "platform/controls/control_paint.h"
#include "platform/system/clock.h"
#include "platform/windows/messages.h"
#include "player/core/version.h"
#include "player/display/objects/screen_pass.h"
#include "player/ui/input_polling.h"

namespace player {

using namespace platform;

namespace {

constexpr uint32_t kFirstRepeat = 200, kRepeat = 40, kPause = 10;  // milliseconds

ScrollBarStyle styleOfNewBars = ScrollBarStyle::kNew;

// Calls back with the pointer's place until the button is let go, and says whether a repeating step is due.
void WhileHeld(Point press, const std::function<void(Point at, bool stepIsDue)>& follow) {
    // The press itself counts as a step. The next is due after 200 ms, further ones 40 ms after
    // the one before. In between the callback still runs about every 10 ms, and once more after
    // the loop finds the button up.
    follow(press, true);
    uint32_t next = ClockMs() + kFirstRepeat;
    for (bool held = true; held;) {
        held = IsMouseStillDown() && IsWindow(ScreenWindow()) && !IsClosingAskedFor();
        bool due = held && IsDue(ClockMs(), next);
        if (due) next = ClockMs() + kRepeat;
        follow(ScreenToDisplayPoint(ScreenToClient(ScreenWindow(), GetCursorPos())), due);
        if (held) Sleep(kPause);
    }
}

void PaintKey(Canvas& canvas, const Rect& rect, bool pressed) {
    canvas.FrameRect(rect.Inset(-1, -1), GetSysColor(kColorWindowFrame));
    canvas.FillRect(pressed ? PaintPressed(canvas, rect) : PaintThinRaised(canvas, rect),
                    GetSysColor(kColorBtnFace));
}

}  // namespace

ScrollBarStyle GetScrollBarStyle() { return styleOfNewBars; }
void SetScrollBarStyle(ScrollBarStyle style) { styleOfNewBars = style; }

void ScrollBar::SetRange(const Range& range) {
    range_ = range;
    // A negative maximum would give the clamp in SetPosition its bounds in the wrong order.
    range_.maximum = std::max(range.maximum, 0);
    SetPosition(position_);
}

void ScrollBar::SetPosition(int position) { position_ = std::clamp(position, 0, range_.maximum); }

int ScrollBar::ArrowHeight() const { return IsOld() ? 9 : 15; }
int ScrollBar::ThumbHeight() const { return IsOld() ? 7 : IsNewShell() ? 6 : 16; }
int ScrollBar::TrackTop() const { return rect.top + (IsOld() ? 1 : ArrowHeight()); }
// How far the top of the thumb can travel; negative in a bar too short for one. A new bar 200 high
// with a thumb of 16 has 200 - 30 - 16 - 1 = 153.
int ScrollBar::TrackLength() const {
    return rect.height() - 2 * ArrowHeight() - ThumbHeight() - (IsOld() ? 4 : 1);
}

Rect ScrollBar::ThumbRect() const {
    int top = TrackTop();
    if (range_.maximum > 0)
        top += static_cast<int>(int64_t{position_} * std::max(TrackLength(), 0) / range_.maximum);
    return {rect.left, top, rect.right, top + ThumbHeight() + 1};
}

// With its outline.
Rect ScrollBar::ArrowRect(Arrow arrow) const {
    int height = ArrowHeight() + 1;
    int top = rect.bottom - height;
    if (arrow == Arrow::kUp) top = IsOld() ? top - ArrowHeight() : rect.top;
    return {rect.left, top, rect.right, top + height};
}

ScrollBar::Arrow ScrollBar::ArrowAt(Point point) const {
    // The two keys of the old look overlap in one row. It goes to the upper one, but ArrowStep
    // gives 0 there.
    for (Arrow arrow : {Arrow::kUp, Arrow::kDown}) {
        if (ArrowRect(arrow).Contains(point)) return arrow;
    }
    return Arrow::kNone;
}

int ScrollBar::ArrowStep(Point point) const {
    constexpr int kSlowWithin = 2;
    int spread = range_.largestStep - range_.smallestStep;
    if (!IsOld()) return spread / 2;
    int distance = std::min(std::abs(point.y - ArrowRect(Arrow::kDown).top), ArrowHeight());
    if (distance == 0) return 0;
    // With steps from 1 to 15, a distance of 2 gives 1, a distance of 5 gives 1 + 3 * 14 / 7 = 7,
    // and 9 gives 15.
    return range_.smallestStep + std::max(distance - kSlowWithin, 0) * spread / (ArrowHeight() - kSlowWithin);
}

void ScrollBar::Draw(Canvas& canvas, const Rect& outline) const {
    bool scrolls = range_.maximum > 0;
    canvas.FillRect(rect, scrolls ? GetSysColor(kColorScrollBar) : kWhite);
    if (scrolls && TrackLength() >= 0) PaintKey(canvas, ThumbRect().Inset(1, 1), false);
    for (Arrow arrow : {Arrow::kUp, Arrow::kDown}) {
        Rect key = ArrowRect(arrow).Inset(1, 1);
        PaintKey(canvas, key, arrow == pressed_);
        PaintMark(canvas, key, arrow == Arrow::kUp ? Mark::kArrowUp : Mark::kArrowDown,
                  GetSysColor(scrolls ? kColorBtnText : kColorGrayText));
    }
    canvas.FrameRect(outline, GetSysColor(kColorWindowFrame));
}

bool ScrollBar::Track(Point press, const std::function<void()>& changed) {
    if (!rect.Contains(press)) return false;
    auto become = [&](int position, Arrow pressed) {
        auto before = std::pair(position_, pressed_);
        SetPosition(position);
        pressed_ = pressed;
        if (before != std::pair(position_, pressed_)) changed();
    };
    if (Arrow arrow = ArrowAt(press); arrow != Arrow::kNone) {
        WhileHeld(press, [&](Point at, bool due) {
            // In the new look only the arrow that was pressed reacts, and leaving it releases it.
            // In the old look the pointer may slide from one to the other.
            Arrow under = IsOld() || ArrowAt(at) == arrow ? ArrowAt(at) : Arrow::kNone;
            int step = due && under != Arrow::kNone ? ArrowStep(at) : 0;
            become(position_ + (under == Arrow::kUp ? -step : step), under);
        });
    } else if (ThumbRect().Contains(press)) {
        int grab = press.y - ThumbRect().top;
        int64_t length = TrackLength();
        WhileHeld(press, [&](Point at, bool) {
            // Without a move up or down nothing changes, so a mere press doesn't shift the thumb.
            if (length <= 0 || std::exchange(press.y, at.y) == at.y) return;
            int64_t offset = std::clamp<int64_t>(at.y - grab - TrackTop(), 0, length);
            // Rounded up because ThumbRect rounds down: with a length of 153 and a maximum of
            // 1000, offset 76 gives 497, which is drawn at 76 again, while 496 would be drawn at
            // 75.
            become(static_cast<int>((offset * range_.maximum + length - 1) / length), Arrow::kNone);
        });
    } else {
        bool down = press.y > ThumbRect().top;
        WhileHeld(press, [&](Point at, bool due) {
            // The direction is settled by the press. Paging stops once the thumb has reached the
            // pointer.
            bool beyond = down ? at.y >= ThumbRect().bottom : at.y < ThumbRect().top;
            if (due && beyond) become(position_ + (down ? range_.page : -range_.page), Arrow::kNone);
        });
    }
    become(position_, Arrow::kNone);
    return true;
}

}  // namespace player
