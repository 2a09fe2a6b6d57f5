// The window of an open menu: where its items lie and how they look. It takes no part in choosing; the
// tracking loop (menu_tracking.cpp) opens, marks and closes it.
#pragma once

#include <memory>
#include <vector>

#include "platform/controls/menus.h"
#include "platform/drawing/canvas.h"
#include "platform/windows/windows.h"

namespace platform {

class MenuPopup {
 public:
    // Drops from a rectangle on the screen: below it, or to its right when it is an item of a menu.
    MenuPopup(WindowId owner, std::shared_ptr<Menu> menu, const Rect& from, bool isNested);
    ~MenuPopup();
    MenuPopup(const MenuPopup&) = delete;
    MenuPopup& operator=(const MenuPopup&) = delete;
    void Close();  // what it uncovers is painted, by procedures that may throw

    const std::shared_ptr<Menu>& menu() const { return menu_; }
    int marked() const { return marked_; }
    void Mark(int item);             // -1: none
    int ItemAt(Point screen) const;  // -1 when there is none; separators are none
    bool Contains(Point screen) const;
    Rect ItemOnScreen(int item) const;
    void Paint(Canvas& canvas, const Rect& client) const;

 private:
    Size Layout(const Font& font);

    WindowId window_ = kNoWindow;
    std::shared_ptr<Menu> menu_;
    std::vector<Rect> places_;  // in the window, one for each item
    int marked_ = -1;
};

// What bar and pop-ups share.
int MenuTextWidth(const Font& font, const MenuItem& item);
void PaintMenuPicture(Canvas& canvas, const Rect& place, const Surface& picture, bool marked);
void RegisterMenuClass();

}  // namespace platform
