// The text form of pieces: lines that hold further lines indented below them, and on each line words, numbers and
// texts in quotes. What the words mean is the piece maker's affair (piece_maker.h).
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace piece {

// A mistake in a piece's text.
struct TextError {
    int line = 0;
    std::string text;
};

struct Line {
    int number = 0;
    int indent = 0;
    std::string text;  // without its indentation
    std::vector<Line> block;
};

struct Token {
    enum class Kind { kWord, kNumber, kReal, kText, kSign };
    Kind kind = Kind::kWord;
    std::string text;  // of texts without quotes, as the piece will hold them
    int64_t number = 0;
    double real = 0;
};

std::vector<Line> ParseLines(std::string_view text);

// Throws a TextError for a text without its closing quote. '#' begins a comment.
std::vector<Token> ParseTokens(const Line& line);

// The lines below a line as one text, as scripts need them: indented among themselves, lines ended by returns.
std::string BlockText(const Line& line);

}  // namespace piece
