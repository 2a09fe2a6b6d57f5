/*
 * Keeps the window and its two buffers in step with the display list. Callers note areas through
 * ScreenInvalidateRect, and ScreenUpdateNow composes them from the bottom up, handing what changed
 * in one pass on to the next. All state is in the one `screen`, whose areas, buffers and client
 * rectangle are in the presentation's coordinates. A change of size or buffer mode drops the
 * buffers, and the next pass makes them anew.
 */
#include "player/display/objects/screen_pass.h"

#include <memory>
#include <utility>

#include "platform/system/clock.h"
#include "platform/windows/windows.h"
#include "player/display/objects/display_list.h"

namespace player {

using platform::kNoWindow;
using platform::Surface;
using platform::WindowId;

namespace {

// Compose compares these with >=, so their order counts.
constexpr int kNoBuffers = 1, kMiddleBufferOnly = 2, kBothBuffers = 3;

struct Buffer {
    // Shared with a running pass, during which the window may change or go.
    std::shared_ptr<Surface> surface;
    RList areas;
};

struct Screen {
    WindowId window = kNoWindow;
    Rect client;
    Point scrollOrigin;
    Color background = platform::kWhite;
    Buffer bottom, middle;
    RList windowAreas;
    int bufferMode = kBothBuffers;
    bool flashes = false;
    bool pending = false;
    bool inPass = false;
} screen;

// A new surface has no picture yet, so its whole area is noted for drawing.
std::shared_ptr<Surface> Prepare(Buffer& buffer) {
    if (!buffer.surface) {
        buffer.surface =
            std::make_shared<Surface>(Surface::ForScreen(screen.client.width(), screen.client.height()));
        buffer.areas.AddRect(screen.client);
    }
    return buffer.surface;
}

// Also forgets the areas noted for both buffers, then notes the whole client area for all three
// passes.
void DropBuffers() {
    screen.bottom = screen.middle = {};
    ScreenInvalidateRect(screen.client, kBottomPass);
}

void ExcludeOpaqueObjects(DrawPasses passes, Canvas& canvas, bool all) {
    for (const DisplayObjectPtr& object : PresentationDisplayList().objects()) {
        if (object->visible && (object->pass & passes) != 0 && (all || object->opaque)) {
            canvas.ExcludeClip(object->bounds);
        }
    }
}

void Fill(const RList& areas, Color color, Canvas& canvas) {
    for (const Rect& area : areas.rects()) canvas.FillRect(area, color);
}

void Copy(const RList& areas, const Canvas& source, Canvas& canvas) {
    for (const Rect& area : areas.rects()) canvas.Blt(area, source, area.origin());
}

void Flash(const RList& areas, DrawPasses passes, Canvas& canvas) {
    constexpr uint32_t kFlashTime = 200;
    using platform::Rgb;
    // Joined passes show the colour of the lowest: bottom and middle together flash red.
    Fill(areas,
         passes & kBottomPass   ? Rgb(255, 0, 0)
         : passes & kMiddlePass ? Rgb(0, 255, 0)
                                : Rgb(0, 0, 255),
         canvas);
    platform::Sleep(kFlashTime);
}

// One surface: its ground, from `below` or the background, and its objects. Leaves what changed in `running`.
void DrawDisplayObjects(DrawPasses passes, RList& running, Surface* below, Canvas& canvas,
                        const RevealHook& reveal) {
    const DisplayList& list = PresentationDisplayList();
    bool isWindow = (passes & kWindowPass) != 0;
    list.CollectLayerUpdates(running, passes);
    running.Coalesce();
    // The window is in view while it is painted, so no ground is laid where an opaque object will
    // cover it anyway; otherwise the ground would flicker through.
    if (isWindow) ExcludeOpaqueObjects(passes, canvas, false);
    if (screen.flashes) Flash(running, passes, canvas);

    std::optional<Canvas> source;
    if (below != nullptr) source.emplace(*below);
    auto layGround = [&](const RList& areas) {
        source ? Copy(areas, *source, canvas) : Fill(areas, screen.background, canvas);
    };
    if (source && reveal) {
        reveal(running, *source, canvas);
    } else {
        layGround(running);
    }
    if (isWindow) {
        RList under = list.DirectAreasUnderOthers();
        layGround(under);
        running.MoveFrom(under);
    }
    list.DrawLayerObjects(running, passes, canvas);
    if (!isWindow || !source) return;

    RList left;
    list.Broadcast(&DisplayObject::AddLateUpdates, left);
    if (left.empty()) return;
    // These areas are reported only after the objects are drawn, so the ground must go around
    // them. The clip starts afresh and leaves out every visible object of the pass, opaque or not.
    canvas.state.clip.reset();
    ExcludeOpaqueObjects(passes, canvas, true);
    Copy(left, *source, canvas);
}

// A pass whose buffer is switched off joins the next one.
void Compose(const RevealHook& reveal) {
    RList running;
    DrawPasses passes = 0;
    std::shared_ptr<Surface> below;
    // In mode 2 the bottom call only collects its areas and its pass bit; the middle call then
    // draws both passes on one surface, over the background. In mode 1 everything falls to the
    // window. `below` keeps the last surface alive even if the buffers are dropped meanwhile.
    auto compose = [&](DrawPass pass, Buffer& buffer, bool isOn) {
        // Comes before the areas are taken, because a new surface adds its whole area to them.
        std::shared_ptr<Surface> surface = isOn ? Prepare(buffer) : nullptr;
        running.MoveFrom(buffer.areas);
        passes |= pass;
        if (!surface) return;
        Canvas canvas(*surface);
        DrawDisplayObjects(std::exchange(passes, 0), running, below.get(), canvas, {});
        below = std::move(surface);
    };
    compose(kBottomPass, screen.bottom, screen.bufferMode >= kBothBuffers);
    compose(kMiddlePass, screen.middle, screen.bufferMode >= kMiddleBufferOnly);
    running.MoveFrom(screen.windowAreas);
    if (std::optional<Canvas> window = ScreenGetDC()) {
        DrawDisplayObjects(passes | kWindowPass, running, below.get(), *window, reveal);
    }
}

}  // namespace

void ScreenUpdateNow(const RevealHook& reveal) {
    // A call from within a pass finds the flag set and leaves it alone; the guard clears it for
    // the outer call, also when an exception leaves the pass.
    if (std::exchange(screen.inPass, true)) return;
    struct Guard {
        ~Guard() { screen.inPass = false; }
    } guard;
    if (screen.window != kNoWindow && !screen.client.empty()) Compose(reveal);
    PresentationDisplayList().PurgeErasedObjects();
    // A part of the window may have been uncovered while a transition waited.
    screen.pending =
        !screen.windowAreas.empty() || !screen.middle.areas.empty() || !screen.bottom.areas.empty();
}

// A change shows through in every pass above it: an area of the middle pass is noted for the
// middle buffer and the window, but not for the bottom.
void ScreenInvalidateRect(const Rect& rect, DrawPass pass) {
    Rect area = Intersect(rect, screen.client);
    if (pass == kBottomPass) screen.bottom.areas.AddRect(area);
    if (pass <= kMiddlePass) screen.middle.areas.AddRect(area);
    screen.windowAreas.AddRect(area);
    SetUpdatePending();
}

void SetUpdatePending() { screen.pending = true; }

bool UpdatePending() { return screen.pending; }

// --- The window ---

void ScreenAttachWindow(WindowId window) {
    screen.window = window;
    ScreenUpdateClientRect();
}

void ScreenDetachWindow() { ScreenAttachWindow(kNoWindow); }

void ScreenUpdateClientRect() {
    Rect client;
    if (screen.window != kNoWindow) {
        if (platform::IsMinimized(screen.window) && !screen.client.empty())
            return;  // the picture waits as it is
        client = platform::GetClientRect(screen.window);
        // With a client area 460 high and a scroll origin of 20, the presentation's area reaches
        // down to 480.
        client.bottom = static_cast<int16_t>(client.bottom + screen.scrollOrigin.y);
    }
    if (std::exchange(screen.client, client) == client) return;
    // DropBuffers leaves the window's list alone, and its areas belong to the old size.
    screen.windowAreas.Clear();
    DropBuffers();
}

WindowId ScreenWindow() { return screen.window; }

Rect ClientRect() { return screen.client; }

std::optional<Canvas> ScreenGetDC() {
    if (!platform::IsWindow(screen.window)) return std::nullopt;
    Canvas canvas = platform::WindowCanvas(screen.window);
    canvas.state.windowOrigin = canvas.state.windowOrigin + screen.scrollOrigin;
    return canvas;
}

Point ScreenGetScrollOrigin() { return screen.scrollOrigin; }

void ScreenSetScrollOrigin(Point origin) {
    if (std::exchange(screen.scrollOrigin, origin) == origin) return;
    // A new y changes the client rectangle and drops the buffers. If only x moves, that rectangle
    // stays equal and the buffers remain good, so the window alone is noted here.
    ScreenUpdateClientRect();
    ScreenInvalidateRect(screen.client, kWindowPass);
}

Point ScreenToDisplayPoint(Point point) { return point + screen.scrollOrigin; }

Point DisplayToScreenPoint(Point point) { return point - screen.scrollOrigin; }

Rect ScreenOffsetRect(const Rect& client) {
    return client.Offset(screen.scrollOrigin.x, screen.scrollOrigin.y);
}

void SetBackgroundColor(Color color) {
    if (std::exchange(screen.background, color) != color) ScreenInvalidateRect(screen.client, kBottomPass);
}

int SetScreenBufferMode(int mode) {
    // The range is tested before the exchange, so a mode outside it is not stored.
    if (mode >= kNoBuffers && mode <= kBothBuffers && std::exchange(screen.bufferMode, mode) != mode)
        DropBuffers();
    return screen.bufferMode;
}

void SetDisplayOption(uint16_t flash) { screen.flashes = flash != 0; }

}  // namespace player
