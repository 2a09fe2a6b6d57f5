// Buttons that are child windows, for dialogs and the video controller. A "BmpButt" shows a symbol (symbols.h), bare or
// in a raised frame. A "custbutt" shows a built-in button (button_definitions.h) with the window's text as its label.
#pragma once

#include <string_view>

#include "platform/windows/messages.h"

namespace player {

// --- "BmpButt". It tells its parent by kWmCommand with its id. ---
constexpr std::string_view kBmpButtonClass = "BmpButt";
bool RegisterBmpButtonClass();

// The low byte of the style is its picture's number, 0 for none. kWsBorder adds a black frame.
constexpr uint32_t kBmpThinEdges = 0x0800;
// A pressed one stays down until another of its group is pressed, and tells its parent at the press.
constexpr uint32_t kBmpStaysDown = 0x1000;
constexpr uint32_t kBmpBare = 0x2000;     // only the picture and a shadow, to whose size the window shrinks
constexpr uint32_t kBmpInert = 0x4000;    // only the picture's own pixels, deaf to the mouse
constexpr uint32_t kBmpGrouped = 0x8000;  // a press lets the others of its group up

enum BmpButtonMessage : platform::MessageNumber {
    kBmpGetDown = platform::kWmUser,
    kBmpSetDown,                             // wParam
    kBmpSetCheck = platform::kWmUser + 200,  // this and the next do the same as the two above
    kBmpGetCheck = platform::kWmUser + 202,
    kBmpSetPicture = platform::kWmUser + 204,  // wParam: its number; lParam: one of those below
};
constexpr platform::LParam kBmpUpPicture = 0, kBmpDownPicture = 1, kBmpOwnPictures = 0x8000,
                           kBmpBothPictures = 0x10000;

// --- "custbutt". It tells its parent by kWmCommand without an id, and is checked only by its owner. ---
constexpr std::string_view kCustomButtonClass = "custbutt";
bool RegisterCustomButtonClass();

constexpr uint32_t kCustomClicksAtPress = 0x01, kCustomReportsMouse = 0x02;
enum CustomButtonNotice { kCustomClicked = 1, kCustomMouseDown, kCustomMouseMoved, kCustomMouseUp };

enum CustomButtonMessage : platform::MessageNumber {  // values in wParam
    kCustomSetNumber = platform::kWmUser + 1,
    kCustomSetChecked,
    kCustomGetNumber,
    kCustomGetChecked,
    kCustomResetState,
    kCustomSetState,
    kCustomSetFont,  // a built-in one
    kCustomGetFont,
};

}  // namespace player
