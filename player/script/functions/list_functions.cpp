// Functions that make, ask, change and sort lists. Rects and points count as lists of their coordinates where that
// makes sense, events as property lists. Changes are made in the list itself, which all variables that hold it see.
#include <algorithm>
#include <vector>

#include "player/script/functions/functions.h"
#include "player/script/language/compiler.h"
#include "player/script/language/function_table.h"
#include "player/script/values/list_object.h"

namespace player {

namespace {

// Scripts get this when an argument is not a list of the needed kind. In counts and searches it
// stays apart from 0, which means an empty list or nothing found.
constexpr int kWrongArguments = -1;

int32_t CodeOf(ErrorCode error) { return Number(error); }

// The kind is checked before the cast, so callers need a single null test for a missing object, a
// linear list, a rect or a point.
PropListObject* PropertyList(const CallArguments& arguments, int i) {
    ScriptObject* object = arguments.Object(i);
    return object != nullptr && object->IsPropertyKind() ? static_cast<PropListObject*>(object) : nullptr;
}

// --- Making ---

bool CopyElements(const ScriptObject& source, ScriptObject& target);

// False when the copy is too deep or too large.
bool CopyDeep(const ScriptValue& value, ScriptValue& copy) {
    const ScriptObject* source = value.object();
    // A value that is no object has nothing inside to copy, so plain assignment ends the recursion
    // here.
    if (source == nullptr) {
        copy = value;
        return true;
    }
    // The guard lives until this level returns and so stays in force while CopyElements calls back
    // into CopyDeep for the elements. A list that holds itself would otherwise be followed without
    // end.
    NestingGuard guard(source->ElementCount());
    if (guard.IsTooMuch()) return false;
    copy = NewObjectValue(source->kind());
    return CopyElements(*source, *copy.object());
}

// Fills a new object of the same kind, position by position from 1. A linear list grows because
// SetAt is asked for the place just behind its last element; a rect or point has its coordinates
// overwritten. After a failure the target is only partly filled, and the caller must drop it.
bool CopyElements(const ScriptObject& source, ScriptObject& target) {
    ScriptValue name, value, nameCopy, valueCopy;
    for (int32_t i = 1; i <= source.ElementCount(); ++i) {
        if (source.IsPropertyKind()) {
            bool isCopied =
                static_cast<const PropListObject&>(source).GetPairAt(i, name, value) == ErrorCode::kOk &&
                CopyDeep(name, nameCopy) && CopyDeep(value, valueCopy);
            if (!isCopied) return false;
            // Appending keeps the order of the source, whether or not its names are sorted.
            if (static_cast<PropListObject&>(target).AppendPair(nameCopy, valueCopy) != ErrorCode::kOk)
                return false;
        } else {
            if (source.GetAt(i, value) != ErrorCode::kOk || !CopyDeep(value, valueCopy)) return false;
            if (target.SetAt(i, valueCopy) != ErrorCode::kOk) return false;
        }
    }
    return true;
}

// A number or a text gives a cleared value here, not itself, since CopyOfObject accepts objects
// only.
ScriptValue CopyList(const CallArguments& arguments) { return CopyOfObject(arguments[0]); }

// A list for the first count, of lists for the next one, and so on. Cleared when it cannot be made.
ScriptValue MakeArray(const ScriptValue& value, std::span<const ScriptValue> counts) {
    // A negative count is treated as 0 and asks for an empty list.
    int32_t count = std::max(ValueToInteger(counts[0]), 0);
    NestingGuard guard(std::min(count, kElementLimit));
    if (guard.IsTooMuch()) return {};
    if (counts.size() == 1) return NewObjectValue(ValueType::kLinearList, count, value);
    // Array(0, 2, 3) comes here with the counts 2 and 3. It makes two inner lists, each by a call
    // that sees only the 3, and ends as [[0, 0, 0], [0, 0, 0]]. Since each turn makes its own
    // inner list, putting a new element into one row leaves the other rows alone.
    ScriptValue outer = NewObjectValue(ValueType::kLinearList);
    for (int32_t i = 0; i < count; ++i) {
        ScriptValue inner = MakeArray(value, counts.subspan(1));
        // A cleared inner value means that a deeper level gave up, and then the whole array is
        // given up rather than returned with rows missing.
        if (inner.IsCleared() || outer.object()->Append(inner) != ErrorCode::kOk) return {};
    }
    return outer;
}

ScriptValue Array(const CallArguments& arguments) {
    // MakeArray reads counts[0] unasked, so at least one count must follow the value.
    return arguments.count() < 2 ? ScriptValue() : MakeArray(arguments[0], arguments.Rest(1));
}

// A text that looks like a list is read as one. It may come from a file or a learner, so it assigns nothing and
// calls nothing but Rect and Point.
ScriptValue List(const CallArguments& arguments) {
    std::string_view text = arguments.Text(0);
    size_t start = text.find_first_not_of(" \t\r\n");
    if (start == std::string_view::npos || text[start] != '[') {
        // Nothing is evaluated on this path, yet it reports too, with no error, so that both ways
        // through the function end in a report.
        ReportEvaluation(ScriptError::kNone);
        // A linear list is handed back as it is; another value becomes the only element of a new
        // list, so List(5) gives [5].
        return arguments.List(0) != nullptr ? arguments[0]
                                            : NewObjectValue(ValueType::kLinearList, 1, arguments[0]);
    }
    ConstantValue list = EvalConstantText(arguments.icon(), text, ConstantReferences::kVariablesAndShapes,
                                          {arguments.Character(1), arguments.Character(2)});
    ReportEvaluation(list.error, list.subject);
    return list.value;
}

// --- Asking ---

ScriptValue ListCount(const CallArguments& arguments) {
    const ScriptObject* list = arguments.Object(0);
    return list == nullptr ? kWrongArguments : list->ElementCount();
}

ScriptValue ValueAtIndex(const CallArguments& arguments) {
    const ScriptObject* list = arguments.Object(0);
    return list == nullptr ? ScriptValue() : ObjectValueAt(*list, arguments.Integer(1));
}

ScriptValue PropertyAtIndex(const CallArguments& arguments) {
    ScriptValue name;
    // On a property list GetAt reads the name of a pair, whereas ObjectValueAt, used by
    // ValueAtIndex, reads its value.
    if (const PropListObject* list = PropertyList(arguments, 0))
        (void)list->GetAt(arguments.Integer(1), name);
    return name;
}

ScriptValue FindValue(const CallArguments& arguments) {
    const ScriptObject* list = arguments.Object(0);
    if (list == nullptr) return kWrongArguments;
    int32_t start = arguments.Integer(2, 1);
    // FindElement compares the names of a property list, as FindProperty needs it. Values of such
    // a list are therefore searched by the loop below.
    if (!list->IsPropertyKind()) return list->FindElement(arguments[1], start, list->ElementCount());
    const Elements& values = static_cast<const PropListObject*>(list)->values();
    // Scripts count from 1 and the vector from 0: a start of 3 begins at i = 2, and a hit there
    // returns 3 again. Lifting the start to 1 first keeps the subtraction from wrapping round; a
    // start behind the end finds nothing and gives 0.
    for (size_t i = static_cast<size_t>(std::max(start, 1)) - 1; i < values.size(); ++i) {
        if (ListElementCompare(values[i], arguments[1]) == 0) return i + 1;
    }
    return 0;
}

ScriptValue FindProperty(const CallArguments& arguments) {
    const PropListObject* list = PropertyList(arguments, 0);
    if (list == nullptr) return kWrongArguments;
    return list->FindElement(arguments[1], arguments.Integer(2, 1), list->ElementCount());
}

// --- Changing ---

ScriptValue AddLinear(const CallArguments& arguments) {
    ListObject* list = arguments.List(0);
    if (list == nullptr) return kWrongArguments;
    if (arguments.Has(2)) return CodeOf(list->InsertAt(arguments.Integer(2), arguments[1]));
    // Add answers 0 when it fails, as AddPairSorted does below, so the result is turned round for
    // scripts: 0 becomes -1 and anything else becomes 0.
    return list->Add(arguments[1]) == 0 ? kWrongArguments : 0;
}

ScriptValue AddProperty(const CallArguments& arguments) {
    PropListObject* list = PropertyList(arguments, 0);
    if (list == nullptr) return kWrongArguments;
    if (!arguments.Has(3)) return list->AddPairSorted(arguments[1], arguments[2]) == 0 ? kWrongArguments : 0;
    // A position behind the end is cut to the one after the last pair. With three pairs, position
    // 10 becomes 4 and the new pair is appended.
    int32_t index = std::min(arguments.Integer(3), list->ElementCount() + 1);
    return CodeOf(list->InsertPairAt(index, arguments[1], arguments[2]));
}

ScriptValue SetAtIndex(const CallArguments& arguments) {  // list, value, position
    int32_t index = arguments.Integer(2);
    // Property lists are handled first because here the value of a pair is to change and its name
    // to stay. Linear lists, rects and points go on to SetAt.
    if (PropListObject* properties = PropertyList(arguments, 0)) {
        return CodeOf(properties->SetValueAt(index, arguments[1]));
    }
    ScriptObject* list = arguments.Object(0);
    return list == nullptr ? kWrongArguments : CodeOf(list->SetAt(index, arguments[1]));
}

ScriptValue DeleteAtIndex(const CallArguments& arguments) {
    ScriptObject* list = arguments.Object(0);
    return list == nullptr ? kWrongArguments : CodeOf(list->DeleteAt(arguments.Integer(1)));
}

ScriptValue DeleteAtProperty(const CallArguments& arguments) {
    PropListObject* list = PropertyList(arguments, 0);
    // A missing list and an unknown name both end as index 0, so one test covers them. Of several
    // pairs with the same name the first is deleted.
    int32_t index = list == nullptr ? 0 : list->FindElement(arguments[1], 1, list->ElementCount());
    return index == 0 ? kWrongArguments : CodeOf(list->DeletePairAt(index));
}

// --- Sorting: the first list, and the others in the same way ---

void Reorder(ScriptObject& list, std::span<const uint32_t> order, SortMode mode) {
    // The order tells for each new place, from 0, which old place its element comes from. It must
    // have as many entries as the list has elements, which SortLists checks.
    if (list.IsPropertyKind()) {
        static_cast<PropListObject&>(list).Reorder(order, mode);
    } else if (list.kind() == ValueType::kLinearList) {
        static_cast<ListObject&>(list).Reorder(order, mode);
    } else {
        auto& coordinates = static_cast<CoordObject&>(list);
        // The coordinates are gathered in a second array, since writing them in place would
        // overwrite some that are still to be read. A rect of 30, 10, 40, 20 with the order 1, 3,
        // 0, 2 becomes 10, 20, 30, 40. A point uses the first two places.
        std::array<int32_t, 4> sorted = {};
        for (size_t i = 0; i < order.size(); ++i) sorted[i] = coordinates.coordinates()[order[i]];
        coordinates.SetCoordinates(sorted);
    }
}

// Checks the arguments, takes the sort keys from the first list, works out one order and applies
// it to each list. Sorting [3, 1, 2] together with ["a", "b", "c"] gives the order 1, 2, 0, hence
// [1, 2, 3] and ["b", "c", "a"]. No list is touched before the arguments have passed, so a wrong
// one leaves the lists as they were.
ScriptValue SortLists(const CallArguments& arguments, bool byProperty) {
    ScriptObject* first = byProperty ? PropertyList(arguments, 0) : arguments.Object(0);
    if (first == nullptr) return kWrongArguments;
    std::vector<ScriptObject*> lists;  // a list that is given twice is sorted once
    SortMode mode = SortMode::kAscending;
    for (int i = 0; i < arguments.count(); ++i) {
        ScriptObject* list = arguments.Object(i);
        bool isLast = i + 1 == arguments.count();
        // Only the last argument may be something other than a list. It then tells the direction:
        // true for ascending, false for descending.
        if (list == nullptr && isLast) {
            if (!arguments.True(i)) mode = SortMode::kDescending;
        } else if (list == nullptr || list->ElementCount() != first->ElementCount()) {
            return kWrongArguments;
        } else if (std::ranges::find(lists, list) == lists.end()) {
            // Applying the order twice would spoil the result: with the order 1, 2, 0 the list [3,
            // 1, 2] becomes [1, 2, 3], and a second time [2, 3, 1].
            lists.push_back(list);
        }
    }

    std::vector<ScriptValue> keys;
    for (int32_t i = 1; i <= first->ElementCount(); ++i) {
        ScriptValue key;
        if (byProperty) {
            (void)first->GetAt(i, key);
        } else {
            key = ObjectValueAt(*first, i);
        }
        keys.push_back(std::move(key));
    }
    std::vector<uint32_t> order = SortedOrder(keys, mode);
    for (ScriptObject* list : lists) {
        // Property lists remember how their names are sorted, others how their values are.
        bool isSorted = list == first && first->IsPropertyKind() == byProperty;
        // A list that merely follows the first one is in no order of its own, so it gets kNone. So
        // does a property list that was sorted by its values.
        Reorder(*list, order, isSorted ? mode : SortMode::kNone);
    }
    return 0;
}

constexpr FunctionHandler kHandlers[] = {
    {FunctionId("List"), List},
    {FunctionId("Array"), Array},
    {FunctionId("CopyList"), CopyList},

    {FunctionId("ListCount"), ListCount},
    {FunctionId("ValueAtIndex"), ValueAtIndex},
    {FunctionId("PropertyAtIndex"), PropertyAtIndex},
    {FunctionId("FindValue"), FindValue},
    {FunctionId("FindProperty"), FindProperty},

    {FunctionId("AddLinear"), AddLinear},
    {FunctionId("AddProperty"), AddProperty},
    {FunctionId("SetAtIndex"), SetAtIndex},
    {FunctionId("DeleteAtIndex"), DeleteAtIndex},
    {FunctionId("DeleteAtProperty"), DeleteAtProperty},
    {FunctionId("SortByValue"), [](const CallArguments& arguments) { return SortLists(arguments, false); }},
    {FunctionId("SortByProperty"), [](const CallArguments& arguments) { return SortLists(arguments, true); }},
};

}  // namespace

// The copy is returned only when it is complete; one that failed halfway is dropped with the local
// variable.
ScriptValue CopyOfObject(const ScriptValue& value) {
    ScriptValue copy;
    if (!value.IsObject() || !CopyDeep(value, copy)) return {};
    return copy;
}

void StartListFunctions() { SetFunctionHandlers(kHandlers); }

}  // namespace player
