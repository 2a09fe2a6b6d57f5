#include "platform/drawing/pixels.h"

#include <cstring>

namespace platform {

void ReadPixels(const uint8_t* row, int bitsPerPixel, int x, std::span<uint32_t> values) {
    switch (bitsPerPixel) {
        case 1:
            for (uint32_t& value : values) {
                value = row[x >> 3] >> (~x & 7) & 1U;
                ++x;
            }
            break;
        case 4:
            for (uint32_t& value : values) {
                value = row[x >> 1] >> ((~x & 1) * 4) & 15U;
                ++x;
            }
            break;
        case 8:
            for (uint32_t& value : values) value = row[x++];
            break;
        case 24: {
            const uint8_t* at = row + ptrdiff_t{x} * 3;
            for (uint32_t& value : values) {
                value = static_cast<uint32_t>(at[0] | at[1] << 8 | at[2] << 16);
                at += 3;
            }
            break;
        }
        default: std::memcpy(values.data(), row + ptrdiff_t{x} * 4, values.size_bytes());
    }
}

void WritePixels(uint8_t* row, int bitsPerPixel, int x, std::span<const uint32_t> values) {
    switch (bitsPerPixel) {
        case 1:
            for (uint32_t value : values) {
                const int shift = ~x & 7;
                uint8_t& byte = row[x++ >> 3];
                byte = static_cast<uint8_t>((byte & ~(1U << shift)) | (value & 1U) << shift);
            }
            break;
        case 4:
            for (uint32_t value : values) {
                const int shift = (~x & 1) * 4;
                uint8_t& byte = row[x++ >> 1];
                byte = static_cast<uint8_t>((byte & ~(15U << shift)) | (value & 15U) << shift);
            }
            break;
        case 8:
            for (uint32_t value : values) row[x++] = static_cast<uint8_t>(value);
            break;
        case 24: {
            uint8_t* at = row + ptrdiff_t{x} * 3;
            for (uint32_t value : values) {
                at[0] = static_cast<uint8_t>(value);
                at[1] = static_cast<uint8_t>(value >> 8);
                at[2] = static_cast<uint8_t>(value >> 16);
                at += 3;
            }
            break;
        }
        default: std::memcpy(row + ptrdiff_t{x} * 4, values.data(), values.size_bytes());
    }
}

uint32_t NearestColor(std::span<const Color> colors, Color color) {
    uint32_t nearest = 0;
    int smallest = INT32_MAX;
    for (size_t i = 0; i < colors.size() && smallest > 0; ++i) {
        const int red = Red(colors[i]) - Red(color);
        const int green = Green(colors[i]) - Green(color);
        const int blue = Blue(colors[i]) - Blue(color);
        const int distance = red * red + green * green + blue * blue;
        if (distance < smallest) {
            smallest = distance;
            nearest = static_cast<uint32_t>(i);
        }
    }
    return nearest;
}

namespace {

// Four pixels at a time: the operations below work on these as on single words.
using FourWords [[gnu::vector_size(16)]] = uint32_t;

// Picks the bits of `one` where those of `by` are set, else those of `zero`.
template <class Word>
Word Pick(Word by, Word one, Word zero) {
    return zero ^ (by & (one ^ zero));
}

// One half of a truth table, for a pattern bit of 0 or 1: what source and target make of each other.
template <class Word>
struct HalfTable {
    Word result[4];
    explicit HalfTable(int table) {
        for (int i = 0; i < 4; ++i) result[i] = Word{} | ((table >> i & 1) != 0 ? 0xFFFFFFFF : 0);
    }
    Word operator()(Word source, Word target) const {
        return Pick(source, Pick(target, result[3], result[2]), Pick(target, result[1], result[0]));
    }
};

// Combines the words from `first` on as long as whole groups are left; returns where it stopped.
template <class Word, bool kUsesPattern>
int CombineGroups(uint32_t* target, const uint32_t* source, const uint32_t* pattern, int first, int count,
                  TruthTable table, uint32_t largestValue) {
    constexpr int kGroup = sizeof(Word) / sizeof(uint32_t);
    const HalfTable<Word> without(table & 15);
    const HalfTable<Word> with(table >> 4);
    int i = first;
    for (; i + kGroup <= count; i += kGroup) {
        Word s;
        Word t;
        std::memcpy(&s, source + i, sizeof s);
        std::memcpy(&t, target + i, sizeof t);
        Word result = without(s, t);
        if constexpr (kUsesPattern) {
            Word p;
            std::memcpy(&p, pattern + i, sizeof p);
            result = Pick(p, with(s, t), result);
        }
        result &= largestValue;
        std::memcpy(target + i, &result, sizeof result);
    }
    return i;
}

template <bool kUsesPattern>
void CombineAll(uint32_t* target, const uint32_t* source, const uint32_t* pattern, int count,
                TruthTable table, uint32_t largestValue) {
    const int done =
        CombineGroups<FourWords, kUsesPattern>(target, source, pattern, 0, count, table, largestValue);
    CombineGroups<uint32_t, kUsesPattern>(target, source, pattern, done, count, table, largestValue);
}

}  // namespace

void CombinePixels(uint32_t* target, const uint32_t* source, const uint32_t* pattern, int count,
                   TruthTable table, uint32_t largestValue) {
    if (!UsesSource(table)) source = target;
    if (UsesPattern(table)) {
        CombineAll<true>(target, source, pattern, count, table, largestValue);
    } else {
        CombineAll<false>(target, source, pattern, count, table, largestValue);
    }
}

}  // namespace platform
