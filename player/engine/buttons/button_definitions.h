// What a button looks like in each of its eight states. Numbers up to 51 are built in: twelve that code draws
// (button_looks.h) and nine of the video controller. Higher ones are items of a file's record of buttons, whose item 1
// is the record's version. Stored, a definition is
//
//     u8 flags, u8, i16 width, i16 height, u16 source, u16 sound record
//     8 x { u8 flags, u8 frame, u8 label alignment, u8, i16 x 4 label rectangle, i16 x 2 picture offset, i16 style }
//
// A state may own its picture, its label and its sound, borrow each from another state, or go without.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>

#include "player/core/geometry.h"
#include "player/store/records/record_items.h"

namespace player {

enum class ButtonState : uint8_t {
    kUp,
    kOver,
    kDown,
    kDisabled,
    kCheckedUp,
    kCheckedOver,
    kCheckedDown,
    kCheckedDisabled
};
constexpr size_t kButtonStates = 8;

constexpr bool IsChecked(ButtonState state) { return state >= ButtonState::kCheckedUp; }
constexpr ButtonState WithCheck(ButtonState state, bool checked) {
    return static_cast<ButtonState>(static_cast<int>(state) % 4 + (checked ? 4 : 0));
}
constexpr bool IsOver(ButtonState state) { return WithCheck(state, false) == ButtonState::kOver; }
constexpr bool IsDown(ButtonState state) { return WithCheck(state, false) == ButtonState::kDown; }
constexpr bool IsDisabled(ButtonState state) { return WithCheck(state, false) == ButtonState::kDisabled; }
constexpr ButtonState ButtonStateOf(uint64_t number) {  // from outside: any other number is kUp
    return number < kButtonStates ? static_cast<ButtonState>(number) : ButtonState::kUp;
}

// Each is the bit of a state's flags that says "borrowed"; the next higher one says "owned".
enum class ButtonAspect : uint8_t { kPicture = 0x01, kSound = 0x04, kLabel = 0x10 };
constexpr uint8_t BorrowedBit(ButtonAspect aspect) { return static_cast<uint8_t>(aspect); }
constexpr uint8_t OwnedBit(ButtonAspect aspect) { return static_cast<uint8_t>(BorrowedBit(aspect) << 1); }
constexpr uint8_t kLabelIsSmooth = 0x40;

enum class LabelAlign : uint8_t { kCentre, kLeft, kRight };

struct ButtonStateEntry {
    uint8_t flags = 0;
    uint8_t frame = 0;  // of the strip or bitmap
    LabelAlign labelAlign = LabelAlign::kCentre;
    Rect labelRect;  // from the button's corner; without a width it is the whole button
    Point pictureOffset;
    int16_t labelStyle = 0;  // 0: the file's default

    bool Owns(ButtonAspect aspect) const { return (flags & OwnedBit(aspect)) != 0; }
    bool Borrows(ButtonAspect aspect) const { return (flags & BorrowedBit(aspect)) != 0; }
    void OwnFrame(uint8_t number) {
        flags = static_cast<uint8_t>((flags & ~BorrowedBit(ButtonAspect::kPicture)) |
                                     OwnedBit(ButtonAspect::kPicture));
        frame = number;
    }
};

enum ButtonFlags : uint8_t {
    kPictureButton = 0x01,  // `source` is a picture record: a strip of frames, one below the other
    kSystemButton = 0x02,   // a ButtonStyle
    kBitmapButton = 0x04,   // a symbol (symbols.h) of such frames
    kLabelSinks = 0x08,     // while it is pressed
    kButtonToggles = 0x10,
    kBoxBesideLabel = 0x20,
    kButtonHasHoles = 0x40,  // a picture is hit only on its own pixels; a bitmap's white lets through
    kCheckOrRadio = 0x80,
};

enum class ButtonStyle : uint16_t {
    kNone,
    kWin31Push,
    kMacPush,
    kWindowsPush,
    kWindowsCheck,
    kWindowsRadio,
    kNativePush,
    kWin31Check,
    kWin31Radio,
    kMacCheck,
    kMacRadio,
    kNativeCheck,
    kNativeRadio,
};

// Items of a button's media record, one for each state.
constexpr uint16_t kFirstSoundListItem = 1, kFirstSoundMediaItem = 8;

struct ButtonDef {
    uint8_t flags = 0;
    int16_t width = 0;  // of the graphic, or of one frame
    int16_t height = 0;
    uint16_t source = 0;
    uint16_t mediaRecord = 0;
    std::array<ButtonStateEntry, kButtonStates> states = {};

    bool Has(ButtonFlags flag) const { return (flags & flag) != 0; }
    const ButtonStateEntry& operator[](ButtonState state) const { return states[static_cast<size_t>(state)]; }
    ButtonStateEntry& operator[](ButtonState state) { return states[static_cast<size_t>(state)]; }
};

// To begin one with: its first state has nothing, and all others borrow everything.
inline ButtonDef BorrowingButton(uint8_t flags) {
    using enum ButtonAspect;
    ButtonDef def = {flags};
    for (ButtonStateEntry& entry : std::span(def.states).subspan(1))
        entry.flags = BorrowedBit(kPicture) | BorrowedBit(kSound) | BorrowedBit(kLabel);
    return def;
}

struct ButtonRef {
    uint16_t slot = 0;
    uint16_t number = 0;
};
constexpr uint16_t kLastBuiltinButton = 51;
constexpr uint16_t kButtonVersionItem = 1, kButtonVersion = 6;
constexpr size_t kButtonDefSize = 154;

// A built-in number that is not in use gives a definition that shows nothing; an item that the file lacks gives none.
std::optional<ButtonDef> GetButtonDef(ButtonRef button);
ButtonRef DefaultButtonOfFile(uint16_t slot);  // the one of its continue buttons

// kNone unless code draws it; native styles are those of Win31.
ButtonStyle ButtonStyleOf(const ButtonDef& def);
// The state from which this one takes that picture, sound or label: itself, unless it borrows.
ButtonState ResolveState(const ButtonDef& def, ButtonState state, ButtonAspect aspect);

// --- Sounds. Whoever plays sounds hands this in at start-up; it gets the sound's records and its media item. ---
void PlayButtonStateSound(ButtonRef button, ButtonState state);
void SetButtonSoundPlayer(void (*play)(IconRecordList records, Bytes media));

// --- Start-up ---
void StartButtonConversion();  // between byte orders; tools need only this
void StartButtonDefinitions();

}  // namespace player
