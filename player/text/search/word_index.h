// The word index: for each icon with text, a piece may hold the set of its words, each stemmed and hashed to a value
// below 500009. A search for whole words asks it first: it tells without unpacking any text that an icon cannot match.
// Pieces hold the results, so stems and signatures must stay exactly as they are. An icon's block:
//
//     0  u16 length; 0: no words      2  u8 form (bit 7), then 23 bits of word count N, high bits first      5  bits
//
// The bitmap form has one bit for each value. The coded form parts the values into groups, and has one bit for each
// group (it holds values), one for each value (another of its group follows), and the values' places in their groups.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "player/core/bytes.h"
#include "player/store/records/record_id.h"

namespace player {

enum class IndexAnswer { kAbsent = -1, kUnknown = 0, kPresent = 1 };

// The words of one search text, made ready to be looked up in many icons.
class WordIndexQuery {
 public:
    explicit WordIndexQuery(std::string_view text);
    // Whether the icon has all of them. Unknown without an index, with a damaged one, for patterns, and for words that
    // the index may hold with a capital.
    IndexAnswer IndexPretest(NodeId icon) const;

 private:
    std::vector<uint32_t> signatures_;
    std::vector<uint32_t> mappedSignatures_;  // in the characters of the other platform, when those differ
};

constexpr uint32_t kSignatureValues = 500009;
uint32_t WordSignature(std::string_view word);
std::vector<std::string> SplitStemmedWords(std::string_view text);
IndexAnswer SignatureInBlock(std::span<const uint8_t> block, uint32_t signature);

// The measures of the coded form for so many words, at least one.
struct IndexCoding {
    explicit IndexCoding(uint32_t wordCount);
    uint32_t groupWidth;
    uint32_t groups;
    uint32_t placeBits;
    uint32_t bits;  // in all
};
constexpr size_t kIndexHeadSize = 5;
constexpr uint8_t kIndexIsBitmap = 0x80;

}  // namespace player
