/*
 * Lets plug-ins make, read and change script lists that they hold as ZelMMValue cells. Most
 * functions pass a small operation to Work, which checks the kind of list, converts the other
 * cells to script values, runs the operation and turns its ErrorCode into a ZelError. Results go
 * back through HandOut. Positions count from 1, and the functions that return a number give 0 for
 * a bad list as well as for nothing found.
 */
#include "player/host/services/modlet_lists.h"

#include <algorithm>
#include <array>
#include <tuple>

#include "player/host/services/zel_values.h"
#include "player/script/values/list_object.h"

namespace player {
namespace {

// A cell fits when its list class is List or derives from it: ScriptObject admits both kinds,
// ListObject linear lists and PropListObject property lists. The static_cast in Work relies on
// this test.
template <typename List>
bool IsCellOf(const ZelMMValue& cell) {
    return (cell.type == ZelMMValue::kLinearList && std::derived_from<ListObject, List>) ||
           (cell.type == ZelMMValue::kPropertyList && std::derived_from<PropListObject, List>);
}

// Calls the operation with the list and the script values of the other cells.
template <typename List, typename Operation, typename... Cells>
ZelError Work(const ZelMMValue& list, Operation operation, const Cells&... cells) {
    const ScriptValue held = IsCellOf<List>(list) ? ZelValueObject(list) : ScriptValue();
    if (!held.IsObject()) return ZelError::kBadArgument;
    const std::array<const ZelMMValue*, sizeof...(Cells)> given = {&cells...};
    std::array<ScriptValue, sizeof...(Cells)> values;
    // All the cells are converted before the operation runs, so a cell that cannot be converted
    // leaves the list unchanged.
    for (size_t i = 0; i != given.size(); ++i)
        if (const ZelError error = ZelValueToVar(*given[i], values[i]); error != ZelError::kOk) return error;
    const ErrorCode code = std::apply(
        [&](const auto&... each) { return operation(static_cast<List&>(*held.object()), each...); }, values);
    if (code == ErrorCode::kOk) return ZelError::kOk;
    // Any other failure, a full list included, is reported as kNoMemory.
    return code == ErrorCode::kInvalidArgument ? ZelError::kBadArgument : ZelError::kNoMemory;
}

// A failed conversion becomes kMemoryFull, so that Work reports it as kNoMemory and not as a bad
// argument.
ErrorCode HandOut(const ScriptValue& value, ZelMMValue& out) {
    return ZelValueFromVar(value, out) == ZelError::kOk ? ErrorCode::kOk : ErrorCode::kMemoryFull;
}

// Asked before a list grows. A position beyond the limit is refused too, even when the list itself
// is short.
bool IsFull(const ScriptObject& list, int32_t position = 0) {
    return list.ElementCount() >= kElementLimit || position > kElementLimit;
}

using Value = const ScriptValue&;

}  // namespace

// Any kind but kLinearList gives a property list.
ZelError ModletListNew(ZelMMValue::Type kind, ZelMMValue& out) {
    const ScriptValue list =
        NewObjectValue(kind == ZelMMValue::kLinearList ? ValueType::kLinearList : ValueType::kPropertyList);
    return list.IsObject() ? ZelValueFromVar(list, out) : ZelError::kNoMemory;
}

int32_t ModletListCount(const ZelMMValue& list) {
    const ScriptValue held = IsCellOf<ScriptObject>(list) ? ZelValueObject(list) : ScriptValue();
    return held.IsObject() ? held.object()->ElementCount() : 0;
}

ZelError ModletListDeleteAt(const ZelMMValue& list, int32_t position) {
    return Work<ScriptObject>(list, [&](ScriptObject& object) { return object.DeleteAt(position); });
}

// The search covers the whole list, from 1 to its count. In a linear list, FindElement looks for
// an element, which is why ModletListFindValue can use this function.
int32_t ModletListFindProp(const ZelMMValue& list, const ZelMMValue& property) {
    int32_t position = 0;
    const auto find = [&](ScriptObject& object, Value name) {
        position = object.FindElement(name, 1, object.ElementCount());
        return ErrorCode::kOk;
    };
    return Work<ScriptObject>(list, find, property) == ZelError::kOk ? position : 0;
}

int32_t ModletListFindValue(const ZelMMValue& list, const ZelMMValue& value) {
    if (list.type == ZelMMValue::kLinearList) return ModletListFindProp(list, value);
    int32_t position = 0;
    const auto find = [&](PropListObject& object, Value wanted) {
        const auto& values = object.values();
        // FindElement searches a property list by name, so the values are gone through here. The
        // first equal one wins; at index 2 it gives position 3.
        const auto found =
            std::ranges::find_if(values, [&](Value each) { return ListElementCompare(each, wanted) == 0; });
        if (found != values.end()) position = static_cast<int32_t>(found - values.begin()) + 1;
        return ErrorCode::kOk;
    };
    return Work<PropListObject>(list, find, value) == ZelError::kOk ? position : 0;
}

ZelError ModletListAppend(const ZelMMValue& list, const ZelMMValue& value) {
    const auto append = [](ListObject& object, Value element) {
        return IsFull(object) ? ErrorCode::kMemoryFull : object.Append(element);
    };
    return Work<ListObject>(list, append, value);
}

ZelError ModletListGetAt(const ZelMMValue& list, int32_t position, ZelMMValue& out) {
    return Work<ListObject>(list, [&](ListObject& object) {
        const ScriptValue* const element = object.At(position);
        // `out` is written only when there is an element at the position.
        return element == nullptr ? ErrorCode::kInvalidArgument : HandOut(*element, out);
    });
}

ZelError ModletListSetAt(const ZelMMValue& list, int32_t position, const ZelMMValue& value) {
    const auto set = [&](ListObject& object, Value element) {
        // Replacing an element does not make a full list longer, so only the position is held to
        // the limit, not the count.
        return position > kElementLimit ? ErrorCode::kMemoryFull : object.SetAt(position, element);
    };
    return Work<ListObject>(list, set, value);
}

ZelError ModletListAddAt(const ZelMMValue& list, int32_t position, const ZelMMValue& value) {
    const auto insert = [&](ListObject& object, Value element) {
        return IsFull(object, position) ? ErrorCode::kMemoryFull : object.InsertAt(position, element);
    };
    return Work<ListObject>(list, insert, value);
}

// Does not look for the property first, so a name already in the list can get a second pair.
// ModletListSetProp replaces the value instead.
ZelError ModletListAddProp(const ZelMMValue& list, const ZelMMValue& property, const ZelMMValue& value) {
    const auto append = [](PropListObject& object, Value name, Value element) {
        return IsFull(object) ? ErrorCode::kMemoryFull : object.AppendPair(name, element);
    };
    return Work<PropListObject>(list, append, property, value);
}

ZelError ModletListGetProp(const ZelMMValue& list, const ZelMMValue& property, ZelMMValue& out) {
    const auto get = [&](PropListObject& object, Value name) {
        ScriptValue element;
        const ErrorCode code = ObjectGetProperty(object, name, element);
        // An error of the lookup goes to Work as it is, and `out` is left alone.
        return code == ErrorCode::kOk ? HandOut(element, out) : code;
    };
    return Work<PropListObject>(list, get, property);
}

ZelError ModletListSetProp(const ZelMMValue& list, const ZelMMValue& property, const ZelMMValue& value) {
    const auto set = [](PropListObject& object, Value name, Value element) {
        const int32_t position = object.FindElement(name, 1, object.ElementCount());
        // Replacing comes before the limit is tested, so a full list still accepts new values for
        // properties it has. Only a missing property needs room for another pair.
        if (position > 0) return object.SetValueAt(position, element);
        return IsFull(object) ? ErrorCode::kMemoryFull : object.AppendPair(name, element);
    };
    return Work<PropListObject>(list, set, property, value);
}

ZelError ModletListGetPropAt(const ZelMMValue& list, int32_t position, ZelMMValue& property,
                             ZelMMValue* value) {
    return Work<PropListObject>(list, [&](PropListObject& object) {
        ScriptValue name, element;
        ErrorCode code = object.GetPairAt(position, name, element);
        if (code == ErrorCode::kOk) code = HandOut(name, property);
        // A null `value` means that the caller wants the property alone.
        if (code != ErrorCode::kOk || value == nullptr) return code;
        code = HandOut(element, *value);
        // The property has been handed out by now. It is cleared so that a failed call does not
        // leave the caller with half a pair to release.
        if (code != ErrorCode::kOk) ZelValueClear(property);
        return code;
    });
}

// Replaces both the name and the value of a pair. A position that the object refuses with
// kInvalidArgument comes back as kBadArgument.
ZelError ModletListSetPairAt(const ZelMMValue& list, int32_t position, const ZelMMValue& property,
                             const ZelMMValue& value) {
    const auto set = [&](PropListObject& object, Value name, Value element) {
        return object.SetPairAt(position, name, element);
    };
    return Work<PropListObject>(list, set, property, value);
}

ZelError ModletListAddPropAt(const ZelMMValue& list, int32_t position, const ZelMMValue& property,
                             const ZelMMValue& value) {
    const auto insert = [&](PropListObject& object, Value name, Value element) {
        // The limit is tested before the object sees the position, so one beyond the limit gives
        // kNoMemory, not kBadArgument.
        return IsFull(object, position) ? ErrorCode::kMemoryFull
                                        : object.InsertPairAt(position, name, element);
    };
    return Work<PropListObject>(list, insert, property, value);
}

}  // namespace player
