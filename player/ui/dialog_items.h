// Small helps for the player's own dialogs: templates by number, places of items, and lists whose rows count
// from 1 (0 is none), whether they are list boxes or combo boxes.
#pragma once

#include <string_view>

#include "platform/controls/dialogs.h"

namespace player {

// A class of dialogs or controls, with the arrow on the window colour. True as well when it is there already.
bool RegisterPlayerClass(std::string_view name, platform::WindowProc procedure, uint32_t style = 0);

// Runs a dialog of the resources, owned by the main window unless told otherwise; -1 when it cannot be made.
intptr_t RunModalDialog(int templateId, platform::DialogProc procedure, platform::LParam parameter,
                        platform::WindowId owner = platform::kNoWindow);

// In the dialog; empty without such an item.
platform::Rect GetDialogItemRect(platform::WindowId dialog, int id);
void MoveDialogItem(platform::WindowId dialog, int id, const platform::Rect& place);

int AddListString(platform::WindowId dialog, int id, std::string_view text, intptr_t data);  // the new row
intptr_t GetListItemData(platform::WindowId dialog, int id, int row);  // 0 for no such row
int GetListSelection(platform::WindowId dialog, int id);  // also of several choices, when it is only one
void SetListSelection(platform::WindowId dialog, int id, int row);
void ResetList(platform::WindowId dialog, int id);
void SetListRedraw(platform::WindowId dialog, int id, bool redraw);  // shows the list anew when switched on

}  // namespace player
