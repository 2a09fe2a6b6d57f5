/*
 * Checks key codes on their way from names and virtual keys and back to names, and between
 * platforms. The low word holds a character or a virtual key, with kKeyVirtual telling which; the
 * bits above it hold Shift, Ctrl and the like. A name that cannot be read gives 0, and a code that
 * cannot be named gives an empty text.
 */
#include "player/core/keys.h"

#include <gtest/gtest.h>

namespace player {
namespace {

TEST(Keys, Names) {
    struct Case {
        const char* name;
        KeyCode key;
    };
    // With Ctrl or Opt a letter is kept as a capital, with Shift as a small one, however it was
    // typed. Prefixes may come in either order, but a plus between them is not read, although
    // FormatKeyName can write one.
    const Case cases[] = {
        {"CtrlA", 0x00040041},
        {"ctrla", 0x00040041},
        {"ctrlpageup", 0x00050021},
        {"f12", 0x0001007B},
        {"shifta", 0x00020061},
        {"Enter", 0x0000000D},
        {"Pause", 0x00030013},
        {"ShiftCtrlF1", 0x00070070},
        {"ControlB", 0x00040042},
        {"OptX", 0x00080058},
        {"f", 'f'},
        {"\xE9", 0xE9},
        {"F17", 0},
        {"F1x", 0},
        {"Ctrl+A", 0},
        {"Ctrl", 0},
        {"", 0},
        {"nothing", 0},
    };
    for (const Case& c : cases) EXPECT_EQ(ParseKeyName(c.name), c.key) << c.name;

    EXPECT_EQ(FormatKeyName(kKeyNameWithPlus, 0x00030070), "Shift+F1");
    EXPECT_EQ(FormatKeyName(kKeyNamePlain, 0x00030070), "ShiftF1");
    EXPECT_EQ(FormatKeyName(kKeyNamePlain, 0x00070021), "CtrlShiftPageUp");
    EXPECT_EQ(FormatKeyName(kKeyNamePlain, 0x00030013), "Pause");  // that is Shift with the key of Break
    EXPECT_EQ(FormatKeyName(kKeyNamePlain, 0x00010013), "Break");
    EXPECT_EQ(FormatKeyName(kKeyNameWithPlus, 0x00040000 | 'a'), "Ctrl+A");
    // Characters such as 0xE9 get a name only when kKeyNameHigh asks for it.
    EXPECT_EQ(FormatKeyName(kKeyNamePlain, 0xE9), "");
    EXPECT_EQ(FormatKeyName(kKeyNameHigh, 0xE9), "\xE9");
    EXPECT_EQ(FormatKeyName(kKeyNamePlain, 0x00010010), "");
}

TEST(Keys, OtherPlatform) {
    // The arguments are the key, the platform it comes from and the one it goes to. Without a
    // matching pair the key comes back unchanged.
    EXPECT_EQ(MapKeyToPlatform(9, 1, 2), 0x10030u);
    EXPECT_EQ(MapKeyToPlatform(0x10030, 2, 1), 9u);
    EXPECT_EQ(MapKeyToPlatform(0x10047, 2, 1), 12u);  // the first pair counts
    EXPECT_EQ(MapKeyToPlatform('a', 1, 2), KeyCode{'a'});
    EXPECT_EQ(MapKeyToPlatform(9, 1, 3), 9u);
}

TEST(Keys, VirtualKeys) {
    using namespace platform;
    // A key that stands for a character becomes that character, and only the others keep
    // kKeyVirtual.
    EXPECT_EQ(TranslateVirtualKey(kVkReturn, kKeyShift), kKeyShift | 13);
    EXPECT_EQ(TranslateVirtualKey(kVkNumpad0 + 7, 0), KeyCode{'7'});
    EXPECT_EQ(TranslateVirtualKey(kVkDivide, 0), KeyCode{'/'});
    EXPECT_EQ(TranslateVirtualKey(kVkLeft, 0), kKeyVirtual | kVkLeft);
    EXPECT_EQ(TranslateVirtualKey(kVkF1, kKeyAlt), kKeyVirtual | kKeyAlt | kVkF1);
    EXPECT_EQ(TranslateVirtualKey('A', 0), KeyCode{'a'});
    EXPECT_EQ(TranslateVirtualKey('A', kKeyCapsLock), kKeyCapsLock | 'A');
    // CapsLock and Shift cancel each other out and give a small letter, but with Ctrl the letter
    // stays a capital.
    EXPECT_EQ(TranslateVirtualKey('A', kKeyCapsLock | kKeyShift), kKeyCapsLock | kKeyShift | 'a');
    EXPECT_EQ(TranslateVirtualKey('A', kKeyCapsLock | kKeyCtrl), kKeyCapsLock | kKeyCtrl | 'A');

    EXPECT_TRUE(IsTypingChar('a'));
    EXPECT_FALSE(IsTypingChar(' '));
    EXPECT_FALSE(IsTypingChar(kKeyVirtual | kVkPrior));
    EXPECT_TRUE(IsControlKeyCode(kKeyVirtual | kVkF1));
    // Both are 0x70, and only kKeyVirtual tells them apart.
    EXPECT_FALSE(IsControlKeyCode('p'));  // the same number as F1
    EXPECT_TRUE(KeyCharsEqualNoCase(kKeyCtrl | 'a', kKeyCtrl | 'A'));
    // Case is ignored, but the modifiers have to agree.
    EXPECT_FALSE(KeyCharsEqualNoCase(kKeyCtrl | 'a', 'A'));
}

}  // namespace
}  // namespace player
