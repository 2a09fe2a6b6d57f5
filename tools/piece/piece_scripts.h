// Scripts of pieces, compiled by the player's own compiler. While it compiles, the piece being made is the script host;
// afterwards there is none.
#pragma once

#include "tools/piece/piece_maker.h"

namespace piece {

platform::Result<CompiledScript, std::string> CompileScript(const PieceNames& names, player::NodeId icon,
                                                            std::string_view source, bool expression);

}  // namespace piece
