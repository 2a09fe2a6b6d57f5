// The four system icons (resources/icons) and the sound that goes with a box.
#include <array>

#include "platform/controls/dialogs.h"
#include "platform/drawing/art.h"
#include "platform/windows/screen.h"

namespace platform {

std::shared_ptr<const Surface> LoadSystemIcon(BoxIcon icon) {
    constexpr std::array<std::string_view, 4> kFiles = {"icons/information.txt", "icons/exclamation.txt",
                                                        "icons/stop.txt", "icons/question.txt"};
    size_t number = static_cast<size_t>(icon);
    if (number >= kFiles.size()) return nullptr;
    std::optional<Art> art = LoadArt(kFiles[number]);
    return art ? std::make_shared<const Surface>(std::move(art->picture)) : nullptr;
}

// The desktop has one sound for all kinds.
void MessageBeep(BoxIcon) { TheDesktop().Beep(); }

}  // namespace platform
