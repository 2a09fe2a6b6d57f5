// The text caret: a blinking block of inverted pixels over the finished picture. It belongs to one window and
// is seen only where that window is.
#include <algorithm>
#include <utility>

#include "platform/system/clock.h"
#include "platform/windows/cursors.h"
#include "platform/windows/queue.h"
#include "platform/windows/screen.h"
#include "platform/windows/window_system.h"

namespace platform {

namespace {

constexpr uint32_t kBlinkTime = 500;

// While `window` is kNoWindow there is no caret, and the other fields mean nothing.
struct Caret {
    WindowId window = kNoWindow;
    Size size;
    Point at;
    bool hidden = false;  // from CreateCaret until ShowCaret
    uint32_t shownSince = 0;
};
Caret caret;
bool inputMethodIsEnabled = false;

bool IsShowing() { return caret.window != kNoWindow && !caret.hidden; }

}  // namespace

void CreateCaret(WindowId window, int width, int height) {
    if (!IsWindow(window)) return;
    // Replaces whatever caret there was, also another window's. The new one starts at the client
    // area's corner and stays hidden until ShowCaret.
    caret = {window, {std::max(width, 1), std::max(height, 1)}, {}, true, ClockMs()};
}

void SetCaretPos(Point client) {
    // Setting the same place again must not restart the blink, or a caret that is set over and
    // over would never go dark.
    if (caret.at == client) return;
    caret.at = client;
    caret.shownSince = ClockMs();  // it can be seen while it moves
}

void ShowCaret(WindowId window) {
    // kNoWindow stands for whichever window has the caret; another window's number changes
    // nothing.
    if (caret.window == kNoWindow || (window != kNoWindow && window != caret.window)) return;
    if (std::exchange(caret.hidden, false)) caret.shownSince = ClockMs();
}

void DestroyCaret() { caret = {}; }

void DestroyCaret(WindowId window) {
    if (window == caret.window) DestroyCaret();
}

void EnableInputMethod(bool enabled) { inputMethodIsEnabled = enabled; }

std::optional<Rect> TextInputPlace() {
    const Window* window = FindWindowNumber(caret.window);
    // No caret, but a text may be open all the same: an empty rectangle then says that typing goes
    // on at no known place.
    if (window == nullptr) return inputMethodIsEnabled ? std::optional(Rect()) : std::nullopt;
    Point corner = window->client.origin() + caret.at;
    return Rect(corner.x, corner.y, corner.x + caret.size.width, corner.y + caret.size.height);
}

Region VisibleCaret() {
    // Even half periods show it, odd ones don't: 499 ms after `shownSince` it is seen, from 500 to
    // 999 it is dark, at 1000 it is back.
    if (!IsShowing() || (ClockMs() - caret.shownSince) / kBlinkTime % 2 != 0) return {};
    const Window* window = FindWindowNumber(caret.window);
    if (window == nullptr) return {};
    Point corner = window->client.origin() + caret.at;
    Region region = VisibleRegion(*window, WindowPart::kClient);
    region.IntersectWith(Rect(corner.x, corner.y, corner.x + caret.size.width, corner.y + caret.size.height));
    return region;
}

uint32_t TimeToCaretChange(uint32_t now) {
    // From 1 to kBlinkTime, never 0, so a wait for it makes progress: 1300 ms after `shownSince`
    // leaves 500 - 300 = 200.
    return IsShowing() ? kBlinkTime - (now - caret.shownSince) % kBlinkTime : kForever;
}

}  // namespace platform
