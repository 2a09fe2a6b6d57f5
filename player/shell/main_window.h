// The player's one main window, whose client area is the presentation. piece_host.h says what opening and
// closing a piece does to it, piece_input.h passes repaints, keys, clicks and activation on to the piece, and
// display/presentation_window.h turns the root icon's settings into its place and size.
#pragma once

#include "platform/windows/windows.h"

namespace player {

bool RegisterMainWindowClass();  // start-up; also makes the window

// Asked of the main window with the address of a path (std::string_view) in lParam: whether this player has the
// file open. The answer is 0 for reading, 1 for writing, 2 for not at all.
constexpr platform::MessageNumber kOpenFileQuestion = platform::kWmUser + 12;

}  // namespace player
