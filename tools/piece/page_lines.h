// Links and what searches need, in a piece's text.
//
//     links                                  # navigate icons that belong to styles, not to the flowline
//         navigate "Home"
//             target = icon "Contents"       # or: destination = next; `calls`, `find_text = "..."` and so on
//     style "home" underline hot click link "Home"
//     style "hot" underline hot click
//
//     display "Contents"
//         text 20,20 380,200                 # a tag may give its words a link of their own
//             <hot: "Cats">Cats<>, <hot: next>on<>, <hot: calls "Glossary">a word<>, <hot: calculated "last">back<>
//         word_index                         # of the texts above it
//         keywords "start" "table of contents"
//
// A tag's link is a page's title or a destination, with the words of a navigate icon's switches before it. Behind
// `calculated` and `find` stands an expression in quotes.
#pragma once

#include "player/text/editing/text_edit.h"
#include "tools/piece/piece_lines.h"

namespace piece {

void ReadKeywords(const Statement& statement, Icon& icon, Making& making);
void ReadWordIndex(const Statement& statement, Icon& icon, Making& making);

// For the words of a tag behind its colon.
std::vector<player::TextSpan> LinkSpans(const Statement& statement, const std::string& words, int start,
                                        Icon& icon, Making& making);

player::Bytes EncodeWordIndex(std::string_view text);

// --- For the viewer ---
// The words behind the colon, for a link that starts here; a page is named by its number. Empty without one.
std::string LinkWords(const player::TextEditState& text, int start);
void PrintSearchData(player::NodeId icon);  // its keywords and its word index

}  // namespace piece
