// The characters of keys, for those who bring or read input.
#pragma once

#include <cstdint>
#include <optional>

namespace platform {

void StartKeyboardLayout();
void LearnKey(int virtualKey, bool shift, uint8_t character);  // what a press has just typed

struct KeyPress {
    int virtualKey = 0;
    bool shift = false;
};
std::optional<KeyPress> KeyOfCharacter(uint8_t character);

}  // namespace platform
