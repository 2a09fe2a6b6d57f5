// The desktop's clipboard, as far as the player uses it: text with CR LF line ends.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace platform {

std::optional<std::string> GetClipboardText();
bool SetClipboardText(std::string_view text);

}  // namespace platform
