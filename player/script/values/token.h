// The tokens of the language. Their numbers stand in stored code: in the token stream behind the instructions,
// from which the source text is printed again, and as operands of operator instructions.
#pragma once

#include <cstdint>
#include <string_view>

namespace player {

enum class Token : uint8_t {
    kEnd = 0,
    kOpen = 1,
    kClose = 2,
    kTimes = 3,
    kDivide = 4,
    kPlus = 5,
    kMinus = 6,
    kEqual = 7,
    kGreater = 8,
    kLess = 9,
    kLessOrEqual = 10,
    kGreaterOrEqual = 11,
    kNotEqual = 12,
    kAnd = 13,
    kOr = 14,
    kNot = 15,
    kAssign = 16,
    kInteger = 17,
    kString = 18,
    kReal = 19,
    kFalse = 20,
    kTrue = 21,
    kFourBytes = 22,  // never written, but read
    kLineEnd = 23,
    kVariable = 24,
    kBlank = 25,  // white space or a comment
    kInvalid = 26,
    kError = 27,
    kStringHigh = 28,     // holds characters of 0x80 and above
    kStringForeign = 29,  // in the character set of the authoring platform
    kBlankHigh = 30,
    kBlankForeign = 31,
    kFunction = 33,
    kSymbol = 34,
    kConcat = 35,
    kTest = 36,
    kPower = 37,
    kListSeparator = 38,
    kColon = 39,
    kOn = 40,
    kOff = 41,
    kIf = 42,
    kThen = 43,
    kElse = 44,
    kEndWord = 45,
    kRepeat = 46,
    kWhile = 47,
    kExit = 48,
    kNext = 49,
    kWith = 50,
    kTo = 51,
    kDown = 52,
    kOpenBracket = 53,
    kCloseBracket = 54,
    kIn = 55,
};

constexpr int kTokenCount = 56;

constexpr char kContinuation = '\xAC';  // ends a line that goes on

// How a token without text of its own prints.
extern const std::string_view TokenTextTable[kTokenCount];

constexpr bool IsStringToken(Token kind) {
    return kind == Token::kString || kind == Token::kStringHigh || kind == Token::kStringForeign;
}
constexpr bool IsBlankToken(Token kind) {
    return kind == Token::kBlank || kind == Token::kBlankHigh || kind == Token::kBlankForeign;
}
constexpr bool IsComparisonToken(Token kind) { return kind >= Token::kEqual && kind <= Token::kNotEqual; }

}  // namespace player
