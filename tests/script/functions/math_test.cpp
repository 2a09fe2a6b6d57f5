// Functions on numbers, rects and points, and conversions.
#include <set>

#include "player/script/values/random.h"
#include "tests/script/expression_cases.h"

namespace player {
namespace {

TEST(MathFunctions, NumbersKeepTheirKindAndNothingStops) {
    ExpectValues({{"ABS(-5) ^ TypeOf(ABS(-5))", "5#integer"},
                  {"ABS(-2.5)", "2.5"},
                  {"ABS(INT(-2147483648))", "-2147483648"},
                  {"INT(-2.7)", "-2"},
                  {"INT(3000000000)", "-1294967296"},
                  {"Sign(-0.5) ^ Sign(0) ^ Sign(7)", "-101"},
                  {"SQRT(-9)", "3"},
                  {"Round(2.5) ^ Round(-2.5)", "3-3"},
                  {"Round(1234.5, -2)", "1200"},
                  {"Round(2.345, 2) ^ \" \" ^ Round(1.005, 2)", "2.35 1"},
                  {"Round(2.5, 400) ^ \" \" ^ Round(2.5, -400)", "2.5 0"},
                  {"MOD(-7, 3) ^ MOD(7, 0)", "-10"},
                  {"MOD(INT(-2147483648), -1)", "0"},
                  {"MOD(-7.5, 2) ^ \" \" ^ MOD(7.5, 0)", "-1.5 0"},
                  {"EXP10(3) ^ LOG10(1000)", "10003"},
                  {"ATAN(1) * 4", "3.14159265359"},
                  {"Fraction(-2.75)", "-.75"},
                  {"LN(0) ^ LN(-1) ^ ASIN(2) ^ EXP(1000)", "####"}});
}

TEST(MathFunctions, ExtremesAndTotals) {
    // Later arguments are integers; a list's values keep their types, and its last one comes first.
    ExpectValues({{"Min(3.5, 2.7) ^ Max(1, 2.9)", "22"},
                  {"Min([3, 1.5, 2]) ^ Max([#a: 1, #b: 5])", "1.55"},
                  {"TypeOf(Max([2, 7, \"7\"]))", "#string"},
                  {"Min(Rect(5, 2, 9, 7)) ^ Min([])", "20"},
                  {"Sum([1, 2.9, \"3\"]) ^ Sum(1, 2, 3)", "66"},
                  {"Sum(2147483647, 1)", "-2147483648"},
                  {"Average(1, 2) ^ Average([])", "10"}});
}

TEST(MathFunctions, RandomNumbersFillTheirRange) {
    ScriptRunner runner;
    // A fixed seed makes the draws the same in each run, so 200 of them either cover the range or
    // do not.
    SeedRandom(1);
    // The second expression counts down from 6 to 1. Both ends must occur in either direction.
    for (const char* expression : {"Random(1, 6, 1)", "Random(6, 1, -1)"}) {
        std::set<std::string> seen;
        for (int i = 0; i < 200; ++i) seen.insert(runner.Eval(expression));
        EXPECT_EQ(seen, (std::set<std::string>{"1", "2", "3", "4", "5", "6"})) << expression;
    }
    std::set<std::string> quarters;
    // With steps of a quarter the type follows the value: 0 and 1 come out as integers, the
    // fractions between them as reals.
    for (int i = 0; i < 200; ++i) quarters.insert(runner.Run("x := Random(0, 1, 0.25)", "x ^ TypeOf(x)"));
    EXPECT_EQ(quarters, (std::set<std::string>{"0#integer", ".25#real", ".5#real", ".75#real", "1#integer"}));
    // A step of 0 allows any real number between the limits. Test yields its second argument when
    // the condition holds, here the type.
    EXPECT_EQ(runner.Eval("Test(Random(2, 3, 0) >= 2 & Random(2, 3, 0) <= 3, TypeOf(Random(2, 3, 0)))"),
              "#real");
}

// Two points are sorted into a proper rect, four numbers are kept as given. Rects that do not meet
// give an intersection with its right edge before its left: 20 from the larger left, 10 from the
// smaller right. A point on the edge at 10 counts as inside.
TEST(RectFunctions, MakeCombineAndMove) {
    ExpectValues({{"Rect(Point(10, 5), Point(2, 8))", "rect(2, 5, 10, 8)"},
                  {"Rect(10, 5, 2, 8)", "rect(10, 5, 2, 8)"},
                  {"Rect(1, 2) ^ Rect(1, 2, 3)", ""},
                  {"Intersect(Rect(0, 0, 10, 10), Rect(20, 5, 30, 15))", "rect(20, 5, 10, 10)"},
                  {"UnionRect(Rect(0, 0, 10, 10), Rect(20, 5, 30, 15))", "rect(0, 0, 30, 15)"},
                  {"PointInRect(Rect(0, 0, 10, 10), Point(10, 0))", "1"},
                  {"PointInRect(Point(1, 1), Rect(0, 0, 10, 10))", "0"},
                  {"InflateRect(Point(1, 1), 1, 1)", "-1"}});
    ScriptRunner runner;  // both variables hold the same rect
    // InflateRect changes the rect in place and returns 0. Since a and b share it, b shows the new
    // edges, and the later OffsetRect through b is seen in a.
    EXPECT_EQ(runner.Run("a := Rect(0, 0, 10, 10)\rb := a\rc := InflateRect(a, 2, 1)", "String(b) ^ c"),
              "rect(-2, -1, 12, 11)0");
    EXPECT_EQ(runner.Run("c := OffsetRect(b, 2, 1)", "a"), "rect(0, 0, 14, 12)");
}

// A symbol's name loses a leading "#" and ends at the first space, so "red car" and "#red" are the
// same. An empty name and a number that belongs to no symbol also give equal results.
TEST(RectFunctions, Conversions) {
    ExpectValues({{"Number(\"2.5\") + 1", "3.5"},
                  {"TypeOf(Number(\"2\")) ^ TypeOf(Real(2)) ^ TypeOf(String(2))", "#integer#real#string"},
                  {"TypeOf([1]) ^ TypeOf([#a: 1]) ^ TypeOf(Point(1, 2)) ^ TypeOf(#a)",
                   "#linearList#propList#point#symbol"},
                  {"Symbol(\"red car\") = Symbol(\"#red\")", "1"},
                  {"Symbol(\"\") = Symbol(99999)", "1"}});
}

}  // namespace
}  // namespace player
