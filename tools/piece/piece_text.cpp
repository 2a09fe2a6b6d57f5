/*
 * Turns the text of a piece into a tree of lines, and single lines into tokens. ParseLines
 * measures the indentation of each line and TakeBlock nests them by it; ParseTokens is then called
 * for one line at a time, while BlockText joins a nested block into one text again for scripts.
 */
#include "tools/piece/piece_text.h"

#include <algorithm>
#include <cctype>
#include <charconv>

#include "platform/system/codepage.h"

namespace piece {
namespace {

struct Source {
    std::vector<Line> lines;
    size_t next = 0;
};

// Each line takes the lines indented deeper than itself, and `next` is shared by all levels so
// that no line is taken twice. Indents 0, 4, 8, 4 give the first line a block of two, the first of
// which holds the 8. Uneven indents such as 0, 8, 4 make the 8 and the 4 neighbours in one block.
std::vector<Line> TakeBlock(Source& source, int indent) {
    std::vector<Line> block;
    while (source.next < source.lines.size() && source.lines[source.next].indent >= indent) {
        Line line = std::move(source.lines[source.next++]);
        line.block = TakeBlock(source, line.indent + 1);
        block.push_back(std::move(line));
    }
    return block;
}

// `indent` is the smallest in the outermost block, so the difference is never negative. Lines at 8
// and 12 come out with 0 and 4 spaces.
void AppendLines(const std::vector<Line>& lines, int indent, std::string& text) {
    for (const Line& line : lines) {
        if (!text.empty()) text += '\r';
        text.append(static_cast<size_t>(line.indent - indent), ' ');
        text += platform::AnsiFromUtf8(line.text);
        AppendLines(line.block, indent, text);
    }
}

// Expects `at` on the opening quote and leaves it behind the closing one. A backslash before any
// character other than r, n or t stands for that character, which is how a quote gets into a text.
Token ParseText(const Line& line, size_t& at) {
    Token token{Token::Kind::kText, {}, 0, 0};
    for (++at; at < line.text.size() && line.text[at] != '"'; ++at) {
        char character = line.text[at];
        if (character == '\\' && at + 1 < line.text.size()) {
            character = line.text[++at];
            if (character == 'r') character = '\r';
            if (character == 'n') character = '\n';
            if (character == 't') character = '\t';
        }
        token.text += character;
    }
    if (at >= line.text.size()) throw TextError{line.number, "the closing quote is missing"};
    ++at;
    // Converted as a whole, since the loop adds single bytes and a UTF-8 character may have
    // several.
    token.text = platform::AnsiFromUtf8(token.text);
    return token;
}

// The word must not be empty. Sign and "0x" are skipped by hand because from_chars takes no such
// prefix: "-0x10" is read as 16, then negated. An integer counts only if it reaches the end of the
// word, so "1.5" goes on to the second attempt, as does an integer too large for 64 bits. `number`
// may hold a partial result then; `kind` tells which field to use.
Token ParseWord(std::string word) {
    Token token{Token::Kind::kWord, std::move(word), 0, 0};
    const std::string& text = token.text;
    const char* end = text.data() + text.size();
    bool negative = text[0] == '-';
    bool hexadecimal = text.compare(negative ? 1 : 0, 2, "0x") == 0;
    const char* digits = text.data() + (negative ? 1 : 0) + (hexadecimal ? 2 : 0);
    auto integer = std::from_chars(digits, end, token.number, hexadecimal ? 16 : 10);
    if (integer.ec == std::errc() && integer.ptr == end) {
        token.kind = Token::Kind::kNumber;
        if (negative) token.number = -token.number;
        token.real = static_cast<double>(token.number);
    } else if (auto real = std::from_chars(text.data(), end, token.real);
               real.ec == std::errc() && real.ptr == end) {
        token.kind = Token::Kind::kReal;
    }
    return token;
}

}  // namespace

std::vector<Line> ParseLines(std::string_view text) {
    if (text.starts_with("\xEF\xBB\xBF")) text.remove_prefix(3);  // some editors begin every text with it
    Source source;
    int number = 0;
    while (!text.empty()) {
        size_t end = std::min(text.find('\n'), text.size());
        std::string_view line = text.substr(0, end);
        // The last line may lack its '\n', hence both uses of min. Blank lines are counted but not
        // kept, so line numbers in errors stay right.
        text.remove_prefix(std::min(end + 1, text.size()));
        ++number;
        int indent = 0;
        while (!line.empty() && (line[0] == ' ' || line[0] == '\t')) {
            // A tab counts as four columns wherever it stands; it doesn't advance to a tab stop.
            indent += line[0] == '\t' ? 4 : 1;
            line.remove_prefix(1);
        }
        while (!line.empty() && std::isspace(static_cast<unsigned char>(line.back()))) line.remove_suffix(1);
        if (!line.empty()) source.lines.push_back({number, indent, std::string(line), {}});
    }
    return TakeBlock(source, 0);
}

std::vector<Token> ParseTokens(const Line& line) {
    std::vector<Token> tokens;
    size_t at = 0;
    while (at < line.text.size()) {
        char character = line.text[at];
        if (character == '#') break;
        // Commas only separate, so "10,10" gives two numbers. '=' is a token of its own even
        // without spaces: "a=5" gives three.
        if (std::isspace(static_cast<unsigned char>(character)) || character == ',') {
            ++at;
        } else if (character == '"') {
            tokens.push_back(ParseText(line, at));
        } else if (character == '=') {
            tokens.push_back({Token::Kind::kSign, "=", 0, 0});
            ++at;
        } else {
            size_t end = std::min(line.text.find_first_of(" \t=,\"#", at), line.text.size());
            tokens.push_back(ParseWord(line.text.substr(at, end - at)));
            at = end;
        }
    }
    return tokens;
}

std::string BlockText(const Line& line) {
    std::string text;
    if (line.block.empty()) return text;
    // The first line of a block need not be the least indented, so the smallest indent is looked
    // up.
    AppendLines(line.block, std::ranges::min(line.block, {}, &Line::indent).indent, text);
    return text;
}

}  // namespace piece
