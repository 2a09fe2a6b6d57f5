// What can be seen of a window, what of it is stale, and how it is painted again.
#include <algorithm>

#include "platform/windows/screen.h"
#include "platform/windows/window_system.h"

namespace platform {

namespace {

// Lists run from front to back, so these are the windows that lie over `until`, which itself
// stays. With nullptr the whole list is taken off.
void SubtractShown(Region& region, const std::vector<Window*>& windows, const Window* until) {
    for (const Window* window : windows) {
        if (window == until) break;
        if (window->IsShown()) region.Subtract(window->frame);
    }
}

// The stale part that can be seen, on the screen.
Region StaleRegion(const Window& window) {
    // `invalid` is kept in client coordinates, visibility is worked out on the screen.
    Region region = window.invalid;
    region.Offset(window.client.left, window.client.top);
    region.IntersectWith(VisibleRegion(window, WindowPart::kClient));
    return region;
}

// The canvas travels as a pointer in wParam and lives only until SendMessage returns, so a
// procedure must not keep it.
void Erase(Window& window, const Region& area) {
    Canvas canvas(ScreenSurface());
    canvas.state.viewportOrigin = window.client.origin();
    canvas.SetLimit(area);
    SendMessage(window.id, kWmEraseBkgnd, reinterpret_cast<WParam>(&canvas), 0);
}

// Frames of children whose parent is going to draw over them wait until it has done so.
Window* FindStaleFrame(const std::vector<Window*>& windows) {
    for (Window* window : windows) {
        if (!window->IsShown()) continue;
        if (window->frameInvalid) return window;
        if ((window->style & kWsClipChildren) == 0 && !window->invalid.empty()) continue;
        if (Window* inside = FindStaleFrame(window->children)) return inside;
    }
    return nullptr;
}

// A window comes before its children, and children from back to front, so that what lies over
// others is drawn last. A stale frame alone is reason enough to be found; FindWindowToPaint tells
// the cases apart.
Window* FindToPaint(Window& window) {
    if (!window.IsShown() || window.IsMinimized()) return nullptr;
    if (!window.invalid.empty()) {
        // What lies under other windows or outside the screen comes up again when it is uncovered.
        if (!StaleRegion(window).empty()) return &window;
        window.invalid.Clear();
    }
    if (window.frameInvalid) return &window;
    for (auto child = window.children.rbegin(); child != window.children.rend(); ++child) {
        if (Window* found = FindToPaint(**child)) return found;
    }
    return nullptr;
}

// Invalidating a window that draws over its children means them too.
void InvalidateClient(Window& window, const Region& area, bool erase) {
    Region own = area;
    own.IntersectWith(Rect(0, 0, window.client.width(), window.client.height()));
    if (own.empty()) return;
    window.invalid.Add(own);
    // This is only ever set here: a later call without `erase` does not take back an earlier
    // demand.
    if (erase) window.mustErase = true;
    if ((window.style & kWsClipChildren) != 0) return;
    own.Offset(window.client.left, window.client.top);
    for (Window* child : window.children) InvalidateOnScreen(*child, own);
}

}  // namespace

// Starts with the window's own rectangle and climbs to the top-level window. At each step the
// siblings in front are taken off, if that window clips them, and the rest is cut to the parent's
// client area.
Region VisibleRegion(const Window& window, WindowPart part) {
    if (!IsReallyVisible(window)) return {};
    if (part == WindowPart::kClient && window.IsMinimized()) return {};
    Region region(
        Intersect(part == WindowPart::kClient ? window.client : window.frame, ScreenSurface().bounds()));
    if (part == WindowPart::kClient && (window.style & kWsClipChildren) != 0) {
        SubtractShown(region, window.children, nullptr);
    }
    for (const Window* inner = &window; inner != nullptr; inner = inner->parent) {
        if (region.empty()) break;
        if ((inner->style & kWsClipSiblings) != 0) SubtractShown(region, SiblingsOf(*inner), inner);
        if (inner->parent != nullptr) region.IntersectWith(inner->parent->client);
    }
    return region;
}

// Splits an area of the screen into a frame part and a client part. With a frame of (0, 0, 100,
// 100), a client area of (4, 24, 96, 96) and an area of (0, 0, 50, 50), the client part is (4, 24,
// 50, 50). Something is left over, so the whole frame counts as stale, and `invalid` gets (0, 0,
// 46, 26).
void InvalidateOnScreen(Window& window, const Region& area) {
    if (!window.IsShown() || !area.Touches(window.frame)) return;
    Region part = area;
    part.IntersectWith(window.frame);
    Region client = part;
    client.IntersectWith(window.client);
    part.Subtract(client);
    if (window.IsMinimized() || !part.empty()) window.frameInvalid = true;
    if (window.IsMinimized() || client.empty()) return;
    Region own = client;
    if ((window.style & kWsClipChildren) != 0) SubtractShown(own, window.children, nullptr);
    if (!own.empty()) {
        own.Offset(-window.client.left, -window.client.top);
        window.invalid.Add(own);
        window.mustErase = true;
    }
    // Children get `client` and not `own`, from which their frames may have been taken off.
    for (Window* child : window.children) InvalidateOnScreen(*child, client);
}

// Frames are painted at once, so that a program that is busy never shows torn windows.
void PaintFramesNow() {
    WindowWork work;
    while (Window* window = FindStaleFrame(Windows().onScreen)) {
        // Cleared even when nothing of the window can be seen; otherwise FindStaleFrame would
        // return the same one for ever.
        window->frameInvalid = false;
        if (!VisibleRegion(*window, WindowPart::kWhole).empty()) SendMessage(window->id, kWmNcPaint, 1, 0);
    }
}

// Returns a window whose client area needs painting. Stale frames found on the way are painted
// here, and then the search starts anew, since a procedure may have changed the windows.
Window* FindWindowToPaint(WindowId within) {
    WindowWork work;
    while (true) {
        Window* found = nullptr;
        if (Window* only = FindWindowNumber(within)) {
            found = FindToPaint(*only);
        } else if (within == kNoWindow) {
            for (size_t i = 0; i < Windows().onScreen.size() && found == nullptr; ++i) {
                found = FindToPaint(*Windows().onScreen[i]);
            }
        }
        if (found == nullptr || !found->frameInvalid) return found;
        found->frameInvalid = false;
        SendMessage(found->id, kWmNcPaint, 1, 0);
    }
}

// Rectangles are taken in the order that never overwrites what is still to be copied.
void MoveScreenPixels(const Region& target, int dx, int dy) {
    std::vector<Rect> rects(target.rects().begin(), target.rects().end());
    // Moving down by 20, the target at top 40 reads from row 20 on, where the target at top 20
    // writes, so the lower one goes first. Moving up, it is the other way round.
    std::sort(rects.begin(), rects.end(), [&](const Rect& a, const Rect& b) {
        if (a.top != b.top) return dy > 0 ? a.top > b.top : a.top < b.top;
        return dx > 0 ? a.left > b.left : a.left < b.left;
    });
    Canvas screen(ScreenSurface());
    for (const Rect& rect : rects) screen.Blt(rect, screen, Point(rect.left - dx, rect.top - dy));
}

// --- Interface ---

void InvalidateRect(WindowId id, const Rect* client, bool erase) {
    Window* window = FindWindowNumber(id);
    if (window == nullptr) return;
    Rect all(0, 0, window->client.width(), window->client.height());
    InvalidateClient(*window, Region(client != nullptr ? *client : all), erase);
}

void ValidateRect(WindowId id, const Rect* client) {
    Window* window = FindWindowNumber(id);
    if (window == nullptr) return;
    if (client != nullptr) {
        window->invalid.Subtract(*client);
    } else {
        window->invalid.Clear();
    }
    // With nothing stale the demand to erase ends too; else it would cling to the next
    // InvalidateRect that asks for none.
    if (window->invalid.empty()) window->mustErase = false;
}

void UpdateWindow(WindowId id) {
    WindowWork work;
    WindowId painted = kNoWindow;
    while (Window* window = FindWindowToPaint(id)) {
        // A procedure that leaves its window invalid would be asked for ever.
        if (window->id == painted) break;
        painted = window->id;
        SendMessage(painted, kWmPaint, 0, 0);
    }
}

// The limit is what can be seen at this moment and does not follow later moves. For an unknown
// window it is empty.
Canvas WindowCanvas(WindowId id) {
    const Window* window = FindWindowNumber(id);
    Canvas canvas(ScreenSurface());
    canvas.SetLimit(window != nullptr ? VisibleRegion(*window, WindowPart::kClient) : Region());
    if (window != nullptr) canvas.state.viewportOrigin = window->client.origin();
    return canvas;
}

Canvas WholeWindowCanvas(WindowId id) {
    const Window* window = FindWindowNumber(id);
    Canvas canvas(ScreenSurface());
    canvas.SetLimit(window != nullptr ? VisibleRegion(*window, WindowPart::kWhole) : Region());
    if (window != nullptr) canvas.state.viewportOrigin = window->frame.origin();
    return canvas;
}

Canvas ScreenCanvas() { return Canvas(ScreenSurface()); }

// The stale part is read before `invalid` is cleared, and that happens before erasing, so that
// whatever the procedure invalidates meanwhile stays for the next kWmPaint. `area` is in client
// coordinates, the limit on the screen.
PaintCanvas::PaintCanvas(WindowId id) : canvas(ScreenSurface()) {
    WindowWork work;
    Window* window = FindWindowNumber(id);
    Region stale;
    if (window != nullptr) {
        stale = StaleRegion(*window);
        window->invalid.Clear();
        if (window->mustErase && !stale.empty()) Erase(*window, stale);
        window->mustErase = false;
        canvas.state.viewportOrigin = window->client.origin();
        area = stale.Bounds().Offset(-window->client.left, -window->client.top);
    }
    canvas.SetLimit(stale);
}

}  // namespace platform
