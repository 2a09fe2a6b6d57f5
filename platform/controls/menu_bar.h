// The menu bar's side that only the menu code needs.
#pragma once

#include <vector>

#include "platform/controls/menus.h"
#include "platform/system/types.h"

namespace platform {

// Where the items of a bar lie within it; a bar that is too narrow gets more rows.
std::vector<Rect> MenuBarPlaces(const Menu& menu, int width);

// The item of a window's bar that is open or chosen at the moment; -1 none.
int MarkedBarItem(WindowId window);

// At a machine's start: window numbers begin anew.
void ForgetAllMenus();

}  // namespace platform
