// The presentation's menu bar: File with its Quit, and a menu for each interaction that has pull-down responses. A
// presentation that hides its caption has the system menu in front of them. The bar lives whether it shows or not, since
// its keys work in any case; which menus it has is part of the run state.
#pragma once

#include "player/core/keys.h"
#include "player/store/records/record_id.h"

namespace player {

// --- The menus of interactions ---
void AddInteractionMenu(NodeId interaction);  // unless it is there; one titled "File" takes the place of ours
// Fills it anew, with `all` its responses or only the perpetual ones. False when it has no menu.
bool RefreshInteractionMenu(NodeId interaction, bool all);
void RemoveInteractionMenu(NodeId interaction);

// --- Choosing ---
constexpr unsigned kQuitCommand = 30001;
// Added to the number of a response's icon, it chooses that response; without it the number may be another command's.
constexpr unsigned kResponseCommand = 0x10000;
bool MenuCommand(unsigned command);  // false when it is ignored
bool MenuShortcut(KeyCode key);      // true when an enabled item has that key

// --- The window ---
int SystemMenuItemWidth();  // 0 when the bar has none
bool WindowFillsScreen(bool checkHeight, bool checkWidth);

void StartMenus();  // start-up: the Pull-down Menu response, and the bar's part of the run state

}  // namespace player
