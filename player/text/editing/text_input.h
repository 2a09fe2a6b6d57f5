// What a learner does to a text that is open for editing: typing, keys, the pointer and the clipboard. Each operation
// leaves the text laid out, the caret's line in view and the caret in its place. There is one caret, in the
// presentation's window; it belongs to the active text that was last worked on.
#pragma once

#include "player/text/editing/text_edit.h"

namespace player {

void TextEditActivate(TextEditState& state, bool active);
void TextEditSelect(TextEditState& state, int from, int to);  // in any order; cut to the text
int TextEditFixedEnd(const TextEditState& state);  // of the selection; keys with Shift move the other

// False for control characters but tab and return.
bool TextEditTypeChar(TextEditState& state, uint8_t character);
// Backspace, Delete, the arrows, Home, End and the page keys; true when the text changed.
bool TextEditKey(TextEditState& state, int virtualKey, bool shift = false, bool control = false);

void TextEditClick(TextEditState& state, Point point, bool extend, bool byWords);
void TextEditDrag(TextEditState& state, Point point);

void TextEditCopy(const TextEditState& state);
void TextEditPaste(TextEditState& state);

// After the text was moved, scrolled or changed from outside.
void PlaceTextCaret(const TextEditState& state);
void RemoveTextCaret(const TextEditState& state);  // if it is this text's

// The pointer hides while the learner types; whoever keeps its shape wants to know.
void SetTypingListener(void (*cursorReset)());

}  // namespace player
