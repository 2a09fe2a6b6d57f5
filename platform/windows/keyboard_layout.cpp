// Which character a key gives. We start from the usual American layout and learn the learner's own from what
// the keys really type, since the desktop tells a key's character only when it is pressed.
#include "platform/windows/keyboard_layout.h"

#include <array>

#include "platform/windows/messages.h"

namespace platform {

namespace {

struct KeyCharacters {
    int virtualKey;
    char plain;
    char shifted;
};

constexpr KeyCharacters kMarks[] = {
    {'0', '0', ')'},         {'1', '1', '!'},        {'2', '2', '@'},         {'3', '3', '#'},
    {'4', '4', '$'},         {'5', '5', '%'},        {'6', '6', '^'},         {'7', '7', '&'},
    {'8', '8', '*'},         {'9', '9', '('},        {186, ';', ':'},         {187, '=', '+'},
    {188, ',', '<'},         {189, '-', '_'},        {190, '.', '>'},         {191, '/', '?'},
    {192, '`', '~'},         {219, '[', '{'},        {220, '\\', '|'},        {221, ']', '}'},
    {222, '\'', '"'},        {kVkSpace, ' ', ' '},   {kVkReturn, '\r', '\r'}, {kVkTab, '\t', '\t'},
    {kVkBack, '\b', '\b'},   {kVkEscape, 27, 27},    {kVkMultiply, '*', '*'}, {kVkAdd, '+', '+'},
    {kVkSubtract, '-', '-'}, {kVkDecimal, '.', '.'}, {kVkDivide, '/', '/'},
};

struct Layout {
    std::array<uint8_t, 256> plain{};
    std::array<uint8_t, 256> shifted{};

    Layout() {
        for (const KeyCharacters& key : kMarks) {
            plain[static_cast<size_t>(key.virtualKey)] = static_cast<uint8_t>(key.plain);
            shifted[static_cast<size_t>(key.virtualKey)] = static_cast<uint8_t>(key.shifted);
        }
        for (size_t letter = 'A'; letter <= 'Z'; ++letter) {
            plain[letter] = static_cast<uint8_t>(letter + 32);
            shifted[letter] = static_cast<uint8_t>(letter);
        }
        for (size_t digit = 0; digit < 10; ++digit) {
            plain[kVkNumpad0 + digit] = shifted[kVkNumpad0 + digit] = static_cast<uint8_t>('0' + digit);
        }
    }
};
Layout layout;

bool IsKey(int virtualKey) { return virtualKey > 0 && virtualKey < 256; }

}  // namespace

void StartKeyboardLayout() { layout = {}; }

void LearnKey(int virtualKey, bool shift, uint8_t character) {
    if (IsKey(virtualKey))
        (shift ? layout.shifted : layout.plain)[static_cast<size_t>(virtualKey)] = character;
}

uint8_t CharacterOfKey(int virtualKey, bool shift) {
    return IsKey(virtualKey) ? (shift ? layout.shifted : layout.plain)[static_cast<size_t>(virtualKey)] : 0;
}

std::optional<KeyPress> KeyOfCharacter(uint8_t character) {
    for (bool shift : {false, true}) {
        for (int key = 1; key < 256; ++key) {
            if (CharacterOfKey(key, shift) == character) return KeyPress{key, shift};
        }
    }
    return {};
}

}  // namespace platform
