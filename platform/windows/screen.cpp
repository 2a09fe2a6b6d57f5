#include "platform/windows/screen.h"

#include <algorithm>

#include "platform/system/clock.h"
#include "platform/system/codepage.h"
#include "platform/windows/cursors.h"
#include "platform/windows/input.h"
#include "platform/windows/window_system.h"

namespace platform {

namespace {

constexpr uint32_t kFrameTime = 16;
constexpr uint32_t kAllColorBits = 0x00FFFFFF;

struct Screen {
    explicit Screen(Size size) : surface(size.width, size.height, 32) {
        surface.ReportChangesTo(&changed);
        changed.Add(surface.bounds());
    }

    Surface surface;  // what windows draw on
    Region changed;
    std::unique_ptr<Desktop> desktop;
    std::string title;

    std::shared_ptr<const Cursor> cursor;
    bool pointerInside = false;
    // What lies over the picture as it was last shown.
    std::shared_ptr<const Cursor> shownCursor;
    Point shownPointer;
    Region shownCaret;

    bool isLate = false;  // something has been waiting since `lateSince`
    uint32_t lateSince = 0;
};
std::unique_ptr<Screen> screen;

Rect PlaceOf(const Cursor& cursor, Point pointer) {
    Point corner = pointer - cursor.hotSpot;
    return Rect(corner.x, corner.y, corner.x + cursor.keep.width(), corner.y + cursor.keep.height());
}

uint32_t* PixelsOf(Surface& surface, int y) { return reinterpret_cast<uint32_t*>(surface.Row(y)); }

// The area of `from` goes to the place `at`.
void CopyPixels(const Surface& from, const Rect& area, Surface& to, Point at) {
    for (int y = 0; y < area.height(); ++y) {
        std::copy_n(from.Row(area.top + y) + ptrdiff_t{area.left} * 4, ptrdiff_t{area.width()} * 4,
                    to.Row(at.y + y) + ptrdiff_t{at.x} * 4);
    }
}

Surface CopyOf(const Surface& surface, const Rect& area) {
    Surface copy(area.width(), area.height(), 32);
    CopyPixels(surface, area, copy, {});
    return copy;
}

void DrawCaret(Surface& surface, const Region& caret) {
    for (const Rect& rect : caret.rects()) {
        for (int y = rect.top; y < rect.bottom; ++y) {
            uint32_t* row = PixelsOf(surface, y);
            for (int x = rect.left; x < rect.right; ++x) row[x] ^= kAllColorBits;
        }
    }
}

void DrawCursor(Surface& surface, const Cursor& cursor, Point pointer) {
    Rect place = PlaceOf(cursor, pointer);
    Rect inside = Intersect(place, surface.bounds());
    for (int y = inside.top; y < inside.bottom; ++y) {
        uint32_t* row = PixelsOf(surface, y);
        for (int x = inside.left; x < inside.right; ++x) {
            uint32_t keep = cursor.keep.PixelAt(x - place.left, y - place.top) != 0 ? kAllColorBits : 0;
            uint32_t flip = cursor.flip.PixelAt(x - place.left, y - place.top) != 0 ? kAllColorBits : 0;
            row[x] = (row[x] & keep) ^ flip;
        }
    }
}

void ShowTitle() {
    const Window* window = FindWindowNumber(GetMainWindow());
    std::string title = window != nullptr ? window->text : "";
    if (title == screen->title) return;
    screen->title = title;
    screen->desktop->SetTitle(Utf8FromAnsi(title));
}

std::shared_ptr<const Cursor> CursorToShow() { return screen->pointerInside ? screen->cursor : nullptr; }

bool IsUpToDate(const Region& caret) {
    std::shared_ptr<const Cursor> cursor = CursorToShow();
    return screen->changed.empty() && caret == screen->shownCaret && cursor == screen->shownCursor &&
           (cursor == nullptr || screen->shownPointer == PointerPosition());
}

}  // namespace

void StartScreen(Size size, std::unique_ptr<Desktop> desktop) {
    screen = std::make_unique<Screen>(size);
    screen->desktop = std::move(desktop);
}

void ResizeScreen(Size size) {
    screen->surface = Surface(size.width, size.height, 32);
    screen->changed.Clear();
    const Rect all = screen->surface.bounds();
    Canvas(screen->surface).FillRect(all, GetSysColor(kColorBackground));
    for (Window* window : Windows().onScreen) InvalidateOnScreen(*window, Region(all));
    PaintFramesNow();
}

void StopScreen() { screen.reset(); }

bool HasScreen() { return screen != nullptr; }

Surface& ScreenSurface() { return screen->surface; }
Desktop& TheDesktop() { return *screen->desktop; }

void ShowScreen() {
    if (screen == nullptr) return;
    Region caret = VisibleCaret();
    screen->isLate = false;
    ShowTitle();
    if (IsUpToDate(caret)) return;
    std::shared_ptr<const Cursor> cursor = CursorToShow();
    Point pointer = PointerPosition();
    Region changed = std::move(screen->changed);
    screen->changed.Clear();
    changed.Add(screen->shownCaret);
    changed.Add(caret);
    if (screen->shownCursor != nullptr) changed.Add(PlaceOf(*screen->shownCursor, screen->shownPointer));
    if (cursor != nullptr) changed.Add(PlaceOf(*cursor, pointer));
    changed.IntersectWith(screen->surface.bounds());

    // Caret and pointer lie on the screen only while the desktop looks.
    Surface& surface = screen->surface;
    const Rect covered = cursor != nullptr ? Intersect(PlaceOf(*cursor, pointer), surface.bounds()) : Rect();
    DrawCaret(surface, caret);
    const Surface underCursor = CopyOf(surface, covered);
    if (cursor != nullptr) DrawCursor(surface, *cursor, pointer);
    screen->desktop->Present(surface, changed);
    CopyPixels(underCursor, underCursor.bounds(), surface, {covered.left, covered.top});
    DrawCaret(surface, caret);
    screen->shownCaret = caret;
    screen->shownCursor = cursor;
    screen->shownPointer = pointer;
}

void ShowScreenWhenLate() {
    if (!screen->isLate) {
        screen->isLate = !IsUpToDate(VisibleCaret());
        screen->lateSince = ClockMs();
    } else if (ClockMs() - screen->lateSince >= kFrameTime) {
        ShowScreen();
    }
}

Surface ScreenPicture(const Rect& area) {
    Rect inside = Intersect(area, screen->surface.bounds());
    Surface picture = CopyOf(screen->surface, inside);
    Region caret = VisibleCaret();
    caret.IntersectWith(inside);
    caret.Offset(-inside.left, -inside.top);
    DrawCaret(picture, caret);
    return picture;
}

void ShowPointer(bool inside) { screen->pointerInside = inside; }

void SetCursor(std::shared_ptr<const Cursor> cursor) { screen->cursor = std::move(cursor); }
std::shared_ptr<const Cursor> GetCursor() { return screen->cursor; }

}  // namespace platform
