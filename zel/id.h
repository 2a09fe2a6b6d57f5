// The 16-byte names of classes and interfaces. An id is written as the text that documents give it and turned
// into bytes by the compiler; a wrong letter does not compile. In memory and in files it is four
// little-endian fields, so that ids may be copied as they are.
#pragma once

#include <array>
#include <bit>
#include <cstdint>
#include <string_view>

struct ZelID {
    uint32_t data1 = 0;
    uint16_t data2 = 0;
    uint16_t data3 = 0;
    std::array<uint8_t, 8> data4 = {};

    constexpr ZelID() = default;
    // "AC734D52-005D-042A-0000-080007160DC3", the hexadecimal digits in capitals.
    consteval ZelID(const char* text) {
        const std::string_view digits(text);
        if (digits.size() != 36 || digits[8] != '-' || digits[13] != '-' || digits[18] != '-' ||
            digits[23] != '-')
            throw "an id has 8, 4, 4, 4 and 12 digits";
        data1 = static_cast<uint32_t>(Number(digits.substr(0, 8)));
        data2 = static_cast<uint16_t>(Number(digits.substr(9, 4)));
        data3 = static_cast<uint16_t>(Number(digits.substr(14, 4)));
        const uint64_t tail = Number(digits.substr(19, 4)) << 48 | Number(digits.substr(24, 12));
        for (int i = 0; i < 8; ++i) data4[i] = static_cast<uint8_t>(tail >> (56 - 8 * i));
    }

    friend constexpr bool operator==(const ZelID& a, const ZelID& b) {
        using Words = std::array<uint64_t, 2>;
        return std::bit_cast<Words>(a) == std::bit_cast<Words>(b);
    }

 private:
    static consteval uint64_t Number(std::string_view digits) {
        uint64_t value = 0;
        for (const char digit : digits) {
            const bool isLetter = digit >= 'A' && digit <= 'F';
            if (!isLetter && (digit < '0' || digit > '9')) throw "no hexadecimal digit";
            value = value << 4 | static_cast<uint64_t>(isLetter ? digit - 'A' + 10 : digit - '0');
        }
        return value;
    }
};

static_assert(sizeof(ZelID) == 16);

// Ends every list of classes; stands for "plain" where a sound names its coding.
constexpr ZelID kZelNullID;
