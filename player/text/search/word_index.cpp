/*
 * Answers from a small block of hashed words whether an icon can hold all the words of a search
 * text. WordIndexQuery splits and stems the text once and keeps a signature for each word;
 * IndexPretest then loads an icon's block and looks the signatures up in its bitmap or coded form.
 * Several words can share a value, so "present" means that a match is possible, while "absent"
 * rules it out. Whatever the index cannot decide comes back as unknown. Stemming, hashing and
 * block layout belong together: a change to one makes stored blocks give wrong answers.
 */
#include "player/text/search/word_index.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numbers>

#include "platform/system/codepage.h"
#include "player/core/char_map.h"
#include "player/core/str.h"
#include "player/script/values/text_pattern.h"
#include "player/store/pieces/index_slices.h"
#include "player/store/records/record_types.h"
#include "player/text/search/stemming.h"

namespace player {

namespace {

constexpr uint8_t kPermutation[256] = {
    53,  189, 142, 47,  149, 235, 126, 245, 174, 110, 37,  201, 109, 31,  78,  135, 51,  75,  98,  1,
    186, 231, 15,  160, 251, 18,  240, 210, 91,  250, 24,  73,  45,  125, 182, 154, 83,  11,  212, 29,
    214, 95,  216, 124, 64,  139, 136, 207, 34,  108, 85,  187, 61,  242, 225, 132, 163, 23,  74,  167,
    196, 177, 157, 224, 62,  90,  176, 236, 194, 26,  156, 145, 158, 113, 147, 2,   141, 244, 159, 161,
    243, 87,  138, 81,  184, 140, 252, 228, 60,  123, 185, 56,  188, 66,  222, 129, 144, 120, 198, 25,
    217, 104, 69,  44,  200, 130, 94,  206, 170, 230, 9,   227, 239, 169, 211, 164, 168, 173, 162, 70,
    14,  105, 119, 146, 63,  46,  183, 150, 50,  97,  233, 134, 40,  54,  107, 30,  180, 59,  106, 143,
    49,  39,  67,  131, 203, 229, 191, 153, 79,  86,  8,   215, 117, 192, 41,  55,  89,  101, 10,  248,
    121, 77,  103, 5,   71,  221, 181, 165, 190, 76,  22,  4,   0,   226, 193, 88,  84,  72,  58,  223,
    17,  36,  35,  92,  213, 6,   205, 148, 199, 202, 16,  237, 82,  12,  52,  115, 171, 209, 80,  33,
    241, 238, 116, 100, 57,  68,  43,  155, 249, 65,  255, 178, 114, 38,  3,   7,   28,  19,  179, 197,
    208, 93,  253, 20,  172, 152, 111, 204, 99,  220, 32,  195, 48,  128, 218, 166, 137, 127, 96,  133,
    13,  234, 42,  175, 102, 27,  247, 21,  232, 254, 112, 151, 118, 219, 246, 122};

uint32_t IndexHash(std::string_view word, uint8_t seed) {
    // Needs a word of at least one letter; WordSignature sees to that. The casts keep the low
    // eight bits, so it does not matter whether char is signed.
    auto hash = static_cast<uint8_t>((word.front() + seed) ^ kPermutation[0]);
    for (char letter : word.substr(1)) hash = static_cast<uint8_t>(kPermutation[hash] ^ letter);
    return hash;
}

std::vector<uint32_t> SignaturesOf(std::string_view text) {
    std::vector<uint32_t> signatures;
    for (const std::string& word : SplitStemmedWords(text)) signatures.push_back(WordSignature(word));
    return signatures;
}

// Stems have A to Z in small letters and all others as they were written.
bool StemsKeepCaseOf(char letter) {
    const auto byte = static_cast<uint8_t>(letter);
    for (int other = 0; other < 0x100; ++other) {
        // Two ASCII letters that differ in case are no obstacle, since StemWord folds them. Any
        // other pair would hash to two values, and a search that ignores case could miss the one
        // in the index.
        const bool isFolded = byte < 0x80 && other < 0x80;
        if (other != byte && !isFolded && platform::IsSameLetter(byte, static_cast<uint8_t>(other)))
            return true;
    }
    return false;
}

IndexAnswer AllInBlock(std::span<const uint8_t> block, const std::vector<uint32_t>& signatures) {
    // The first word that is not present decides. An empty list would count as present, so
    // IndexPretest tests for one beforehand.
    for (uint32_t signature : signatures) {
        IndexAnswer answer = SignatureInBlock(block, signature);
        if (answer != IndexAnswer::kPresent) return answer;
    }
    return IndexAnswer::kPresent;
}

// Bits count from the high end of each byte: bit 10 is 0x20 in the second byte.
bool BitAt(std::span<const uint8_t> bits, size_t at) { return (bits[at / 8] >> (7 - at % 8) & 1) != 0; }

IndexAnswer FindCoded(std::span<const uint8_t> bits, uint32_t wordCount, uint32_t value) {
    const IndexCoding coding(wordCount);
    // Checked once for the whole coded form, so that the reads below stay inside the block.
    if (bits.size() * 8 < coding.bits) return IndexAnswer::kUnknown;
    uint32_t group = value / coding.groupWidth;
    if (!BitAt(bits, group)) return IndexAnswer::kAbsent;

    uint32_t groupsBefore = 0;
    for (uint32_t each = 0; each < group; ++each) groupsBefore += BitAt(bits, each);
    uint32_t word = 0;
    // A clear bit ends a group's run of words. With two marked groups before ours and the bits 1,
    // 0, 0, the first group has two words and the second has one, so the search starts at word 3.
    for (; groupsBefore > 0 && word < wordCount; ++word) groupsBefore -= !BitAt(bits, coding.groups + word);

    for (; word < wordCount; ++word) {
        size_t first = coding.groups + wordCount + size_t{word} * coding.placeBits;
        uint32_t place = 0;
        for (size_t i = 0; i < coding.placeBits; ++i) place = place << 1 | BitAt(bits, first + i);
        if (place == value % coding.groupWidth) return IndexAnswer::kPresent;
        // The last word of the group has been compared, and what follows belongs to another group.
        if (!BitAt(bits, coding.groups + word)) return IndexAnswer::kAbsent;
    }
    return IndexAnswer::kUnknown;  // more groups are marked than the words fill
}

}  // namespace

// For 1000 words a group is 347 values wide, which makes 1441 groups and places of 9 bits: 11441
// bits in all, against 500009 for the bitmap. From 346580 words on the width is 1 and a place
// takes no bits.
IndexCoding::IndexCoding(uint32_t wordCount)
    : groupWidth(static_cast<uint32_t>(std::ceil(kSignatureValues * std::numbers::ln2 / wordCount))),
      groups((kSignatureValues + groupWidth - 1) / groupWidth),
      placeBits(static_cast<uint32_t>(std::bit_width(groupWidth - 1))),
      bits((placeBits + 1) * wordCount + groups) {}

uint32_t WordSignature(std::string_view word) {
    // Three seeds give three bytes, the first lowest. The 24 bits can exceed kSignatureValues, so
    // SignatureInBlock takes the remainder.
    return word.empty() ? 0 : IndexHash(word, 0) | IndexHash(word, 1) << 8 | IndexHash(word, 2) << 16;
}

std::vector<std::string> SplitStemmedWords(std::string_view text) {
    constexpr size_t kLongestWord = 63;
    std::vector<std::string> words;
    for (size_t start = 0, end = 0; start < text.size(); start = end + 1) {
        for (end = start; end < text.size() && (text[end] == '\'' || !TextIsBlank(text, end));) ++end;
        // A longer word is left out and not cut, so the query does not ask for it. If no word is
        // left, the answer is unknown.
        if (end > start && end - start <= kLongestWord)
            words.push_back(StemWord(text.substr(start, end - start)));
    }
    return words;
}

IndexAnswer SignatureInBlock(std::span<const uint8_t> block, uint32_t signature) {
    // Tested before the size of the head, because a block without words may be just these two
    // bytes.
    if (block.size() >= 2 && LoadU16(&block[0]) == 0) return IndexAnswer::kAbsent;
    if (block.size() < kIndexHeadSize) return IndexAnswer::kUnknown;
    std::span<const uint8_t> bits = block.subspan(kIndexHeadSize);
    uint32_t value = signature % kSignatureValues;
    if ((block[2] & kIndexIsBitmap) != 0) {
        if (bits.size() * 8 < kSignatureValues) return IndexAnswer::kUnknown;
        return BitAt(bits, value) ? IndexAnswer::kPresent : IndexAnswer::kAbsent;
    }
    // The form bit is clear here, so the three bytes are the count alone: 0, 3, 232 give 1000. A
    // count of 0 contradicts the length and would divide by zero in IndexCoding.
    auto wordCount = static_cast<uint32_t>(block[2] << 16 | block[3] << 8 | block[4]);
    return wordCount == 0 ? IndexAnswer::kUnknown : FindCoded(bits, wordCount, value);
}

WordIndexQuery::WordIndexQuery(std::string_view text) {
    // The index knows only whole words of single-byte characters.
    if (GetStrSettings().doubleByte || text.find_first_of("*?\\") != text.npos) return;
    // Returning early leaves signatures_ empty, which IndexPretest reports as unknown.
    if (std::ranges::any_of(text, StemsKeepCaseOf)) return;
    signatures_ = SignaturesOf(text);
    if (!GetCharMap().MapsIndexText() || !HasHighCharacters(text)) return;
    std::string mapped(text);
    GetCharMap().MapCharactersInPlace(mapped, kPlatformWin, kPlatformMac);
    if (mapped != text) mappedSignatures_ = SignaturesOf(mapped);
}

IndexAnswer WordIndexQuery::IndexPretest(NodeId icon) const {
    if (signatures_.empty()) return IndexAnswer::kUnknown;
    Bytes block = LoadIndexSlice(icon, kWordIndexPageRecord);
    IndexAnswer answer = AllInBlock(block, signatures_);
    // The second spelling can only turn "absent" into something else. All words must be found in
    // the same spelling; the two lists are not mixed.
    bool triesMapped = answer == IndexAnswer::kAbsent && !mappedSignatures_.empty();
    return triesMapped ? AllInBlock(block, mappedSignatures_) : answer;
}

}  // namespace player
