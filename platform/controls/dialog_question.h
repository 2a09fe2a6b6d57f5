// A small question or notice with an icon and some buttons, for what this room itself has to tell (the player
// shows its own messages). The box is as large as its text needs.
#pragma once

#include <initializer_list>
#include <string_view>

#include "platform/controls/dialogs.h"

namespace platform {

// The number of the button pressed, from 0. The last one is the harmless one: it is the default button, and
// Esc means it too.
int AskQuestion(WindowId owner, std::string_view caption, BoxIcon icon, std::string_view text,
                std::initializer_list<std::string_view> buttons);

}  // namespace platform
