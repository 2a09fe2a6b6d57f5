// Menus as the windows' own, and the bar below the caption.
#include "platform/controls/menus.h"

#include <algorithm>
#include <map>

#include "platform/controls/control_paint.h"
#include "platform/controls/menu_bar.h"
#include "platform/controls/menu_popup.h"
#include "platform/windows/menu_frame.h"

namespace platform {

namespace {

// Either pointer may be null on its own: the entry comes into being with whichever menu is set or
// asked for first.
struct WindowMenus {
    std::shared_ptr<Menu> bar;
    std::shared_ptr<Menu> system;
};

std::map<WindowId, WindowMenus>& Menus() {
    static std::map<WindowId, WindowMenus> menus;
    return menus;
}

constexpr int kItemMargin = 8;  // left and right of a bar item's text

std::shared_ptr<Menu> MakeSystemMenu() {
    auto menu = std::make_shared<Menu>();
    auto add = [&](unsigned id, std::string_view text) {
        MenuItem item;
        item.id = id;
        item.text = text;
        // An empty text makes the separator, so the id 0 given with it cannot be found by Find,
        // which passes separators over.
        item.separator = text.empty();
        menu->items.push_back(std::move(item));
    };
    add(kScRestore, "&Restore");
    add(kScMove, "&Move");
    add(kScSize, "&Size");
    add(kScMinimize, "Mi&nimize");
    add(kScMaximize, "Ma&ximize");
    add(0, "");
    add(kScClose, "&Close\tAlt+F4");
    return menu;
}

// Rows of the bar need a new client area when their number changes, else only the frame's picture.
void RefreshFrame(WindowId window) {
    SetWindowPos(window, kInsertAtTop, {},
                 kSwpNoMove | kSwpNoSize | kSwpNoZOrder | kSwpNoActivate | kSwpFrameChanged);
}

}  // namespace

// Searches depth first: an item is compared before its own pop-up, and the first match in that
// order wins when an id occurs twice. The result points into the items vector, so adding or
// removing items there can leave it dangling.
MenuItem* Menu::Find(unsigned id) {
    for (MenuItem& item : items) {
        if (item.id == id && !item.separator) return &item;
        if (item.popup != nullptr) {
            if (MenuItem* found = item.popup->Find(id)) return found;
        }
    }
    return nullptr;
}

void SetMenu(WindowId window, std::shared_ptr<Menu> menu) {
    if (!IsWindow(window)) return;
    // A null menu is stored as well and the entry stays, which keeps the window's system menu and
    // any changes made to it.
    Menus()[window].bar = std::move(menu);
    RefreshFrame(window);
}

std::shared_ptr<Menu> GetMenu(WindowId window) {
    // Looks up with find, as operator[] would make an entry for each window that is merely asked
    // about.
    auto found = Menus().find(window);
    return found == Menus().end() ? nullptr : found->second.bar;
}

void DrawMenuBar(WindowId window) {
    if (GetMenu(window) != nullptr) RefreshFrame(window);
}

std::shared_ptr<Menu> GetSystemMenu(WindowId window) {
    if (!IsWindow(window) || (GetWindowStyle(window) & kWsSysMenu) == 0) return nullptr;
    // A reference into the map, so the menu made in the next line is stored and later calls return
    // the same object with the caller's changes.
    std::shared_ptr<Menu>& menu = Menus()[window].system;
    if (menu == nullptr) menu = MakeSystemMenu();
    return menu;
}

void ForgetAllMenus() { Menus().clear(); }

void ForgetMenus(WindowId window) { Menus().erase(window); }

// --- The bar ---

std::vector<Rect> MenuBarPlaces(const Menu& menu, int width) {
    std::shared_ptr<const Font> font = GetFont(StockFont::kSystem);
    int rowHeight = GetSystemMetrics(Metric::kMenuHeight);
    std::vector<Rect> places;
    int x = 0;
    int y = 0;
    for (const MenuItem& item : menu.items) {
        // A picture fills its place to the edges; text gets the margin on both sides, so a text of
        // 40 takes 56.
        int itemWidth = MenuTextWidth(*font, item) + (item.picture != nullptr ? 0 : 2 * kItemMargin);
        // With a width of 100, items of 60 and 50 would end at 110, so the second starts a new row
        // at x 0. The test for x > 0 keeps an item wider than the whole bar from leaving an empty
        // row before it.
        if (x > 0 && x + itemWidth > width) {
            x = 0;
            y += rowHeight;
        }
        // Each item gets a place, separators too, so that places and items share their indices;
        // PaintMenuBar relies on that.
        places.push_back({x, y, x + itemWidth, y + rowHeight});
        x += itemWidth;
    }
    return places;
}

int MenuBarHeight(WindowId window, int innerWidth) {
    std::shared_ptr<Menu> menu = GetMenu(window);
    if (menu == nullptr) return 0;
    std::vector<Rect> places = MenuBarPlaces(*menu, innerWidth);
    // The last place is in the lowest row, as y only grows. A menu without items still takes up
    // one row.
    int rows = places.empty() ? GetSystemMetrics(Metric::kMenuHeight) : places.back().bottom;
    // One more for the line that PaintMenuBar draws along the bottom edge: two rows of 18 make 37.
    return rows + 1;
}

void PaintMenuBar(WindowId window, Canvas& canvas, const Rect& bar) {
    std::shared_ptr<Menu> menu = GetMenu(window);
    if (menu == nullptr) return;
    int level = canvas.Save();
    canvas.IntersectClip(bar);
    canvas.FillRect(bar, GetSysColor(kColorMenu));
    canvas.FillRect({bar.left, bar.bottom - 1, bar.right, bar.bottom}, GetSysColor(kColorWindowFrame));
    canvas.state.font = GetFont(StockFont::kSystem);
    int textHeight = canvas.state.font->metrics().height;
    // The places count from the bar's own corner and are moved to the canvas below. The width must
    // be the one that MenuBarHeight was given, or the rows break differently from the height
    // reserved for them.
    std::vector<Rect> places = MenuBarPlaces(*menu, bar.width());
    int marked = MarkedBarItem(window);
    for (size_t i = 0; i < places.size(); ++i) {
        const MenuItem& item = menu->items[i];
        Rect place = places[i].Offset(bar.left, bar.top);
        bool isMarked = static_cast<int>(i) == marked;
        if (item.picture != nullptr) {
            PaintMenuPicture(canvas, place, *item.picture, isMarked);
            continue;
        }
        if (isMarked) canvas.FillRect(place, GetSysColor(kColorHighlight));
        // Grey goes before the mark: a grayed item that is marked gets the highlighted ground but
        // keeps its grey text.
        LabelLook look = item.grayed ? LabelLook::kGreyed
                         : isMarked  ? LabelLook::kHighlighted
                                     : LabelLook::kNormal;
        // The text is centred in its row: 13 high in a row of 18, it starts 2 below the top. What
        // follows a tab is left out; without a tab, find gives npos and the whole text is taken.
        PaintLabel(canvas, {place.left + kItemMargin, place.top + (place.height() - textHeight) / 2},
                   ParseLabel(std::string_view(item.text).substr(0, item.text.find('\t'))), look);
    }
    canvas.Restore(level);
}

}  // namespace platform
