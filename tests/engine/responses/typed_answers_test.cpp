/*
 * Checks how a typed answer is judged against a title used as a pattern. A table of titles,
 * answers, options and try numbers goes through MatchesResponse, with a fresh MatchedWords for
 * each row so that none sees another's words. The checks after it do the reverse and carry one
 * MatchedWords from try to try, as incremental matching needs, clearing it before the title
 * changes.
 */
#include "player/engine/responses/typed_answers.h"

#include <gtest/gtest.h>

namespace player {
namespace {

TEST(TypedAnswers, AreJudgedByTheTitle) {
    struct Case {
        const char* title;
        const char* typed;
        bool matches;
        ResponseOptions options = {};
        int tries = 1;
    };
    // Neighbouring rows mostly differ in one thing. "#2maybe" is refused on try 1 and accepted on
    // try 2; an empty alternative, as in "a|", accepts an empty answer but not "b".
    const Case cases[] = {
        {"yes|#2maybe", "maybe", false},
        {"yes|#2maybe", "maybe", true, {}, 2},
        {"yes|#2maybe", "yes", true, {}, 2},
        {"~no", "no", false},
        {"~no", "anything", true},
        {"red blue", "blue red", false},
        {"red blue", "blue red", true, {.anyWordOrder = true}},
        {"red", "the red one", false},
        {"red", "the red one", true, {.ignoreAdditionalWords = true}},
        {"red green", "red", false},
        {"red green", "green", true, {.wordsRequired = 1}},
        {"Paris", "paris!", true, {.ignoreCase = true, .ignorePunctuation = true}},
        {"hotdog", "hot dog", true, {.ignoreSpaces = true}},
        {"New York | Rome", "New York", true, {.ignoreSpaces = true}},
        {"New York", "NewYork", true, {.ignoreSpaces = true, .wordsRequired = 2}},
        {"~New York", "New York", false, {.ignoreSpaces = true}},
        {"New York", "York", false, {.ignoreSpaces = true, .incremental = true}},
        {"a\\|b", "a", false},
        {"a\\|b", "a|b", true},
        {"|a", "", true},
        {"a|", "", true},
        {"", "", true},
        {"-- note", "", true},
        {"a|", "b", false},
        {"a", "", false},
        {"cat -- or a dog", "cat", true},
    };
    for (const Case& each : cases) {
        MatchedWords words;
        EXPECT_EQ(MatchesResponse(each.title, each.typed, each.tries, each.options, words), each.matches)
            << each.title << " / " << each.typed;
    }
    MatchedWords words;
    // "green" alone leaves "red" open, so the first try fails; "red" on the second completes the
    // pair, in either order.
    ResponseOptions incremental{.anyWordOrder = true, .incremental = true};
    EXPECT_FALSE(MatchesResponse("red green", "green", 1, incremental, words));
    EXPECT_TRUE(MatchesResponse("red green", "red", 2, incremental, words));
    // The first and the sixty-fifth alternative keep their words apart.
    std::string title = "one two";
    // "one two" is the first alternative and the loop adds 63 more, so "one three" becomes the
    // sixty-fifth. Its "one" must be remembered under its own number for "three" to complete it.
    for (int i = 2; i < 65; ++i) title += "|none";
    words.Clear();
    EXPECT_FALSE(MatchesResponse(title + "|one three", "one", 1, {.incremental = true}, words));
    EXPECT_TRUE(MatchesResponse(title + "|one three", "three", 2, {.incremental = true}, words));
}

}  // namespace
}  // namespace player
