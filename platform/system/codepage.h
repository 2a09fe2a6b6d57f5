// Texts inside the player are bytes of the machine's code page; UTF-8 exists only where the machine's own names and
// texts are met. Case and order follow from the code page, never from the locale of the process.
//
// The code page is 1252 unless the user's settings or the desktop's language choose another one that
// codepage_tables.cpp lists. In 932, 949 and 950, for Japanese, Korean and Chinese, a character may take two bytes, a
// lead byte and a trail byte. The trail byte may look like any letter or backslash, so such texts are walked through by
// characters.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace platform {

constexpr int kUsualCodePage = 1252;
// False for a code page that is not known; nothing changes then. Texts made before are not converted.
bool SetCodePage(int number);
int CodePage();
constexpr uint8_t kJapaneseCharSet = 128, kKoreanCharSet = 129, kTaiwaneseCharSet = 136;
uint8_t SystemCharSet();   // what fonts call the code page
bool HasWideCharacters();  // whether characters may take two bytes

// A character is its byte, or lead byte * 256 + trail byte. A lead byte that no trail byte follows stands for itself.
using AnsiCharacter = uint16_t;
size_t AnsiCharLength(std::string_view text, size_t at);  // in bytes; 0 at the end
AnsiCharacter AnsiCharAt(std::string_view text, size_t at);
size_t AnsiPrevious(std::string_view text, size_t at);  // where the character before begins; 0 at the start
size_t AnsiFit(std::string_view text, size_t size);     // bytes of the whole characters that fit into so many

// Calls use(character, at) for each of a text.
template <class Use>
void ForEachCharacter(std::string_view text, Use use) {
    if (HasWideCharacters()) {
        for (size_t at = 0; at < text.size(); at += AnsiCharLength(text, at)) use(AnsiCharAt(text, at), at);
    } else {
        for (size_t at = 0; at < text.size(); ++at) use(AnsiCharacter{static_cast<uint8_t>(text[at])}, at);
    }
}

// The first or last character that is one of the set's, each of which takes one byte; npos without one. Half of a
// character is never taken for another one. `from` is where a character begins.
size_t AnsiFind(std::string_view text, std::string_view set, size_t from = 0);
size_t AnsiFindLast(std::string_view text, std::string_view set);
bool AnsiEndsWith(std::string_view text, std::string_view set);

std::string Utf8FromAnsi(std::string_view ansi);
// A character that the code page lacks becomes '?'.
std::string AnsiFromUtf8(std::string_view utf8);
bool IsUtf8(std::string_view text);  // plain ASCII too

// The character's number outside the code page.
char32_t UnicodeFromAnsi(AnsiCharacter character);

uint8_t AnsiUpper(uint8_t character);
uint8_t AnsiLower(uint8_t character);
bool IsAnsiAlpha(uint8_t character);
std::string AnsiUpper(std::string_view text);
std::string AnsiLower(std::string_view text);
// But for their case. A letter may have two others: in Turkish I is the capital of both i and the dotless i, in Greek a
// sigma at the end of a word has a small form of its own.
bool IsSameLetter(uint8_t a, uint8_t b);

// Word order: letters beside their accented forms, small before capital when all else is equal. Negative, 0
// or positive.
int CompareAnsi(std::string_view a, std::string_view b);
int CompareAnsiNoCase(std::string_view a, std::string_view b);

}  // namespace platform
