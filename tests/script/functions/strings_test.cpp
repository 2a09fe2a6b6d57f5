// Functions on texts.
#include "tests/script/expression_cases.h"

namespace player {
namespace {

// In a row, ^ joins several calls into one expected text. Ranges are clipped to the text:
// SubStr("abc", 2, 9) gives "bc" and SubStr("abc", -3, 1) gives "a", hence "bca". A huge end such
// as 2147483647 must not overflow, and Char takes its number modulo 256, so 321 is 65, "A".
// Joining cuts at 30000 characters, but RepeatString alone reaches 65532, which is 21844 whole
// copies of "abc".
TEST(TextFunctions, Characters) {
    ExpectValues(
        {{"SubStr(\"abc\", 2, 9) ^ SubStr(\"abc\", -3, 1)", "bca"},
         {"SubStr(\"abc\", 3, 2) ^ SubStr(\"abc\", 4, 9)", ""},
         {"UpperCase(\"stra\xDF"
          "e \xE9\") ^ LowerCase(\"\xC9T\xC9\")",
          "STRA\xDF"
          "E \xC9\xE9t\xE9"},
         {"Capitalize(\"two words\") ^ Capitalize(\"two words\", 1)", "Two WordsTwo words"},
         {"Strip(\"an\", \"banana\") ^ Reduce(\" l\", \"a   well  lit\")", "ba wel lit"},
         {"ReplaceString(\"abcdef\", 2, 3, \"XY\") ^ ReplaceString(\"ab\", 9, 1, \"c\")", "aXYefabc"},
         {"ReplaceString(\"abc\", 2, 2147483647, \"\")", "a"},
         {"Char(\"321\") ^ Char(65) ^ Char(\"A\") ^ Char(\"\")", "AAA"},
         {"Code(Char(\"Tab\")) ^ \" \" ^ Code(Return) ^ \" \" ^ Code(UpperCase(Char(\"233\")))", "9 13 201"},
         {"Code(\"\") ^ CharCount(Char(\"F1\"))", "00"},
         {"CharCount(RepeatString(\"a\", 20000) ^ RepeatString(\"b\", 20000))", "30000"},
         {"CharCount(RepeatString(\"abc\", 2000000000)) ^ RepeatString(\"a\", 0)", "65532"},
         {"MapChars(\"a\x8A\", 2, 1)", "a\x8A"}});  // no piece has brought a map
}

// Positions count from 1, and 0 means no match. In a pattern ? stands for one character and * for
// a run of them. The script's string syntax halves the backslashes first, so Find receives \* and
// looks for a real star.
TEST(TextFunctions, Patterns) {
    // The long RFind rows search 60000 characters. The last "a" with another "a" and a "b" after
    // it is at 59997; the pattern with "c" has no match, which is where trying each split of the
    // stars would take far too long. Replaced text is not searched again, and a result that would
    // grow to 900 million characters comes back empty.
    ExpectValues(
        {{"Find(\"b?d\", \"abcd\") ^ Find(\"x\", \"abc\")", "20"},
         {"Find(\"\\\\*\", \"2*3\") ^ Find(\"c*e\", \"abcde\")", "23"},
         {"Find(\"\", \"abc\") ^ Find(\"\", \"\") ^ Find(\"*\", \"\")", "100"},
         {"RFind(\"a\", \"banana\") ^ RFind(\"n*\", \"banana\") ^ RFind(\"x\", \"banana\")", "650"},
         {"RFind(\"a?a*n\", \"bananan\") ^ RFind(\"*z\", \"abc\") ^ RFind(\"*\", \"abc\")", "403"},
         {"RFind(\"a*a*b\", RepeatString(\"ab\", 30000)) ^ RFind(\"a*b*c\", RepeatString(\"ab\", 30000))",
          "599970"},  // within a moment
         {"Replace(\"a\", \"aa\", \"aba\") ^ Replace(\"\", \"x\", \"ab\")", "aabaaab"},
         {"Replace(\"[*]\", \"-\", \"a[1]b[2]c\")", "a-b-c"},
         {"ReplaceWord(\"*a\", \"X\", \"banana  bananas a\")", "X  bananas X"},
         {"CharCount(Replace(\"a\", RepeatString(\"b\", 30000), RepeatString(\"a\", 30000)))", "0"}});
}

TEST(TextFunctions, WordsAndNumbers) {
    ExpectValues({{"WordCount(\" one  two \") ^ GetWord(2, \"one two\") ^ GetWord(3, \"one two\")", "2two"},
                  {"NumCount(\"from -2.5 to 7, then .5.\")", "3"},
                  {"GetNumber(1, \"from -2.5 to 7\") ^ GetNumber(2, \"from -2.5 to 7\")", "-2.57"},
                  {"GetNumber(3, \"1 2\") ^ TypeOf(GetNumber(1, \"a 1.5\"))", "0#real"}});
}

// Odd numbers are followed by a blank and even ones by a semicolon, so s reads "1 2;3 4;" and so
// on. Word k is therefore "2k-2;2k-1": word 1500 is "2998;2999", and word 1501 is "3000;".
TEST(TextFunctions, LongTextsAreTakenApartAndChanged) {
    ScriptRunner runner;
    runner.Run(
        "s := \"\"\rrepeat with i := 1 to 3000\rs := s ^ i ^ Test(MOD(i, 2), \" \", \";\")\r"
        "n := n + (GetNumber(NumCount(s), s) = i)\rend repeat",
        "n");
    ExpectValues(runner,
                 {{"n", "3000"},
                  {"GetWord(1500, s) ^ \" \" ^ GetWord(2, s) ^ GetWord(1502, s)", "2998;2999 2;3"},
                  {"GetLine(s, 1499, 9999, \";\") ^ GetLine(s, 2, 2, \" \")", "2997 2998;2999 30002;3"},
                  {"LineCount(s, \";\") ^ LineCount(s) ^ WordCount(s)", "150011501"}});
    // The new text sticks to the last word, "3000;x", and adds one more. A count kept from the old
    // s would still say 1501.
    EXPECT_EQ(runner.Run("s := s ^ \"x y\"", "GetWord(1502, s) ^ WordCount(s)"), "y1502");
}

TEST(TextFunctions, Lines) {
    ScriptRunner runner;
    runner.Run("s := \"a\" ^ Return ^ \"b\" ^ Return ^ \"c\"", "s");
    ExpectValues(runner, {{"GetLine(s, 2)", "b"},
                          {"GetLine(s, 3, 2)", "b\rc"},
                          {"GetLine(s, 0, 1) ^ GetLine(s, 0, 0) ^ GetLine(s, 4)", "a"},
                          {"GetLine(\"a,b,,d\", 2, 9, \",\")", "b,,d"},
                          {"DeleteLine(s, 2)", "a\rc"},
                          {"DeleteLine(s, 3, 2) ^ DeleteLine(s, 0, 0)", "a\ra\rb\rc"},
                          {"ReplaceLine(s, 2, \"X\")", "a\rX\rc"},
                          {"ReplaceLine(\"a\", 3, \"X\")", "a\r\rX\r"},
                          {"InsertLine(s, 0, \"X\")", "X\ra\rb\rc"},
                          {"InsertLine(\"a\" ^ Return ^ \"b\", 5, \"X\")", "a\rb\r\r\r\rX\r"},
                          {"InsertLine(\"a\", 2000000000, \"b\")", ""},
                          {"LineCount(\"\") ^ LineCount(\"a\" ^ Return ^ Return)", "01"},
                          {"LineCount(Return) ^ LineCount(Return ^ Return ^ Return)", "12"},
                          {"LineCount(\"a;b;\", \";\")", "2"}});
}

}  // namespace
}  // namespace player
