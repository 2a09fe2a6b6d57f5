// What happens to the main window and the keyboard, on its way to the running piece.
#pragma once

#include <optional>

#include "platform/windows/messages.h"

namespace player {

// A message of the main window, before the window answers it itself. With an answer from here it does not.
std::optional<platform::LResult> HandlePresentationMessage(platform::WindowId window,
                                                           platform::MessageNumber message,
                                                           platform::WParam wParam, platform::LParam lParam);

// The character that two keys have composed reaches the piece as one key.
void TellPieceOfComposedKey(const platform::Message& character);

}  // namespace player
