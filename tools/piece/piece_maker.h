// The piece maker turns a text into a packaged piece or library. Tests and samples are written in this form:
//
//     piece "Demo"                          # or: library "Shared"
//         item 21 = i16 0 0 400 300         # data of the root icon: here the window's rectangle
//         property 0x200 0x308 = 1          # a setting of it, by property id and spec
//
//     variable score = 5                    # or a real, a "text", list "[1, 2]", symbol "red"; 0 without a value
//     data "square" = hex 01 02 03 04       # bytes to use by name further down
//     record "tune" type 53 = file "A.BMP"  # a record of the file; its number stands where a number may stand
//
//     display "Picture"                     # an icon: its type and title; icons of its own are indented below
//         picture = data "square"
//     interaction "Ask"
//         calculation "Yes" kind 7          # kind: what the icon is to the one above, here a button's response
//             script                        # statements; compiled for the player
//                 score := score + 1
//     framework "Book"
//         list 3                            # the icons of its entry; list 4 those of its exit
//             display "Frame"
//         display "Page 1"
//     wait "A moment"
//         expression 1007 = "0.5"           # a compiled property
//     display "Logo"
//         link "SHARED.Q6E" 7 "Logo"        # lives in a library: its file, the icon's number and its name there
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
