// Styled text in a piece's text. Styles are named at the left edge; each begins as "default" is at that point (Arial of
// 12 points, unless a style of that name says otherwise), which also serves texts and buttons that name none.
//
//     style "body" font "Times New Roman" size 14 color navy justified indent 10 first 20 tabs 100 -200
//     style "title" like "body" size 24 bold center
//     style "price" decimals 2 thousands
//     style "word" like "body" underline hot click highlights cursor 6
//
//     display "Page"
//         text 20,20 380,50 style "title" "One line"
//         text 20,60 380,200 style "body" ink opaque ground yellow scrolls
//             Each line is a paragraph, unless it ends with a backslash. <word>This<> is in another style.
//             You have {score * 10} points.\tEscapes are \t, \r, \<, \{ and \\.
//     interaction "Ask"
//         field_style "body"                       # of its entry field; `ink` and `ground` as for texts
//
// More words for styles: italic, superscript, subscript, plain (none of those), left, right, `right_indent N`,
// `format N` (number_format.h), `hot double`, `hot rollover`, `link "NAVIGATE ICON"`. A negative tab is a decimal one. A
// paragraph takes alignment, indents and tabs from the style of its first character.
//
// More words for texts: `spacing N` (pixels between lines), `half_lines N` (2 is single spacing), smooth, framed. Their
// ink is transparent unless told. The bottom of the rectangle matters only to one that scrolls: the player lays them out.
#pragma once

#include "tools/piece/piece_lines.h"

namespace piece {

void ReadTextStyle(const Statement& statement, Icon& icon, Making& making);
void ReadText(const Statement& statement, Icon& icon, Making& making);
void ReadFieldStyle(const Statement& statement, Icon& icon, Making& making);
// Gives the item that holds its code.
uint16_t AddTextExpression(const Statement& statement, std::string_view source, Icon& icon, Making& making);

// --- For the viewer, in the same words; styles go by their numbers and expressions by their items ---
bool PrintTextStyles(uint32_t record, std::span<const uint8_t> bytes, int indent);
bool PrintStyledText(uint32_t owner, std::span<const uint8_t> bytes, int indent);

}  // namespace piece
