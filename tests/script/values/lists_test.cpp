// Lists and the functions on them.
#include "player/script/values/list_object.h"
#include "tests/script/expression_cases.h"

namespace player {
namespace {

TEST(ListFunctions, ValuesAreSharedAndPositionsFillUp) {
    ScriptRunner runner;
    // The assignment to b shares the list instead of copying it, so the 9 written through b is
    // read through a.
    EXPECT_EQ(runner.Run("a := [1, 2, 3]\rb := a\rb[1] := 9", "a[1]"), "9");
    // CopyList makes a list of its own, so the 0 goes into c and a keeps its 9.
    EXPECT_EQ(runner.Run("c := CopyList(a)\rc[1] := 0", "a[1]"), "9");
    // The rows change one list and build on each other, so their order matters. The ^ joins
    // results without a gap: in the fifth row, deleting position 4 gives 0, and deleting position
    // 6 of the five values left gives 8004, hence "08004" before the list. In the last row 3.0
    // finds the integer 3 at position 3, the search for 9 starts behind it and gives 0, and [3, 4]
    // is found at position 1: "301".
    ExpectValues(runner,
                 {{"AddLinear(a, a)", "-1"},
                  {"AddLinear(a, 7, 6) ^ String(a)", "0[9, 2, 3, 0, 0, 7]"},
                  {"AddLinear(a, 7, 0) ^ AddLinear([#a: 1], 2)", "8004-1"},
                  {"SetAtIndex(a, \"x\", 2) ^ ValueAtIndex(a, 2) ^ ValueAtIndex(a, 99)", "0x"},
                  {"DeleteAtIndex(a, 4) ^ DeleteAtIndex(a, 6) ^ String(a)", "08004[9, \"x\", 3, 0, 7]"},
                  {"ListCount(a) ^ ListCount(Rect(1, 2, 3, 4)) ^ ListCount(5)", "54-1"},
                  {"FindValue(a, 3.0) ^ FindValue(a, 9, 2) ^ FindValue([[1, 2]], [3, 4])", "301"}});
    // Two lists of equal length count as equal in searches, but not when one takes the other's place.
    EXPECT_EQ(runner.Run("a := [[1, 2]]\ra[1] := [3, 4]", "a"), "[[3, 4]]");
}

TEST(ListFunctions, PropertyLists) {
    ScriptRunner runner;
    runner.Run("a := [#b: 2, #a: 1]", "a");
    // Until the list is sorted, AddProperty without a position appends, and a position past the
    // end, such as 99, does the same. After SortByProperty the new #c goes between #b and #d
    // instead. SetAtIndex is stricter than AddProperty and answers 8004 for position 99. In
    // "3041", #a is found at 3, not found from 4 on, and the values 4 and 3 are at 4 and 1.
    ExpectValues(
        runner,
        {{"AddProperty(a, #d, 4) ^ AddProperty(a, #c, 3, 1) ^ String(a)", "00[#c:3, #b:2, #a:1, #d:4]"},
         {"AddProperty(a, #e, 5, 99) ^ AddProperty([1], #e, 5)", "0-1"},
         {"FindProperty(a, #a) ^ FindProperty(a, #a, 4) ^ FindValue(a, 4) ^ FindValue(a, 3)", "3041"},
         {"PropertyAtIndex(a, 2) ^ ValueAtIndex(a, 2) ^ PropertyAtIndex([1], 1)", "#b2"},
         {"SetAtIndex(a, 7, 2) ^ SetAtIndex(a, 7, 99) ^ a[#b]", "080047"},
         {"DeleteAtProperty(a, #c) ^ DeleteAtProperty(a, #x)", "0-1"},
         {"SortByProperty(a) ^ String(a)", "0[#a:1, #b:7, #d:4, #e:5]"},
         {"AddProperty(a, #c, 3) ^ String(a)", "0[#a:1, #b:7, #c:3, #d:4, #e:5]"},
         {"SortByValue(a, 0) ^ String(a)", "0[#b:7, #e:5, #d:4, #c:3, #a:1]"}});
}

TEST(ListFunctions, SortingTakesOtherListsAlong) {
    ScriptRunner runner;
    runner.Run("a := [3, 1, 2]\rb := [\"c\", \"a\", \"b\"]", "a");
    // The lists named after the first are rearranged in the same way as it, and a closing 0 turns
    // the order round. The list may name itself among them, as in the second row. A companion of
    // another length or one that is no list gives -1 and leaves the values where they were. Once
    // sorted, AddLinear puts 2 and 1 in their places instead of at the end.
    ExpectValues(
        runner,
        {{"SortByValue(a, b) ^ String(a) ^ String(b)", "0[1, 2, 3][\"a\", \"b\", \"c\"]"},
         {"SortByValue(a, a, b, 0) ^ String(a) ^ String(b)", "0[3, 2, 1][\"c\", \"b\", \"a\"]"},
         {"SortByValue(a, [1]) ^ SortByValue(a, 1, b) ^ SortByValue(5) ^ String(a)", "-1-1-1[3, 2, 1]"},
         {"SortByValue(a, 1) ^ AddLinear(a, 2) ^ AddLinear(a, 1) ^ String(a)", "000[1, 1, 2, 2, 3]"}});
    // After a change by hand the list is searched from end to end.
    EXPECT_EQ(runner.Run("a[1] := 9", "FindValue(a, 9) ^ AddLinear(a, 0) ^ String(a)"),
              "10[9, 1, 2, 2, 3, 0]");
    // Equal keys do not keep their order, and lessons rely on the one they get.
    EXPECT_EQ(runner.Run("b := [1, 2, 3, 4]\rSortByValue([2, 1, 2, 1], b)", "b"), "[4, 2, 3, 1]");
    // 9 < 10 < "1a" < 9: sorting such a list ends and loses nothing.
    EXPECT_EQ(runner.Run("a := [10, \"1a\", 9, 10, \"1a\", 9]\rc := SortByValue(a)", "Sum(a) ^ ListCount(a)"),
              "406");
}

TEST(ListFunctions, NewListsHaveABudget) {
    ScriptRunner runner;
    // The numbers after the value are the dimensions, outermost first, so 2 and 3 make two lists
    // of three. 32767 is accepted as a dimension and 32768 is not. Two dimensions of 32767 would
    // need over a billion places, so a text comes back instead of a list. A last dimension of 0
    // does not get round this, as the empty lists would need places too.
    ExpectValues(runner, {{"Array(0, 2, 3)", "[[0, 0, 0], [0, 0, 0]]"},
                          {"TypeOf(Array(0, 32767, 32767)) ^ ListCount(Array(0, 32768))", "#string-1"},
                          {"TypeOf(Array(0, 32767, 32767, 0))", "#string"},
                          {"ListCount(Array([1], 32767))", "32767"}});
    // A list that holds another one twice, and so on, is small, but no copy of it would be.
    EXPECT_EQ(
        runner.Run("a := [1]\rrepeat with i := 1 to 60\ra := [a, a]\rend repeat", "TypeOf(CopyList(a))"),
        "#string");
    // Copied out in full, the second Array would hold 32767 times 32767 lists, over a billion, yet
    // it has to succeed. The inner list also has to live on in b after a lets go of it.
    EXPECT_EQ(runner.Run("a := Array([1], 32767)\ra := Array(a, 32767)\rb := a[1]\ra := 0", "b[32767]"),
              "[1]");
}

TEST(ListFunctions, ListReadsTextsAndReports) {
    ScriptRunner runner;
    // EvalStatus is joined to the result to tell an empty value from a failed one. "125" is an
    // empty result, status 12 and an x that is still 5: a text may read variables but not assign
    // to them. In the second row the comma is the decimal sign and the semicolon parts the values,
    // so "1,5;2" gives 1.5 and 2.
    ExpectValues(runner,
                 {{"List(\"[1, [2, #a], rect(1, 2, 3, 4)]\")", "[1, [2, #a], rect(1, 2, 3, 4)]"},
                  {"String(List(\" [1,5;2]\", \",\", \";\")) ^ EvalStatus", "[1.5, 2]0"},
                  {"String(List(5)) ^ String(List(\"a\")) ^ String(List([#a: 1]))", "[5][\"a\"][[#a:1]]"},
                  {"List(\"[1, 2\") ^ EvalStatus", "45"},
                  {"(x := 5) ^ String(List(\"[x, 2]\")) ^ EvalStatus", "5[5, 2]0"},
                  {"List(\"[nosuch]\") ^ EvalStatus", "22"},
                  {"List(\"[x := 6]\") ^ EvalStatus ^ x", "125"},
                  {"List(\"[1, ABS(2)]\") ^ EvalMessage", "Function 'ABS()' is not defined."},
                  {"List(\"[Beep()]\") ^ EvalStatus", "21"}});
    // A list passed to List comes back as the same list, not as a copy, so the change through b
    // shows in a.
    EXPECT_EQ(runner.Run("a := [1]\rb := List(a)\rb[1] := 2", "a"), "[2]");
}

TEST(ListObjects, ChangesInsideAListAreSeenByWhoeverWatchesIt) {
    ScriptValue inner = NewObjectValue(ValueType::kLinearList, 1, 0);
    ScriptValue outer = NewObjectValue(ValueType::kPropertyList);
    ASSERT_EQ(ObjectPutProperty(*outer.object(), Symbol{1}, inner), ErrorCode::kOk);
    EXPECT_EQ(inner.object()->Append(outer), ErrorCode::kInvalidArgument);  // would hold itself
    // The time is taken after the lists are put together, so that their making does not count as a
    // change.
    uint32_t time = NextObjectTime();
    EXPECT_FALSE(ObjectChangedSince(*outer.object(), time));
    // The change is made to the inner list directly, and the question is then put to the outer
    // one, which has to look into what it holds.
    ASSERT_EQ(inner.object()->SetAt(1, 5), ErrorCode::kOk);
    EXPECT_TRUE(AnyObjectChanged() && ObjectChangedSince(*outer.object(), time));
}

}  // namespace
}  // namespace player
