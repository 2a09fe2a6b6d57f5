#include "player/core/keys.h"

#include <charconv>

#include "platform/system/codepage.h"
#include "player/core/resources.h"
#include "player/core/str.h"

namespace player {

namespace {

using namespace platform;

constexpr int kKeyNames = 1408;  // base of the names in the string table
constexpr int kFunctionKeyName = 3;
constexpr int kFunctionKeys = 16;

struct NamedKey {
    KeyCode key;
    int name;
};

// The first entry that fits is taken. One with Shift is what its key is called when Shift is held.
constexpr NamedKey kNamedKeys[] = {
    {8, 4},
    {9, 5},
    {12, 6},
    {kKeyVirtual | 0x1B, 7},
    {kKeyVirtual | 0x21, 8},
    {kKeyVirtual | 0x22, 9},
    {kKeyVirtual | 0x23, 10},
    {kKeyVirtual | 0x24, 11},
    {kKeyVirtual | 0x25, 12},
    {kKeyVirtual | 0x27, 13},
    {kKeyVirtual | 0x26, 14},
    {kKeyVirtual | 0x28, 15},
    {kKeyVirtual | 0x2D, 16},
    {kKeyVirtual | 0x2E, 17},
    {0x101, 18},
    {13, 19},
    {13, 20},
    {kKeyVirtual | kKeyShift | 0x13, 21},
    {kKeyVirtual | 0x13, 22},
    {kKeyVirtual | kKeyShift | 0x2A, 23},
    {kKeyVirtual | 0x2A, 25},
};

struct Modifier {
    int name;
    KeyCode flag;
};
constexpr Modifier kModifiers[] = {
    {26, kKeyCtrl}, {2, kKeyAlt}, {0, kKeyShift}, {24, kKeyCtrl}, {1, kKeyAlt}, {27, kKeyCtrl},
};
constexpr size_t kShownModifiers = 3;  // the first ones also stand in front of names

struct KeyPair {
    KeyCode codes[2];  // this platform's and the other one's
};
constexpr KeyCode V(KeyCode code) { return kKeyVirtual | code; }
constexpr KeyPair kPlatformKeys[] = {
    {{8, V(51)}},       {{9, V(48)}},
    {{13, V(36)}},      {{12, V(71)}},
    {{127, 127}},       {{V(16), V(56)}},
    {{V(17), V(59)}},   {{V(144), V(71)}},
    {{V(20), V(57)}},   {{V(95), V(55)}},
    {{V(18), V(58)}},   {{V(37), V(123)}},
    {{V(39), V(124)}},  {{V(38), V(126)}},
    {{V(40), V(125)}},  {{V(36), V(115)}},
    {{V(35), V(119)}},  {{V(33), V(116)}},
    {{V(34), V(121)}},  {{V(45), V(114)}},
    {{V(46), V(117)}},  {{V(19), V(113) | kKeyShift}},
    {{V(27), V(53)}},   {{V(42), V(105) | kKeyShift}},
    {{V(112), V(122)}}, {{V(113), V(120)}},
    {{V(114), V(99)}},  {{V(115), V(118)}},
    {{V(116), V(96)}},  {{V(117), V(97)}},
    {{V(118), V(98)}},  {{V(119), V(100)}},
    {{V(120), V(101)}}, {{V(121), V(109)}},
    {{V(122), V(103)}}, {{V(123), V(111)}},
    {{V(124), V(105)}}, {{V(125), V(107)}},
    {{V(126), V(113)}}, {{13, V(76)}},
    {{257, V(114)}},    {{V(27), V(53)}},
};

const std::string& NameText(int name) { return LoadResString(name, kKeyNames); }

bool IsFunctionKey(int virtualKey) { return virtualKey >= kVkF1 && virtualKey <= kVkF16; }

uint8_t Upper(KeyCode character) { return AnsiUpper(static_cast<uint8_t>(character)); }

const Modifier* ModifierInFront(std::string_view capitals) {
    for (const Modifier& modifier : kModifiers) {
        const std::string& name = NameText(modifier.name);
        if (!name.empty() && capitals.starts_with(AnsiUpper(name))) return &modifier;
    }
    return nullptr;
}

// A key's name without modifiers, and whether it already tells of Shift.
struct BareName {
    std::string text;
    bool hasShift = false;
};

BareName NameOf(int options, KeyCode key) {
    KeyCode bare = key & (kKeyVirtual | 0xFFFF);
    for (const NamedKey& named : kNamedKeys) {
        if (named.key == bare) return {NameText(named.name)};
        if ((key & kKeyShift) != 0 && named.key == (bare | kKeyShift)) return {NameText(named.name), true};
    }
    uint16_t code = KeyCharacter(key);
    if ((key & kKeyVirtual) != 0) {
        if (!IsFunctionKey(code)) return {};
        return {NameText(kFunctionKeyName) + std::to_string(code - kVkF1 + 1)};
    }
    if (code < ' ' || code == 127 || code > 0xFF) return {};
    if (code >= 0x80) {
        bool namesHigh = (options & kKeyNameHigh) != 0 && !GetStrSettings().doubleByte;
        bool isKatakana = GetStrSettings().JapaneseRules() && code >= 160 && code <= 223;
        if (!namesHigh && !isKatakana) return {};
    }
    return {std::string(1, static_cast<char>((options & kKeyNameWithPlus) != 0 ? Upper(code) : code))};
}

}  // namespace

std::optional<KeyEvent> KeyEventToChar(const Message& message) {
    int virtualKey = static_cast<int>(message.wParam);
    switch (message.message) {
        case kWmKeyDown:
            return KeyEvent{KeyEvent::Kind::kDown, TranslateVirtualKey(virtualKey, GetModifierState()),
                            platform::WasKeyDown(message.lParam)};
        case kWmKeyUp: return KeyEvent{KeyEvent::Kind::kUp, TranslateVirtualKey(virtualKey, 0)};
        case kWmChar:
            return KeyEvent{KeyEvent::Kind::kCharacter, platform::CharacterOf(message.wParam),
                            platform::WasKeyDown(message.lParam)};
        default: return std::nullopt;
    }
}

KeyCode GetModifierState() {
    KeyCode state = 0;
    if (GetKeyState(kVkShift) < 0) state |= kKeyShift;
    if (GetKeyState(kVkMenu) < 0) state |= kKeyAlt;
    if (GetKeyState(kVkControl) < 0) state |= kKeyCtrl;
    if ((GetKeyState(kVkCapital) & 1) != 0) state |= kKeyCapsLock;
    return state;
}

KeyCode TranslateVirtualKey(int virtualKey, KeyCode modifiers) {
    KeyCode code = static_cast<KeyCode>(virtualKey);
    if ((code >= kVkBack && code <= kVkReturn) || code == kVkSpace) return modifiers | code;
    if (code >= kVkNumpad0 && code < kVkMultiply) return modifiers | (code - kVkNumpad0 + '0');
    switch (virtualKey) {
        case kVkMultiply: return modifiers | '*';
        case kVkAdd: return modifiers | '+';
        case kVkSubtract: return modifiers | '-';
        case kVkDecimal: return modifiers | '.';
        case kVkDivide: return modifiers | '/';
        default: break;
    }
    if (IsFunctionKey(virtualKey) || virtualKey == kVkNumLock || virtualKey <= kVkHelp) {
        return modifiers | kKeyVirtual | code;
    }
    uint8_t character = CharacterOfKey(virtualKey, (modifiers & kKeyShift) != 0);
    if ((modifiers & (kKeyCtrl | kKeyAlt)) != 0) {
        // Shortcuts have Latin letters, whatever alphabet the keyboard types.
        const bool isLetter = virtualKey >= 'A' && virtualKey <= 'Z';
        character = isLetter ? static_cast<uint8_t>(virtualKey) : Upper(character);
    } else if ((modifiers & kKeyCapsLock) != 0) {
        character = Upper(character) == character ? AnsiLower(character) : Upper(character);
    }
    return modifiers | character;
}

std::string FormatKeyName(int options, KeyCode key) {
    BareName name = NameOf(options, key);
    if (name.text.empty()) return {};
    if (name.hasShift) key &= ~kKeyShift;
    std::string text;
    for (size_t i = 0; i < kShownModifiers; ++i) {
        if ((key & kModifiers[i].flag) == 0) continue;
        text += NameText(kModifiers[i].name);
        if ((options & kKeyNameWithPlus) != 0) text += '+';
    }
    return text + name.text;
}

std::string KeyCodeName(int options, KeyCode key) { return NameOf(options, key).text; }

KeyCode ParseKeyName(std::string_view name) {
    std::string capitals = AnsiUpper(name);
    std::string_view rest = capitals;
    KeyCode modifiers = 0;
    while (const Modifier* modifier = ModifierInFront(rest)) {
        rest.remove_prefix(NameText(modifier->name).size());
        modifiers |= modifier->flag;
    }
    if (rest.empty()) return 0;

    std::string_view written = name.substr(name.size() - rest.size());  // in its own case
    if (StrCharLength(written, 0) == written.size()) {
        KeyCode character = static_cast<uint8_t>(written[0]);
        if (written.size() == 2)
            return character | static_cast<KeyCode>(static_cast<uint8_t>(written[1])) << 8;
        return modifiers | ((modifiers & (kKeyCtrl | kKeyAlt)) != 0 ? Upper(character) : character);
    }
    if (std::string_view letter = NameText(kFunctionKeyName); rest.starts_with(letter)) {
        int number = 0;
        const char* end = rest.data() + rest.size();
        bool isWhole = std::from_chars(rest.data() + letter.size(), end, number).ptr == end;
        if (isWhole && number >= 1 && number <= kFunctionKeys) {
            return modifiers | kKeyVirtual | static_cast<KeyCode>(kVkF1 + number - 1);
        }
    }
    for (const NamedKey& named : kNamedKeys) {
        if (AnsiUpper(NameText(named.name)) == rest) return modifiers | named.key;
    }
    return 0;
}

KeyCode MapKeyToPlatform(KeyCode key, int fromKind, int toKind) {
    auto isKind = [](int kind) { return kind == 1 || kind == 2; };
    if (fromKind == toKind || !isKind(fromKind) || !isKind(toKind)) return key;
    for (const KeyPair& pair : kPlatformKeys) {
        if (pair.codes[fromKind - 1] == key) return pair.codes[toKind - 1];
    }
    return key;
}

// A blank counts only as a virtual key, so Shift is kept with the typed one.
bool IsTypingChar(KeyCode key) {
    uint16_t code = KeyCharacter(key);
    if ((key & kKeyVirtual) != 0) return code == ' ';
    return code > ' ' && code < 127;
}

bool IsModifierKey(KeyCode key) {
    uint16_t code = KeyCharacter(key);
    bool isModifier = code == kVkShift || code == kVkControl || code == kVkMenu || code == kVkCapital;
    return (key & kKeyVirtual) != 0 && (isModifier || code == kVkNumLock);
}

bool IsControlKeyCode(KeyCode key) {
    uint16_t code = KeyCharacter(key);
    return code <= kVkHelp || ((key & kKeyVirtual) != 0 && (IsFunctionKey(code) || code == kVkNumLock));
}

uint16_t CharIfKeyDown(KeyCode key) { return (key & kKeyVirtual) != 0 ? 0 : KeyCharacter(key); }

bool KeyCharsEqualNoCase(KeyCode a, KeyCode b) {
    auto folded = [](KeyCode key) {
        bool isLetter = (key & kKeyVirtual) == 0 && KeyCharacter(key) <= 0xFF;
        return isLetter ? (key & 0xFFFF0000) | Upper(key) : key;
    };
    return folded(a) == folded(b);
}

}  // namespace player
