// What outside code in the player's process asks of the presentation's window: the requests of outside/requests.h. They
// come only as messages that are sent, which nothing beyond the process can do.
#pragma once

#include <optional>

#include "platform/windows/messages.h"

namespace player {

// Nothing when the message is no request.
std::optional<platform::LResult> HandleClientRequest(platform::MessageNumber message, platform::WParam wParam,
                                                     platform::LParam lParam);

}  // namespace player
