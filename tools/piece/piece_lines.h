// For those who teach the piece maker a new kind of line. Its reader is a function in a file of its own and one row
// in the table of piece_lines.cpp: the line's first word, where it may stand, the function. The lines indented below
// it are the reader's too. Plain settings, items and expressions need no reader: their rows give them their words.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "tools/piece/piece_data.h"
#include "tools/piece/piece_maker.h"
#include "tools/piece/piece_model.h"
#include "tools/piece/stored_names.h"
#include "tools/piece/text_styles.h"

namespace piece {

// One line's words. Asking for what isn't there is a mistake of the text.
class Statement {
 public:
    explicit Statement(const Line& line) : line_(line), tokens_(ParseTokens(line)) {}

    bool empty() const { return tokens_.empty(); }
    size_t size() const { return tokens_.size(); }
    const Line& line() const { return line_; }
    std::string_view Word() const { return tokens_[0].text; }
    bool Is(std::string_view word) const { return Is(0, word); }
    bool Is(size_t n, std::string_view word) const {
        return n < tokens_.size() && tokens_[n].kind == Token::Kind::kWord && tokens_[n].text == word;
    }
    const std::string& Name(size_t n) const { return Need(n, Token::Kind::kText, "a text in quotes").text; }
    uint16_t Number(size_t n) const {
        return static_cast<uint16_t>(Need(n, Token::Kind::kNumber, "a number").number);
    }
    const Token& At(size_t n) const;
    [[noreturn]] void Fail(const std::string& text) const { throw TextError{line_.number, text}; }

 private:
    const Token& Need(size_t n, Token::Kind kind, const std::string& what) const;

    const Line& line_;
    std::vector<Token> tokens_;
};

// The piece being made. When lines are read, all icons, variables and named records have their numbers.
struct Making {
    const MakeOptions& options;
    Piece piece = {};
    DataNames names = {};
    PieceNames scriptNames = {};
    StyleSheet textStyles = {};

    // Gives its number. A type that a file has once gets its word in the node table.
    uint16_t AddRecord(int16_t type, player::Bytes bytes);
    void SetProperty(Icon& icon, uint16_t id, uint16_t selector, uint16_t value);
    template <class Value>
    void Set(Icon& icon, player::IconSetting<Value> setting, std::type_identity_t<Value> value) {
        SetProperty(icon, setting.id, setting.selector, static_cast<uint16_t>(value));
    }
    CompiledScript Compile(const Statement& statement, const Icon& icon, std::string_view source,
                           bool expression);
    uint8_t ParentType(const Icon& icon) const;
};

void SetItem(const Statement& statement, Icon& icon, uint16_t item, const player::Bytes& data);
void SetRecordList(const Statement& statement, Icon& icon, const std::vector<uint16_t>& records);
void SetCode(const Statement& statement, Icon& icon, uint16_t item, const CompiledScript& script);

// Lines at the left edge, which stand for the file as a whole, are read first and get the root icon.
constexpr Owners kAtLeftEdge = 1U << 30;

// Fails for a word that nothing knows at that place.
void ReadLine(const Statement& statement, Owners place, Icon& icon, Making& making);

}  // namespace piece
