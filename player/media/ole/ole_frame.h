// What an object that is active in place borrows of the player's windows: their title, the menu bar and its keys. One
// object at a time has them, and all is put back when it lets go.
#pragma once

#include <span>

#include "outside/ole.h"
#include "platform/windows/windows.h"

namespace player {

platform::WindowId OleObjectWindow();  // in which objects appear: the active player window, else the main one

// --- The title of that window ---
void OleKeepTitle();
void OleRestoreTitle();

// --- The main window's menu bar ---
ole::Result OleInsertMenus(ole::SharedMenu& shared, ole::MenuGroupWidths& widths);
void OleShareMenu(const ole::SharedMenu& shared, platform::WindowId active);
void OleRestoreMenu();
bool OleForwardCommand(platform::WParam command);  // true when it was one of the object's items

// --- The keys that stay the player's ---
void SetOleAccelerators(std::span<const ole::Accelerator> lasting);  // at start-up
ole::FrameInfo OleFrameInfo();
bool OleTranslateAccelerator(const ole::Message& message);

}  // namespace player
