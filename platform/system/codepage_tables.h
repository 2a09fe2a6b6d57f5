// What the code pages hold: their characters by number, and of the characters of one byte how they are written large
// and small and how they sort. The tables are made from the system's converter and from Unicode when a code page is
// first chosen.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

namespace platform {

constexpr uint8_t kFirstTrailByte = 0x40;

// How a character sorts: first by letter, then by accent, then small before capital. Everything that is no
// letter keeps its place in the code page, before all letters; digits stand right before them. What code pages of two
// bytes have beyond ASCII comes last, in the order of its numbers.
struct SortKey {
    uint16_t letter = 0;
    uint8_t accent = 0;
    uint8_t capital = 0;
};
constexpr uint16_t kDigitKeys = 0x100;
constexpr uint16_t kLetterKeys = 0x200;  // and the small letter's number in Unicode, times its places
constexpr uint16_t kPlacesOfLetter = 8;  // for itself and for letters that some alphabets have behind it
constexpr uint16_t kKeysBehindLetters = 0x4000;

struct CodePageTables {
    int number = 0;
    uint8_t charSet = 0;
    bool isWide = false;               // characters may take two bytes
    std::array<bool, 256> leads = {};  // by byte: whether it begins one of two bytes
    std::vector<char16_t> unicode;     // by character; 0 where the code page has none
    std::vector<uint16_t> characters;  // the other way round

    std::array<uint8_t, 256> lower = {};
    std::array<uint8_t, 256> upper = {};
    std::array<SortKey, 256> sort = {};
};

// Null when there is none, or no converter for it. There is always 1252.
const CodePageTables* FindCodePage(int number);

// Bytes that are no character of a code page of two bytes have private numbers, which lead back to them.
constexpr char32_t kFreePlaces = 0xF800;

}  // namespace platform
