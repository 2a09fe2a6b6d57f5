// The piece maker turns a text into a packaged piece or library. Tests and samples are written in this form:
//
//     piece "Demo"                          # or: library "Shared"
//         resumes                           # a setting of the root icon that is on or off; also `= no`
//         size = own                        # one with named values; or a number
//         window = i16 0 0 400 300          # an item of its data
//
//     variable score = 5                    # or a real, a "text", list "[1, 2]", symbol "red"; 0 without a value
//     function "Sum" "LLL" library "A.UCD"  # an outside function: function_lines.h
//     data "square" = hex 01 02 03 04       # bytes to use by name further down
//     record "logo" type bitmap = file "A"  # a record of the file; its number stands where a number may stand
//
//     display "Picture"                     # an icon: its type and title; icons of its own are indented below
//         ellipse 10,10 110,60 fill red     # its picture: picture_lines.h; or as bytes, `picture = data "square"`
//         text 10,70 200,90 "Score {score}" # styled text and named styles: text_lines.h
//         transition = wipe_down            # transitions and paths: motion_lines.h; of plug-ins: transition_lines.h
//         image 10,90 60,140 linked "A.GIF" # images and sounds, linked or in the piece: media_lines.h
//     interaction "Ask"
//         calculation "Yes" button          # a response: its kind follows the title
//             area = 10 10 90 40
//             keys = "y|CtrlY"              # of a button, hot spot or menu item; of an interaction: its end keys
//             definition = 6                # its look: a built-in one, or one of the piece's own (button_lines.h)
//             branch = exit_interaction
//             script                        # statements; compiled for the player
//                 score := score + 1
//         keypress "n"                      # short for: map "n" keypress
//         target_area "Basket"              # `drop_object = "Ball"`; a hot object has `hot_objects = "A" "B"`
//         text_entry "cat|dog"              # typed into the interaction's `field = 20 100 220 120`
//     framework "Book"
//         list entry                        # the icons of its entry pane; there is `list exit` too
//             display "Frame"
//         display "Page 1"
//             keywords "start" "welcome"    # links, keywords and the word index: page_lines.h
//     movie "Blink"
//         frames 15                         # made of bitmaps: movie_lines.h
//     sprite "Dial"
//         asset "Tally"                     # sprites, and the responses to their events: sprite_lines.h
//     erase "Clear"
//         objects = "Picture" "Dial"
//     wait "A moment"
//         time = "0.5"                      # an expression; compiled too
//     display "Logo"
//         link "SHARED.Q6E" 7 "Logo"        # lives in a library: its file, the icon's number and its name there
//
// Authors mostly expect `erased = at_next_branch` of a response, whose feedback else goes the moment it has run, and
// `erased = on_exit` of an interaction, whose own picture else goes before its responses run. A keypress cannot be
// `perpetual`: it would never match. The `objects` of an erase icon name pictures; the button of the response "Notes" is
// `u16 icon "Notes" 1`, the menu of the interaction "Notes" `u16 icon "Notes" 7`.
//
// The words for settings, items, expressions and record types stand beside the player's constants, in
// icon_settings.inc, icon_items.inc and record_types.inc; those for the kinds of responses in stored_names.cpp.
// Numbers do too: `property 0x200 0x308 = 1`, `item 21 = ...`, `expression 1007 = "..."`, `kind 7`, `type 53`.
// Other kinds of lines are rows of the table in piece_lines.cpp.
//
// What the file as a whole does stands below "piece" too: `order big`, `packed`, `writable` (a table that can grow,
// as learners' records have it), `unhashed` (no hashes of titles), `word 2 = 1` (a word of the node table).
//
// Data are widths and values: u8 u16 u32 i16 i32 real, `text` with its zero, `chars` without, `hex`, `zeros N`,
// `file "NAME"`, `data "NAME"`; a number may be `icon "TITLE"` or `record "NAME"`. They go on in the lines below.
// A record of tagged items has `item N = ...` lines below it in place of data.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/system/result.h"
#include "player/core/bytes.h"
#include "player/store/records/record_id.h"
#include "tools/piece/piece_text.h"

namespace piece {

struct NamedIcon {
    player::NodeId icon = 0;
    std::string title;
};
// What scripts may name.
struct PieceNames {
    std::vector<std::string> variables;  // ids from 1
    std::vector<NamedIcon> icons;
    std::vector<std::string> functions;  // outside ones, ids from 1
};

struct CompiledScript {
    player::Bytes code;
    player::Bytes dependencies;  // for the item beside a property, empty when its value never changes
};
// The code of a script, or what is wrong with it.
using ScriptCompiler = std::function<platform::Result<CompiledScript, std::string>(
    const PieceNames& names, player::NodeId icon, std::string_view source, bool expression)>;

struct MakeOptions {
    ScriptCompiler compile;  // needed by pieces with scripts
    std::function<std::optional<player::Bytes>(const std::string&)> readFile;  // for `file "NAME"`
};

// The file's bytes. Reads them back and compares before it gives them out.
platform::Result<player::Bytes, TextError> MakePiece(std::string_view text, const MakeOptions& options = {});

}  // namespace piece
