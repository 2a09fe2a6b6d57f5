/*
 * Implements the list objects of scripts: linear lists, property lists, and rects and points.
 * Linear lists change mostly through Store and property lists through InsertPairAt and SetValueAt,
 * which refuse to put an object into itself, copy the arguments before touching the storage and
 * note the change. Positions count from 1, and a search or a sorted insertion answers 0 when it
 * fails. sortMode_ is a promise that the elements, or the names of a property list, are in order:
 * Find and LowerBound rely on it, so a change that may break the order must set it to kNone.
 */
#include "player/script/values/list_object.h"

#include <algorithm>

#include "player/core/str.h"

namespace player {

namespace {

bool IsPosition(int32_t index) { return index >= 1 && index <= kElementLimit; }

// Whether storing the value would put the object into itself. What has a single owner, the one who stores, lies in
// no other object.
bool WouldHoldItself(const ScriptObject& object, const ScriptValue& value) {
    if (!value.IsObject()) return false;
    // If list b lies in list a, b has a second reference, and storing a into b is refused. With
    // one reference the search through the value can be skipped.
    return value.object() == &object || (object.references > 1 && ObjectHolds(object, *value.object()));
}

// The order must name each place exactly once, since elements are moved out. Order 2, 0, 1 turns
// [10, 20, 30] into [30, 10, 20].
void Permute(Elements& elements, std::span<const uint32_t> order) {
    Elements sorted;
    sorted.reserve(elements.size());
    for (uint32_t place : order) sorted.push_back(std::move(elements[place]));
    elements = std::move(sorted);
}

// The first place (from 0) whose element does not come before the value in a sorted list.
size_t LowerBound(const Elements& elements, const ScriptValue& value, SortMode mode) {
    // Looking for 5 in [2, 5, 5, 9], the range 0 to 4 shrinks to 0 to 2, 0 to 1 and then 1 to 1,
    // so the answer is 1, the first of the equals. A value beyond all elements gives the size.
    size_t low = 0, high = elements.size();
    while (low < high) {
        size_t middle = (low + high) / 2;
        int order = ListElementCompare(elements[middle], value);
        // Turning the sign lets one search serve both directions.
        if (mode == SortMode::kDescending) order = -order;
        if (order < 0) {
            low = middle + 1;
        } else {
            high = middle;
        }
    }
    return low;
}

int32_t Find(const Elements& elements, SortMode mode, const ScriptValue& value, int32_t from, int32_t to) {
    // The place after the last one to look at: `to` counts from 1 and is included, so it serves
    // unchanged as an end that counts from 0.
    size_t end = static_cast<size_t>(std::clamp(to, 0, static_cast<int32_t>(elements.size())));
    // Halving finds the first equal element of the whole list, which may lie before a later start.
    // In [5, 5, 9] from 2 it would find position 1, so the plain walk is taken and gives 2.
    if (mode != SortMode::kNone && from == 1) {
        size_t place = LowerBound(elements, value, mode);
        bool found = place < end && ListElementCompare(elements[place], value) == 0;
        return found ? static_cast<int32_t>(place) + 1 : 0;
    }
    for (size_t place = static_cast<size_t>(std::max(from, 1)) - 1; place < end; ++place) {
        const ScriptValue& element = elements[place];
        // Two symbols are equal only when they are the same symbol; the comparison used for
        // sorting does not decide here.
        bool isEqual = ScriptValue::BothSymbols(element, value) ? element.symbol() == value.symbol()
                                                                : ListElementCompare(element, value) == 0;
        if (isEqual) return static_cast<int32_t>(place) + 1;
    }
    return 0;
}

ScriptObject* NextObject(const Elements& elements, size_t& place) {
    while (place < elements.size()) {
        // The place moves past the object before it is returned, so the next call with the same
        // place goes on behind it.
        if (ScriptObject* object = elements[place++].object()) return object;
    }
    return nullptr;
}

// --- Text ---

constexpr size_t kLongestText = 64 << 20;

// These return false when that is passed, or the nesting is too deep.
bool AppendElement(std::string& text, const ScriptValue& element, const ObjectTextStyle& style) {
    if (element.IsObject()) return element.object()->ToText(text, style);
    if (element.IsString()) {
        text.push_back('"');
        text += style.escape ? StrEscape(element.text()) : element.text();
        text.push_back('"');
    } else if (style.defaultNumbers) {
        text += ValueText(element);
    } else {
        // Conversion works in place and the element belongs to the list, so a copy is converted.
        ScriptValue copy = element;
        ValueConvertFormatted(copy, ValueType::kString, style.numberFormat);
        text += copy.text();
    }
    // Tested after the element is written, so the text can pass the limit by the last element
    // before this stops it.
    return text.size() <= kLongestText;
}

void AppendSeparator(std::string& text, const ObjectTextStyle& style) {
    text.push_back(style.separator != 0 ? style.separator : ',');
    text.push_back(' ');
}

// Open and close around what appendAt(i) writes for each element.
template <class AppendAt>
bool AppendAll(std::string& text, const ObjectTextStyle& style, std::string_view open, char close,
               int32_t count, AppendAt appendAt) {
    NestingGuard guard(count);
    // The guard lives until the closing character is written, so it also covers the lists that
    // appendAt writes inside this one.
    if (guard.IsTooMuch()) return false;
    text += open;
    for (int32_t i = 0; i < count; ++i) {
        if (i != 0) AppendSeparator(text, style);
        // After a failure the text is left half written, without its closing character, and the
        // caller must not use it as a whole.
        if (!appendAt(static_cast<size_t>(i))) return false;
    }
    text.push_back(close);
    return true;
}

}  // namespace

// --- Linear lists ---

ErrorCode ListObject::Store(size_t place, const ScriptValue& value, bool insert) {
    if (WouldHoldItself(*this, value)) return ErrorCode::kInvalidArgument;
    ScriptValue copy = value;  // which may lie in this list
    if (insert) {
        // The larger of the two is the length just before the insertion, padding included, and the
        // new element needs one more.
        if (std::max(place, elements_.size()) >= kElementLimit) return ErrorCode::kInvalidArgument;
        // Inserting x at position 6 of [1, 2, 3] gives place 5: the list is padded to [1, 2, 3, 0,
        // 0] and x follows.
        if (place > elements_.size()) elements_.resize(place, ScriptValue(0));
        elements_.insert(elements_.begin() + static_cast<ptrdiff_t>(place), std::move(copy));
    } else {
        // The old value leaves in the copy and dies at the end of the method, when the list is
        // whole again.
        std::swap(elements_[place], copy);
    }
    // Never goes back to false here: false proves that no element is an object, while true only
    // says that one may be.
    mayHoldObjects_ |= elements_[place].IsObject();
    // The value may stand anywhere in the order. Add, which has looked up the right place,
    // restores the mode afterwards.
    sortMode_ = SortMode::kNone;
    NoteChanged();
    return ErrorCode::kOk;
}

ErrorCode ListObject::GetAt(int32_t index, ScriptValue& element) const {
    const ScriptValue* found = At(index);
    if (found == nullptr) return ErrorCode::kInvalidArgument;
    element = *found;
    return ErrorCode::kOk;
}

ErrorCode ListObject::SetAt(int32_t index, const ScriptValue& value) {
    const ScriptValue* old = At(index);
    if (old == nullptr) return InsertAt(index, value);
    // An equal value changes nothing, so the list stays sorted and no change is noted.
    if (ValuesEqual(*old, value)) return ErrorCode::kOk;
    return Store(static_cast<size_t>(index) - 1, value, false);
}

ErrorCode ListObject::InsertAt(int32_t index, const ScriptValue& value) {
    if (!IsPosition(index)) return ErrorCode::kInvalidArgument;
    return Store(static_cast<size_t>(index) - 1, value, true);
}

ErrorCode ListObject::Append(const ScriptValue& value) {
    // Objects go straight to Store, which checks that the list does not end up inside itself.
    if (!value.IsObject() && SetPlain(ElementCount() + 1, value)) return ErrorCode::kOk;
    return Store(elements_.size(), value, true);
}

int32_t ListObject::Add(const ScriptValue& value) {
    SortMode mode = sortMode_;
    // Adding 4 to the sorted [1, 4, 9] finds place 1, so the new 4 goes before the old one and
    // position 2 is returned.
    size_t place = mode == SortMode::kNone ? elements_.size() : LowerBound(elements_, value, mode);
    if (Store(place, value, true) != ErrorCode::kOk) return 0;
    // Store has set the mode to kNone, but the value went where the order wants it.
    sortMode_ = mode;
    return static_cast<int32_t>(place) + 1;
}

ErrorCode ListObject::DeleteAt(int32_t index) {
    if (At(index) == nullptr) return ErrorCode::kInvalidArgument;
    // Moved out first, so that what the element held dies only after the list has closed the gap.
    // Removing an element cannot break the order, hence sortMode_ stays.
    ScriptValue old = std::move(elements_[static_cast<size_t>(index) - 1]);
    elements_.erase(elements_.begin() + (index - 1));
    NoteChanged();
    return ErrorCode::kOk;
}

ErrorCode ListObject::InitElements(int32_t count, const ScriptValue& fill) {
    if (count < 0 || count > kElementLimit) return ErrorCode::kInvalidArgument;
    elements_.assign(static_cast<size_t>(count), fill);
    // Exact here, as every element is the fill value.
    mayHoldObjects_ = fill.IsObject();
    return ErrorCode::kOk;
}

int32_t ListObject::FindElement(const ScriptValue& value, int32_t from, int32_t to) const {
    return Find(elements_, sortMode_, value, from, to);
}

void ListObject::Reorder(std::span<const uint32_t> order, SortMode mode) {
    Permute(elements_, order);
    // The mode must be the one that produced the order, because later searches halve the list on
    // the strength of it.
    sortMode_ = mode;
    NoteChanged();
}

ScriptObject* ListObject::NextObjectElement(size_t& place) const {
    // Spares lists of plain values the walk through their elements.
    return mayHoldObjects_ ? NextObject(elements_, place) : nullptr;
}

bool ListObject::ToText(std::string& text, const ObjectTextStyle& style) const {
    return AppendAll(text, style, "[", ']', ElementCount(),
                     [&](size_t i) { return AppendElement(text, elements_[i], style); });
}

// --- Property lists ---

ErrorCode PropListObject::GetAt(int32_t index, ScriptValue& name) const {
    // For a property list GetAt gives the name; the value comes from GetPairAt.
    if (index < 1 || index > ElementCount()) return ErrorCode::kInvalidArgument;
    name = names_[static_cast<size_t>(index) - 1];
    return ErrorCode::kOk;
}

ErrorCode PropListObject::GetPairAt(int32_t index, ScriptValue& name, ScriptValue& value) const {
    if (index < 1 || index > ElementCount()) return ErrorCode::kInvalidArgument;
    name = names_[static_cast<size_t>(index) - 1];
    value = values_[static_cast<size_t>(index) - 1];
    return ErrorCode::kOk;
}

ErrorCode PropListObject::SetAt(int32_t index, const ScriptValue& name) {
    // A position past the end gets a new pair with the value 0, while InsertPairAt refuses one
    // below 1.
    if (index < 1 || index > ElementCount()) return InsertPairAt(index, name, ScriptValue(0));
    return SetPairAt(index, name, ScriptValue(values_[static_cast<size_t>(index) - 1]));
}

ErrorCode PropListObject::SetPairAt(int32_t index, const ScriptValue& name, const ScriptValue& value) {
    if (index < 1 || index > ElementCount()) return ErrorCode::kInvalidArgument;
    // Checked before SetValueAt changes anything, so a refused name leaves the old pair whole.
    if (WouldHoldItself(*this, name)) return ErrorCode::kInvalidArgument;
    // The name may be a reference to the very value that SetValueAt is about to replace.
    ScriptValue newName = name;
    ErrorCode error = SetValueAt(index, value);
    if (error != ErrorCode::kOk) return error;
    // An equal name keeps the list sorted, since only names count for the order.
    if (!ValuesEqual(names_[static_cast<size_t>(index) - 1], newName)) {
        std::swap(names_[static_cast<size_t>(index) - 1], newName);
        sortMode_ = SortMode::kNone;
    }
    return ErrorCode::kOk;
}

ErrorCode PropListObject::SetValueAt(int32_t index, const ScriptValue& value) {
    if (index < 1 || index > ElementCount()) return ErrorCode::kInvalidArgument;
    if (WouldHoldItself(*this, value)) return ErrorCode::kInvalidArgument;
    // No effect on sortMode_: values take no part in the order.
    ScriptValue copy = value;
    std::swap(values_[static_cast<size_t>(index) - 1], copy);
    NoteChanged();
    return ErrorCode::kOk;
}

ErrorCode PropListObject::InsertPairAt(int32_t index, const ScriptValue& name, const ScriptValue& value) {
    // With both conditions met, the list ends with at most kElementLimit pairs, even when it is
    // padded first.
    if (!IsPosition(index) || ElementCount() >= kElementLimit) return ErrorCode::kInvalidArgument;
    if (WouldHoldItself(*this, name) || WouldHoldItself(*this, value)) return ErrorCode::kInvalidArgument;
    // Either argument may lie in this list, and growing the arrays can move what it refers to.
    ScriptValue newName = name, newValue = value;
    size_t place = static_cast<size_t>(index) - 1;
    // Names and values must stay equally long. Inserting at position 4 of a list with one pair
    // adds two pairs of 0 and 0 before the new one.
    if (place > names_.size()) {
        names_.resize(place, ScriptValue(0));
        values_.resize(place, ScriptValue(0));
    }
    names_.insert(names_.begin() + (index - 1), std::move(newName));
    values_.insert(values_.begin() + (index - 1), std::move(newValue));
    sortMode_ = SortMode::kNone;
    NoteChanged();
    return ErrorCode::kOk;
}

ErrorCode PropListObject::AppendPair(const ScriptValue& name, const ScriptValue& value) {
    return InsertPairAt(ElementCount() + 1, name, value);
}

int32_t PropListObject::AddPairSorted(const ScriptValue& name, const ScriptValue& value) {
    SortMode mode = sortMode_;
    // The place depends on the name alone; in an unsorted list the pair goes to the end.
    size_t place = mode == SortMode::kNone ? names_.size() : LowerBound(names_, name, mode);
    int32_t index = static_cast<int32_t>(place) + 1;
    // InsertPairAt fails before it changes anything, so sortMode_ is still right on this way out.
    if (InsertPairAt(index, name, value) != ErrorCode::kOk) return 0;
    sortMode_ = mode;
    return index;
}

ErrorCode PropListObject::DeletePairAt(int32_t index) {
    if (index < 1 || index > ElementCount()) return ErrorCode::kInvalidArgument;
    // Both are held until the two arrays are equally long again, as either may be the last
    // reference to an object.
    ScriptValue name = std::move(names_[static_cast<size_t>(index) - 1]);
    ScriptValue value = std::move(values_[static_cast<size_t>(index) - 1]);
    names_.erase(names_.begin() + (index - 1));
    values_.erase(values_.begin() + (index - 1));
    NoteChanged();
    return ErrorCode::kOk;
}

ErrorCode PropListObject::InitElements(int32_t count, const ScriptValue& fill) {
    if (count < 0 || count > kElementLimit) return ErrorCode::kInvalidArgument;
    // The names start out cleared; only the values get the fill.
    names_.assign(static_cast<size_t>(count), ScriptValue());
    values_.assign(static_cast<size_t>(count), fill);
    return ErrorCode::kOk;
}

int32_t PropListObject::FindElement(const ScriptValue& name, int32_t from, int32_t to) const {
    return Find(names_, sortMode_, name, from, to);
}

void PropListObject::Reorder(std::span<const uint32_t> order, SortMode mode) {
    // The same order is applied to both arrays, which keeps each name with its value.
    Permute(names_, order);
    Permute(values_, order);
    sortMode_ = mode;
    NoteChanged();
}

ScriptObject* PropListObject::NextObjectElement(size_t& place) const {
    // One place counts through the names and then the values: with three names, place 4 is the
    // second value. When no object is left among the names, the place has reached their count and
    // the walk passes on to the values.
    if (place < names_.size()) {
        if (ScriptObject* object = NextObject(names_, place)) return object;
    }
    size_t inValues = place - names_.size();
    ScriptObject* object = NextObject(values_, inValues);
    place = names_.size() + inValues;
    return object;
}

bool PropListObject::ToText(std::string& text, const ObjectTextStyle& style) const {
    if (names_.empty()) {
        // AppendAll would write "[]", which is how an empty linear list looks.
        text += "[:]";
        return true;
    }
    return AppendAll(text, style, "[", ']', ElementCount(), [&](size_t i) {
        if (!AppendElement(text, names_[i], style)) return false;
        text.push_back(':');
        return AppendElement(text, values_[i], style);
    });
}

// --- Rects and points ---

ErrorCode CoordObject::GetAt(int32_t index, ScriptValue& element) const {
    if (index < 1 || index > ElementCount()) return ErrorCode::kInvalidArgument;
    element.SetInteger(coordinates_[static_cast<size_t>(index) - 1]);
    return ErrorCode::kOk;
}

ErrorCode CoordObject::SetAt(int32_t index, const ScriptValue& value) {
    // The number of coordinates is fixed, so a position outside is refused, where a linear list
    // would grow.
    if (index < 1 || index > ElementCount()) return ErrorCode::kInvalidArgument;
    coordinates_[static_cast<size_t>(index) - 1] = ValueToInteger(value);
    NoteChanged();
    return ErrorCode::kOk;
}

int32_t CoordObject::FindElement(const ScriptValue& value, int32_t from, int32_t to) const {
    // Converted just as SetAt converts what it stores, so the search compares integers only.
    int32_t wanted = ValueToInteger(value);
    for (int32_t i = std::max(from, 1); i <= std::min(to, ElementCount()); ++i) {
        if (coordinates_[static_cast<size_t>(i) - 1] == wanted) return i;
    }
    return 0;
}

bool CoordObject::ToText(std::string& text, const ObjectTextStyle& style) const {
    // With a comma as separator a point reads like "point(3, 4)".
    return AppendAll(text, style, kind() == ValueType::kRect ? "rect(" : "point(", ')', ElementCount(),
                     [&](size_t i) { return AppendElement(text, coordinates_[i], style); });
}

ScriptValue ObjectValueAt(const ScriptObject& object, int32_t index) {
    ScriptValue name, value;
    // GetAt would give the name in a property list, so the pair is fetched and its name dropped. A
    // position outside gives a cleared value.
    bool isFound = object.IsPropertyKind() ? static_cast<const PropListObject&>(object).GetPairAt(
                                                 index, name, value) == ErrorCode::kOk
                                           : object.GetAt(index, value) == ErrorCode::kOk;
    return isFound ? value : ScriptValue();
}

ScriptValue NewRectValue(int32_t left, int32_t top, int32_t right, int32_t bottom) {
    ScriptValue value = NewObjectValue(ValueType::kRect);
    static_cast<CoordObject*>(value.object())->SetCoordinates({left, top, right, bottom});
    return value;
}

ScriptValue NewPointValue(int32_t x, int32_t y) {
    ScriptValue value = NewObjectValue(ValueType::kPoint);
    // SetCoordinates takes four numbers for both kinds; a point leaves the last two at 0.
    static_cast<CoordObject*>(value.object())->SetCoordinates({x, y, 0, 0});
    return value;
}

// The result is borrowed from the value and is good only while something still holds the object.
// Values of another type give null.
const CoordObject* RectOf(const ScriptValue& value) {
    return value.type() == ValueType::kRect ? static_cast<const CoordObject*>(value.object()) : nullptr;
}

const CoordObject* PointOf(const ScriptValue& value) {
    return value.type() == ValueType::kPoint ? static_cast<const CoordObject*>(value.object()) : nullptr;
}

}  // namespace player
