/*
 * Lays out, shows and paints the window of one open menu. The constructor measures the items
 * first, because the window's size and position depend on the result, and then creates the window
 * with a pointer to the MenuPopup, through which the window procedure finds its way back to Paint.
 * The rectangles found by Layout are kept and serve painting, hit testing and the placing of
 * nested menus alike. Marking an item only invalidates rectangles; the picture changes with the
 * next paint message.
 */
#include "platform/controls/menu_popup.h"

#include <algorithm>
#include <utility>

#include "platform/controls/control_paint.h"
#include "platform/windows/cursors.h"

namespace platform {

namespace {

constexpr std::string_view kMenuClass = "#menu";
constexpr int kFrame = 2;         // black line and light edge
constexpr int kCheckColumn = 20;  // left of the texts
constexpr int kArrowColumn = 16;  // right of the key names
constexpr int kKeyGap = 16;       // between texts and key names
constexpr int kSeparatorHeight = 8;

struct ItemText {
    std::string_view label;
    std::string_view key;
};

// The text up to the first tab is the label and the rest the key name; without a tab the key is
// empty. Both views point into item.text and must not outlive it.
ItemText Parts(const MenuItem& item) {
    std::string_view text = item.text;
    size_t tab = text.find('\t');
    if (tab == std::string_view::npos) return {text, {}};
    return {text.substr(0, tab), text.substr(tab + 1)};
}

int ItemHeight(const Font& font, const MenuItem& item) {
    if (item.separator) return kSeparatorHeight;
    int textHeight = font.metrics().height + 4;
    return item.picture != nullptr ? std::max(textHeight, item.picture->height() + 2) : textHeight;
}

LResult MenuWindowProc(WindowId window, MessageNumber message, WParam wParam, LParam lParam) {
    switch (message) {
        // The creation parameter is the MenuPopup itself. The window keeps only a plain pointer to
        // it, so the object must stay at its address until the window is destroyed, which its
        // destructor sees to.
        case kWmNcCreate:
            SetWindowObject(window,
                            std::make_shared<const MenuPopup*>(reinterpret_cast<const MenuPopup*>(lParam)));
            return 1;
        case kWmPaint: {
            PaintCanvas paint(window);
            if (auto* popup = WindowObject<const MenuPopup*>(window)) {
                (*popup)->Paint(paint.canvas, GetClientRect(window));
            }
            return 0;
        }
        // Paint fills the whole client area, so erasing it beforehand would only flicker.
        case kWmEraseBkgnd: return 1;
        case kWmMouseActivate: return kMouseNoActivate;
        default: return DefWindowProc(window, message, wParam, lParam);
    }
}

}  // namespace

MenuPopup::MenuPopup(WindowId owner, std::shared_ptr<Menu> menu, const Rect& from, bool isNested)
    : menu_(std::move(menu)) {
    // Layout also fills places_, which Mark, ItemAt and Paint index, so it runs once, before the
    // window exists.
    Size size = Layout(*GetFont(StockFont::kSystem));
    int screenWidth = GetSystemMetrics(Metric::kScreenWidth);
    int screenHeight = GetSystemMetrics(Metric::kScreenHeight);
    int x = isNested ? from.right - 3 : from.left;
    // A nested menu starts kFrame above its parent item, so that its own first item, which lies
    // below the frame, is level with it.
    int y = isNested ? from.top - kFrame : from.bottom;
    if (isNested && x + size.width > screenWidth) x = from.left + 3 - size.width;
    // A dropped menu flips above its rectangle only if it fits there completely; otherwise it is
    // pushed up by the clamp below.
    if (!isNested && y + size.height > screenHeight && from.top >= size.height) y = from.top - size.height;
    // The outer max wins when the menu is larger than the screen: its left and top edges stay
    // visible and the far side is cut off.
    x = std::max(0, std::min(x, screenWidth - size.width));
    y = std::max(0, std::min(y, screenHeight - size.height));
    window_ = CreateWindow(kMenuClass, "", kWsPopup, {x, y, size.width, size.height}, owner, 0,
                           reinterpret_cast<LParam>(this));
    SetWindowPos(window_, kInsertAtTop, {}, kSwpNoMove | kSwpNoSize | kSwpNoActivate | kSwpShowWindow);
}

void MenuPopup::Close() {
    // Emptying window_ first makes a second Close harmless, such as the destructor's after an
    // explicit one, even if destroying the window throws.
    WindowId window = std::exchange(window_, kNoWindow);
    if (IsWindow(window)) DestroyWindow(window);
}

MenuPopup::~MenuPopup() {
    try {
        Close();
    } catch (...) {
        // Still open only while another error is on its way: that one is told.
    }
}

// Items lie below each other; where the screen ends, a new column begins.
Size MenuPopup::Layout(const Font& font) {
    int highest = GetSystemMetrics(Metric::kScreenHeight) - 2 * kFrame;
    Size all = {0, 0};
    size_t first = 0;
    int left = kFrame;
    while (first < menu_->items.size()) {
        int labels = 0;
        int keys = 0;
        int height = 0;
        size_t last = first;
        while (last < menu_->items.size()) {
            const MenuItem& item = menu_->items[last];
            int itemHeight = ItemHeight(font, item);
            // The first item of a column is accepted whatever its height. Without that, an item
            // taller than the screen would leave last equal to first and the outer loop would
            // never end.
            if (last > first && height + itemHeight > highest) break;
            ItemText text = Parts(item);
            int label =
                item.picture != nullptr ? item.picture->width() : WidthOfText(font, WithoutMarks(text.label));
            labels = std::max(labels, label);
            if (!text.key.empty()) keys = std::max(keys, kKeyGap + WidthOfText(font, text.key));
            height += itemHeight;
            ++last;
        }
        // With labels 50 wide and key names 30 wide, keys is 16 + 30 = 46 and the column 20 + 50 +
        // 46 + 16 = 132. The items get their places only now, since all in a column share its
        // final width.
        int width = kCheckColumn + labels + keys + kArrowColumn;
        int top = kFrame;
        for (; first < last; ++first) {
            int itemHeight = ItemHeight(font, menu_->items[first]);
            places_.push_back({left, top, left + width, top + itemHeight});
            top += itemHeight;
        }
        left += width;
        all.height = std::max(all.height, height + 2 * kFrame);
    }
    // A menu without items still gets a small window: left stays 2 and the height 0, which gives
    // 22 by 8.
    return {std::max(left, 20) + kFrame, std::max(all.height, 2 * kFrame + 4)};
}

void MenuPopup::Mark(int item) {
    if (marked_ == item) return;
    // Both the item losing the mark and the one gaining it need repainting; -1 stands for no item
    // and has no rectangle.
    for (int each : {marked_, item}) {
        if (each >= 0) InvalidateRect(window_, &places_[static_cast<size_t>(each)], false);
    }
    marked_ = item;
}

bool MenuPopup::Contains(Point screen) const { return GetWindowRect(window_).Contains(screen); }

// The item must be a valid index into places_; -1 would turn into a huge one.
Rect MenuPopup::ItemOnScreen(int item) const {
    Point origin = GetWindowRect(window_).origin();
    return places_[static_cast<size_t>(item)].Offset(origin.x, origin.y);
}

int MenuPopup::ItemAt(Point screen) const {
    Point inside = screen - GetWindowRect(window_).origin();
    for (size_t i = 0; i < places_.size(); ++i) {
        if (places_[i].Contains(inside)) return menu_->items[i].separator ? -1 : static_cast<int>(i);
    }
    return -1;
}

void MenuPopup::Paint(Canvas& canvas, const Rect& client) const {
    canvas.FrameRect(client, GetSysColor(kColorWindowFrame));
    Rect inner = PaintThinRaised(canvas, client.Inset(1, 1));
    canvas.FillRect(inner, GetSysColor(kColorMenu));
    canvas.state.font = GetFont(StockFont::kSystem);
    const Font& font = *canvas.state.font;

    // The menu may have lost items since it opened.
    size_t count = std::min(places_.size(), menu_->items.size());
    for (size_t i = 0; i < count; ++i) {
        const MenuItem& item = menu_->items[i];
        const Rect& place = places_[i];
        if (item.separator) {
            PaintGroove(canvas, place.left, place.right, place.top + kSeparatorHeight / 2 - 1);
            continue;
        }
        bool isMarked = static_cast<int>(i) == marked_;
        if (isMarked) canvas.FillRect(place, GetSysColor(kColorHighlight));
        LabelLook look = item.grayed ? LabelLook::kGreyed
                         : isMarked  ? LabelLook::kHighlighted
                                     : LabelLook::kNormal;
        Color mark = item.grayed ? GetSysColor(kColorGrayText)
                                 : GetSysColor(isMarked ? kColorHighlightText : kColorMenuText);
        if (item.checked) {
            PaintMark(canvas, {place.left, place.top, place.left + kCheckColumn, place.bottom}, Mark::kCheck,
                      mark);
        }
        if (item.popup != nullptr) {
            PaintMark(canvas, {place.right - kArrowColumn, place.top, place.right, place.bottom},
                      Mark::kArrowRight, mark);
        }
        Rect label(place.left + kCheckColumn, place.top, place.right - kArrowColumn, place.bottom);
        if (item.picture != nullptr) {
            PaintMenuPicture(canvas, label, *item.picture, isMarked);
            continue;
        }
        ItemText text = Parts(item);
        // A text item is four pixels higher than the font, which puts its text two pixels below
        // the top; beside a taller picture height it would be centred likewise.
        int y = place.top + (place.height() - font.metrics().height) / 2;
        PaintLabel(canvas, {label.left, y}, ParseLabel(text.label), look);
        Label key;
        key.text = text.key;
        PaintLabel(canvas, {label.right - WidthOfText(font, text.key), y}, key, look);
    }
}

int MenuTextWidth(const Font& font, const MenuItem& item) {
    return item.picture != nullptr ? item.picture->width()
                                   : WidthOfText(font, WithoutMarks(Parts(item).label));
}

void PaintMenuPicture(Canvas& canvas, const Rect& place, const Surface& picture, bool marked) {
    int y = place.top + (place.height() - picture.height()) / 2;
    Rect target(place.left, y, place.left + picture.width(), y + picture.height());
    canvas.Blt(target, picture, {0, 0});
    // A picture covers the highlight colour behind it, so the mark is shown by inverting its
    // pixels.
    if (marked) canvas.InvertRect(target);
}

void RegisterMenuClass() { RegisterClass({std::string(kMenuClass), MenuWindowProc, 0, 0, kCursorArrow, -1}); }

}  // namespace platform
