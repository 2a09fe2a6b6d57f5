// The parser: from a token stream to the finished block of code. Binary operators, lowest first:
//
//     :=                 to the right; is itself an expression
//     & |                with jumps past what need not be worked out
//     = <> < > <= >=     also x > 1 & < 10, which compares x twice
//     ^   + -   * /   **   to the left
//     + - ~              at most one before an operand
#pragma once

#include "player/script/language/tokenizer.h"

namespace player {

ScriptError ExprParse(NodeId icon, const TokenizedSource& source, SourceKind kind, bool inCalculation,
                      Bytes& block, SourcePart& part);

}  // namespace player
