/*
 * Keeps the one screen: the surface on which windows draw, the region of it that has changed, and
 * the desktop that shows it. ShowScreen adds to that region the old and new places of caret and
 * pointer, draws both on the surface, presents it and takes them off again. What was shown last is
 * remembered, so that a call with nothing new ends early. StartScreen has to come first, as most
 * functions here use the screen without asking whether it exists.
 */
#include "platform/windows/screen.h"

#include <algorithm>

#include "platform/drawing/raster.h"
#include "platform/drawing/screen_colors.h"
#include "platform/system/clock.h"
#include "platform/system/codepage.h"
#include "platform/windows/cursors.h"
#include "platform/windows/input.h"
#include "platform/windows/window_system.h"

namespace platform {

namespace {

constexpr uint32_t kFrameTime = 16;

struct Screen {
    explicit Screen(Size size) : surface(Surface::ForScreen(size.width, size.height)) {
        // The surface is given the address of `changed`, so a Screen has to stay where it was
        // made; it is held by pointer for its whole life.
        surface.ReportChangesTo(&changed);
        changed.Add(surface.bounds());
    }

    Surface surface;                          // what windows draw on
    Surface lookedUp{0, 0, kTrueColorDepth};  // what the desktop gets of a screen of 256 colours
    Region changed;
    std::unique_ptr<Desktop> desktop;
    std::string title;
    // Begins as an empty rectangle and not as nullopt, so that the first ShowTextInput reaches the
    // desktop even when there is no place to tell.
    std::optional<Rect> textInput = Rect();  // as the desktop knows it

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

// The hot spot lies on the pointer: at (100, 50) with a hot spot of (4, 2), a picture of 32 by 32
// covers (96, 48, 128, 80).
Rect PlaceOf(const Cursor& cursor, Point pointer) {
    Point corner = pointer - cursor.hotSpot;
    return Rect(corner.x, corner.y, corner.x + cursor.keep.width(), corner.y + cursor.keep.height());
}

// The area of `from` goes to the place `at` of a surface of the same depth.
void CopyPixels(const Surface& from, const Rect& area, Surface& to, Point at) {
    const ptrdiff_t bytes = from.bitsPerPixel() / 8;
    for (int y = 0; y < area.height(); ++y) {
        std::copy_n(from.Row(area.top + y) + area.left * bytes, area.width() * bytes,
                    to.Row(at.y + y) + at.x * bytes);
    }
}

Surface CopyOf(const Surface& surface, const Rect& area) {
    Surface copy = Surface::ForScreen(area.width(), area.height());
    CopyPixels(surface, area, copy, {});
    return copy;
}

// Inverting twice gives the old pixels back, so a second call with the same region removes the
// caret.
void DrawCaret(Surface& surface, const Region& caret) {
    FillArea(surface, caret.rects(), {}, TableOf(kDstInvert));
}

// Two masks decide each pixel. `keep` alone leaves the screen as it is, both together invert it,
// neither gives 0, and `flip` alone gives the largest value.
void DrawCursor(Surface& surface, const Cursor& cursor, Point pointer) {
    Rect place = PlaceOf(cursor, pointer);
    Rect inside = Intersect(place, surface.bounds());
    const int bits = surface.bitsPerPixel();
    std::vector<uint32_t> row(static_cast<size_t>(inside.width()));
    for (int y = inside.top; y < inside.bottom; ++y) {
        ReadPixels(surface.Row(y), bits, inside.left, row);
        // A cursor that sticks out on the left starts inside its picture: with place.left at -5,
        // the first visible column is 5.
        int x = inside.left - place.left;
        for (uint32_t& pixel : row) {
            uint32_t keep = cursor.keep.PixelAt(x, y - place.top) != 0 ? LargestValue(bits) : 0;
            uint32_t flip = cursor.flip.PixelAt(x, y - place.top) != 0 ? LargestValue(bits) : 0;
            pixel = (pixel & keep) ^ flip;
            ++x;
        }
        WritePixels(surface.Row(y), bits, inside.left, row);
    }
}

// Changed areas in true colour, as a desktop wants them.
const Surface& LookUp(const Surface& surface, const Region& changed) {
    if (surface.bitsPerPixel() == kTrueColorDepth) return surface;
    // Only the changed areas are converted; the rest is still there from earlier calls. So when
    // the colour table changes, the whole surface must be marked as changed, as RealizePalette
    // does, although no pixel has.
    Surface& shown = screen->lookedUp;
    if (shown.bounds() != surface.bounds())
        shown = Surface(surface.width(), surface.height(), kTrueColorDepth);
    Canvas canvas(shown);
    for (const Rect& rect : changed.rects()) canvas.Blt(rect, surface, rect.origin());
    return shown;
}

void ShowTitle() {
    const Window* window = FindWindowNumber(GetMainWindow());
    std::string title = window != nullptr ? window->text : "";
    if (title == screen->title) return;
    screen->title = title;
    screen->desktop->SetTitle(Utf8FromAnsi(title));
}

void ShowTextInput() {
    if (!HasWideCharacters()) return;
    std::optional<Rect> place = TextInputPlace();
    if (std::exchange(screen->textInput, place) != place) screen->desktop->SetTextInput(place);
}

std::shared_ptr<const Cursor> CursorToShow() { return screen->pointerInside ? screen->cursor : nullptr; }

// The pointer's position counts only while a cursor is shown, so moves outside cause no new
// picture.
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

// Also serves to paint everything anew at the same size. Frames are painted before it returns;
// client areas are only marked and wait for kWmPaint.
void ResizeScreen(Size size) {
    screen->surface = Surface::ForScreen(size.width, size.height);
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
    ShowTextInput();
    if (IsUpToDate(caret)) return;
    std::shared_ptr<const Cursor> cursor = CursorToShow();
    Point pointer = PointerPosition();
    Region changed = std::move(screen->changed);
    screen->changed.Clear();
    // The desktop still shows caret and pointer at their last places, so these have to be
    // presented again even if nothing was drawn there.
    changed.Add(screen->shownCaret);
    changed.Add(caret);
    if (screen->shownCursor != nullptr) changed.Add(PlaceOf(*screen->shownCursor, screen->shownPointer));
    if (cursor != nullptr) changed.Add(PlaceOf(*cursor, pointer));
    changed.IntersectWith(screen->surface.bounds());

    // Caret and pointer lie on the screen only while the desktop looks.
    Surface& surface = screen->surface;
    const Rect covered = cursor != nullptr ? Intersect(PlaceOf(*cursor, pointer), surface.bounds()) : Rect();
    DrawCaret(surface, caret);
    // Saved after the caret is drawn and before the cursor is, and undone in reverse. Where the
    // two overlap, the copy holds inverted pixels, which the second DrawCaret turns back; in
    // another order a trace of the caret would stay.
    const Surface underCursor = CopyOf(surface, covered);
    if (cursor != nullptr) DrawCursor(surface, *cursor, pointer);
    screen->desktop->Present(LookUp(surface, changed), changed);
    CopyPixels(underCursor, underCursor.bounds(), surface, {covered.left, covered.top});
    DrawCaret(surface, caret);
    screen->shownCaret = caret;
    screen->shownCursor = cursor;
    screen->shownPointer = pointer;
}

// The first call that finds something new only starts the clock. If that was at 1000 ms, a call at
// 1010 does nothing and one at 1016 shows the screen.
void ShowScreenWhenLate() {
    if (!screen->isLate) {
        screen->isLate = !IsUpToDate(VisibleCaret());
        screen->lateSince = ClockMs();
    } else if (ClockMs() - screen->lateSince >= kFrameTime) {
        ShowScreen();
    }
}

// The area is cut to the screen, so the picture can be smaller than asked for. The caret is drawn
// on the copy, and the surface stays untouched.
Surface ScreenPicture(const Rect& area) {
    Rect inside = Intersect(area, screen->surface.bounds());
    Surface picture = CopyOf(screen->surface, inside);
    Region caret = VisibleCaret();
    caret.IntersectWith(inside);
    caret.Offset(-inside.left, -inside.top);
    DrawCaret(picture, caret);
    if (picture.bitsPerPixel() == kTrueColorDepth) return picture;
    Surface colored(picture.width(), picture.height(), kTrueColorDepth);
    Canvas(colored).Blt(colored.bounds(), picture, {});
    return colored;
}

// Takes effect with the next ShowScreen, where IsUpToDate notices that another cursor, or none, is
// to be shown.
void ShowPointer(bool inside) { screen->pointerInside = inside; }

void SetCursor(std::shared_ptr<const Cursor> cursor) { screen->cursor = std::move(cursor); }
std::shared_ptr<const Cursor> GetCursor() { return screen->cursor; }

}  // namespace platform
