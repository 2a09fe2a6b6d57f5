/*
 * Splits source text into tokens and writes them twice: as a list of SourceToken with their places
 * in the source, and as a byte stream. ExprTokenize drives a loop in which Scanner appends one
 * token and StatementChecker then judges it, so the checker sees tokens in source order and may
 * still turn the newest one from a comparison into an assignment. In the stream a plain token is
 * its kind byte, and a token with data is the kind byte, the data and the kind byte again. The
 * first error ends the loop and leaves in result what was scanned so far.
 */
#include "player/script/language/tokenizer.h"

#include <array>

#include "player/core/char_map.h"
#include "player/core/intl.h"
#include "player/core/str.h"
#include "player/script/language/function_table.h"
#include "player/script/language/names.h"
#include "player/script/values/symbols.h"

namespace player {

const std::string_view TokenTextTable[kTokenCount] = {
    "",     "(",    ")",    "*",  "/",    "+",   "-",  "=",    ">",     "<",    "<=",     ">=",
    "<>",   "&",    "|",    "~",  ":=",   "",    "",   "",     "FALSE", "TRUE", "!",      "\r\n",
    "",     "",     "!",    "!",  "",     "",    "",   "",     "!",     "",     "",       "^",
    "Test", "**",   "",     ":",  "ON",   "OFF", "if", "then", "else",  "end",  "repeat", "while",
    "exit", "next", "with", "to", "down", "[",   "]",  "in",
};

namespace {

constexpr size_t kLineLimit = 30000;
// Bytes of data in a single token, not a number of tokens.
constexpr size_t kTokenLimit = 30000;
constexpr size_t kTokenTextLimit = 410;  // of names with their icon titles
constexpr size_t kIntegerDigits = 9;     // longer whole numbers are reals
constexpr size_t kSymbolLimit = 255;
// The length of "repeat", the longest entry below. A longer keyword would not be found unless this
// grows with it.
constexpr size_t kKeywordLimit = 6;
constexpr size_t kMaxDepth = 15;  // open brackets

struct Keyword {
    std::string_view name;
    Token token;
};
constexpr Keyword KeywordTable[] = {
    {"down", Token::kDown},   {"else", Token::kElse}, {"end", Token::kEndWord},   {"exit", Token::kExit},
    {"FALSE", Token::kFalse}, {"if", Token::kIf},     {"in", Token::kIn},         {"next", Token::kNext},
    {"OFF", Token::kOff},     {"ON", Token::kOn},     {"repeat", Token::kRepeat}, {"Test", Token::kTest},
    {"then", Token::kThen},   {"to", Token::kTo},     {"TRUE", Token::kTrue},     {"while", Token::kWhile},
    {"with", Token::kWith},
};

// Ignores case. kEnd means that the word is no keyword; the word "end" itself gives kEndWord, so
// the two do not clash.
Token ExprKeyword(std::string_view word) {
    if (word.size() > kKeywordLimit) return Token::kEnd;
    for (const Keyword& keyword : KeywordTable) {
        if (keyword.name.size() == word.size() && StrCompareNoCaseAscii(keyword.name, word) == 0)
            return keyword.token;
    }
    return Token::kEnd;
}

struct OperatorText {
    std::string_view text;
    Token token;
};
// The first match wins. Were "<" tried before "<=", the text "a<=b" would come out as a less-than
// followed by an equals sign.
constexpr OperatorText kOperators[] = {
    // longer ones first
    {"**", Token::kPower},
    {":=", Token::kAssign},
    {"<=", Token::kLessOrEqual},
    {"<>", Token::kNotEqual},
    {">=", Token::kGreaterOrEqual},
    {"&", Token::kAnd},
    {"(", Token::kOpen},
    {")", Token::kClose},
    {"*", Token::kTimes},
    {"+", Token::kPlus},
    {"-", Token::kMinus},
    {"/", Token::kDivide},
    {":", Token::kColon},
    {"<", Token::kLess},
    {"=", Token::kEqual},
    {">", Token::kGreater},
    {"[", Token::kOpenBracket},
    {"]", Token::kCloseBracket},
    {"^", Token::kConcat},
    {"|", Token::kOr},
    {"~", Token::kNot},
};

bool IsDigit(char c) { return c >= '0' && c <= '9'; }
bool IsLetter(char c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'); }
bool IsWordCharacter(char c) { return IsLetter(c) || IsDigit(c) || c == '_'; }
// Covers the line end characters too, so callers that care about lines must test for '\r'
// themselves. A '\n' without a '\r' before it is just a blank.
bool IsWhite(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }

size_t WordEnd(std::string_view text, size_t at) {
    while (at < text.size() && IsWordCharacter(text[at])) ++at;
    return at;
}

// Words joined by blanks, up to a keyword that is not the first word.
size_t ExprNameLength(std::string_view text) {
    if (text.empty() || (!IsLetter(text[0]) && text[0] != '_')) return 0;
    size_t end = WordEnd(text, 0);
    // A keyword in first place stands alone, so "if x" gives 2.
    if (ExprKeyword(text.substr(0, end)) != Token::kEnd) return end;
    // For "total sum to 5" this returns 9: "sum" joins the name, "to" ends it, and the blank
    // before "to" stays outside. Later words may begin with a digit, so "item 2" is one name.
    for (;;) {
        size_t next = text.find_first_not_of(' ', end);
        if (next == end || next == std::string_view::npos) return end;
        size_t nextEnd = WordEnd(text, next);
        if (nextEnd == next || ExprKeyword(text.substr(next, nextEnd - next)) != Token::kEnd) return end;
        end = nextEnd;
    }
}

// Scans one token after another.
class Scanner {
 public:
    Scanner(NodeId icon, std::string_view text, SourceSeparators separators, TokenizedSource& result)
        : icon_(icon), text_(text), separators_(separators), result_(result) {
        const IntlSeparators& intl = GetIntlSeparators();
        // A separator of 0 means that the caller has no preference and takes the one from the
        // system's settings.
        if (separators_.decimal == 0) separators_.decimal = intl.decimal;
        if (separators_.list == 0) separators_.list = intl.list;
    }

    // Appends the next token. On an error `part` is what it is about.
    ScriptError Next(SourcePart& part) {
        start_ = at_;
        length_.reset();
        ScriptError error = Scan();
        if (error == ScriptError::kNone) return error;
        // An unknown operator fails before at_ moves, which would give a length of 0; at least one
        // character is marked.
        part = {start_, length_.value_or(std::max<size_t>(at_ - start_, 1))};
        if (error == ScriptError::kPartTooLong) part.length = kTokenTextLimit;
        if (error == ScriptError::kMissingQuote || error == ScriptError::kUnknownOperator) part.length = 1;
        return error;
    }
    size_t position() const { return at_; }

 private:
    // Gives '\0' past the end, so that the scanning methods can look ahead without checking
    // bounds.
    char Peek(size_t ahead = 0) const { return at_ + ahead < text_.size() ? text_[at_ + ahead] : '\0'; }

    ScriptError Scan() {
        if (at_ == text_.size()) return Emit(Token::kEnd);
        char c = Peek();
        if (IsWhite(c)) return ScanWhite();
        // A mark with a line end behind it becomes a blank that holds only the mark, so the
        // statement goes on across the line break. Otherwise at_ has not moved and the character
        // is tried by the tests below.
        if (c == kContinuation && SkipContinuation())
            return EmitText(Token::kBlank, std::string_view(&kContinuation, 1));
        // Has to come before the operators, which would read two minus signs.
        if (c == '-' && Peek(1) == '-') return ScanComment();
        if (IsLetter(c) || c == '_' || c == '@') return ScanName();
        // Tested ahead of the list separator and the operators, so ".5" is a number when the point
        // is the decimal separator.
        if (IsDigit(c) || (c == separators_.decimal && IsDigit(Peek(1)))) return ScanNumber();
        if (c == '"') return ScanString();
        if (c == '#') return ScanSymbol();
        if (c == separators_.list) {
            ++at_;
            return Emit(Token::kListSeparator);
        }
        for (const OperatorText& known : kOperators) {
            if (text_.substr(at_).starts_with(known.text)) {
                at_ += known.text.size();
                return Emit(known.token);
            }
        }
        return ScriptError::kUnknownOperator;
    }

    // Blanks before a line end or the end of the text are not kept.
    ScriptError ScanWhite() {
        // For two blanks followed by "\r\n" the result is one line end whose source covers all
        // four characters; the blanks do not reach the stream. Blanks that open the next line
        // become a token of their own.
        while (at_ < text_.size() && IsWhite(text_[at_])) {
            if (text_[at_++] != '\r') continue;
            if (Peek() == '\n') ++at_;
            return Emit(Token::kLineEnd);
        }
        if (at_ == text_.size()) return Emit(Token::kEnd);
        return EmitText(Token::kBlank, text_.substr(start_, at_ - start_));
    }

    // Whether a line goes on after the mark at `at`: only blanks may follow up to the line end.
    bool IsContinuation(size_t at, size_t& end) const {
        // On success end is just past the line end, two characters on for "\r\n" and one for a
        // lone '\r'. On failure its value means nothing. A mark on the last line, with no line end
        // after it, does not continue anything.
        for (end = at + 1; end < text_.size() && IsWhite(text_[end]); ++end) {
            if (text_[end] != '\r') continue;
            end += end + 1 < text_.size() && text_[end + 1] == '\n' ? 2 : 1;
            return true;
        }
        return false;
    }
    bool SkipContinuation() {
        size_t end = 0;
        if (!IsContinuation(at_, end)) return false;
        at_ = end;
        return true;
    }

    ScriptError ScanComment() {
        size_t end = at_ + 2, ignored = 0;
        // Stops in front of the line end or of a continuation mark, so that either is scanned as
        // the next token.
        while (end < text_.size() && text_[end] != '\r' &&
               !(text_[end] == kContinuation && IsContinuation(end, ignored))) {
            ++end;
        }
        // The two dashes are stored as one semicolon: "--note" becomes ";note".
        std::string stored = ";" + std::string(text_.substr(at_ + 2, end - at_ - 2));
        at_ = end;
        return EmitEither(Token::kBlank, Token::kBlankHigh, stored);
    }

    ScriptError ScanName() {
        // The length is 0 when the text starts with "@", which leaves the name empty.
        size_t nameLength = ExprNameLength(text_.substr(at_));
        std::string_view name = text_.substr(at_, nameLength);
        at_ += nameLength;
        if (Peek() != '@') {
            if (nameLength >= kTokenTextLimit) return ScriptError::kPartTooLong;
            if (Token keyword = ExprKeyword(name); keyword != Token::kEnd) return Emit(keyword);
            // Only looks ahead and does not move at_: a bracket after the name, even behind
            // blanks, makes it a function. Keywords were taken out before, so "if (" is not a
            // call.
            size_t next = text_.find_first_not_of(" \t", at_);
            if (next != std::string_view::npos && text_[next] == '(') return EmitFunction(name);
            return EmitVariable(name, std::nullopt);
        }
        ++at_;
        if (Peek() != '"') return EmitVariable(name, std::string_view());
        size_t titleStart = at_;
        std::string title;
        if (!ReadQuoted(title)) return ScriptError::kMissingQuote;
        if (at_ - start_ >= kTokenTextLimit) return ScriptError::kPartTooLong;
        ScriptError error = title.empty() ? ScriptError::kReservedTitle : EmitVariable(name, title);
        // These errors concern the title, so the marked part shrinks to the text between the
        // quotes. In x@"Abc" titleStart is 2 and at_ is 7, which gives start 3 and length 3.
        if (error == ScriptError::kUnknownIcon || error == ScriptError::kAmbiguousIcon ||
            error == ScriptError::kReservedTitle) {
            length_ = at_ - titleStart - 2;
            start_ = titleStart + 1;
        }
        return error;
    }

    ScriptError EmitFunction(std::string_view name) {
        uint16_t id = 0;
        ScriptError error = CheckSysFuncName(name, id);
        // The host is asked only for names that the built-in table does not know, so an external
        // function cannot replace a built-in one. Other errors from the table stand.
        if (error == ScriptError::kUnknownFunction) {
            id = GetScriptHost().FindExternalFunction(icon_, name);
            if (id != 0) error = ScriptError::kNone;
        }
        if (error != ScriptError::kNone) return error;
        // Low byte first: 0x0102 is stored as 02 01.
        char data[2] = {static_cast<char>(id), static_cast<char>(id >> 8)};
        return EmitText(Token::kFunction, {data, 2});
    }

    // An icon that is worked out later comes with an empty title.
    ScriptError EmitVariable(std::string_view name, std::optional<std::string_view> title) {
        VariableReference reference;
        ScriptError error = ExprResolveName(icon_, name, title, reference);
        if (error != ScriptError::kNone) return error;
        ByteWriter data;
        // ExprTokenize reads these three values back at offsets 0, 2 and 4, so order and width
        // must change in both places.
        data.U16(reference.id);
        data.U16(reference.iconAtRunTime);
        data.U16(reference.icon);
        return EmitText(Token::kVariable, {reinterpret_cast<const char*>(data.bytes().data()), data.size()});
    }

    ScriptError ScanNumber() {
        std::string digits;
        while (IsDigit(Peek())) digits.push_back(text_[at_++]);
        // Nine digits reach at most 999999999, which fits a signed 32-bit integer; ten digits may
        // not. Leading zeros count, so 0000000001 is a real.
        bool isReal = digits.size() > kIntegerDigits;
        if (Peek() == separators_.decimal) {
            isReal = true;
            // The stored text has a point whatever the separator in the source: "1,5" with a
            // decimal comma becomes "1.5".
            digits.push_back('.');
            ++at_;
            while (IsDigit(Peek())) digits.push_back(text_[at_++]);
        }
        return EmitText(isReal ? Token::kReal : Token::kInteger, digits);
    }

    // Reads a text in quotes; false when its line ends first.
    bool ReadQuoted(std::string& content) {
        // The two strings run in parallel: the letter found at a position in the first stands for
        // the character at that position in the second. A backslash before any other letter is
        // kept as it is.
        constexpr std::string_view kLetters = "rnt\"\\", kMeanings = "\r\n\t\"\\";
        for (++at_; at_ < text_.size() && text_[at_] != '\r'; ++at_) {
            char c = text_[at_];
            if (c == '"') {
                ++at_;
                return true;
            }
            size_t letter =
                c == '\\' && at_ + 1 < text_.size() ? kLetters.find(text_[at_ + 1]) : std::string_view::npos;
            if (letter != std::string_view::npos) {
                c = kMeanings[letter];
                ++at_;
            } else if (!IsSingleByteCharAt(text_, at_)) {
                // Both bytes of a double-byte character are copied together, because the second
                // may have the value of a quote or a backslash and must not be taken for one.
                content.push_back(text_[at_++]);
                c = text_[at_];
            }
            content.push_back(c);
        }
        return false;
    }

    ScriptError ScanString() {
        std::string content;
        if (!ReadQuoted(content)) return ScriptError::kMissingQuote;
        return EmitEither(Token::kString, Token::kStringHigh, content);
    }

    ScriptError ScanSymbol() {
        size_t length = ExprSymbolLength(text_.substr(at_ + 1));
        std::string_view name = text_.substr(at_ + 1, length);
        // Moves on before the length is checked, so that an error marks the whole symbol with its
        // "#".
        at_ += 1 + length;
        if (length == 0 || length > kSymbolLimit) return ScriptError::kInvalidSymbol;
        return EmitText(Token::kSymbol, name);
    }

    // A text with characters from 0x80 on has a kind of its own. Since a text in the stream ends at the byte of
    // its kind, the other kind serves for a text that holds this byte.
    ScriptError EmitEither(Token low, Token high, std::string_view content) {
        // Plain text takes the low kind and text with high characters the high one. Text that
        // contains the low byte goes to the high kind even when it is plain, and high text that
        // contains the high byte goes to the low kind. With both bytes inside, neither could mark
        // the end.
        bool holdsLow = content.find(static_cast<char>(low)) != std::string_view::npos;
        bool holdsHigh = content.find(static_cast<char>(high)) != std::string_view::npos;
        if (holdsLow && holdsHigh) return ScriptError::kPartTooLong;
        bool useHigh = holdsLow || (HasHighCharacters(content) && !holdsHigh);
        return EmitText(useHigh ? high : low, content);
    }

    ScriptError Emit(Token kind) {
        // The data starts one past the current end of the stream, because the kind byte goes in
        // first. The source range runs from start_ to at_, so callers move at_ past the token
        // before they emit it.
        result_.tokens.push_back(
            {kind, static_cast<uint32_t>(result_.stream.size()) + 1, 0, {start_, at_ - start_}});
        result_.stream.push_back(static_cast<uint8_t>(kind));
        return ScriptError::kNone;
    }
    ScriptError EmitText(Token kind, std::string_view data) {
        // Checked before Emit, so that a refused token leaves neither list nor stream changed.
        if (data.size() > kTokenLimit) return ScriptError::kPartTooLong;
        Emit(kind);
        result_.tokens.back().dataLength = static_cast<uint32_t>(data.size());
        result_.stream.insert(result_.stream.end(), data.begin(), data.end());
        result_.stream.push_back(static_cast<uint8_t>(kind));
        return ScriptError::kNone;
    }

    NodeId icon_;
    std::string_view text_;
    SourceSeparators separators_;
    TokenizedSource& result_;
    size_t at_ = 0;
    size_t start_ = 0;              // of the token, or of what an error is about
    std::optional<size_t> length_;  // of what an error is about, when it is not the token
};

// Follows the statements through the tokens as they are scanned.
class StatementChecker {
 public:
    // An expression does not begin at a statement, so its first variable awaits no assignment and
    // "=" after it stays a comparison.
    explicit StatementChecker(SourceKind kind)
        : inStatements_(kind == SourceKind::kStatements), statementStart_(inStatements_) {}

    // May turn the token into an assignment.
    ScriptError Check(SourceToken& token, VariableReference variable) {
        // Taken before the brackets change depth_, so it is the level that the token itself stands
        // in.
        Level& level = levels_[depth_];
        if (!IsBlankToken(token.kind) && token.kind != Token::kLineEnd && token.kind != Token::kEnd) {
            emptyLine_ = false;
        }
        switch (token.kind) {
            case Token::kBlank:
            case Token::kBlankHigh: return ScriptError::kNone;
            case Token::kOpen:
            case Token::kOpenBracket:
                if (depth_ == kMaxDepth) return ScriptError::kTooComplex;
                // Cleared on entry, since an earlier bracket at the same depth left its state
                // here.
                levels_[++depth_] = {};
                return ScriptError::kNone;
            case Token::kClose:
            case Token::kCloseBracket:
                if (depth_ == 0) return ScriptError::kMissingOpen;
                --depth_;
                return ScriptError::kNone;
            case Token::kVariable:
                // A statement that begins with a variable must assign to it, which is how the "="
                // in "x = 5" is later told from a comparison.
                if (statementStart_) level.assignmentExpected = true;
                statementStart_ = false;
                // Keeps the first variable of the part. In "list[i] := 3" the i belongs to the
                // level of the bracket, so list is what gets checked.
                if (level.variable.id == 0) level.variable = variable;
                return ScriptError::kNone;
            case Token::kEqual:
                // Only the first equals sign assigns: in "x = a = b" the flag is cleared by then,
                // and the second one compares.
                if (!level.assignmentExpected) return ScriptError::kNone;
                token.kind = Token::kAssign;
                [[fallthrough]];
            case Token::kAssign:
            case Token::kIn:
                level.assignmentExpected = false;
                return VariableIsAssignable(level.variable) ? ScriptError::kNone
                                                            : ScriptError::kImproperAssignment;
            case Token::kInteger:
            case Token::kReal:
            case Token::kString:
            case Token::kStringHigh:
            case Token::kSymbol:
                // A line such as "5 + x" fails here, as a statement cannot begin with a literal.
                return statementStart_ ? ScriptError::kStatementExpected : ScriptError::kNone;
            case Token::kFunction: inTest_ = statementStart_ = false; return ScriptError::kNone;
            case Token::kTest:
                // Only a Test that opens a statement counts. In "Test(x = 1, y := 2)" the first
                // "=" compares, because x does not start a statement, while y after the separator
                // does.
                inTest_ |= statementStart_;
                statementStart_ = false;
                return ScriptError::kNone;
            case Token::kIf:
            case Token::kEndWord:
            case Token::kRepeat:
            case Token::kWhile:
            case Token::kExit:
            case Token::kNext: statementStart_ = false; return ScriptError::kNone;
            case Token::kThen:
            case Token::kElse:
            case Token::kWith:
                // A statement, or the variable of a loop, may follow at once. emptyLine_ is set as
                // well because the line may also end here; without it the line end would report a
                // missing assignment.
                statementStart_ = emptyLine_ = true;
                level.variable = {};
                return ScriptError::kNone;
            case Token::kListSeparator:
                // Each part after the first may be a statement of its own, as long as the source
                // consists of statements at all.
                if (inTest_) statementStart_ = inStatements_;
                return EndOfPart(level);
            case Token::kLineEnd:
                // A line with only "x" fails because its assignment never came. An empty line
                // passes although statementStart_ is still set.
                if (!emptyLine_ && (level.assignmentExpected || statementStart_)) {
                    return ScriptError::kAssignmentExpected;
                }
                emptyLine_ = true;
                statementStart_ = inStatements_;
                inTest_ = false;
                level.variable = {};
                return ScriptError::kNone;
            // In "a + b = 3" the plus fails, since a was still waiting for its assignment. The end
            // of the text comes through here too, so a last line without a line end is checked as
            // well. Inside brackets operators leave the level alone.
            default: return depth_ == 0 ? EndOfPart(level) : ScriptError::kNone;  // operators and the like
        }
    }

 private:
    struct Level {  // one for each open bracket
        bool assignmentExpected = false;
        VariableReference variable;  // the first one since the last part; id 0 for none
    };
    ScriptError EndOfPart(Level& level) {
        if (depth_ == 0 && level.assignmentExpected) return ScriptError::kAssignmentExpected;
        level.variable = {};
        return ScriptError::kNone;
    }

    // Index 0 is for what lies outside of all brackets, hence one more than the depth allowed.
    std::array<Level, kMaxDepth + 1> levels_;
    size_t depth_ = 0;
    bool inStatements_;
    // Whether the next token that is not blank would begin a statement.
    bool statementStart_;
    // Nothing but blanks since the line began, or since the last "then", "else" or "with".
    bool emptyLine_ = true;
    bool inTest_ = false;
};

}  // namespace

ScriptError ExprTokenize(NodeId icon, std::string_view text, SourceKind kind, SourceSeparators separators,
                         TokenizedSource& result, SourcePart& error) {
    Scanner scanner(icon, text, separators, result);
    StatementChecker checker(kind);
    bool lineStarts = true;
    do {
        if (lineStarts) {
            // Measured once at the start of each line, up to the next '\r' or the end of the text,
            // so an overlong line is refused before any of it is scanned.
            size_t length = std::min(text.find('\r', scanner.position()), text.size()) - scanner.position();
            if (length >= kLineLimit) {
                error = {scanner.position(), length};
                return ScriptError::kTooLong;
            }
        }
        ScriptError code = scanner.Next(error);
        if (code != ScriptError::kNone) return code;
        SourceToken& token = result.tokens.back();
        VariableReference variable;
        if (token.kind == Token::kVariable) {
            // Points into the stream, which may move when it grows, so the values are copied out
            // before the next token is scanned.
            const uint8_t* data = &result.stream[token.dataStart];
            variable = {LoadU16(data), LoadU16(data + 2), LoadU16(data + 4)};
        }
        code = checker.Check(token, variable);
        if (code != ScriptError::kNone) {
            error = token.source;
            // The assignment is missing after something else, so only the first character of the
            // token where this was noticed is marked.
            if (code == ScriptError::kAssignmentExpected) error.length = 1;
            return code;
        }
        // The checker changed only the token. The kind byte lies just before the data, and it is
        // rewritten so that the stream says the same; for a ":=" in the source nothing changes.
        if (token.kind == Token::kAssign)
            result.stream[token.dataStart - 1] = static_cast<uint8_t>(Token::kAssign);
        lineStarts = token.kind == Token::kLineEnd;
    } while (result.tokens.back().kind != Token::kEnd);
    return ScriptError::kNone;
}

}  // namespace player
