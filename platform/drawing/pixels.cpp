/*
 * Moves pixels between packed rows and 32-bit words, finds the nearest colour in a list, and
 * combines words by a truth table. Reading and writing choose a path by depth; the wide paths do
 * whole groups and leave the rest to loops over single pixels. CombinePixels likewise goes through
 * groups of four words and then single ones, with the same template for both.
 */
#include "platform/drawing/pixels.h"

#include <cstring>

namespace platform {

namespace {

// Whole images pass through these two at every drawing. They take several pixels at a time and answer how many.
using SixteenBytes [[gnu::vector_size(16)]] = uint8_t;

size_t WidenBytes(const uint8_t* from, std::span<uint32_t> values) {
    using SixteenHalves [[gnu::vector_size(32)]] = uint16_t;
    using SixteenWords [[gnu::vector_size(64)]] = uint32_t;
    size_t done = 0;
    // Only full groups are read, so nothing behind the run is touched. Of 35 values 32 are done
    // here, and the caller does the other 3.
    for (; done + 16 <= values.size(); done += 16) {
        SixteenBytes bytes;
        std::memcpy(&bytes, from + done, sizeof bytes);
        const auto words =
            __builtin_convertvector(__builtin_convertvector(bytes, SixteenHalves), SixteenWords);
        std::memcpy(&values[done], &words, sizeof words);
    }
    return done;
}

#ifdef __x86_64__
[[gnu::target("ssse3")]]
#endif
size_t
WidenTriples(const uint8_t* from, std::span<uint32_t> values) {
    size_t done = 0;
    // Advances by 4 but asks for 6, because the load is longer than the 12 bytes it uses. Of 10
    // pixels, the rounds at 0 and 4 do 8, and 2 are left to the caller.
    for (; done + 6 <= values.size(); done += 4) {  // 16 bytes reach into the sixth pixel
        SixteenBytes bytes;
        std::memcpy(&bytes, from + 3 * done, sizeof bytes);
        // Each word gets four bytes in a row, starting at 0, 3, 6 and 9. The fourth belongs to the
        // next pixel, and the mask clears it.
        const FourWords words = FourWords(__builtin_shufflevector(bytes, bytes, 0, 1, 2, 3, 3, 4, 5, 6, 6, 7,
                                                                  8, 9, 9, 10, 11, 12)) &
                                0xFFFFFF;
        std::memcpy(&values[done], &words, sizeof words);
    }
    return done;
}

bool CanWidenTriples() {
#ifdef __x86_64__
    // WidenTriples is compiled for SSSE3 on this platform, so it may be called only after this
    // check.
    return __builtin_cpu_supports("ssse3");
#else
    return true;
#endif
}

// Masks and smooth text are made of single bits, so these two take whole bytes where they can.
void ReadBits(const uint8_t* row, int x, std::span<uint32_t> values) {
    // The leftmost pixel is the highest bit. These are the masks of the right four pixels; shifted
    // by 4, they are those of the left four.
    constexpr FourWords kBitOfPixel = {8, 4, 2, 1};
    uint32_t* value = values.data();
    const int end = x + static_cast<int>(values.size());
    // Used up to the first byte boundary and again behind the last whole byte. With x = 5 and 20
    // values, that is 3 pixels, then two whole bytes, then 1 pixel.
    auto readOne = [&] {
        *value++ = row[x >> 3] >> (~x & 7) & 1U;
        ++x;
    };
    while (x < end && x % 8 != 0) readOne();
    for (; x + 8 <= end; x += 8, value += 8) {
        const FourWords byte = FourWords{} | row[x >> 3];
        // A comparison of vectors gives all ones where it holds, and & 1 makes that a pixel value.
        // The byte 0xA5 gives 1, 0, 1, 0 here and 0, 1, 0, 1 on the right.
        const FourWords left = FourWords((byte & kBitOfPixel << 4) != 0) & 1;
        const FourWords right = FourWords((byte & kBitOfPixel) != 0) & 1;
        std::memcpy(value, &left, sizeof left);
        std::memcpy(value + 4, &right, sizeof right);
    }
    while (x < end) readOne();
}

void WriteBits(uint8_t* row, int x, std::span<const uint32_t> values) {
    const uint32_t* value = values.data();
    const int end = x + static_cast<int>(values.size());
    auto writeOne = [&] {
        const int shift = ~x & 7;
        uint8_t& byte = row[x++ >> 3];
        // Changes one bit and keeps the others, as the first and last byte may hold pixels outside
        // the run.
        byte = static_cast<uint8_t>((byte & ~(1U << shift)) | (*value++ & 1U) << shift);
    };
    while (x < end && x % 8 != 0) writeOne();
    for (; x + 8 <= end; x += 8, value += 8) {
        FourWords left;
        FourWords right;
        std::memcpy(&left, value, sizeof left);
        std::memcpy(&right, value + 4, sizeof right);
        // Puts pixels 0 and 4 into one element, as bits 4 and 0, and likewise 1 and 5, 2 and 6, 3
        // and 7. The shifts by 3, 2, 1 and 0 then bring each pair to its place in the byte.
        const FourWords both = (left & 1) << 4 | (right & 1);
        row[x >> 3] = static_cast<uint8_t>(both[0] << 3 | both[1] << 2 | both[2] << 1 | both[3]);
    }
    while (x < end) writeOne();
}

}  // namespace

void ReadPixels(const uint8_t* row, int bitsPerPixel, int x, std::span<uint32_t> values) {
    switch (bitsPerPixel) {
        case 1: ReadBits(row, x, values); break;
        case 4:
            for (uint32_t& value : values) {
                // An even x is the high half of its byte: x = 2 reads byte 1 shifted by 4, x = 3
                // the same byte unshifted.
                value = row[x >> 1] >> ((~x & 1) * 4) & 15U;
                ++x;
            }
            break;
        case 8: {
            const uint8_t* at = row + x;
            for (size_t i = WidenBytes(at, values); i < values.size(); ++i) values[i] = at[i];
            break;
        }
        case 16: {
            const uint8_t* at = row + ptrdiff_t{x} * 2;
            for (uint32_t& value : values) {
                value = static_cast<uint32_t>(at[0] | at[1] << 8);
                at += 2;
            }
            break;
        }
        case 24: {
            const uint8_t* at = row + ptrdiff_t{x} * 3;
            // Answers 0 where the wide way can't be used, and then the loop below does the whole
            // run.
            const size_t done = CanWidenTriples() ? WidenTriples(at, values) : 0;
            at += 3 * done;
            for (uint32_t& value : values.subspan(done)) {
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
        case 1: WriteBits(row, x, values); break;
        case 4:
            for (uint32_t value : values) {
                const int shift = (~x & 1) * 4;
                uint8_t& byte = row[x++ >> 1];
                // The other half of the byte is a neighbouring pixel and must survive.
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
    // Stops at an exact match, as nothing can be nearer. The comparison below is strict, so the
    // first of equals stays; an empty list gives 0. The largest distance, 3 x 255 x 255 = 195075,
    // fits an int.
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

// Picks the bits of `one` where those of `by` are set, else those of `zero`.
template <class Word>
Word Pick(Word by, Word one, Word zero) {
    // Where a bit of `by` is set, `zero` cancels out and `one` remains. No branch is needed, so it
    // works on vectors too.
    return zero ^ (by & (one ^ zero));
}

// One half of a truth table, for a pattern bit of 0 or 1: what source and target make of each other.
template <class Word>
struct HalfTable {
    Word result[4];
    explicit HalfTable(int table) {
        // Spreads each bit of the table over a whole word or vector. The index is 2 x source +
        // target.
        for (int i = 0; i < 4; ++i) result[i] = Word{} | ((table >> i & 1) != 0 ? 0xFFFFFFFF : 0);
    }
    Word operator()(Word source, Word target) const {
        // The target chooses within each pair and the source between the pairs. For kTableSource
        // the half is 1100 in binary: results 3 and 2 are all ones, 1 and 0 are zero, so the
        // source comes out whatever the target is.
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
        // Without a pattern this isn't compiled in, so the pointer is never read. With one, its
        // bits choose between the two halves of the table.
        if constexpr (kUsesPattern) {
            Word p;
            std::memcpy(&p, pattern + i, sizeof p);
            result = Pick(p, with(s, t), result);
        }
        // Inverting operations set bits above the pixel's depth; they are cleared here, so a word
        // stays a valid pixel value.
        result &= largestValue;
        std::memcpy(target + i, &result, sizeof result);
    }
    return i;
}

template <bool kUsesPattern>
void CombineAll(uint32_t* target, const uint32_t* source, const uint32_t* pattern, int count,
                TruthTable table, uint32_t largestValue) {
    // Of 10 words the vectors do 8, and the single words go on from there with the last 2.
    const int done =
        CombineGroups<FourWords, kUsesPattern>(target, source, pattern, 0, count, table, largestValue);
    CombineGroups<uint32_t, kUsesPattern>(target, source, pattern, done, count, table, largestValue);
}

}  // namespace

void CombinePixels(uint32_t* target, const uint32_t* source, const uint32_t* pattern, int count,
                   TruthTable table, uint32_t largestValue) {
    // The loops load a source in any case. The target stands in for it, as it is readable over the
    // same length and the table gives the same result for either.
    if (!UsesSource(table)) source = target;
    if (UsesPattern(table)) {
        CombineAll<true>(target, source, pattern, count, table, largestValue);
    } else {
        CombineAll<false>(target, source, pattern, count, table, largestValue);
    }
}

}  // namespace platform
