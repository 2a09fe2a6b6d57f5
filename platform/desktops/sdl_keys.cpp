/*
 * Turns a pressed SDL key into a Windows virtual key by a chain of tests in which the first match
 * wins. The layout's character is asked first, for Latin letters; then the key's place decides for
 * digits, function keys, the number block and a table of fixed pairs. Letter places that gave no
 * Latin letter come after these, and one catch-all code serves what still types a character.
 * Nothing is kept between calls, so the result depends on the arguments alone, the modifiers in
 * key.mod included.
 */
#include "platform/desktops/sdl_keys.h"

#include <algorithm>

#include "platform/windows/messages.h"

namespace platform {

namespace {

struct KeyPair {
    SDL_Scancode scancode;
    int virtualKey;
};

// Both Enter keys share one code, as do the left and right Shift, Ctrl and Alt, so the result does
// not tell the sides apart.
constexpr KeyPair kKeys[] = {
    {SDL_SCANCODE_RETURN, kVkReturn},
    {SDL_SCANCODE_KP_ENTER, kVkReturn},
    {SDL_SCANCODE_ESCAPE, kVkEscape},
    {SDL_SCANCODE_BACKSPACE, kVkBack},
    {SDL_SCANCODE_TAB, kVkTab},
    {SDL_SCANCODE_SPACE, kVkSpace},
    {SDL_SCANCODE_LSHIFT, kVkShift},
    {SDL_SCANCODE_RSHIFT, kVkShift},
    {SDL_SCANCODE_LCTRL, kVkControl},
    {SDL_SCANCODE_RCTRL, kVkControl},
    {SDL_SCANCODE_LALT, kVkMenu},
    {SDL_SCANCODE_RALT, kVkMenu},
    {SDL_SCANCODE_CAPSLOCK, kVkCapital},
    {SDL_SCANCODE_NUMLOCKCLEAR, kVkNumLock},
    {SDL_SCANCODE_SCROLLLOCK, kVkScroll},
    {SDL_SCANCODE_PAUSE, kVkPause},
    {SDL_SCANCODE_PRINTSCREEN, kVkSnapshot},
    {SDL_SCANCODE_INSERT, kVkInsert},
    {SDL_SCANCODE_DELETE, kVkDelete},
    {SDL_SCANCODE_HOME, kVkHome},
    {SDL_SCANCODE_END, kVkEnd},
    {SDL_SCANCODE_PAGEUP, kVkPrior},
    {SDL_SCANCODE_PAGEDOWN, kVkNext},
    {SDL_SCANCODE_LEFT, kVkLeft},
    {SDL_SCANCODE_RIGHT, kVkRight},
    {SDL_SCANCODE_UP, kVkUp},
    {SDL_SCANCODE_DOWN, kVkDown},
    {SDL_SCANCODE_HELP, kVkHelp},
    {SDL_SCANCODE_KP_MULTIPLY, kVkMultiply},
    {SDL_SCANCODE_KP_PLUS, kVkAdd},
    {SDL_SCANCODE_KP_MINUS, kVkSubtract},
    {SDL_SCANCODE_KP_DIVIDE, kVkDivide},
    {SDL_SCANCODE_SEMICOLON, 186},
    {SDL_SCANCODE_EQUALS, 187},
    {SDL_SCANCODE_COMMA, 188},
    {SDL_SCANCODE_MINUS, 189},
    {SDL_SCANCODE_PERIOD, 190},
    {SDL_SCANCODE_SLASH, 191},
    {SDL_SCANCODE_GRAVE, 192},
    {SDL_SCANCODE_LEFTBRACKET, 219},
    {SDL_SCANCODE_BACKSLASH, 220},
    {SDL_SCANCODE_RIGHTBRACKET, 221},
    {SDL_SCANCODE_APOSTROPHE, 222},
    {SDL_SCANCODE_NONUSBACKSLASH, 226},
};

struct MarkKey {
    SDL_Keycode code;
    int virtualKey;
};

// The numbers are those kKeys gives the same marks, so a mark has one code wherever the layout
// puts it. On Dvorak the key at the place of Q types a quote and becomes 222.
constexpr MarkKey kMarks[] = {{SDLK_SEMICOLON, 186}, {SDLK_COMMA, 188}, {SDLK_MINUS, 189},
                              {SDLK_PERIOD, 190},    {SDLK_SLASH, 191}, {SDLK_QUOTE, 222}};

constexpr int kOtherTypingKey = 223;

// The number block's keys with Num Lock, and what they are without it or with Shift as well.
struct PadKey {
    SDL_Scancode scancode;
    int withNumLock;
    int without;
};

constexpr PadKey kPadKeys[] = {
    {SDL_SCANCODE_KP_0, kVkNumpad0, kVkInsert},      {SDL_SCANCODE_KP_1, kVkNumpad0 + 1, kVkEnd},
    {SDL_SCANCODE_KP_2, kVkNumpad0 + 2, kVkDown},    {SDL_SCANCODE_KP_3, kVkNumpad0 + 3, kVkNext},
    {SDL_SCANCODE_KP_4, kVkNumpad0 + 4, kVkLeft},    {SDL_SCANCODE_KP_5, kVkNumpad0 + 5, kVkClear},
    {SDL_SCANCODE_KP_6, kVkNumpad0 + 6, kVkRight},   {SDL_SCANCODE_KP_7, kVkNumpad0 + 7, kVkHome},
    {SDL_SCANCODE_KP_8, kVkNumpad0 + 8, kVkUp},      {SDL_SCANCODE_KP_9, kVkNumpad0 + 9, kVkPrior},
    {SDL_SCANCODE_KP_PERIOD, kVkDecimal, kVkDelete},
};

}  // namespace

int VirtualKeyOf(const SDL_Keysym& key, bool hasLatinLetters) {
    // This must come before the tables: a right Alt key that the layout turns into this one would
    // otherwise be found by its scancode and reported as kVkMenu.
    if (key.sym == SDLK_MODE) return 0;  // the key for third characters types nothing by itself
    // On a French layout the key at the place of Q has the sym 'a', so it gives 'A' here and its
    // scancode is never looked at.
    if (key.sym >= SDLK_a && key.sym <= SDLK_z) return 'A' + (key.sym - SDLK_a);
    if (key.scancode >= SDL_SCANCODE_1 && key.scancode <= SDL_SCANCODE_0) {
        // SDL counts the digit row as it lies on the keyboard, 1 to 9 and then 0, so 0 needs a
        // case of its own; the key 9 gives '1' + 8 = '9'.
        return key.scancode == SDL_SCANCODE_0 ? '0' : '1' + (key.scancode - SDL_SCANCODE_1);
    }
    if (key.scancode >= SDL_SCANCODE_F1 && key.scancode <= SDL_SCANCODE_F12) {
        return kVkF1 + (key.scancode - SDL_SCANCODE_F1);
    }
    if (key.scancode >= SDL_SCANCODE_F13 && key.scancode <= SDL_SCANCODE_F16) {
        // F13 does not follow F12 among the scancodes, hence the second range; F14 gives kVkF1 +
        // 12 + 1.
        return kVkF1 + 12 + (key.scancode - SDL_SCANCODE_F13);
    }
    // With Num Lock on, KP_7 gives kVkNumpad0 + 7; with Shift held as well, or Num Lock off, it
    // gives kVkHome.
    bool givesDigits = (key.mod & KMOD_NUM) != 0 && (key.mod & KMOD_SHIFT) == 0;
    for (const PadKey& pad : kPadKeys) {
        if (pad.scancode == key.scancode) return givesDigits ? pad.withNumLock : pad.without;
    }
    for (const KeyPair& pair : kKeys) {
        if (pair.scancode != key.scancode) continue;
        // Ctrl turns Pause into Break, which stops scripts.
        return pair.virtualKey == kVkPause && (key.mod & KMOD_CTRL) != 0 ? kVkCancel : pair.virtualKey;
    }
    if (key.scancode >= SDL_SCANCODE_A && key.scancode <= SDL_SCANCODE_Z) {
        // A mark at a letter's place is the key of that mark, if the letter itself lies elsewhere.
        const auto mark = std::ranges::find(kMarks, key.sym, &MarkKey::code);
        if (hasLatinLetters && mark != std::end(kMarks)) return mark->virtualKey;
        // Reached when the layout gives no Latin letter here: the key at the place of Q on a
        // Russian layout gives 'Q'.
        return 'A' + (key.scancode - SDL_SCANCODE_A);
    }
    // SDL sets the mask bit in keycodes made from a scancode, which stand for no character. The
    // two keys of the number block named below carry that bit too, so they must be listed by
    // scancode.
    bool types = key.sym > SDLK_SPACE && (key.sym & SDLK_SCANCODE_MASK) == 0;
    return types || key.scancode == SDL_SCANCODE_KP_EQUALS || key.scancode == SDL_SCANCODE_KP_COMMA
               ? kOtherTypingKey
               : 0;
}

}  // namespace platform
