// Where windows are: position, size, order, showing and hiding, the minimised and the maximised state.
#include <algorithm>

#include "platform/windows/menu_frame.h"
#include "platform/windows/screen.h"
#include "platform/windows/window_system.h"

namespace platform {

namespace {

// A minimised window is its icon with the title below, in a row of such places at the lower edge.
constexpr int kIconPlaceWidth = 80;
constexpr int kIconPlaceHeight = 52;

// Turns a place relative to `origin` into a screen rectangle. Negative sizes become 0.
Rect RectOf(const WindowPlace& place, Point origin) {
    return Rect(origin.x + place.x, origin.y + place.y, origin.x + place.x + std::max(place.width, 0),
                origin.y + place.y + std::max(place.height, 0));
}

Point OriginOfParent(const Window& window) {
    return window.parent != nullptr ? window.parent->client.origin() : Point();
}

Rect AreaOfParent(const Window& window) {
    return window.parent != nullptr ? window.parent->client : ScreenSurface().bounds();
}

// Frames and client areas of all windows are kept in screen coordinates, so everything below a
// moved window has to be shifted too, at every depth. Nobody is told, as the children's places
// within their parents stay the same.
void MoveChildren(Window& window, int dx, int dy) {
    for (Window* child : window.children) {
        child->frame = child->frame.Offset(dx, dy);
        child->client = child->client.Offset(dx, dy);
        MoveChildren(*child, dx, dy);
    }
}

// --- Order ---

size_t PlaceInOrder(const std::vector<Window*>& order, const Window* window) {
    // A window that is not in the list gives the list's size, one past the last place.
    return static_cast<size_t>(std::find(order.begin(), order.end(), window) - order.begin());
}

// An owned window always lies above its owner; those that a change has left below go right above it.
void LiftOwnedWindows(std::vector<Window*>& order) {
    for (size_t i = 0; i < order.size(); ++i) {
        Window* window = order[i];
        Window* owner = FindWindowNumber(window->owner);
        size_t ownerPlace = owner != nullptr ? PlaceInOrder(order, owner) : order.size();
        // A smaller index lies higher, so an owner at a smaller index than its window is above it,
        // which is wrong. With `a` owned by A, the order A, B, a has its owner at 0 and the window
        // at 2, and becomes a, A, B.
        if (ownerPlace >= i) continue;
        order.erase(order.begin() + static_cast<ptrdiff_t>(i));
        order.insert(order.begin() + static_cast<ptrdiff_t>(ownerPlace), window);
    }
}

// Places the window directly below `after`, at the top or at the bottom. It is taken out of the
// list first, so the position is sought among the others only.
void ChangeOrder(Window& window, WindowId after, bool withOwners) {
    std::vector<Window*>& order = SiblingsOf(window);
    std::erase(order, &window);
    auto place = order.end();
    if (after == kInsertAtTop) {
        place = order.begin();
    } else if (after != kInsertAtBottom) {
        place = std::find_if(order.begin(), order.end(), [&](const Window* w) { return w->id == after; });
        // An `after` that is not among the siblings leaves the end of the list, which is the
        // bottom.
        if (place != order.end()) ++place;
    }
    place = order.insert(place, &window);
    if (window.parent != nullptr) return;
    if (after == kInsertAtTop && withOwners) {
        const Window* below = &window;
        // Owners follow a raised window and go right below it. If D is owned by O, raising D in X,
        // D, O gives D, X, O and then D, O, X. Otherwise X would stay between the two.
        for (Window* owner = FindWindowNumber(window.owner); owner != nullptr;
             owner = FindWindowNumber(owner->owner)) {
            std::erase(order, owner);
            order.insert(order.begin() + static_cast<ptrdiff_t>(PlaceInOrder(order, below)) + 1, owner);
            below = owner;
        }
    }
    LiftOwnedWindows(order);
}

// --- What a change does to the pixels ---

struct Appearance {
    // What RepairScreen needs to know of a window from before a change.
    Window* window;
    Region visible;
    Rect frame;
    Rect client;
};

// Must be taken before the order, the rectangles or the visible bit change, as it reads all of
// them as they are now.
std::vector<Appearance> AppearancesOnScreen() {
    std::vector<Appearance> looks;
    for (Window* window : Windows().onScreen) {
        looks.push_back({window, VisibleRegion(*window, WindowPart::kWhole), window->frame, window->client});
    }
    return looks;
}

// Two results are equal when the client area lies in the same way within its frame, wherever the
// window is.
Rect Relative(const Rect& inner, const Rect& outer) { return inner.Offset(-outer.left, -outer.top); }

// Pixels that a window still shows after the change move with it. All else that has come to light is painted
// anew, in whichever window it lies.
void RepairScreen(const std::vector<Appearance>& before, const Window& changed, bool frameChanged) {
    // `uncovered` gathers what the windows showed before and `covered` what they show now. What is
    // left of the first without the second belongs to the desktop.
    Region covered;
    Region uncovered;
    std::vector<std::pair<Window*, Region>> stale;
    const Appearance* moved = nullptr;
    for (const Appearance& look : before) {
        if (look.window == &changed) moved = &look;
        uncovered.Add(look.visible);
    }
    if (moved != nullptr) {
        const Appearance& old = *moved;
        Window& window = *old.window;
        Region now = VisibleRegion(window, WindowPart::kWhole);
        covered.Add(now);
        // With the same shape, the pixels of the frame can move along too. Otherwise only those of
        // the client area are worth keeping.
        bool sameShape =
            !frameChanged && Relative(old.client, old.frame) == Relative(window.client, window.frame) &&
            old.frame.width() == window.frame.width() && old.frame.height() == window.frame.height();
        uint32_t classStyle = window.windowClass->style;
        // A class may ask to be painted anew whenever its width or its height changes, and then no
        // pixel is kept.
        bool redrawAll = ((classStyle & kCsHRedraw) != 0 && old.client.width() != window.client.width()) ||
                         ((classStyle & kCsVRedraw) != 0 && old.client.height() != window.client.height());
        Region kept;
        int dx = window.client.left - old.client.left;
        int dy = window.client.top - old.client.top;
        if (!redrawAll) {
            // Starts from what was really to be seen, since pixels hidden behind other windows do
            // not exist anywhere. The region is then shifted and cut down to what the window shows
            // now.
            kept = old.visible;
            if (!sameShape) kept.IntersectWith(old.client);
            kept.Offset(dx, dy);
            kept.IntersectWith(now);
            if (!sameShape) kept.IntersectWith(window.client);
            // If the client area goes from 100 to 130, dx is 30 and a pixel at 150 lands at 180.
            // This has to come before the background is filled in below, which may overwrite the
            // old place.
            if (dx != 0 || dy != 0) MoveScreenPixels(kept, dx, dy);
        }
        now.Subtract(kept);
        stale.emplace_back(&window, std::move(now));
    }
    for (const Appearance& look : before) {
        if (&look == moved) continue;
        Region now = VisibleRegion(*look.window, WindowPart::kWhole);
        covered.Add(now);
        // The other windows did not move, so what they showed before is still right. Only parts
        // that have just come out from behind something need painting.
        now.Subtract(look.visible);
        stale.emplace_back(look.window, std::move(now));
    }
    // Runs after the loops above, so every region has been worked out from the same state of the
    // screen.
    for (auto& [window, area] : stale) InvalidateOnScreen(*window, area);
    uncovered.Subtract(covered);
    Canvas screen(ScreenSurface());
    for (const Rect& rect : uncovered.rects()) screen.FillRect(rect, GetSysColor(kColorBackground));
}

// --- Minimised and maximised ---

Rect FreeIconPlace(const Window& window) {
    Rect area = AreaOfParent(window);
    // An area narrower than one place still gets a column, which also keeps the divisions below
    // from dividing by 0.
    int columns = std::max(area.width() / kIconPlaceWidth, 1);
    for (int i = 0;; ++i) {
        // Places fill a row from the left, and rows go upwards. In an area of 640 by 480 there are
        // 8 columns, and number 9 is the second place of the second row: left 80, top 376, right
        // 160, bottom 428.
        int left = area.left + i % columns * kIconPlaceWidth;
        int bottom = area.bottom - i / columns * kIconPlaceHeight;
        Rect place(left, bottom - kIconPlaceHeight, left + kIconPlaceWidth, bottom);
        bool taken = false;
        for (const Window* other : SiblingsOf(window)) {
            if (other != &window && other->IsShown() && other->IsMinimized() &&
                !Intersect(other->frame, place).empty()) {
                taken = true;
            }
        }
        // At the upper edge the search gives up and returns the place even if it is taken. Without
        // this the loop might never end.
        if (!taken || place.top <= area.top) return place;
    }
}

}  // namespace

MinMaxInfo AskMinMaxInfo(Window& window) {
    Rect area = AreaOfParent(window);
    int frame = FrameWidth(window.style);
    MinMaxInfo info;
    // A maximised window is larger than its area by the frame on each side, so that its border
    // lies outside. With a frame of 4, an area of 640 by 480 gives 648 by 488 at -4, -4.
    info.maximizedSize = {area.width() + 2 * frame, area.height() + 2 * frame};
    info.maximizedPosition = {-frame, -frame};
    info.minimumTrackSize = {GetSystemMetrics(Metric::kMinimumWidth),
                             GetSystemMetrics(Metric::kMinimumHeight)};
    info.maximumTrackSize = info.maximizedSize;
    // The window may change any of these values, or be destroyed while it answers, so callers look
    // at `alive` before going on.
    SendMessage(window.id, kWmGetMinMaxInfo, 0, reinterpret_cast<LParam>(&info));
    return info;
}

namespace {

void ShowOwnedWindows(const Window& owner, bool show) {
    // Goes by number and looks each one up again, because the messages below may destroy windows
    // further on in the list.
    for (WindowId number : NumbersOf(Windows().onScreen)) {
        Window* owned = FindWindowNumber(number);
        if (owned == nullptr || owned->owner != owner.id ||
            (show ? !owned->hiddenWithOwner : !owned->IsShown())) {
            continue;
        }
        // Marks the windows that were hidden along with their owner. Only these come back with it,
        // so one that the program had hidden before stays hidden.
        owned->hiddenWithOwner = !show;
        SendMessage(number, kWmShowWindow, show, show ? 3 : 1);
        SetWindowPos(number, 0, {},
                     (show ? kSwpShowWindow : kSwpHideWindow) | kSwpNoMove | kSwpNoSize | kSwpNoZOrder |
                         kSwpNoActivate);
    }
}

enum class State { kNormal, kMinimized, kMaximized };

// Changes the state and the place that goes with it; false when the window refuses to open.
bool ChangeState(Window& window, State state, unsigned showFlags) {
    WindowId id = window.id;
    Point origin = OriginOfParent(window);
    bool wasMinimized = window.IsMinimized();
    bool wasMaximized = (window.style & kWsMaximize) != 0;
    if (wasMinimized && state != State::kMinimized) {
        // Only an icon is asked whether it will open. A refusal leaves state and place untouched.
        if (SendMessage(id, kWmQueryOpen, 0, 0) == 0 || !window.alive) return false;
        // An icon remembers that it was maximised: after maximising and minimising, the first
        // restore leads back to the maximised state and only the second to the normal one.
        if (state == State::kNormal && window.maximizedBefore) state = State::kMaximized;
    }
    // Noted only in the normal state. Otherwise the place of the icon or the maximised size would
    // replace the one to return to. It is kept relative to the parent, so it stays right when the
    // parent moves.
    if (!wasMinimized && !wasMaximized) window.normal = window.frame.Offset(-origin.x, -origin.y);

    Rect frame = window.normal.Offset(origin.x, origin.y);
    if (state == State::kMaximized) {
        MinMaxInfo info = AskMinMaxInfo(window);
        if (!window.alive) return false;
        Point corner = AreaOfParent(window).origin() + info.maximizedPosition;
        frame = Rect(corner.x, corner.y, corner.x + info.maximizedSize.x, corner.y + info.maximizedSize.y);
    } else if (state == State::kMinimized) {
        window.maximizedBefore = wasMaximized;
        // An icon that is minimised again keeps its place and does not look for a new one.
        frame = wasMinimized ? window.frame : FreeIconPlace(window);
    }
    // The style must be right before SetWindowPos, because the client area is worked out from it:
    // CalculateClient gives an icon an empty one.
    window.style &= ~(kWsMinimize | kWsMaximize);
    if (state == State::kMinimized) window.style |= kWsMinimize;
    if (state == State::kMaximized) window.style |= kWsMaximize;
    WindowPlace place{frame.left - origin.x, frame.top - origin.y, frame.width(), frame.height()};
    // kSwpFrameChanged has the client area worked out anew and the frame painted even if the
    // rectangle happens to be the same.
    SetWindowPos(id, kInsertAtTop, place, showFlags | kSwpFrameChanged);
    // Only a real change into or out of the icon touches the owned windows. Minimising an icon
    // again must not hide those shown since.
    if (window.alive && state == State::kMinimized && !wasMinimized) ShowOwnedWindows(window, false);
    if (window.alive && state != State::kMinimized && wasMinimized) ShowOwnedWindows(window, true);
    return true;
}

Rect CalculateClient(Window& window, const Rect& frame) {
    // An icon has an empty client area at its upper left corner, and its procedure is not asked.
    if (window.IsMinimized()) return Rect(frame.left, frame.top, frame.left, frame.top);
    NcCalcSize size{frame};
    SendMessage(window.id, kWmNcCalcSize, 0, reinterpret_cast<LParam>(&size));
    Rect client = size.rect;
    // The frame may be larger than the whole window, or the procedure may answer with edges
    // crossed. Such a side shrinks to 0 and does not turn negative.
    client.right = std::max(client.right, client.left);
    client.bottom = std::max(client.bottom, client.top);
    return client;
}

}  // namespace

// --- Rectangles ---

void SetFrameRect(Window& window, const Rect& frame) {
    // The procedure is asked before anything is stored, so while it answers, the window still has
    // its old rectangles.
    Rect client = CalculateClient(window, frame);
    int dx = client.left - window.client.left;
    int dy = client.top - window.client.top;
    window.frame = frame;
    window.client = client;
    // Children hang on the corner of the client area, not on that of the frame. If a menu bar
    // appears, they move down although the window stays where it is.
    if (dx != 0 || dy != 0) MoveChildren(window, dx, dy);
}

Rect GetWindowRect(WindowId window) {
    const Window* found = FindWindowNumber(window);
    return found != nullptr ? found->frame : Rect();
}

Rect GetClientRect(WindowId window) {
    const Window* found = FindWindowNumber(window);
    return found != nullptr ? Rect(0, 0, found->client.width(), found->client.height()) : Rect();
}

Point ClientToScreen(WindowId window, Point point) {
    const Window* found = FindWindowNumber(window);
    return found != nullptr ? point + found->client.origin() : point;
}

Point ScreenToClient(WindowId window, Point point) {
    const Window* found = FindWindowNumber(window);
    return found != nullptr ? point - found->client.origin() : point;
}

// Goes from the wanted client area outwards to the frame. With a frame of 4 and a caption height
// of 20, a client area of 0, 0, 100, 100 gives -4, -23, 104, 104 without a menu.
Rect AdjustWindowRect(const Rect& client, uint32_t style, bool hasMenu) {
    int frame = FrameWidth(style);
    Rect rect = client.Inset(-frame, -frame);
    int top = rect.top;
    if (HasCaption(style)) top -= GetSystemMetrics(Metric::kCaptionHeight) - 1;
    if (hasMenu) top -= GetSystemMetrics(Metric::kMenuHeight) + 1;
    return Rect(rect.left, top, rect.right, rect.bottom);
}

// --- Moving, sizing, ordering ---

bool SetWindowPos(WindowId id, WindowId after, WindowPlace place, unsigned flags) {
    Window* found = FindWindowNumber(id);
    if (found == nullptr) return false;
    Window& window = *found;
    WindowWork work;
    WindowPos change{id, after, place, flags};
    // The procedure may change place, order and flags in `change`, so from here on those values
    // count and not the arguments.
    SendMessage(id, kWmWindowPosChanging, 0, reinterpret_cast<LParam>(&change));
    if (!window.alive) return false;
    flags = change.flags;

    Rect frame = RectOf(change.place, OriginOfParent(window));
    // With kSwpNoMove or kSwpNoSize the old corner or size replaces whatever the place says, so
    // callers can pass an empty one.
    if ((flags & kSwpNoMove) != 0)
        frame = frame.Offset(window.frame.left - frame.left, window.frame.top - frame.top);
    if ((flags & kSwpNoSize) != 0) {
        frame =
            Rect(frame.left, frame.top, frame.left + window.frame.width(), frame.top + window.frame.height());
    }
    // A move to the same corner is no move. Setting the flags here spares the rearranging below
    // and keeps TellPlace from sending kWmMove or kWmSize for nothing.
    if (frame.origin() == window.frame.origin()) flags |= kSwpNoMove;
    if (frame.width() == window.frame.width() && frame.height() == window.frame.height()) flags |= kSwpNoSize;

    bool wasShown = window.IsShown();
    bool isChild = window.parent != nullptr;
    std::vector<Appearance> before;
    // Top-level windows are repaired by comparing all of them before and after. For a child it is
    // enough to paint its old and its new frame within the parent.
    if (!isChild) before = AppearancesOnScreen();
    Region touched;
    // Must be noted before SetFrameRect puts the new frame in its place.
    if (isChild && wasShown) touched.Add(window.frame);

    if ((flags & kSwpNoZOrder) == 0) ChangeOrder(window, change.after, (flags & kSwpNoOwnerZOrder) == 0);
    bool reshaped = (flags & kSwpNoMove) == 0 || (flags & kSwpNoSize) == 0 || (flags & kSwpFrameChanged) != 0;
    if (reshaped) SetFrameRect(window, frame);
    if (!window.alive) return false;
    if ((flags & kSwpShowWindow) != 0) window.style |= kWsVisible;
    if ((flags & kSwpHideWindow) != 0) window.style &= ~kWsVisible;

    if ((flags & kSwpNoRedraw) == 0) {
        if (!isChild) {
            // Compares with the screen as it was, so order, rectangles and visible bit must all
            // have changed by now.
            RepairScreen(before, window, (flags & kSwpFrameChanged) != 0);
        } else if (reshaped || wasShown != window.IsShown() || (flags & kSwpNoZOrder) == 0) {
            if (window.IsShown()) touched.Add(window.frame);
            // The parent's area is invalidated, not the child's, because the place that the child
            // has left shows the parent or its siblings.
            InvalidateOnScreen(*window.parent, touched);
        }
        PaintFramesNow();
    }
    if (!window.alive) return false;
    // The bit for hidden is already set here, so the search for a successor cannot find this
    // window.
    if ((flags & kSwpHideWindow) != 0 && Windows().active == id) ActivateAnother(window);
    // Only raising or showing a top-level window activates it. A mere move or new size does not.
    if (window.alive && !isChild && window.IsShown() && (flags & kSwpNoActivate) == 0 &&
        ((flags & kSwpNoZOrder) == 0 || (flags & kSwpShowWindow) != 0)) {
        SetActiveWindow(id);
    }
    if (!window.alive) return false;
    change.flags = flags;
    // Reports where the window really is, relative to its parent, since handlers may have moved it
    // again since the start.
    change.place = {window.frame.left - OriginOfParent(window).x, window.frame.top - OriginOfParent(window).y,
                    window.frame.width(), window.frame.height()};
    SendMessage(id, kWmWindowPosChanged, 0, reinterpret_cast<LParam>(&change));
    return true;
}

// Keeps order and activation as they are, so a window can be dragged without coming to the front.
bool MoveWindow(WindowId window, WindowPlace place, bool repaint) {
    return SetWindowPos(window, 0, place, kSwpNoZOrder | kSwpNoActivate | (repaint ? 0u : kSwpNoRedraw));
}

// --- Showing ---

bool ShowWindow(WindowId id, Show how) {
    Window* found = FindWindowNumber(id);
    if (found == nullptr) return false;
    Window& window = *found;
    WindowWork work;
    bool wasShown = window.IsShown();
    bool show = how != Show::kHide;
    if (!show && !wasShown) return false;
    // The window hears kWmShowWindow only when it really appears or disappears, not when a visible
    // one is shown again.
    if (show != wasShown) {
        SendMessage(id, kWmShowWindow, show, 0);
        if (!window.alive) return wasShown;
    }
    constexpr unsigned kStay = kSwpNoMove | kSwpNoSize;
    bool isChild = window.parent != nullptr;
    // A child is shown where it lies among its siblings. A top-level window comes to the top and
    // becomes active, unless the way of showing forbids it.
    unsigned quiet = isChild ? kSwpNoActivate | kSwpNoZOrder : 0u;
    // An explicit call counts for more than the owner: a window hidden here will not come back
    // when its owner is restored.
    window.hiddenWithOwner = false;
    switch (how) {
        case Show::kHide:
            SetWindowPos(id, 0, {}, kSwpHideWindow | kSwpNoActivate | kSwpNoZOrder | kStay);
            break;
        case Show::kNormal:
        case Show::kRestore:
        case Show::kNoActivate: {
            if (how == Show::kNoActivate) quiet |= kSwpNoActivate;
            if ((window.style & (kWsMinimize | kWsMaximize)) != 0) {
                // Place and size come from the state to be restored, so unlike the branch below
                // this one does not pass kStay.
                ChangeState(window, State::kNormal, kSwpShowWindow | quiet);
            } else {
                SetWindowPos(id, 0, {}, kSwpShowWindow | kStay | quiet);
            }
            break;
        }
        case Show::kMaximized: ChangeState(window, State::kMaximized, kSwpShowWindow | quiet); break;
        case Show::kMinimized: ChangeState(window, State::kMinimized, kSwpShowWindow | quiet); break;
        case Show::kMinimize:
        case Show::kMinimizedNoActivate:
            // The icon neither rises nor becomes active. Only kMinimize then hands the activation
            // on, while kMinimizedNoActivate leaves it alone.
            ChangeState(window, State::kMinimized, kSwpShowWindow | kSwpNoActivate | kSwpNoZOrder);
            if (how == Show::kMinimize && window.alive && Windows().active == id) ActivateAnother(window);
            break;
        case Show::kShow: SetWindowPos(id, 0, {}, kSwpShowWindow | kStay | quiet); break;
        case Show::kShowNoActivate:
            SetWindowPos(id, 0, {}, kSwpShowWindow | kStay | kSwpNoActivate | kSwpNoZOrder);
            break;
    }
    return wasShown;
}

bool IsWindowVisible(WindowId id) {
    const Window* window = FindWindowNumber(id);
    if (window == nullptr) return false;
    while (window != nullptr && window->IsShown()) window = window->parent;
    // The loop climbs as long as each window is shown, so running out of parents means that the
    // whole chain is. Minimised parents do not matter here.
    return window == nullptr;
}

// Stricter than IsWindowVisible: a minimised parent hides its children, because its client area is
// empty. The window itself may be minimised, since its icon is to be seen.
bool IsReallyVisible(const Window& window) {
    if (!window.IsShown()) return false;
    for (const Window* parent = window.parent; parent != nullptr; parent = parent->parent) {
        if (!parent->IsShown() || parent->IsMinimized()) return false;
    }
    return true;
}

bool IsMinimized(WindowId window) { return (GetWindowStyle(window) & kWsMinimize) != 0; }
bool IsMaximized(WindowId window) { return (GetWindowStyle(window) & kWsMaximize) != 0; }

}  // namespace platform
