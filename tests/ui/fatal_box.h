// Answers the box that reports an internal error. It looks at the keyboard itself, as often as the machine is fast,
// and no step of a test runs while it is up: so Enter goes down and up again and again, for some looks each time.
#pragma once

#include "tests/platform/test_screen.h"

inline void PressEnterUntilSeen(TestScreen& screen) {
    constexpr int kPresses = 100;
    constexpr int kLooks = 10;
    platform::InputEvent enter;
    enter.virtualKey = platform::kVkReturn;
    for (int press = 0; press < kPresses; ++press) {
        for (auto kind : {platform::InputEvent::kKeyDown, platform::InputEvent::kKeyUp}) {
            enter.kind = kind;
            screen.AtNextLook(enter);
            for (int i = 1; i < kLooks; ++i) screen.AtNextLook(std::nullopt);
        }
    }
}
