// Keys as pieces know them: a 32-bit code for comparing and a name ("CtrlA", "PageDown", "F1") for writing.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "platform/windows/messages.h"

namespace player {

// Low word: a character, or a virtual key when that flag is set.
using KeyCode = uint32_t;
constexpr KeyCode kKeyVirtual = 0x010000;
constexpr KeyCode kKeyShift = 0x020000;
constexpr KeyCode kKeyCtrl = 0x040000;
constexpr KeyCode kKeyAlt = 0x080000;
constexpr KeyCode kKeyCapsLock = 0x100000;
constexpr KeyCode kKeyAny = 0x400000;  // a response that takes every key

constexpr uint16_t KeyCharacter(KeyCode key) { return static_cast<uint16_t>(key); }

struct KeyEvent {
    enum class Kind : uint16_t { kUp = 0, kDown = 1, kCharacter = 2 };
    Kind kind = Kind::kUp;
    KeyCode key = 0;
    bool repeat = false;  // of a key that was down already
    friend bool operator==(const KeyEvent&, const KeyEvent&) = default;
};
// Nothing for other messages.
std::optional<KeyEvent> KeyEventToChar(const platform::Message& message);
KeyCode GetModifierState();
// The key code that a virtual key gives with these modifiers.
KeyCode TranslateVirtualKey(int virtualKey, KeyCode modifiers);

enum KeyNameOptions : int {
    kKeyNamePlain = 0,
    kKeyNameWithPlus = 1,  // "Ctrl+A"; letters become capitals
    kKeyNameHigh = 2,      // characters above 127 are named by themselves
};
std::string FormatKeyName(int options, KeyCode key);  // with modifiers; empty when it has no name
// Nothing in the player uses this.
std::string KeyCodeName(int options, KeyCode key);  // without
KeyCode ParseKeyName(std::string_view name);        // 0 when it names no key

// Keys of pieces made on the other platform; kind 1 is this one's code, 2 the other's.
KeyCode MapKeyToPlatform(KeyCode key, int fromKind, int toKind);

bool IsTypingChar(KeyCode key);
bool IsModifierKey(KeyCode key);
bool IsControlKeyCode(KeyCode key);   // gives no character
uint16_t CharIfKeyDown(KeyCode key);  // 0 for a virtual key
bool KeyCharsEqualNoCase(KeyCode a, KeyCode b);

}  // namespace player
