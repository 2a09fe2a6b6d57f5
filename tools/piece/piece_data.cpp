/*
 * Turns what follows the first "=" of a line, and the lines nested below it, into bytes or into a
 * single number. The constructor flattens all of it into one run of tokens, and next_ walks
 * through them once. Data lets words choose a width or bring in bytes from elsewhere, and writes
 * the other tokens in the width last chosen. Mistakes are thrown as TextError with the number of
 * the outer line, even if the token came from a nested one.
 */
#include "tools/piece/piece_data.h"

#include <algorithm>
#include <charconv>

namespace piece {
namespace {

using player::Bytes;
using player::ByteWriter;

class DataParser {
 public:
    DataParser(const Line& line, const DataNames& names) : line_(line), names_(names) {
        std::vector<Token> tokens = ParseTokens(line);
        auto sign = std::ranges::find(tokens, Token::Kind::kSign, &Token::kind);
        if (sign == tokens.end()) Fail("'=' and data are missing");
        tokens_.assign(sign + 1, tokens.end());
        AddBlock(line.block);
    }

    // The width holds until another replaces it, across line ends too: "u8 1 2 u16 3" gives 1 + 1
    // + 2 = 4 bytes.
    Bytes Data() {
        std::string width;
        while (next_ < tokens_.size()) {
            if (tokens_[next_].kind == Token::Kind::kWord && TakeWord(width)) continue;
            Write(width);
        }
        return writer_.Take();
    }

    uint32_t Number() {
        if (tokens_.empty()) Fail("a number is missing");
        return static_cast<uint32_t>(TakeNumber());
    }

 private:
    [[noreturn]] void Fail(const std::string& text) const { throw TextError{line_.number, text}; }

    // Goes depth first, so the tokens keep the order in which the text shows them.
    void AddBlock(const std::vector<Line>& block) {
        for (const Line& line : block) {
            std::vector<Token> tokens = ParseTokens(line);
            tokens_.insert(tokens_.end(), tokens.begin(), tokens.end());
            AddBlock(line.block);
        }
    }

    const std::string& TakeName() {
        if (next_ >= tokens_.size() || tokens_[next_].kind != Token::Kind::kText)
            Fail("a name in quotes is missing");
        return tokens_[next_++].text;
    }

    template <class Value>
    const Value& Find(const std::map<std::string, Value>& values, const char* what) {
        const std::string& name = TakeName();
        auto found = values.find(name);
        if (found == values.end()) Fail(std::string("there is no ") + what + " \"" + name + '"');
        return found->second;
    }

    // A width, or data from elsewhere. False for a word that stands for a number.
    bool TakeWord(std::string& width) {
        const std::string& word = tokens_[next_].text;
        // Under "hex" a word such as "ff" is data. None of the words handled below consists of
        // hexadecimal digits alone, so none is mistaken for data here.
        if (width == "hex" && word.find_first_not_of("0123456789abcdefABCDEF") == std::string::npos)
            return false;
        // These stay unconsumed, because TakeNumber needs to see the word before it takes the name
        // behind it.
        if (word == "icon" || word == "record") return false;
        ++next_;
        // "data" and "file" leave the width as it was, so numbers behind them go on in the old
        // one.
        if (word == "data") {
            writer_.Raw(Find(names_.data, "data"));
        } else if (word == "file") {
            const std::string& name = TakeName();
            std::optional<Bytes> bytes = names_.readFile ? names_.readFile(name) : std::nullopt;
            if (!bytes) Fail("cannot read " + name);
            writer_.Raw(*bytes);
        } else {
            constexpr std::string_view kWidths[] = {"u8",   "u16",  "u32",   "i16", "i32",
                                                    "real", "text", "chars", "hex", "zeros"};
            if (std::ranges::find(kWidths, word) == std::end(kWidths)) Fail("what is \"" + word + "\"?");
            width = word;
        }
        return true;
    }

    // The caller makes sure that a token is left: Data by its loop, Number by its check for an
    // empty list.
    int64_t TakeNumber() {
        const Token& token = tokens_[next_++];
        if (token.kind == Token::Kind::kNumber) return token.number;
        if (token.text == "icon") return Find(names_.icons, "icon");
        if (token.text == "record") return Find(names_.records, "record");
        Fail("a number is missing at \"" + token.text + '"');
    }

    void Write(const std::string& width) {
        const Token& token = tokens_[next_];
        if (width == "text") {
            writer_.ZeroEnded(TakeName());
        } else if (width == "chars") {
            writer_.Text(TakeName());
        } else if (width == "real") {
            if (token.kind != Token::Kind::kReal && token.kind != Token::Kind::kNumber)
                Fail("a number is missing");
            writer_.F64(tokens_[next_++].real);
        } else if (width == "hex") {
            WriteHex(tokens_[next_++].text);
        } else if (width == "zeros") {
            // A negative count writes nothing, and a count above 0xFFFFFF is cut to that.
            writer_.Zeros(static_cast<size_t>(std::clamp<int64_t>(TakeNumber(), 0, 0xFFFFFF)));
        } else if (width == "u8") {
            writer_.U8(static_cast<uint8_t>(TakeNumber()));
        } else if (width == "u16" || width == "i16") {
            // Signed and unsigned share a branch because the cast keeps the low 16 bits: -1 is
            // written as 0xFFFF.
            writer_.U16(static_cast<uint16_t>(TakeNumber()));
        } else if (width == "u32" || width == "i32") {
            writer_.U32(static_cast<uint32_t>(TakeNumber()));
        } else {
            Fail("data begin with their width: u8, u16, u32, i16, i32, real, text, chars, hex or zeros");
        }
    }

    void WriteHex(const std::string& digits) {
        // Pairs are taken from the left, and an odd last digit makes a byte of its own: "abc"
        // gives 0xAB and 0x0C.
        for (size_t at = 0; at < digits.size(); at += 2) {
            uint8_t byte = 0;
            const char* end = digits.data() + std::min(at + 2, digits.size());
            if (std::from_chars(digits.data() + at, end, byte, 16).ptr != end)
                Fail("no hexadecimal digits: " + digits);
            writer_.U8(byte);
        }
    }

    const Line& line_;
    const DataNames& names_;
    std::vector<Token> tokens_;
    size_t next_ = 0;
    ByteWriter writer_;
};

}  // namespace

Bytes ParseData(const Line& line, const DataNames& names) { return DataParser(line, names).Data(); }
uint32_t ParseNumber(const Line& line, const DataNames& names) { return DataParser(line, names).Number(); }

}  // namespace piece
