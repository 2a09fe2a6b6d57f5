// Menus: the bar below a window's caption, the pop-ups that drop from it, and the system menu behind the box
// at the caption's left end. A menu is a shared object; a window's bar and the caller see the same one.
//
// Before a pop-up drops, its window gets kWmInitMenuPopup (wParam: the pop-up's number, lParam: its place in
// the bar, high word 1 for the system menu). A choice is posted as kWmCommand, or kWmSysCommand from the
// system menu. While a menu is open, timers and painting go on.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "platform/drawing/surface.h"
#include "platform/system/types.h"

namespace platform {

struct Menu;

struct MenuItem {
    unsigned id = 0;
    std::string text;  // '&' marks the letter, a tab begins the key name at the right
    bool separator = false;
    bool grayed = false;
    bool checked = false;
    std::shared_ptr<Menu> popup;             // or none
    std::shared_ptr<const Surface> picture;  // in place of the text, or none
};

struct Menu {
    std::vector<MenuItem> items;
    MenuItem* Find(unsigned id);  // pop-ups included
};

void SetMenu(WindowId window, std::shared_ptr<Menu> menu);  // null takes the bar away; the client area moves
std::shared_ptr<Menu> GetMenu(WindowId window);
void DrawMenuBar(WindowId window);                     // after items have changed
std::shared_ptr<Menu> GetSystemMenu(WindowId window);  // null without kWsSysMenu; made on first use

// The menu whose number came with kWmInitMenuPopup; null when it is gone.
std::shared_ptr<Menu> MenuOfNumber(unsigned number);

}  // namespace platform
