/*
 * Works out where the main window goes from settings stored with the piece's root icon, and puts
 * it there. ApplyPresentationWindowStyle leads: GetPresentationRect gives the presentation's size
 * and place, FullScreenRect or FreeRect makes the window's rectangle of it, and the window is then
 * resized, centred or placed before HoldOnScreen corrects the result. Apart from the menu hook no
 * state is kept; settings, screen and window are read anew, as GrowScreen may change the screen
 * between steps.
 */
#include "player/display/presentation_window.h"

#include <array>
#include <cstdlib>

#include "platform/controls/menus.h"
#include "platform/desktops/machine.h"
#include "player/core/bytes.h"
#include "player/core/geometry.h"
#include "player/store/icons/icon_items.h"
#include "player/store/icons/node_record.h"
#include "player/ui/player_window.h"

namespace player {

using namespace platform;

namespace {

constexpr NodeId kRootIcon = MakeId(kPieceSlot, kPieceRootNumber);

constexpr Rect kParkingPlace(-150, -150, -100, -100);
constexpr Point kSmallestWindow(200, 50);

// Null until SetMenuBarShower has run; until then ApplyPresentationWindowStyle leaves the bar
// alone.
void (*menuShowBar)(bool, bool) = nullptr;

// --- The author's settings ---

struct Settings {
    // The initialisers read the stored settings, so each object is a snapshot of the moment it was
    // made.
    WindowSize sizeKind = Setting(kRootIcon, kPieceWindowSize);
    bool menuBar = Setting(kRootIcon, kPieceHasMenuBar);
    bool menuOverlay = Setting(kRootIcon, kPieceMenuOverlays);
    bool caption = PieceKeepsCaption();
    bool centred = Setting(kRootIcon, kPieceIsCentred);
};

// Indexed by the number of a WindowSize, so the rows must keep that enum's order.
// GetPresentationSize deals with the two empty rows before it looks here.
constexpr std::array<Size, 16> kPresetSizes = {{
    {512, 342},
    {},  // the screen's
    {},  // the author's own
    {640, 480},
    {640, 350},
    {800, 600},
    {1024, 768},
    {512, 384},
    {640, 400},
    {640, 400},
    {640, 480},
    {512, 384},
    {640, 480},
    {640, 870},
    {832, 624},
    {1152, 870},
}};

Size ScreenSize() {
    return {GetSystemMetrics(Metric::kScreenWidth), GetSystemMetrics(Metric::kScreenHeight)};
}

// The caption's rows without the line that it shares with the border.
int CaptionRows() {
    return GetSystemMetrics(Metric::kCaptionHeight) - GetSystemMetrics(Metric::kBorderHeight);
}

PresentationPlace GetPresentationSize(WindowSize kind) {
    PresentationPlace place;
    std::span<const uint8_t> stored = WorldGetNodeItemPtr(kRootIcon, kPieceWindowItem);
    Size own;
    // Four 16-bit numbers: x, y, width, height. A shorter item counts as none. The place is taken
    // for preset sizes too, the stored size only for kOwn.
    if (stored.size() >= 8) {
        ByteReader reader(stored);
        place.x = reader.I16();
        place.y = reader.I16();
        // A negative size counts by its amount, so -640 gives 640.
        own.width = std::min(std::abs(reader.I16()), kLargestWindow);
        own.height = std::min(std::abs(reader.I16()), kLargestWindow);
        place.hasPlace = true;
    } else if (kind == WindowSize::kOwn) {
        // Without a stored rectangle there is no size of the author's own to go by.
        kind = WindowSize::k640x480;
    }
    Size size = kind == WindowSize::kOwn      ? own
                : kind == WindowSize::kScreen ? ScreenSize()
                                              : kPresetSizes[static_cast<size_t>(kind)];
    place.width = size.width;
    place.height = size.height;
    return place;
}

bool IsFullScreen(const Settings& settings, const PresentationPlace& place) {
    constexpr int kAlmost = 5;
    // Only the height decides. On a screen of 480 rows with a caption of 19, a preset counts as
    // full from 456 rows up; an author's own size never does.
    return settings.sizeKind != WindowSize::kOwn &&
           place.height >= ScreenSize().height - GetSystemMetrics(Metric::kCaptionHeight) - kAlmost;
}

// A caption that stays takes its rows from the presentation, unless the author has measured them himself.
PresentationPlace GetPresentationRect(const Settings& settings) {
    PresentationPlace place = GetPresentationSize(settings.sizeKind);
    // At -1 a border one pixel wide falls just outside the screen's left and upper edge.
    if (!place.hasPlace || IsFullScreen(settings, place)) place.x = place.y = -1;
    bool measured = place.hasPlace && settings.sizeKind == WindowSize::kOwn;
    if (!measured && settings.caption) place.height -= CaptionRows();
    return place;
}

// --- The window ---

bool HasCaption(uint32_t style) { return (style & kWsCaption) == kWsCaption; }

Rect FullScreenRect(const Settings& settings, PresentationPlace place, uint32_t style, const Rect& insets) {
    Size screen = ScreenSize();
    // Where the presentation fills the screen, the frame is pushed out by its inset so that the
    // content begins at the edge.
    if (place.width >= screen.width) place.x = -insets.left;
    if (place.height >= screen.height) place.y = -insets.top;
    // Comes last because it must win over the inset: the window goes up by the menu bar's whole
    // height.
    if (settings.menuBar && !settings.caption) place.y = -GetMenuBarHeight();
    return WindowRectForClient(style, false, {place.x, place.y}, {place.width, place.height},
                               PlaceCorner::kWindow);
}

Rect FreeRect(const Settings& settings, PresentationPlace place, uint32_t style) {
    // The bar's rows come out of the presentation's height. With a menu metric of 19 the bar is 20
    // rows: 20 are taken, or 19 when the menu overlays.
    if (settings.menuBar) place.height -= GetMenuBarHeight() - (settings.menuOverlay ? 1 : 0);
    return WindowRectForClient(style, settings.menuBar, {place.x, place.y}, {place.width, place.height},
                               PlaceCorner::kWindow);
}

// All but the border, and but a caption that the author does not want.
Rect SeenPart(WindowId window) {
    int border = GetSystemMetrics(Metric::kBorderWidth);
    Rect seen = GetWindowRect(window).Inset(border, border);
    if (HasCaption(GetWindowStyle(window)) && !PieceKeepsCaption())
        seen.top = static_cast<int16_t>(seen.top + CaptionRows());
    return seen;
}

// How long a side of the screen must be for a window seen from `start` to `end`. For one in the corner it does not grow
// by a border's width alone, and where the near border lies outside, the far one may too.
int LengthToHold(int start, int end, int screen) {
    int border = GetSystemMetrics(Metric::kBorderWidth);
    // With a border of 1 and a screen of 640: a window from 10 to 650 asks for 651, room for its
    // far border included; from 0 to 700 it asks for 700; from 1 to 641 it is over by the border
    // alone and the screen stays.
    if (end - screen <= (start <= border ? border : 0)) return screen;
    return start < border ? end : end + border;
}

// The screen grows until the window can be seen whole, and the window comes in over the left and upper edge. One that
// no screen could show stays as it is.
void HoldOnScreen(WindowId window) {
    const Rect seen = SeenPart(window);
    if (Intersect(seen, {0, 0, kLargestWindow, kLargestWindow}).empty()) return;
    // The screen is asked to hold the window as it will lie after this shift. One seen from -30 to
    // 610 moves right by 30 and then fits 640 exactly.
    const Point in(std::max<int>(-seen.left, 0), std::max<int>(-seen.top, 0));
    Size screen = ScreenSize();
    GrowScreen({LengthToHold(seen.left + in.x, seen.right + in.x, screen.width),
                LengthToHold(seen.top + in.y, seen.bottom + in.y, screen.height)});
    screen = ScreenSize();  // one of a set size may still be too small
    // On a side where the window is still larger than the screen it is not shifted, as that would
    // only push more of its far end out.
    const Point by(seen.width() <= screen.width ? in.x : 0, seen.height() <= screen.height ? in.y : 0);
    if (by != Point()) MoveWindowTo(window, GetWindowRect(window).origin() + by);
}

bool IsInSight(WindowId window) {
    Size screen = ScreenSize();
    return !Intersect(GetWindowRect(window), {0, 0, screen.width, screen.height}).empty();
}

// A caption that the author does not want does not count. It is about to go, or stays only for a menu bar's sake; then
// it lies outside a screen that the presentation fills.
void CentreOnScreen(WindowId window, const Settings& settings) {
    Rect frame = GetWindowRect(window);
    Rect seen = SeenPart(window);
    // Grown first, because the middle is worked out from the screen as it is afterwards.
    GrowScreen({seen.width(), seen.height()});
    Size screen = ScreenSize();
    // Screen 480, window 360, unwanted caption 18: the top goes to (480 + 18 - 360) / 2 - 18 = 51.
    // The part below the caption runs from 69 to 411, with 69 rows free on either side.
    int above = HasCaption(GetWindowStyle(window)) && !settings.caption ? CaptionRows() : 0;
    MoveWindowTo(window,
                 {(screen.width - frame.width()) / 2, (screen.height + above - frame.height()) / 2 - above});
}

void SetSize(WindowId window, const Rect& rect) {
    // The zeros are not a place; kSwpNoMove makes them ignored.
    SetWindowPos(window, kInsertAtTop, {0, 0, rect.width(), rect.height()},
                 kSwpNoMove | kSwpNoZOrder | kSwpNoActivate);
}

}  // namespace

void SetMenuBarShower(void (*showBar)(bool visible, bool overlay)) { menuShowBar = showBar; }

bool IsFullScreenSize() {
    Settings settings;
    return IsFullScreen(settings, GetPresentationSize(settings.sizeKind));
}

Size GetPresentationSize() {
    PresentationPlace place = GetPresentationSize(Setting(kRootIcon, kPieceWindowSize));
    return {place.width, place.height};
}

int GetMenuBarHeight() { return GetSystemMetrics(Metric::kMenuHeight) + 1; }

Size AdjustForMenuBar() {
    Settings settings;
    PresentationPlace place = GetPresentationRect(settings);
    // A presentation of the screen's size without a caption loses nothing, since FullScreenRect
    // moves the bar above the upper edge.
    bool takesRoom = settings.menuBar && (settings.caption || settings.sizeKind != WindowSize::kScreen);
    return {place.width, place.height - (takesRoom ? GetMenuBarHeight() : 0)};
}

bool PieceKeepsCaption() { return Setting(kRootIcon, kPieceHasCaption); }

void PlacePresentationWindow(WindowId window) {
    // There the window lies outside the area that IsInSight tests, so a later
    // ApplyPresentationWindowStyle will not keep this place even when asked to.
    SetWindowPos(window, kInsertAtTop,
                 {kParkingPlace.left, kParkingPlace.top, kParkingPlace.width(), kParkingPlace.height()},
                 kSwpNoZOrder | kSwpNoActivate);
}

void ApplyPresentationWindowStyle(WindowId window, bool keepPlace) {
    Settings settings;
    if (menuShowBar != nullptr) menuShowBar(settings.menuBar, settings.menuOverlay || !settings.menuBar);

    uint32_t style = GetWindowStyle(window);
    Rect insets = GetFrameInsets(window);
    bool captionGoes = false;
    if (!settings.caption && !settings.menuBar) {
        captionGoes = HasCaption(style);
        // A caption is border and dialog frame together, so this leaves the plain border. The
        // insets were measured with the old frame and are replaced to match.
        style &= ~(kWsDlgFrame | kWsSysMenu);
        insets = {1, 1, 1, 1};
    }
    PresentationPlace place = GetPresentationRect(settings);
    bool fullScreen = IsFullScreenSize();
    // Whether it is full is decided before the screen grows; FullScreenRect then compares with the
    // new screen. A preset of 1024 by 768 on a screen of 800 by 600 thus ends up flush with the
    // edges if the screen could grow.
    if (fullScreen) GrowScreen(GetPresentationSize());
    Rect rect =
        fullScreen ? FullScreenRect(settings, place, style, insets) : FreeRect(settings, place, style);
    // By now the menu bar and the screen have been seen to; only the window's own rectangle is
    // left alone.
    if (IsMinimized(window)) return;
    // The window still has its caption, while the rectangle was made for the style without one.
    // The rows added on top are those that SetPresentationCaption(false) takes away again.
    if (captionGoes) rect.top = static_cast<int16_t>(rect.top - CaptionRows());

    Rect before = GetWindowRect(window);
    bool sameSize = before.width() == rect.width() && before.height() == rect.height();
    keepPlace = keepPlace && IsInSight(window);
    // A full-screen presentation that changes size cannot stay where it is, so it goes on to the
    // other branches despite keepPlace.
    if (keepPlace && (sameSize || !fullScreen)) {
        SetSize(window, rect);
    } else if (!place.hasPlace || settings.centred) {
        // The size must be set first, as CentreOnScreen measures the window itself.
        SetSize(window, rect);
        CentreOnScreen(window, settings);
    } else {
        SetWindowPos(window, kInsertAtTop, {rect.left, rect.top, rect.width(), rect.height()},
                     kSwpNoZOrder | kSwpNoActivate);
    }
    HoldOnScreen(window);
}

void HoldPresentationOnScreen() {
    // A window that is parked or otherwise out of sight is not fetched in.
    if (IsInSight(GetMainWindow())) HoldOnScreen(GetMainWindow());
}

void SetPresentationCaption(bool show) {
    WindowId window = GetMainWindow();
    uint32_t style = GetWindowStyle(window);
    // A window that has a menu keeps its caption.
    if (HasCaption(style) == show || (!show && GetMenu(window) != nullptr)) return;
    constexpr uint32_t kCaptionBits = kWsDlgFrame | kWsSysMenu;
    SetWindowStyle(window, show ? style | kCaptionBits : style & ~kCaptionBits);
    int rows = show ? CaptionRows() : -CaptionRows();
    Rect rect = GetWindowRect(window);
    // The lower edge stays put: with 18 rows, top 100 and height 300 become 82 and 318.
    // kSwpFrameChanged makes the system work out the frame again for the new style.
    SetWindowPos(window, kInsertAtTop, {rect.left, rect.top - rows, rect.width(), rect.height() + rows},
                 kSwpNoZOrder | kSwpNoActivate | kSwpFrameChanged);
}

void PresentationMinMaxInfo(MinMaxInfo& info) {
    int frame = GetSystemMetrics(Metric::kFrameHeight);
    // Moves a maximized window up so that its frame, caption and menu lie above the screen, but
    // for one row. Metrics of 19, 19 and 4 give 41.
    int above = GetSystemMetrics(Metric::kMenuHeight) + GetSystemMetrics(Metric::kCaptionHeight) + frame - 1;
    info.maximizedSize = Point(kLargestWindow, kLargestWindow);
    info.maximizedPosition = info.maximizedPosition - Point(GetSystemMetrics(Metric::kFrameWidth), above);
    info.minimumTrackSize = kSmallestWindow;
    info.maximumTrackSize.x = kLargestWindow;
}

std::optional<Rect> ReadIconRect(NodeId icon, uint16_t item, bool toParent, bool bothCorners) {
    std::optional<Rect> rect = WorldReadNodeObject(icon, item);
    if (!rect || !toParent) return rect;
    WindowId window = GetMainWindow();
    // Adds the window's place in its parent and its frame. With these making 101, 70, a rectangle
    // 10, 10, 60, 40 becomes 111, 80, 161, 110; without bothCorners the last two stay 60, 40.
    Point by = GetWindowRectInParent(window).origin() + GetFrameInsets(window).origin();
    Point far = Point(rect->right, rect->bottom) + (bothCorners ? by : Point());
    return Rect(rect->left + by.x, rect->top + by.y, far.x, far.y);
}

}  // namespace player
