// An open menu holds mouse and keys until something is chosen or it is left. Its loop goes on dispatching all
// other messages, so timers run and windows are painted meanwhile.
#include <map>
#include <utility>
#include <vector>

#include "platform/controls/control_paint.h"
#include "platform/controls/menu_bar.h"
#include "platform/controls/menu_popup.h"
#include "platform/system/clock.h"
#include "platform/system/codepage.h"
#include "platform/windows/input.h"
#include "platform/windows/menu_frame.h"
#include "platform/windows/messages.h"

namespace platform {

namespace {

constexpr int kNone = -1;
constexpr int kSystemBox = -2;  // as a place in the bar: the system menu, left of its first item
constexpr uint32_t kLongWait = 60'000;

// Weak pointers, so that having a number does not keep a menu alive.
std::map<unsigned, std::weak_ptr<Menu>>& NumberedMenus() {
    static std::map<unsigned, std::weak_ptr<Menu>> menus;
    return menus;
}

// Gives a menu a number that fits into a message parameter. A living menu keeps the number it has;
// entries of dead menus are removed first, which frees their numbers and keeps the search short.
unsigned NumberOf(const std::shared_ptr<Menu>& menu) {
    static unsigned last = 0;
    auto& menus = NumberedMenus();
    std::erase_if(menus, [](const auto& entry) { return entry.second.expired(); });
    for (const auto& [number, known] : menus) {
        if (known.lock() == menu) return number;
    }
    // Numbers run from 1 to 65535 and then begin again at 1, since 65535 % 65535 + 1 is 1. Zero is
    // never given out, and numbers still in use are skipped.
    do last = last % 0xFFFF + 1;
    while (menus.contains(last));
    menus[last] = menu;
    return last;
}

// One stay in the menus, from the first press or key to the choice. It lives on the stack of a
// Track function: the constructor takes the mouse, a Start method opens or marks the first place,
// and Run handles messages until done_ is set. Two things describe the state: place_, the marked
// place in the bar, and popups_, the chain of open menus hanging from it. Most methods only change
// these and leave ending the loop to done_.
class MenuTracking {
 public:
    explicit MenuTracking(WindowId owner) : owner_(owner), bar_(GetMenu(owner)) {
        running = this;
        SetCapture(owner);
    }
    // The pop-ups close while this object is still the running one. The capture is released only
    // if the owner still has it, so that a window which took it meanwhile keeps it.
    ~MenuTracking() {
        popups_.clear();
        running = nullptr;
        if (GetCapture() == owner_) ReleaseCapture();
    }
    MenuTracking(const MenuTracking&) = delete;
    MenuTracking& operator=(const MenuTracking&) = delete;

    void StartByMouse(int place);
    void StartByKey(int character);
    void Run();
    void Leave() {
        done_ = true;
        ClosePopups(0);
        PostMessage(owner_, kWmNull, 0, 0);  // its loop may be waiting
    }

    static MenuTracking* running;  // one at a time
    WindowId owner() const { return owner_; }
    int place() const { return place_; }

 private:
    // --- The bar ---
    // The system box; of a minimised window the whole icon.
    Rect SystemPlace() const { return IsMinimized(owner_) ? GetWindowRect(owner_) : SystemBoxRect(owner_); }
    bool HasSystemMenu() const { return GetSystemMenu(owner_) != nullptr && !SystemPlace().empty(); }
    int BarCount() const { return bar_ != nullptr ? static_cast<int>(bar_->items.size()) : 0; }
    int PlaceAt(Point screen) const;
    Rect PlaceOnScreen(int place) const;
    void MarkPlace(int place);  // closes what is open
    void StepPlace(int step);
    void OpenPlace(int place, bool marksFirst);

    // --- Pop-ups, the last one innermost ---
    MenuPopup* Innermost() { return popups_.empty() ? nullptr : popups_.back().get(); }
    void Open(std::shared_ptr<Menu> menu, const Rect& from, int place, bool isNested, bool marksFirst);
    void OpenNested(bool marksFirst);
    void ClosePopups(size_t left);  // all but so many
    const MenuItem* MarkedItem();
    void StepMark(int step);

    void Choose(const MenuItem& item);
    void ChooseMarked();
    void ChooseByLetter(uint8_t character);

    bool TakeMessage(const Message& message);
    void PointerAt(Point screen);
    void ButtonDown(const Message& press);
    void ButtonUp(Point screen);
    void KeyDown(WParam key);

    WindowId owner_;
    std::shared_ptr<Menu> bar_;
    // An index into the bar's items, kSystemBox or kNone. It stays set while pop-ups close, so a
    // place can be marked with nothing open.
    int place_ = kNone;
    std::vector<std::unique_ptr<MenuPopup>> popups_;
    bool done_ = false;
    // Set from the press that opened a place until the next release, which tells ButtonUp that
    // both belong to one click.
    bool openedByThisPress_ = false;
    uint32_t openedAt_ = ClockMs();  // a second press on the system box soon after is a double click
};

MenuTracking* MenuTracking::running = nullptr;

// --- The bar ---

int MenuTracking::PlaceAt(Point screen) const {
    // The system place is tested first, because for a minimised window it is the whole icon.
    if (HasSystemMenu() && SystemPlace().Contains(screen)) return kSystemBox;
    Rect bar = MenuBarRect(owner_);
    if (bar_ == nullptr || !bar.Contains(screen)) return kNone;
    std::vector<Rect> places = MenuBarPlaces(*bar_, bar.width());
    for (size_t i = 0; i < places.size(); ++i) {
        if (places[i].Contains(screen - bar.origin())) return static_cast<int>(i);
    }
    return kNone;
}

Rect MenuTracking::PlaceOnScreen(int place) const {
    if (place == kSystemBox) return SystemPlace();
    Rect bar = MenuBarRect(owner_);
    std::vector<Rect> places = MenuBarPlaces(*bar_, bar.width());
    return places[static_cast<size_t>(place)].Offset(bar.left, bar.top);
}

void MenuTracking::MarkPlace(int place) {
    // Comes before the comparison, because marking the same place again must still close its
    // pop-ups.
    ClosePopups(0);
    if (place_ == place) return;
    place_ = place;
    if (bar_ == nullptr) return;
    // The bar is repainted at once, after place_ has changed, so MarkedBarItem already answers
    // with the new place. The canvas covers the whole window, hence the shift from screen to
    // window coordinates.
    Canvas canvas = WholeWindowCanvas(owner_);
    Point origin = GetWindowRect(owner_).origin();
    PaintMenuBar(owner_, canvas, MenuBarRect(owner_).Offset(-origin.x, -origin.y));
}

void MenuTracking::OpenPlace(int place, bool marksFirst) {
    MarkPlace(place);
    if (place == kSystemBox) {
        Open(GetSystemMenu(owner_), SystemPlace(), place, false, marksFirst);
    } else if (place >= 0 && place < BarCount()) {
        const MenuItem& item = bar_->items[static_cast<size_t>(place)];
        if (item.popup != nullptr && !item.grayed) {
            Open(item.popup, PlaceOnScreen(place), place, false, marksFirst);
        }
    }
}

void MenuTracking::StepPlace(int step) {
    int first = HasSystemMenu() ? -1 : 0;  // the system menu counts as the place before the first
    int count = BarCount() - first;
    if (count <= 0) return;
    int at = place_ == kSystemBox ? -1 : place_;
    // Adding count keeps the remainder from going negative. With a system menu and three items,
    // first is -1 and count 4: a step right from item 2 gives -1 + (2 + 1 + 1 + 4) % 4 = -1, the
    // system box, and a step left from there gives item 2 again.
    int next = first + (at - first + step + count) % count;
    // Must be read before the move, which closes the pop-ups. An open menu is followed by an open
    // one, a mere mark by a mark.
    bool wasOpen = !popups_.empty();
    int place = next == -1 ? kSystemBox : next;
    if (wasOpen)
        OpenPlace(place, true);
    else
        MarkPlace(place);
}

// --- Pop-ups ---

void MenuTracking::Open(std::shared_ptr<Menu> menu, const Rect& from, int place, bool isNested,
                        bool marksFirst) {
    bool isSystem = place == kSystemBox;
    // Sent before the pop-up is built, so that the owner can still grey, check or add items and
    // the layout measures the result. The low word of lParam is the position, the high word tells
    // a system menu.
    SendMessage(owner_, kWmInitMenuPopup, NumberOf(menu), MakeLParam(isSystem ? 0 : place, isSystem ? 1 : 0));
    // The owner may have destroyed itself while handling the message; then there is nothing left
    // to open a menu for.
    if (!IsWindow(owner_)) {
        done_ = true;
        return;
    }
    popups_.push_back(std::make_unique<MenuPopup>(owner_, std::move(menu), from, isNested));
    if (marksFirst) StepMark(1);
}

// Each pop-up leaves the list before its window closes. Closing repaints what lay beneath and may
// throw, and the list then no longer holds a half-closed entry.
void MenuTracking::ClosePopups(size_t left) {
    while (popups_.size() > left) {
        std::unique_ptr<MenuPopup> last = std::move(popups_.back());
        popups_.pop_back();
        last->Close();
    }
}

// The marked item of the innermost pop-up, or of the bar when none is open; null for no mark and
// for the system box. The range is checked because a menu may have lost items since it was marked.
// The pointer leads into the menu's own list and holds only until that list changes.
const MenuItem* MenuTracking::MarkedItem() {
    MenuPopup* popup = Innermost();
    if (popup == nullptr) {
        return place_ >= 0 && place_ < BarCount() ? &bar_->items[static_cast<size_t>(place_)] : nullptr;
    }
    const std::vector<MenuItem>& items = popup->menu()->items;
    bool isValid = popup->marked() >= 0 && popup->marked() < static_cast<int>(items.size());
    return isValid ? &items[static_cast<size_t>(popup->marked())] : nullptr;
}

void MenuTracking::OpenNested(bool marksFirst) {
    const MenuItem* item = MarkedItem();
    MenuPopup* popup = Innermost();
    if (item == nullptr || popup == nullptr || item->popup == nullptr || item->grayed) return;
    Open(item->popup, popup->ItemOnScreen(popup->marked()), popup->marked(), true, marksFirst);
}

// Needs an open pop-up. The search wraps round and passes over separators, but stops at greyed
// items; in a menu of separators alone the mark stays as it was.
void MenuTracking::StepMark(int step) {
    MenuPopup* popup = Innermost();
    const std::vector<MenuItem>& items = popup->menu()->items;
    int count = static_cast<int>(items.size());
    // Going up without a mark starts from 0, so that among five items (0 - 1 + 5) % 5 gives the
    // last, 4. Starting from -1 would give 3.
    int at = popup->marked() == kNone && step < 0 ? 0 : popup->marked();
    for (int tries = 0; tries < count; ++tries) {
        at = (at + step + count) % count;
        if (!items[static_cast<size_t>(at)].separator) {
            popup->Mark(at);
            return;
        }
    }
}

// --- Choosing ---

void MenuTracking::Choose(const MenuItem& item) {
    if (item.grayed || item.separator) return;
    // Place and number are read before the pop-ups close, as closing runs window procedures that
    // could change the menu behind the reference.
    bool isSystem = place_ == kSystemBox;
    unsigned id = item.id;
    done_ = true;
    ClosePopups(0);
    // Posted, not sent: done_ is already set, so the loop ends first and the owner gets the
    // command from its queue after the menu has gone.
    PostMessage(owner_, isSystem ? kWmSysCommand : kWmCommand, id, 0);
}

// Goes one level deeper where there is one and chooses otherwise. From the bar this opens the
// place, from a pop-up the nested menu; only an item without a menu of its own reaches Choose.
void MenuTracking::ChooseMarked() {
    const MenuItem* item = MarkedItem();
    if (popups_.empty() && (place_ == kSystemBox || (item != nullptr && item->popup != nullptr))) {
        OpenPlace(place_, true);
    } else if (item != nullptr && item->popup != nullptr) {
        OpenNested(true);
    } else if (item != nullptr) {
        Choose(*item);
    }
}

// The marked letter of an item, or without one the first of its text.
void MenuTracking::ChooseByLetter(uint8_t character) {
    uint8_t letter = AnsiUpper(character);
    MenuPopup* popup = Innermost();
    if (popup == nullptr && bar_ == nullptr) return;
    const std::vector<MenuItem>& items = popup != nullptr ? popup->menu()->items : bar_->items;
    // Two passes over all items, so that a marked letter further down beats a first letter further
    // up. In the second pass an item that has a marked letter gets 0 and cannot answer to its
    // first letter as well.
    for (bool byMark : {true, false}) {
        for (size_t i = 0; i < items.size(); ++i) {
            const MenuItem& item = items[i];
            if (item.separator || item.text.empty()) continue;
            uint8_t marked = MarkedLetter(item.text);
            uint8_t own = byMark        ? marked
                          : marked != 0 ? uint8_t{0}
                                        : AnsiUpper(static_cast<uint8_t>(item.text[0]));
            if (own != letter) continue;
            if (popup != nullptr)
                popup->Mark(static_cast<int>(i));
            else
                MarkPlace(static_cast<int>(i));
            ChooseMarked();
            return;
        }
    }
}

// --- Mouse ---

void MenuTracking::PointerAt(Point screen) {
    // From the innermost outwards, because nested menus overlap their parents by a few pixels and
    // the upper one must win.
    for (size_t i = popups_.size(); i-- > 0;) {
        MenuPopup& popup = *popups_[i];
        if (!popup.Contains(screen)) continue;
        int item = popup.ItemAt(screen);
        // Returning here keeps a nested menu open while the pointer moves within the item it
        // belongs to.
        if (item == popup.marked()) return;
        ClosePopups(i + 1);  // what had opened from another item
        popup.Mark(item);
        OpenNested(false);
        return;
    }
    int place = PlaceAt(screen);
    // Moving along the bar switches menus only while one is open; otherwise it changes nothing.
    // Away from every menu, the innermost one just loses its mark.
    if (place != kNone && place != place_ && !popups_.empty()) {
        OpenPlace(place, false);
    } else if (MenuPopup* popup = Innermost(); popup != nullptr) {
        popup->Mark(kNone);
    }
}

void MenuTracking::ButtonDown(const Message& press) {
    Point screen = press.point;
    for (const auto& popup : popups_) {
        if (popup->Contains(screen)) {
            PointerAt(screen);
            return;
        }
    }
    int place = PlaceAt(screen);
    // Measured from openedAt_, the moment tracking began, so only a press soon after the opening
    // one can be the second half of a double click.
    bool isSecond = !IsDue(press.time, openedAt_ + kDoubleClickTime + 1);
    if (place == kSystemBox && place_ == kSystemBox && isSecond) {
        // The window decides what its frame's double click means; an icon is all caption.
        PostMessage(owner_, kWmNcLButtonDblClk, IsMinimized(owner_) ? kHtCaption : kHtSysMenu,
                    MakeLParam(screen.x, screen.y));
    }
    // A press beside the menus, or again on the place whose menu is open, ends the tracking. The
    // latter also covers the double click above once the system menu is open.
    if (place == kNone || (place == place_ && !popups_.empty())) {
        done_ = true;
    } else {
        openedByThisPress_ = true;
        OpenPlace(place, false);
    }
}

void MenuTracking::ButtonUp(Point screen) {
    // Read and cleared together, so that the flag counts for one release only.
    bool opened = std::exchange(openedByThisPress_, false);
    MenuPopup* popup = Innermost();
    if (popup != nullptr && popup->Contains(screen)) {
        const MenuItem* item = MarkedItem();
        // The mark can come from the keys while the pointer rests elsewhere, so the item must also
        // lie under the pointer. Items with a nested menu are not chosen; it stays open.
        if (item != nullptr && popup->ItemAt(screen) == popup->marked() && item->popup == nullptr)
            Choose(*item);
        return;
    }
    for (const auto& outer : popups_) {
        if (outer->Contains(screen)) return;
    }
    if (PlaceAt(screen) == kNone) {
        done_ = true;  // let go beside the menu
    } else if (popups_.empty() && opened) {
        if (const MenuItem* item = MarkedItem(); item != nullptr && item->popup == nullptr) Choose(*item);
        done_ = true;
    }
}

// --- Keys ---

void MenuTracking::KeyDown(WParam key) {
    MenuPopup* popup = Innermost();
    switch (key) {
        case kVkMenu:
        case kVkF10: done_ = true; break;
        case kVkEscape:
            // Escape goes back one step at a time: a nested menu closes alone, then the bar's menu
            // closes but its place stays marked, then tracking ends. The system menu has no such
            // middle step.
            if (popups_.size() > 1) {
                ClosePopups(popups_.size() - 1);
            } else if (popup != nullptr && place_ != kSystemBox) {
                ClosePopups(0);
            } else {
                done_ = true;
            }
            break;
        case kVkUp:
        case kVkDown:
            if (popup != nullptr)
                StepMark(key == kVkUp ? -1 : 1);
            else
                OpenPlace(place_, true);
            break;
        case kVkLeft:
            if (popups_.size() > 1)
                ClosePopups(popups_.size() - 1);
            else
                StepPlace(-1);
            break;
        case kVkRight:
            // An item of the bar counts as marked too, so the test for an open pop-up is needed:
            // without one, the right key moves along the bar and does not open the menu.
            if (const MenuItem* item = MarkedItem();
                popup != nullptr && item != nullptr && item->popup != nullptr) {
                OpenNested(true);
            } else {
                StepPlace(1);
            }
            break;
        case kVkReturn: ChooseMarked(); break;
        default:
            if (uint8_t character = CharacterOfKey(static_cast<int>(key), false)) ChooseByLetter(character);
            break;
    }
}

// --- The loop ---

void MenuTracking::StartByMouse(int place) {
    // The button is already down when tracking starts, so its release will arrive in Run and has
    // to count as part of this press.
    openedByThisPress_ = true;
    OpenPlace(place, false);
}

void MenuTracking::StartByKey(int character) {
    if (character == ' ') {
        if (HasSystemMenu())
            OpenPlace(kSystemBox, true);
        else
            done_ = true;
        return;
    }
    // Zero stands for no letter: the first item is marked and nothing opens. With an empty bar or
    // none, the search below finds nothing and tracking ends.
    if (character == 0 && BarCount() > 0) {
        MarkPlace(0);
        return;
    }
    ChooseByLetter(static_cast<uint8_t>(character));
    if (place_ == kNone) done_ = true;  // no item has this letter
}

// True means that the message is used up and not dispatched. Key releases are swallowed for that
// reason too, though nothing is done with them.
bool MenuTracking::TakeMessage(const Message& message) {
    switch (message.message) {
        case kWmMouseMove:
        case kWmNcMouseMove: PointerAt(message.point); return true;
        case kWmLButtonDown:
        case kWmLButtonDblClk:
        case kWmNcLButtonDown:
        case kWmNcLButtonDblClk: ButtonDown(message); return true;
        case kWmLButtonUp:
        case kWmNcLButtonUp: ButtonUp(message.point); return true;
        case kWmKeyDown:
        case kWmSysKeyDown: KeyDown(message.wParam); return true;
        case kWmKeyUp:
        case kWmSysKeyUp: return true;
        default: return false;
    }
}

void MenuTracking::Run() {
    while (!done_ && IsWindow(owner_)) {
        Message message;
        if (!PeekMessage(message, kNoWindow, 0, 0, Peek::kRemove)) {
            WaitForMessage(kLongWait);
        } else if (message.message == kWmQuit) {
            // PeekMessage has already removed the quit message, so it is posted again for the
            // program's own loop, which would otherwise never see it.
            PostQuitMessage(static_cast<int>(message.wParam));
            done_ = true;
        } else if (!TakeMessage(message)) {
            DispatchMessage(message);
            // Another window took the mouse, as a message box does: the menu gives way.
            if (GetCapture() != owner_) done_ = true;
        }
    }
    // Leaving by any of the ways above closes what is still open and repaints the bar without a
    // mark.
    if (IsWindow(owner_)) MarkPlace(kNone);
}

}  // namespace

// The way back from the number sent with kWmInitMenuPopup; null if the number is unknown or its
// menu no longer exists.
std::shared_ptr<Menu> MenuOfNumber(unsigned number) {
    auto found = NumberedMenus().find(number);
    return found == NumberedMenus().end() ? nullptr : found->second.lock();
}

int MarkedBarItem(WindowId window) {
    const MenuTracking* tracking = MenuTracking::running;
    return tracking != nullptr && tracking->owner() == window ? tracking->place() : kNone;
}

void LeaveOpenMenu() {
    if (MenuTracking::running != nullptr) MenuTracking::running->Leave();
}

void TrackMenuBar(WindowId window, Point screen) {
    std::shared_ptr<Menu> menu = GetMenu(window);
    // Messages dispatched by Run can lead back here; a second tracking would replace the running
    // one, so it is refused. The other two Track functions do the same.
    if (menu == nullptr || MenuTracking::running != nullptr) return;
    Rect bar = MenuBarRect(window);
    std::vector<Rect> places = MenuBarPlaces(*menu, bar.width());
    for (size_t i = 0; i < places.size(); ++i) {
        if (!places[i].Contains(screen - bar.origin())) continue;
        // Created only after an item was hit, so a press on the empty part of the bar never
        // captures the mouse.
        MenuTracking tracking(window);
        tracking.StartByMouse(static_cast<int>(i));
        tracking.Run();
        return;
    }
}

void TrackSystemMenu(WindowId window) {
    if (GetSystemMenu(window) == nullptr || MenuTracking::running != nullptr) return;
    MenuTracking tracking(window);
    tracking.StartByMouse(kSystemBox);
    tracking.Run();
}

void TrackMenuByKey(WindowId window, int character) {
    if (MenuTracking::running != nullptr) return;
    MenuTracking tracking(window);
    tracking.StartByKey(character);
    tracking.Run();
}

}  // namespace platform
