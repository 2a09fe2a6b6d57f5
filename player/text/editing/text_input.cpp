/*
 * Turns typing, keys, pointer and clipboard into a new selection and changed characters. Offsets
 * come first; whatever needs lines or caret places waits until the layout is up to date, since
 * those are read from the laid-out lines. Edits end in FinishEdit and key moves in ShowPlace,
 * which scroll to the caret and place it; clicks and drags end in TextEditSelect, which notes the
 * old and new selection for redrawing. `anchor` ties the calls together: a click, key or edit sets
 * it, and the next drag or Shift key goes by it. The caret's owner and the typing listener are
 * shared by all texts.
 */
#include "player/text/editing/text_input.h"

#include <algorithm>
#include <utility>

#include "platform/windows/clipboard.h"
#include "platform/windows/cursors.h"
#include "platform/windows/messages.h"
#include "platform/windows/windows.h"
#include "player/core/str.h"
#include "player/display/objects/screen_pass.h"
#include "player/text/editing/text_layout.h"
#include "player/text/editing/text_scroll.h"
#include "player/text/editing/word_breaks.h"

namespace player {

using namespace platform;

namespace {

// A text that takes the caret over overwrites this, so the former owner's RemoveTextCaret then
// leaves the new caret alone.
const TextEditState* caretOwner = nullptr;  // only ever compared
void (*typingListener)() = nullptr;

void HidePointer() {
    if (typingListener) typingListener();
    SetCursor(nullptr);
}

// A text that is too long shows its beginning and can still be shortened.
void Settle(TextEditState& state) { static_cast<void>(LayoutTextEdit(state)); }

// Layout comes first because the caret's line is read from it; the caret comes last because
// scrolling may move the lines.
void ShowPlace(TextEditState& state, int position) {
    Settle(state);
    TextScrollToLine(state,
                     TextLineAtHeight(state, TextCaretRect(state, {position, state.caretAtLineEnd}).top));
    PlaceTextCaret(state);
}

// Puts the anchor on the selection as the edit left it, so that the next Shift key or drag doesn't
// start from an offset of the old text.
void FinishEdit(TextEditState& state) {
    state.caretAtLineEnd = false;
    state.anchor = state.selection;
    ShowPlace(state, state.selection.start);
}

int Previous(const TextEditState& state, int position) {
    return static_cast<int>(StrPrevChar(state.text, position));
}
// At the end of the text it stays put, as there is no character whose length could be read.
int Next(const TextEditState& state, int position) {
    return position < state.length() ? position + TextCharLength(state.text, position) : position;
}
int WordStart(const TextEditState& state, int position) {
    return TextEditWordBoundary(state.text, position, WordSide::kStart);
}
int WordEnd(const TextEditState& state, int position) {
    return TextEditWordBoundary(state.text, position, WordSide::kEnd);
}

// Passes spaces, tabs and returns first, so that a caret right behind a gap finds the word before
// the gap. From 4 in "one two" it steps back to 3 and seeks the word start from the "e" at 2.
int PreviousWord(const TextEditState& state, int position) {
    while (position > 0 && static_cast<uint8_t>(state.text[position - 1]) <= ' ') --position;
    return WordStart(state, Previous(state, position));
}

int NextWord(const TextEditState& state, int position) {
    int target = WordEnd(state, WordStart(state, WordEnd(state, position)));
    // Without progress from the word boundaries it goes to the end of the text.
    return target > position ? target : state.length();
}

CaretPlace KeyTarget(TextEditState& state, int key, int from, bool control) {
    Rect caret = TextCaretRect(state, {from, state.caretAtLineEnd});
    int line = TextLineAtHeight(state, caret.top);
    TextRange range = TextLineRange(state, line);
    switch (key) {
        case kVkPrior:
        case kVkNext: return {TextScrollPage(state, key == kVkPrior ? -1 : 1)};
        case kVkHome: return {control ? 0 : range.start};
        case kVkEnd:
            // A line's range takes in its closing return, and behind that the caret would be on
            // the next line, so End stops one character earlier. The last line goes to the end of
            // the text.
            return {control || line + 1 == state.lineCount() ? state.length() : Previous(state, range.end)};
        case kVkLeft: return {control ? PreviousWord(state, from) : Previous(state, from)};
        case kVkRight: return {control ? NextWord(state, from) : Next(state, from)};
        default:
            // The caret's x is carried over, not its offset in the line. Up on the first line and
            // Down on the last keep the line.
            line = std::clamp(line + (key == kVkUp ? -1 : 1), 0, state.lineCount() - 1);
            return TextNearestPlace(state, {caret.left, state.lines[line].top});
    }
}

// Without Shift a forward key starts from the selection's end and a backward key from its start;
// with Shift the end opposite the fixed one moves. With 3 to 8 selected and 3 fixed, Shift+Right
// gives 3 to 9, while plain Right closes the selection at 8 and plain Left at 3.
void Navigate(TextEditState& state, int key, bool shift, bool control) {
    auto [start, end] = state.selection;
    bool forwards = key == kVkNext || key == kVkEnd || key == kVkRight || key == kVkDown;
    int fixed = TextEditFixedEnd(state);
    bool movesEnd = shift ? fixed == start : forwards;
    bool leavesSelection = start != end && !shift && !control && (key == kVkLeft || key == kVkRight);
    CaretPlace target = leavesSelection ? CaretPlace{forwards ? end : start}
                                        : KeyTarget(state, key, movesEnd ? end : start, control);
    if (!shift) fixed = target.position;
    state.anchor = {fixed, fixed};
    // Set after KeyTarget, which needs the old value to find the caret's line, and before
    // TextEditSelect, which places the caret by the new one.
    state.caretAtLineEnd = target.atLineEnd;
    TextEditSelect(state, fixed, target.position);
    ShowPlace(state, target.position);
}

// Without a selection it first selects the character next to the caret, then both cases delete
// alike. Backspace at the start and Delete at the end find none and give false.
bool Delete(TextEditState& state, int key) {
    TextRange& selection = state.selection;
    if (selection.empty() && key == kVkBack) {
        selection.start = Previous(state, selection.start);
    } else if (selection.empty()) {
        selection.end = Next(state, selection.end);
    }
    bool deletes = !selection.empty();
    TextEditDeleteSelection(state);
    FinishEdit(state);
    return deletes;
}

}  // namespace

void TextEditActivate(TextEditState& state, bool active) {
    // Has to come before Settle, or line heights kept from the other platform would stay.
    if (active && std::exchange(state.foreign, false)) InvalidateTextLayout(state);
    Settle(state);
    if (std::exchange(state.active, active) != active) {
        NoteTextChanged(state, state.antialiased ? TextRange{0, state.length()} : state.selection);
        EnableInputMethod(active);
    }
    PlaceTextCaret(state);
}

void TextEditSelect(TextEditState& state, int from, int to) {
    TextRange old = state.selection;
    state.selection = {std::clamp(std::min(from, to), 0, state.length()),
                       std::clamp(std::max(from, to), 0, state.length())};
    // A closed text shows no selection, so the range is kept without layout or redrawing.
    if (!state.active) return;
    Settle(state);
    if (state.selection != old) {
        NoteTextChanged(state, old);
        NoteTextChanged(state, state.selection);
    }
    PlaceTextCaret(state);
}

int TextEditFixedEnd(const TextEditState& state) {
    auto [start, end] = state.selection;
    // With the anchor at 4 to 7 and 1 to 7 selected, the start has moved, so 7 is fixed; with 4 to
    // 9 selected it is 4.
    return state.anchor.start != start && state.anchor.end == end ? end : start;
}

bool TextEditTypeChar(TextEditState& state, uint8_t character) {
    constexpr uint8_t kRubout = 127;
    if ((character < ' ' && character != '\t' && character != '\r') || character == kRubout) return false;
    HidePointer();
    std::string typed(1, static_cast<char>(character));
    // The first byte of a double-byte character waits in `leadByte` while the selection is
    // replaced with nothing; the next byte goes in joined to it, without being asked whether it
    // could lead itself.
    if (char lead = std::exchange(state.leadByte, 0)) {
        typed.insert(typed.begin(), lead);
    } else if (IsLeadByte(character)) {
        state.leadByte = typed.front();
        typed.clear();
    }
    TextEditReplaceSelection(state, typed);
    FinishEdit(state);
    return true;
}

bool TextEditKey(TextEditState& state, int virtualKey, bool shift, bool control) {
    bool deletes = virtualKey == kVkBack || virtualKey == kVkDelete;
    bool turnsPage = virtualKey == kVkPrior || virtualKey == kVkNext;
    // The key codes from End to Down are consecutive: End, Home, Left, Up, Right, Down.
    bool moves = (virtualKey >= kVkEnd && virtualKey <= kVkDown) || (turnsPage && state.Scrolls());
    if (!deletes && !moves) return false;
    HidePointer();
    if (deletes) return Delete(state, virtualKey);
    Settle(state);
    Navigate(state, virtualKey, shift, control);
    return false;
}

void TextEditClick(TextEditState& state, Point point, bool extend, bool byWords) {
    Settle(state);
    CaretPlace hit = TextNearestPlace(state, point);
    state.wordMode = byWords;
    state.caretAtLineEnd = hit.atLineEnd;
    TextRange range = {hit.position, hit.position};
    if (byWords) range = {WordStart(state, hit.position), WordEnd(state, hit.position)};
    auto [start, end] = state.selection;
    // Extending moves the nearer end and fixes the other. With 10 to 20 selected the middle is 15:
    // a click at 17 gives 10 to 17, one at 12 gives 12 to 20.
    if (!extend) {
        state.anchor = range;
    } else if (hit.position > (start + end) / 2) {
        range.start = start;
        state.anchor = {start, start};
    } else {
        range.end = end;
        state.anchor = {end, end};
    }
    TextEditSelect(state, range.start, range.end);
}

void TextEditDrag(TextEditState& state, Point point) {
    Settle(state);
    int hit = TextNearestPlace(state, point).position;
    // Follows the hit test because scrolling moves the lines, and the point belongs to what was
    // under the pointer before.
    TextScrollToLine(state, TextLineAtHeight(state, point.y));
    if (state.wordMode) hit = hit < state.anchor.start ? WordStart(state, hit) : WordEnd(state, hit);
    // The anchor stays inside the selection whichever way the pointer goes. After a double click
    // on 4 to 7, a drag to 12 selects from 4, a drag to 2 up to 7.
    TextEditSelect(state, std::min(hit, state.anchor.start), std::max(hit, state.anchor.end));
}

void TextEditCopy(const TextEditState& state) {
    if (!state.selection.empty()) SetClipboardText(StrCrToCrLf(TextEditRange(state, state.selection)));
}

void TextEditPaste(TextEditState& state) {
    TextEditReplaceSelection(state, StrCrLfToCr(GetClipboardText().value_or("")));
    FinishEdit(state);
}

void PlaceTextCaret(const TextEditState& state) {
    // Taken away first, so that each early return below leaves this text without a caret.
    RemoveTextCaret(state);
    if (!state.active || !state.selection.empty()) return;
    // A line that is partly scrolled out gets a shorter caret, one wholly outside none.
    Rect caret = Intersect(TextCaretRect(state, {state.selection.start, state.caretAtLineEnd}),
                           TextVisibleRect(state));
    WindowId window = ScreenWindow();
    const bool hasKeyboard = window != kNoWindow && window == GetActiveWindow();  // and no dialog has it
    if (caret.empty() || !hasKeyboard) return;
    CreateCaret(window, caret.width(), caret.height());
    SetCaretPos(caret.origin() - ScreenGetScrollOrigin());
    ShowCaret(window);
    caretOwner = &state;
}

void RemoveTextCaret(const TextEditState& state) {
    if (caretOwner != &state) return;
    caretOwner = nullptr;
    DestroyCaret(ScreenWindow());
}

void SetTypingListener(void (*cursorReset)()) { typingListener = cursorReset; }

}  // namespace player
