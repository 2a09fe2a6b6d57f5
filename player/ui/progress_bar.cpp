/*
 * Keeps a position within a range for each bar window and draws the share covered as a filled
 * part. A message changes the Bar held by the window, and the repaint follows at once, so progress
 * shows even while the sender is busy. The position stays within the range because each change
 * goes through Bar::MoveTo.
 */
#include "player/ui/progress_bar.h"

#include <algorithm>

#include "player/ui/dialog_items.h"
#include "player/ui/progress.h"

namespace player {

using namespace platform;

namespace {

constexpr int kEdge = 2;  // from the frame to the filled part
constexpr Color kFillColor = Rgb(0, 0, 255);

// Differences of 32-bit numbers and their products need 64 bits.
struct Bar {
    ProgressRange range;
    int32_t position = 0;

    int64_t length() const { return int64_t{range.maximum} - range.minimum; }
    int64_t done() const { return int64_t{position} - range.minimum; }
    void MoveTo(int64_t wanted) {
        position = static_cast<int32_t>(std::clamp<int64_t>(wanted, range.minimum, range.maximum));
    }
};

void Repaint(WindowId window, bool erase) {
    Rect inside = GetClientRect(window).Inset(kEdge, kEdge);
    InvalidateRect(window, &inside, erase);
    UpdateWindow(window);
}

void MoveTo(WindowId window, Bar& bar, int64_t position) {
    int32_t before = bar.position;
    bar.MoveTo(position);
    // Only a step back erases: going forward, the longer fill covers the old one.
    Repaint(window, bar.position < before);
}

void SetRange(Bar& bar, ProgressRange range) {
    // The clamp in Bar::MoveTo needs a minimum that is not above the maximum.
    range.minimum = std::min(range.minimum, range.maximum);
    // Taken before the range changes: 25 in 0 to 100 becomes 25 * 400 / 100 = 100 in 0 to 400. An
    // old length of 0 divides by 1.
    int64_t done = bar.done();
    int64_t oldLength = std::max<int64_t>(bar.length(), 1);
    bar.range = range;
    bar.MoveTo(done * bar.length() / oldLength + range.minimum);
}

void Paint(WindowId window, const Bar& bar) {
    PaintCanvas paint(window);
    Rect client = GetClientRect(window);
    paint.canvas.FrameRect(client, kBlack);
    Rect filled = client.Inset(kEdge, kEdge);
    // A range without length skips this and shows a full bar; 25 of 100 fills 50 of 200 pixels.
    if (bar.length() > 0) {
        filled.right = static_cast<int16_t>(filled.left + filled.width() * bar.done() / bar.length());
    }
    paint.canvas.FillRect(filled, kFillColor);
}

LResult BarProc(WindowId window, MessageNumber message, WParam wParam, LParam lParam) {
    if (message == kWmNcCreate) SetWindowObject(window, std::make_shared<Bar>());
    Bar* bar = WindowObject<Bar>(window);
    switch (message) {
        case kWmPaint: Paint(window, *bar); return 0;
        case kBarSetPosition: MoveTo(window, *bar, lParam); return 0;
        case kBarAdvance: MoveTo(window, *bar, bar->position + lParam); return 0;
        case kBarSetRange:
            SetRange(*bar, *reinterpret_cast<const ProgressRange*>(lParam));
            Repaint(window, true);
            return 0;
        case kBarFill:
            while (bar->position < bar->range.maximum) MoveTo(window, *bar, int64_t{bar->position} + 1);
            return 0;
        default: return DefWindowProc(window, message, wParam, lParam);
    }
}

}  // namespace

bool RegisterProgressClass() { return RegisterPlayerClass(kProgressBarClass, BarProc); }

}  // namespace player
