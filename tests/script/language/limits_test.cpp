// What the language takes and where it stops: all correct code runs, and no script takes the player with it.
#include <gtest/gtest.h>

#include <random>

#include "player/script/values/script_memory.h"
#include "tests/script/expression_cases.h"

namespace player {
namespace {

std::string Repeated(std::string_view part, int times) {
    std::string text;
    while (times-- > 0) text += part;
    return text;
}

// Scripts that end, full of ways that meet.
class RandomScripts {
 public:
    // Gives one to three statements, each ended by \r. inLoop tells whether "exit repeat" and
    // "next repeat" may appear, since outside a loop they do not compile.
    std::string Statements(int depth, bool inLoop = false) {
        std::string text;
        for (unsigned count = Pick(3) + 1; count > 0; --count) text += Statement(depth, inLoop) + "\r";
        return text;
    }

 private:
    // Gives a number from 0 to choices - 1; choices must not be 0.
    unsigned Pick(unsigned choices) { return static_cast<unsigned>(random_() % choices); }

    std::string Expression(int depth) {
        auto inner = [&] { return Expression(depth - 1); };
        // At depth 0 only the two simple cases are left, which ends the recursion. The only
        // variable assigned in here is y, so no expression can disturb a loop counter or n.
        switch (Pick(depth == 0 ? 2 : 7)) {
            case 0: return std::to_string(Pick(4));
            case 1: return Pick(2) == 0 ? "x" : "y";
            case 2: return "Test(" + inner() + ", " + inner() + ", " + inner() + ")";
            case 3: return "(" + inner() + " < " + inner() + ")";
            case 4: return "(" + inner() + " > 0 & < " + inner() + ")";
            case 5: return "(y := " + inner() + ")";
            default: return "(" + inner() + (Pick(2) == 0 ? " | " : " + ") + inner() + ")";
        }
    }

    std::string Statement(int depth, bool inLoop) {
        auto body = [&] { return "\r" + Statements(depth - 1, true) + "end repeat"; };
        switch (Pick(depth == 0 ? 2 : 6)) {
            case 0: return "x := " + Expression(3);
            case 1:
                return !inLoop        ? "if x < 2 then y := 1 else y := 2"
                       : Pick(3) == 0 ? "next repeat"
                                      : "exit repeat";
            // Each depth has a counter of its own, c at 3 down to a at 1, so a nested loop cannot
            // reset the one around it. Depths above 3 would index past the letters.
            case 2: return "repeat with " + std::string(1, "abc"[depth - 1]) + " := 1 to 2" + body();
            case 3: return "repeat with i in [1, 2]" + body();
            // n is set to 0 once per script and grows with each test that gets this far, so all
            // while loops of a script together soon run out of turns.
            case 4: return "repeat while " + Expression(2) + " & (n := n + 1) < 9" + body();
            default:
                // An if is no loop, so its branches take over inLoop unchanged.
                return "if " + Expression(1) + " = 1 then\r" + Statements(depth - 1, inLoop) + "else\r" +
                       Statements(depth - 1, inLoop) + "end if";
        }
    }

    std::mt19937 random_{1};
};

TEST(Limits, WhateverCompilesRuns) {
    ScriptRunner runner;
    EXPECT_EQ(
        runner.Run("y := 0\rrepeat with i := 1 to 5\rif i < 3 then\ry := y + 1\relse\rexit repeat\rend if\r"
                   "end repeat\rif y = 2 then y := 7",
                   "y"),
        "7");
    // The inner Test gives 3, which the outer one passes on, so 3 = 3 selects 7.
    EXPECT_EQ(runner.Eval("Test(3 = Test(0, 1, Test(0, 2, 3)), 7, 8)"), "7");
    EXPECT_EQ(runner.Run("c := 0\rrepeat while (y := Test(c < 2, 1, 0))\rc := c + 1\rend repeat", "c"), "2");
    RandomScripts scripts;
    for (int round = 0; round < 1500; ++round) {
        std::string script = scripts.Statements(3);
        // The result "1" only shows that the script compiled and ended without an error.
        ASSERT_EQ(runner.Run("n := 0\r" + script, "1"), "1") << script;
    }
}

TEST(Limits, NestingHasABound) {
    ScriptRunner runner;
    // A long else-if chain is correct code and has to run: x is 5, so all 500 conditions fail and
    // the last else sets y to 2.
    EXPECT_EQ(runner.Run("x := 5\r" + Repeated("if x = 1 then y := 1\relse ", 500) + "y := 2", "y"), "2");
    for (std::string_view part : {"x@", "x:=", "if x then "}) {
        // The \xAC at each line end makes one statement of the ten lines, nested 10000 deep. It
        // must be refused with an error and not exhaust the compiler's own stack.
        runner.Compile(Repeated(Repeated(part, 1000) + "\xAC\r", 10) + "x := 1", SourceKind::kStatements);
        EXPECT_EQ(runner.error, ScriptError::kTooComplex) << part;
    }
}

TEST(Limits, MemoryHasABound) {
    ScriptRunner runner;
    size_t before = ScriptMemory::used();
    // Filling the list would take over a billion items in the first case and some 655 million
    // characters in the second, so both must stop with error 11.
    for (std::string element : {"Array(0, 32767)", "s ^ i"}) {
        runner.Eval("s := RepeatString(\"a\", 20000)");
        EXPECT_EQ(
            runner.Run("a := []\rrepeat with i := 1 to 32767\ra[i] := " + element + "\rend repeat", "1"),
            "error 11");
        // The runner has to stay usable after the error. s is cleared too, because its 20000
        // characters would break the limit below.
        EXPECT_EQ(runner.Run("a := []\rs := 0", "ListCount(a)"), "0");
        EXPECT_LT(ScriptMemory::used(), before + 1000);
    }
}

TEST(Limits, SymbolsAreEqualByNumberAndOrderedByName) {
    // Symbols ignore case when compared with each other. In the second row the text "#b" already
    // matches the symbol #b, so the answer is position 2 and not 3.
    ExpectValues({{"(#pear = #PEAR) ^ (#pear <> #apple) ^ (#pear > #apple) ^ (#pear = \"#pear\")", "1111"},
                  {"FindProperty([#a: 1, \"#b\": 2, #b: 3], #b)", "2"}});
}

}  // namespace
}  // namespace player
