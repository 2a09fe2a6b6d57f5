// Texts: zero-free runs of the code page's bytes in std::string. The routines here carry behaviour of their
// own (limits, order, line ends, numbers); for the rest the standard library serves as it is.
//
// On a double-byte system, which the machine's code page makes, a character may take two bytes. Every routine here
// walks by characters, so that none is ever cut in two.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace player {

struct StrSettings {
    bool doubleByte = false;
    char language = 'E';
    bool japanese = false;  // the code page is
    bool JapaneseRules() const { return language == 'J' || japanese; }
};
const StrSettings& GetStrSettings();
void StrInit();  // from the code page and the string table (text 7: language letter, then "2" for double-byte)

// --- Characters at a place in a text ---

size_t StrCharLength(std::string_view text, size_t at);  // 1 or 2 bytes; 0 at the end
bool IsSingleByteCharAt(std::string_view text, size_t at);
bool IsLeadByte(uint8_t byte);                         // a character of two bytes may begin with it
size_t StrPrevChar(std::string_view text, size_t at);  // where the character before begins; 0 at the start
bool StrCharEqual(std::string_view a, std::string_view b);            // their first characters
bool StrCharInSet(std::string_view character, std::string_view set);  // its first character
bool TextIsSpace(std::string_view text, size_t at = 0);               // tab, line feed, return, blank

enum CharClass : int {
    kCharNone = 0,  // the end of the text
    kCharLetter = 1,
    kCharPunctuation = 3,
    kCharKatakana = 4,
    kCharBlank = 7,  // and control characters
    kCharHigh = 8,   // 0x80 and above
    kCharDigit = 65,
    kCharWideLetter = 129,  // from here on two bytes
    kCharWideSymbol = 131,
    kCharWideKatakana = 132,
    kCharHiragana = 133,
    kCharKanji = 134,
    kCharWideBlank = 135,
    kCharOtherWide = 136,
    kCharWideDigit = 193,
};
CharClass GetCharClass(std::string_view text, size_t at = 0);

// --- Measuring ---

size_t StrLenChars(std::string_view text);
size_t StrCharsToBytes(std::string_view text, size_t characters);  // a count above the length stays as it is
size_t StrBytesToChars(std::string_view text, size_t bytes);       // whole characters within them
size_t StrFitLength(std::string_view text, size_t limit);  // bytes of the whole characters that end before it
size_t StrCountLines(std::string_view text);               // carriage returns

// --- Copying within a size, which counts the ending zero of stored texts ---

std::string StrCopyBounded(std::string_view text, size_t size);
void StrAppendBounded(std::string& text, std::string_view more, size_t size);

// --- Rewriting ---

// As a literal of the scripting language: in quotes, a backslash before each quote and backslash; cut to fit.
std::string StrQuote(std::string_view text, size_t size = 512);
// Writes the k-th special character as a backslash and the k-th letter.
std::string StrEscape(std::string_view text, std::string_view specials = "\r\t\"\\",
                      std::string_view letters = "rt\"\\");
// Nothing in the player uses this.
std::string StrReplaceChar(std::string_view text, char from, char to);  // a `to` of 0 cuts at the first one
std::string StrCrLfToCr(std::string_view text, bool alsoLoneLf = false);
// Inserts while the text fits in the size.
std::string StrCrToCrLf(std::string_view text, size_t size = std::string::npos);

// --- Comparing: below 0, 0 or above 0 ---

// By bytes, and by word order from the first byte above 127 on.
int StrCompareLocale(std::string_view a, std::string_view b);
int StrCompareNoCase(std::string_view a, std::string_view b);       // the same without case
int StrCompareNoCaseAscii(std::string_view a, std::string_view b);  // only A to Z are folded
// Nothing in the player uses this.
int StrNCompare(std::string_view a, std::string_view b, size_t count);  // as signed characters

// --- Searching: a position, or std::string::npos ---

size_t StrFindChar(std::string_view text, char character);
// Nothing in the player uses this.
size_t StrFindLastChar(std::string_view text, char character);
size_t StrFindAnyChar(std::string_view text, std::string_view set);
// Nothing in the player uses this.
size_t StrFindSubstring(std::string_view text, std::string_view pattern);
// Takes the next token and what ends it off the front; empty when none is left.
std::string_view StrToken(std::string_view& text, std::string_view separators);

// --- Numbers, with the separators of player/core/intl.h ---

int16_t StrScanNumber(std::string_view text);  // blanks, a sign, digits; wraps: "70000" is 4464
// Only the digits, signs and decimal separators (as ".") among the first size - 1 characters.
std::string StrNormalizeNumber(std::string_view text, size_t size = std::string::npos);

}  // namespace player
