// The language from source text to value: operators on all types, grammar, statements and errors.
#include <gtest/gtest.h>

#include "tests/script/script_runner.h"

namespace player {
namespace {

// The source of an expression, and the text that its value or its error must give.
struct Case {
    const char* text;
    const char* result;
};

// One runner evaluates the rows in order, and assignments last from row to row. In Grammar, "(x :=
// 5) + x" leaves 5 for "x + (x := 7)", which gives 12 and leaves 7 for the rows after it, so
// moving a row can change the result of others.
void ExpectAll(std::initializer_list<Case> cases) {
    ScriptRunner runner;
    for (const Case& each : cases) EXPECT_EQ(runner.Eval(each.text), each.result) << each.text;
}

// Reals print without a zero before the point, and without a point when they are whole. Integer
// products wrap at 32 bits: 999999999 * 3 is 2999999997, less 4294967296 gives -1294967299.
// Division by zero prints "#" for either sign.
TEST(Language, NumbersAsText) {
    ExpectAll({{"7 / 2", "3.5"},
               {"6 / 3", "2"},
               {"1 / 3", ".33333333333"},
               {"0 - 0.5", "-.5"},
               {"0.001 / 3", ".00033333333"},
               {"0 - 0.0", "0"},
               {"5 / 0", "#"},
               {"-5 / 0", "#"},
               {"1000000 * 1000000", "-727379968"},
               {"999999999 * 3", "-1294967299"},
               {"Pi", "3.1415926536"},
               {"e", "2.71828182846"},
               {"1234567890123 + 0.5", "1234567890123.5"},
               {"2 ** 70", "1180591620717411303424"}});
}

// Characters that are no part of a number are skipped, so "1e3" is 13 and not 1000, while "yes"
// counts as 1. Nine digits make an integer, which can wrap; the ten digits of 1234567890 make a
// real, although that value would fit in 32 bits.
TEST(Language, TextsAsNumbers) {
    ExpectAll({{"\"1a2\" + 0", "12"},
               {"\"1e3\" + 0", "13"},
               {"\"1,000\" + 0", "1000"},
               {"\"yes\" + 1", "2"},
               {"\"Off\" + 1", "1"},
               {"\"3.5\" + 1", "4.5"},
               {"\"abc\" - 3", "-3"},
               {"\"-12\" * 2", "-24"},
               {"\"999999999\" * 3 < 0", "1"},          // an integer, which wraps
               {"\"1234567890\" * 10", "12345678900"},  // a real
               {"#a12 + 1", "13"}});
}

// Two texts compare character by character, so "10" is less than "9"; with a number on one side
// both are taken as numbers. Lists compare by length first: [9] is less than [1, 1]. A number
// ranks below a list, and a list below a property list.
TEST(Language, Comparison) {
    ExpectAll({{"\"10\" < \"9\"", "1"},
               {"10 < \"9\"", "0"},
               {"\"abc\" = 0", "1"},
               {"\"abc\" = \"ABC\"", "0"},
               {"#Red = \"#red\"", "0"},
               {"[1, 2] = [1, 2]", "1"},
               {"[9] < [1, 1]", "1"},
               {"99 < [1]", "1"},
               {"[1] < [#a: 1]", "1"},
               {"1 = 1.0", "1"}});
}

// Powers group from the left, so 2 ** 3 ** 2 is 8 ** 2 = 64, and a leading minus binds tighter
// still. ^ binds less tightly than + but tighter than &. After a true left side & gives the value
// of its right side, as 3 in "x = 7 & 3"; | gives 1 when its left side is true and otherwise its
// right side, as 7 in "0 | 7".
TEST(Language, Grammar) {
    ExpectAll({{"2 ** 3 ** 2", "64"},
               {"-2 ** 2", "4"},
               {"1 + 2 ^ 3", "33"},
               {"2 + 3 * 4", "14"},
               {"(x := 5) + x", "10"},
               {"x + (x := 7)", "12"},
               {"x > 1 & < 10", "1"},
               {"x = 1 | = 7 | = 9", "1"},
               {"x = 1 | x = 7 & 3", "3"},
               {"0 & 5 ^ (3 & 5)", "0"},
               {"0 | 7", "7"},
               {"\"yes\" | 7", "1"},
               {"~[0, 1] ^ \"\"", "[\"1\", \"0\"]"},
               {"-[1, -2]", "[-1, 2]"},
               {"Test(x > 3, \"big\", \"small\") ^ Test(x > 9, 1)", "big0"},
               {"x := y := 3", "3"},
               {"\"a\\tb\\q\" ^ \"\"", "a\tb\\q"},
               {"", ""}});
}

TEST(Language, Lists) {
    ScriptRunner runner;
    // b gets the value of a and not a second name for it, so changing b[1] leaves a[1] at 1... no
    // item at 7 reads as empty.
    EXPECT_EQ(runner.Run("a := [1, 2, 3]\rb := a\rb[1] := 9", "a[1] ^ \"<\" ^ a[7] ^ \">\""), "9<>");
    EXPECT_EQ(runner.Run("a := [1]\ra[4] := 7", "a"), "[1, 0, 0, 7]");
    EXPECT_EQ(runner.Run("a := [[1, 2]]\ra[1] := [3, 4]\ra[1, 2] := 5", "a"), "[[3, 5]]");
    EXPECT_EQ(runner.Run("a := [#a: 1, #b: 2]\ra[#b] := 5\ra[#c] := \"x\"", "a"), "[#a:1, #b:5, #c:\"x\"]");
    // Storing a list within itself, directly or inside another list, leaves it unchanged.
    EXPECT_EQ(runner.Run("a := [1]\ra[1] := a\ra[2] := [a]", "a"), "[1]");
    // An item without a partner in the other list is kept as it is.
    EXPECT_EQ(runner.Eval("[1, 2, 3] * [2, 2]"), "[2, 4, 3]");
    EXPECT_EQ(runner.Eval("10 - [1, [2, 3]]"), "[9, [8, 7]]");
    EXPECT_EQ(runner.Eval("[#a: 1] + 1"), "[#a:2]");
    EXPECT_EQ(runner.Eval("[:]"), "[:]");
}

TEST(Language, Statements) {
    ScriptRunner runner;
    // A loop that runs to its end leaves the counter one step past the limit.
    EXPECT_EQ(runner.Run("n := 0\rrepeat with i := 1 to 5\r  n := n + i -- sum\rend repeat", "n ^ \" \" ^ i"),
              "15 6");
    EXPECT_EQ(runner.Run("repeat with i = 3 down to 1\rend repeat", "i"), "0");
    EXPECT_EQ(runner.Run("repeat with i := 5 to 4\r  i := 100\rend repeat", "i"), "5");
    // The limit is evaluated again on each turn: n becomes 5 during the first one, so the body
    // runs five times and not three.
    EXPECT_EQ(
        runner.Run("n := 3\rc := 0\rrepeat with i := 1 to n\r c := c + 1\r if c = 1 then n := 5\rend repeat",
                   "c ^ \" \" ^ i"),
        "5 6");
    EXPECT_EQ(
        runner.Run("c := 0\rrepeat with i := 1 to c + 3\r  c := c + (i < 3)\rend repeat", "c ^ \" \" ^ i"),
        "2 6");
    // A list item can be the counter. It ends at 5, and joining a text to a list joins it to each
    // item, hence the brackets.
    EXPECT_EQ(runner.Run("a := [0]\rn := 0\rrepeat with a[1] := 1 to 4\r n := n + a[1]\rend repeat",
                         "n ^ \" \" ^ a"),
              "[\"10 5\"]");
    EXPECT_EQ(runner.Run("n := 1\rrepeat while n < 100\r  n := n * 2\rend repeat", "n"), "128");
    EXPECT_EQ(runner.Run("repeat with x in [10, 20, 30]\r  if x = 20 then exit repeat\rend repeat", "x"),
              "20");
    EXPECT_EQ(
        runner.Run("a := [0]\rn := 0\rrepeat with a[1] in [1, 2, 3]\r  n := n * 10 + a[1]\rend repeat", "n"),
        "123");
    EXPECT_EQ(
        runner.Run("n := 0\rrepeat with i := 1 to 9\r  if i = 4 then next repeat\r  n := n + i\rend repeat",
                   "n"),
        "41");
    // The inner loop starts at i, so it runs 3 + 2 + 1 = 6 times, and both counters end at 4.
    EXPECT_EQ(runner.Run("n := 0\rrepeat with i := 1 to 3\r repeat with c := i to 3\r  n := n + 1\r end "
                         "repeat\rend repeat",
                         "n ^ i ^ c"),
              "644");
    EXPECT_EQ(runner.Run("x := 2\rif x = 1 then\r s := \"one\"\relse if x = 2 then\r s := \"two\"\relse\r s "
                         ":= \"many\"\rend if",
                         "s"),
              "two");
    // x is still 2 from the script before; the runner is shared.
    EXPECT_EQ(runner.Run("if x = 1 then s := \"one\" else s := \"other\"", "s"), "other");
    EXPECT_EQ(runner.Run("s := 1\rrepeat with i := 1 to 3\r  exit\rend repeat\rs := 2", "s ^ i"), "11");
    // Only the chosen argument is evaluated. If both were, the second assignment would leave s at
    // 6.
    EXPECT_EQ(runner.Run("Test(x = 2, s := 5, s := 6)", "s"), "5");
    // \xAC continues the statement on the next line, even with blanks after it.
    EXPECT_EQ(runner.Run("x := 1 + \xAC  \r  2", "x"), "3");
}

TEST(Language, Errors) {
    ScriptRunner runner;
    for (const Case& each : std::initializer_list<Case>{
             {"(1 + 2", "error 8: A right parenthesis ')' is missing."},
             {"1 +", "error 14: Operand missing."},
             {"1 + -", "error 14: Operand missing."},
             {"1 = 1 = 1", "error 5: Syntax error."},
             {"~~1", "error 19: Expected an expression."},
             {"nosuch + 1", "error 22: Variable 'nosuch' is not defined."},
             {"nosuch()", "error 21: Function 'nosuch()' is not defined."},
             {"ABS(1, 2)", "error 15: Too many arguments for function."},
             {"ABS()", "error 29: Not enough arguments for function."},
             {"[1, 2", "error 45: ']' was expected."},
             {"[1, 2, #a: 3]", "error 45: ']' was expected."},
             {"[#a: 1, 2]", "error 44: Invalid list."},
             {"#1", "error 43: Invalid symbol."},
             {"1 $ 2", "error 4: Unknown operator '$'."},
             {"3 := 4", "error 12: Improper assignment."},
             {"Pi := 4", "error 12: Improper assignment."},
             {"SetMoov(1)", "error 21: Function 'SetMoov()' is not defined."},
             {"\"abc", "error 3: Missing quote on string."},
             {"IconTitle@\"nowhere\"", "error 23: The icon 'nowhere' does not exist."},
             {"@\"\" \"r\"", "error 28: The icon title '' is reserved, and may not be referenced."},
             {"((((((((((((((((1))))))))))))))))", "error 10: Expression is too complex."}}) {
        EXPECT_EQ(runner.Eval(each.text), each.result) << each.text;
    }
    // These are run as statements, and only the code is compared. A bare value such as "x + 1" is
    // no statement.
    for (const Case& each : std::initializer_list<Case>{{"5", "error 17"},
                                                        {"x + 1", "error 13"},
                                                        {"x", "error 13"},
                                                        {"exit repeat", "error 41"},
                                                        {"if x then\r x := 1\r", "error 36"},
                                                        {"repeat while x\r x := 0", "error 36"},
                                                        {"repeat x\rend repeat", "error 38"},
                                                        {"repeat while x\r x := 1\rend if", "error 39"}}) {
        EXPECT_EQ(runner.Run(each.text, "0").substr(0, 8), each.result) << each.text;
    }
    // The colon is part of the comparison, so that codes 10 to 19 do not match.
    EXPECT_EQ(runner.Eval(std::string(30000, ' ')).substr(0, 8), "error 1:");
}

// The codes are those of unknown names, but here no message text follows them.
TEST(Language, RowsOfRoomsThatHaveNotStartedAreRefused) {
    ExpectAll({{"Beep()", "error 21"}, {"Tries", "error 22"}, {"IconLog := 1", "error 22"}});
}

TEST(Language, NestedEvaluationsShareOneStack) {
    ScriptRunner runner;
    auto chain = [](int length) {
        std::string text;
        for (int i = 0; i < length; ++i) text += "x:=";
        return text + "1";
    };
    // 37 assignments still fit inside the outer one and 38 do not. The inner evaluation draws on
    // the same stack as its caller, so a change to the outer statement can move this border.
    runner.host.Variable("s") = chain(37);
    EXPECT_EQ(runner.Run("x := EvalAssign(s)\rn := EvalStatus", "x ^ \" \" ^ n"), "1 0");
    runner.host.Variable("s") = chain(38);
    EXPECT_EQ(runner.Run("x := EvalAssign(s)\rn := EvalStatus", "x ^ \" \" ^ n ^ EvalMessage"),
              "0 10Expression is too complex.");
}

TEST(Language, EvaluationFunctions) {
    ScriptRunner runner;
    EXPECT_EQ(runner.Run("x := 5", "Eval(\"x + 1\") ^ EvalStatus"), "60");
    EXPECT_EQ(runner.Eval("Eval(\"1,5 + 1\", \",\")"), "2.5");
    EXPECT_EQ(runner.Eval("Eval(\"[1;2]\", \",\")"), "[1, 2]");
    // Eval refuses to assign: an empty value, then status 12, then x still at 5. EvalAssign below
    // does assign, but not when it is called from within Eval, where x stays 6.
    EXPECT_EQ(runner.Eval("Eval(\"x := 6\") ^ EvalStatus ^ x"), "125");
    EXPECT_EQ(runner.Eval("EvalAssign(\"x := 6\") ^ EvalStatus ^ x"), "606");
    EXPECT_EQ(runner.Eval("Eval(\"EvalAssign(\\\"x := 7\\\")\") ^ x"), "6");
    EXPECT_EQ(runner.Run("s := CallTarget(\"nosuch\")", "EvalStatus ^ EvalMessage"),
              "21Function 'nosuch()' is not defined.");
    EXPECT_EQ(runner.Run("s := CallTarget(\"Beep\")", "EvalStatus"), "48");
}

TEST(Language, NestedListsStayWithinBounds) {
    ScriptRunner runner;
    // Each turn doubles what the list would print; then a list that is nested a million deep.
    EXPECT_EQ(
        runner.Run("a := [1]\rrepeat with i := 1 to 40\r  a := [a, a]\rend repeat\rb := a + 1", "a = a"),
        "1");
    EXPECT_EQ(
        runner.Run("a := [1]\rrepeat with i := 1 to 1000000\r  a := [a]\rend repeat\rb := -a", "a[1] = a[1]"),
        "1");
    // Overwriting both variables gives up the deep lists, so releasing a million levels must not
    // exhaust the stack either.
    EXPECT_EQ(runner.Run("a := 0\rb := 0", "a"), "0");
}

TEST(Language, LongTexts) {
    ScriptRunner runner;
    runner.Run("s := \"\"\rrepeat with i := 1 to 40000\r  s := s ^ \"x\"\rend repeat", "0");
    // 40000 turns leave 30000 characters: joining cuts the text and raises no error.
    EXPECT_EQ(runner.host.Variable("s").text(), std::string(30000, 'x'));
    // a shares its value with s at first, so growing s must not show in a.
    EXPECT_EQ(runner.Run("s := \"0123456789\"\ra := s\rs := s ^ s\rs := \"<\" ^ s", "s ^ a"),
              "<012345678901234567890123456789");
}

}  // namespace
}  // namespace player
