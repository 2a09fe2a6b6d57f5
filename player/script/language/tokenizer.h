// The tokenizer: source text to token stream (token.h), with names already turned into references. It also looks
// at the shape of statements: an "=" where a statement assigns becomes ":=", brackets must pair up, and a
// statement must begin with a variable or a function.
#pragma once

#include <vector>

#include "player/script/language/compiler.h"
#include "player/script/values/token.h"

namespace player {

// A token of the stream and where it stands in the source.
struct SourceToken {
    Token kind = Token::kEnd;
    uint32_t dataStart = 0;  // in the stream
    uint32_t dataLength = 0;
    SourcePart source;
};

struct TokenizedSource {
    Bytes stream;
    std::vector<SourceToken> tokens;  // with blanks; the last one is kEnd
    std::string_view TextOf(const SourceToken& token) const {
        return {reinterpret_cast<const char*>(stream.data()) + token.dataStart, token.dataLength};
    }
};

ScriptError ExprTokenize(NodeId icon, std::string_view text, SourceKind kind, SourceSeparators separators,
                         TokenizedSource& result, SourcePart& error);

}  // namespace player
