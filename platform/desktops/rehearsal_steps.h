// The steps of a rehearsal as they stand in its file.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/system/types.h"

namespace platform {

struct Step {
    enum Kind {
        kWait,
        kClick,
        kDouble,
        kRight,
        kMiddle,
        kPress,
        kMove,
        kRelease,
        kKey,
        kHold,
        kLet,
        kFocus,
        kListen,
        kType,
        kAnswer,
        kFile,
        kShot,
        kScreen,
        kCopy,
        kClipboard,
        kDisk,
        kClose,
        kLogout
    };
    Kind kind = kWait;
    int line = 0;
    std::optional<uint32_t> after;  // milliseconds until it comes, whatever the player does then
    std::string text;               // the rest of the line
    uint32_t milliseconds = 0;
    Point place;
    bool onScreen = false;  // the place counts from the screen's corner, not the main window's client area

    bool HasPlace() const { return kind >= kClick && kind <= kRelease; }
};

// Throws std::invalid_argument with the line and what is wrong with it.
std::vector<Step> ReadSteps(std::string_view text);

}  // namespace platform
