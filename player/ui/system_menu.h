// The main window's system menu: the usual items and the player's own "About...".
#pragma once

#include <memory>

#include "platform/controls/menus.h"

namespace player {

constexpr unsigned kAboutCommand = 30002;

bool InitSystemMenu();  // start-up; false without a main window that has such a menu

// Before the menu drops down: greys what the main window cannot do now.
void EnableSystemMenuItems(platform::Menu& menu);

// The box that opens the menu, as a picture: menu bars show it when the window's own caption cannot be seen.
std::shared_ptr<const platform::Surface> SystemMenuPicture();

}  // namespace player
