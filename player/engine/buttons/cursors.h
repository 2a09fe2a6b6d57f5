// The pointer's shapes as pieces number them: 0 to 6 are built in, 51 and up are items 1 and up of a file's record of
// cursors. The piece's cursor is the one that its scripts chose; it shows wherever nothing asks for another
// (cursor_areas.h). Stored, a cursor is a word without meaning, which an item may also leave out, and then
//
//     i16 hot spot x, y, i16 width, height, 2 bytes, the AND mask, the XOR mask; rows of width / 8 bytes from the top
#pragma once

#include <cstdint>

#include "player/store/records/record_id.h"

namespace player {

constexpr int kNoCursorOfItsOwn = 0, kWaitCursorNumber = 5;  // the hourglass
constexpr int kNoCursorAsked = -1, kKeepsShownCursor = -2;   // what objects may answer
constexpr uint16_t kLastPlainCursor = 50;                    // those of files follow

struct CursorRef {
    bool isCustom = false;
    int16_t number = kNoCursorOfItsOwn;
    uint16_t slot = 0;  // of a custom one
    friend bool operator==(const CursorRef&, const CursorRef&) = default;
};
CursorRef MakeCursorRef(uint16_t slot, int number);
int16_t PackCursorRef(CursorRef cursor);  // its number for pieces
CursorRef CursorRefOfIcon(NodeId icon);   // of a hot spot, hot object or button

// --- Showing one. A number that names none leaves the pointer as it is. ---
int SetCursorById(int number);  // built in, or a resource of the machine; gives the number of the one before
void ShowCursorRef(CursorRef cursor);
CursorRef CurrentCursorRef();

// --- The piece's ---
CursorRef GetPieceCursor();
void RestorePieceCursor();  // or hides the pointer, while a script wants that
void ResetPieceCursor();    // to the arrow, for a new run

void StartCursors();  // start-up: loading with each file, and the functions of scripts

}  // namespace player
