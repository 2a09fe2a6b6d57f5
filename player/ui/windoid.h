// Windoids: the player's tool windows. They have a thin caption of their own with a close box, which looks active
// as long as the player is, and they vanish while another program has the screen.
#pragma once

#include <optional>

#include "platform/windows/windows.h"

namespace player {

int WindoidCaptionHeight();

// The procedure of plain windoids; a class of another kind hands on to it what it does not handle.
platform::LResult WindoidWndProc(platform::WindowId window, platform::MessageNumber message,
                                 platform::WParam wParam, platform::LParam lParam);

// Only the frame: its measures, its looks and presses on it. Nothing when the message is about something else.
std::optional<platform::LResult> WindoidFrameMessage(platform::WindowId window,
                                                     platform::MessageNumber message, platform::WParam wParam,
                                                     platform::LParam lParam);

// The main window keeps its active caption while a windoid is activated: whether that is what kWmNcActivate with
// this wParam comes from.
bool WindoidNcActivateRule(platform::WParam active);

}  // namespace player
