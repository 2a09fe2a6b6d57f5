// Stems, the word index, queries and patterns, apart from any piece.
#include <gtest/gtest.h>

#include "player/text/search/find.h"
#include "player/text/search/hyperlinks.h"
#include "player/text/search/stemming.h"
#include "tools/piece/page_lines.h"

namespace player {
namespace {

// Tests the parts of searching one by one on short strings, without a piece. Words are cut down to
// stems, stems become signatures, and a block of signatures answers whether a word may be in a
// text. Boolean queries are compiled into numbers, which two evaluators then read with a test for
// each term. Patterns are looked for in the text itself, and links are read from a text's spans.
TEST(Stems, AreThoseThatPiecesWereIndexedWith) {
    // Odd stems such as "lofe" and "scienc" have to stay as they are: an index holds what the
    // stems gave when it was made, so a nicer stem would no longer be found in it.
    constexpr std::pair<const char*, const char*> kStems[] = {
        {"makes", "make"},     {"flies", "fly"},      {"watches", "watch"},  {"classes", "class"},
        {"Running", "run"},    {"hoping", "hope"},    {"hopping", "hop"},    {"dying", "die"},
        {"bringing", "bring"}, {"string", "string"},  {"caring", "care"},    {"agreed", "agreed"},
        {"tried", "try"},      {"loved", "lofe"},     {"leaves", "leaf"},    {"believe", "belief"},
        {"boxes", "box"},      {"broken", "break"},   {"children", "child"}, {"ridden", "rid"},
        {"wrung", "wring"},    {"cats's", "cat"},     {"ate", "ate"},        {"tall", "tal"},
        {"rate", "rate"},      {"science", "scienc"}, {"'s", "'s"}};
    for (auto [word, stem] : kStems) EXPECT_EQ(StemWord(word), stem);
    // The word of 64 letters is left out altogether, and the hyphen parts "re" from "made", which
    // becomes "make".
    EXPECT_EQ(SplitStemmedWords("The dog's bones, " + std::string(64, 'x') + " re-made"),
              (std::vector<std::string>{"the", "dog", "bone", "re", "make"}));
}

TEST(WordIndex, ReadsAKnownBlockAndDoubtsADamagedOne) {
    EXPECT_EQ(WordSignature("abc"), 0x6908D0u);
    Bytes block = {0x0C, 0, 0, 0, 2, 0x65, 0x23, 0xFA, 0x67, 0xE8, 0, 0};
    // "cats" and "cat" share a stem, so three words leave only two values in the block.
    EXPECT_EQ(piece::EncodeWordIndex("cats dog cat"), block);
    EXPECT_EQ(SignatureInBlock(block, WordSignature("cat")), IndexAnswer::kPresent);
    EXPECT_EQ(SignatureInBlock(block, WordSignature("dog")), IndexAnswer::kPresent);
    EXPECT_EQ(SignatureInBlock(block, WordSignature("run")), IndexAnswer::kAbsent);
    // Two zero bytes are an index that holds nothing, unlike no bytes at all, which come first
    // among the damaged ones.
    EXPECT_EQ(SignatureInBlock(Bytes(2), 1), IndexAnswer::kAbsent);

    const Bytes damaged[] = {{},
                             {9, 0, 0, 0, 0, 0xFF},
                             {9, 0, 0x7F, 0xFF, 0xFF, 0xFF},
                             {9, 0, 0x80, 0, 1, 0xFF},
                             {12, 0, 0, 0, 2, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0}};
    // Damage must give kUnknown: kAbsent would claim that the word is not in the text.
    for (const Bytes& each : damaged)
        EXPECT_EQ(SignatureInBlock(each, WordSignature("dog")), IndexAnswer::kUnknown);
}

TEST(WordIndex, HoldsExactlyItsValuesInBothForms) {
    // The counts lie on both sides of the change of form: up to 70000 words the values are listed,
    // with 400000 they become a bitmap.
    for (int count : {1, 100, 70000, 400000}) {
        std::string text;
        std::vector<bool> held(kSignatureValues);
        for (int i = 0; i < count; ++i) {
            text += std::to_string(i * 7) + ' ';
            // Different words can share a value after the remainder, so the table notes values and
            // not words. A number that is not in the text may rightly be answered with kPresent.
            held[WordSignature(std::to_string(i * 7)) % kSignatureValues] = true;
        }
        Bytes block = piece::EncodeWordIndex(text);
        EXPECT_EQ((block[2] & kIndexIsBitmap) != 0, count == 400000);
        // The text holds multiples of 7 only, so these numbers ask for words inside and outside
        // it.
        for (int i = 0; i < 200; ++i) {
            uint32_t signature = WordSignature(std::to_string(i));
            ASSERT_EQ(SignatureInBlock(block, signature),
                      held[signature % kSignatureValues] ? IndexAnswer::kPresent : IndexAnswer::kAbsent);
        }
    }
}

TEST(BooleanQueries, CompileOrSayWhatIsWrong) {
    BooleanQuery code;
    EXPECT_EQ(CompileBooleanQuery("cat !dog", code), QueryError::kNone);
    // Behind each 6 stand a term's start in the query and its length: 0 and 3 for "cat", 5 and 3
    // for "dog".
    EXPECT_EQ(code, (BooleanQuery{6, 0, 3, 0, 3, 7, 7, 6, 5, 3, 0, 5, 0}));
    EXPECT_EQ(CompileBooleanQuery("\"red wine\"", code), QueryError::kNone);
    // The term starts at 1 and is 8 long, so the quotes are left out and the space is kept.
    EXPECT_EQ(code, (BooleanQuery{6, 1, 8, 1, 0}));

    // The last two are valid: a backslash may end a query, and before a parenthesis it makes that
    // an ordinary character, where a bare "a)" gives 6.
    constexpr std::pair<const char*, int> kErrors[] = {{"(a b", 1},  {"(&)", 2}, {"a &", 3}, {"\"a b", 4},
                                                       {"a (b)", 4}, {"| a", 5}, {"", 5},    {"a)", 6},
                                                       {"a\\", 0},   {"a\\)", 0}};
    for (auto [query, error] : kErrors)
        EXPECT_EQ(static_cast<int>(CompileBooleanQuery(query, code)), error) << query;
}

TEST(BooleanQueries, BothEvaluatorsAgree) {
    std::string many;
    for (int i = 0; i < 200; ++i) many += "a ";
    const struct {
        std::string query, present;
        bool holds;
        // The letters of the terms that MatchBooleanQuery reports, in its own order: "a | b" gives
        // "ba". "a | b & c" fails with only "a" present, because operators are taken from left to
        // right, as (a | b) & c.
        std::string matched;
    } kRows[] = {{"a | b & c", "ac", true, "ac"},
                 {"a | b & c", "a", false, "a"},
                 {"a !b", "a", true, "a"},
                 {"!a | b", "ab", true, "ba"},
                 {"!(a & b)", "a", true, "a"},
                 {"!(a & b)", "b", true, ""},
                 {"!(a | b)", "c", true, ""},
                 {"(a) b", "a", false, "a"},
                 {"a | b", "ab", true, "ba"},
                 {"a &", "a", false, ""},
                 {many, "a", true, std::string(200, 'a')}};
    for (const auto& row : kRows) {
        BooleanQuery code;
        // The result is not looked at, since "a &" does not compile; what is left in the code must
        // then hold for nothing and report no terms.
        CompileBooleanQuery(row.query, code);
        // Terms here are one letter long, so the character at a term's start is the whole term.
        auto letter = [&](const QueryTerm& term) { return row.query[static_cast<size_t>(term.start)]; };
        auto test = [&](const QueryTerm& term) {
            return row.present.find(letter(term)) != std::string::npos;
        };
        std::vector<QueryTerm> terms;
        EXPECT_EQ(EvalBooleanQuery(code, test), row.holds) << row.query;
        EXPECT_EQ(MatchBooleanQuery(code, test, terms), row.holds) << row.query;
        std::string matched;
        for (const QueryTerm& term : terms) matched += letter(term);
        EXPECT_EQ(matched, row.matched) << row.query;
    }
}

TEST(FindInText, FindsWordsOrTheirParts) {
    constexpr std::string_view kText = "bobcat, Cat concatenate cut";
    constexpr struct {
        const char* pattern;
        bool wholeWords;
        const char* found;
    } kRows[] = {{"cat", true, "Cat/"},
                 {"cat", false, "cat/Cat/cat/"},
                 {"cat*", true, "cat,/Cat/catenate/"},
                 {"c?t", true, "cat,/Cat/cut/"},
                 {"*", true, "bobcat,/Cat/concatenate/cut/"},
                 {"*", false, "bobcat, Cat concatenate cut/"},
                 {"cat\\*", true, ""},
                 {"", false, ""}};
    for (const auto& row : kRows) {
        std::string found;
        int from = 0;
        // The next search starts where the last match ended, so a match must never be empty or
        // this loop would not end; the empty pattern therefore finds nothing.
        while (std::optional<TextRange> range = FindInText(kText, row.pattern, from, row.wholeWords)) {
            found.append(kText.begin() + range->start, kText.begin() + range->end).push_back('/');
            from = range->end;
        }
        EXPECT_EQ(found, row.found) << row.pattern;
    }
}

TEST(Hyperlinks, ComeFromTheSpansOverTheRange) {
    TextEditState text({}, kPieceSlot);
    text.spans = {{0, 4, 99, SpanKind::kLinkTarget}, {4, 8, 0xC05C, SpanKind::kLinkOptions}};
    EXPECT_FALSE(BeginHotTextLink(MakeId(kPieceSlot, 7), text, {0, 4})) << "there is no such icon";
    // This range touches both spans. The options now decide the link, so it begins although icon
    // 99 is still missing.
    HotTextLink link = BeginHotTextLink(MakeId(kPieceSlot, 7), text, {3, 5}).value();
    EXPECT_EQ(link.kind, Destination::kExitFramework);
    EXPECT_TRUE(link.calls && link.findsInFramework && link.findMatch == 0 && link.findsAtOnce &&
                link.findsInContext);
}

}  // namespace
}  // namespace player
