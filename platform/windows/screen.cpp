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
    explicit Screen(Size size) : surface(size.width, size.height, 32), shown(size.width, size.height, 32) {
        surface.ReportChangesTo(&changed);
        changed.Add(surface.bounds());
    }

    Surface surface;  // what windows draw on
    Surface shown;    // what the desktop shows: with pointer and caret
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

void CopyPixels(const Surface& from, Surface& to, const Rect& area) {
    size_t offset = static_cast<size_t>(area.left) * 4;
    for (int y = area.top; y < area.bottom; ++y) {
        const uint8_t* row = from.Row(y) + offset;
        std::copy(row, row + static_cast<size_t>(area.width()) * 4, to.Row(y) + offset);
    }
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
    screen->shown = screen->surface;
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

    for (const Rect& rect : changed.rects()) CopyPixels(screen->surface, screen->shown, rect);
    DrawCaret(screen->shown, caret);
    if (cursor != nullptr) DrawCursor(screen->shown, *cursor, pointer);
    screen->shownCaret = caret;
    screen->shownCursor = cursor;
    screen->shownPointer = pointer;
    screen->desktop->Present(screen->shown, changed);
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
    Surface whole(screen->surface.width(), screen->surface.height(), 32);
    CopyPixels(screen->surface, whole, inside);
    Region caret = VisibleCaret();
    caret.IntersectWith(inside);
    DrawCaret(whole, caret);
    Surface picture(inside.width(), inside.height(), 32);
    size_t rowBytes = static_cast<size_t>(inside.width()) * 4;
    for (int y = 0; y < inside.height(); ++y) {
        const uint8_t* row = whole.Row(inside.top + y) + static_cast<size_t>(inside.left) * 4;
        std::copy(row, row + rowBytes, picture.Row(y));
    }
    return picture;
}

void ShowPointer(bool inside) { screen->pointerInside = inside; }

void SetCursor(std::shared_ptr<const Cursor> cursor) { screen->cursor = std::move(cursor); }
std::shared_ptr<const Cursor> GetCursor() { return screen->cursor; }

}  // namespace platform
