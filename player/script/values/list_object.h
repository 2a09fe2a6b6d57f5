// The classes behind object values. A linear list keeps its elements in one array of values; a property list
// (and an event, which is one) keeps two such arrays of equal length, the names and the values, side by side;
// rects and points keep plain coordinates.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "player/script/values/script_object.h"

namespace player {

using Elements = std::vector<ScriptValue, ScriptAllocator<ScriptValue>>;

class ListObject final : public ScriptObject {
 public:
    ListObject() : ScriptObject(ValueType::kLinearList) {}

    int32_t ElementCount() const override { return static_cast<int32_t>(elements_.size()); }
    ErrorCode GetAt(int32_t index, ScriptValue& element) const override;
    ErrorCode SetAt(int32_t index, const ScriptValue& value) override;
    int32_t FindElement(const ScriptValue& value, int32_t from, int32_t to) const override;
    ErrorCode InitElements(int32_t count, const ScriptValue& fill) override;
    int32_t Add(const ScriptValue& value) override;
    ErrorCode InsertAt(int32_t index, const ScriptValue& value) override;
    ErrorCode Append(const ScriptValue& value) override;
    ErrorCode DeleteAt(int32_t index) override;
    bool ToText(std::string& text, const ObjectTextStyle& style) const override;
    ScriptObject* NextObjectElement(size_t& place) const override;

    // Puts the elements into an order that SortedOrder gave, and remembers how they are sorted.
    void Reorder(std::span<const uint32_t> order, SortMode mode);
    const Elements& elements() const { return elements_; }

    // For the interpreter's element instructions: the element at a position, null outside of the list.
    const ScriptValue* At(int32_t index) const {
        size_t place = static_cast<size_t>(index) - 1;
        return place < elements_.size() ? &elements_[place] : nullptr;
    }
    // Sets an element, or the one after the last, to a value that is no object. False for other positions.
    bool SetPlain(int32_t index, const ScriptValue& plain) {
        size_t place = static_cast<size_t>(index) - 1;
        if (place < elements_.size()) {
            if (sortMode_ != SortMode::kNone && ValuesEqual(elements_[place], plain)) return true;
            elements_[place] = plain;
        } else if (place == elements_.size() && place < kElementLimit) {
            elements_.push_back(plain);
        } else {
            return false;
        }
        sortMode_ = SortMode::kNone;
        NoteChanged();
        return true;
    }

 private:
    ErrorCode Store(size_t place, const ScriptValue& value, bool insert);

    Elements elements_;
    SortMode sortMode_ = SortMode::kNone;
    bool mayHoldObjects_ = false;
};

// Its positions, finding, sorting and adding go by the names; GetAt and SetAt read and write names too. Values
// are reached by the pair operations.
class PropListObject final : public ScriptObject {
 public:
    explicit PropListObject(ValueType kind = ValueType::kPropertyList) : ScriptObject(kind) {}

    int32_t ElementCount() const override { return static_cast<int32_t>(names_.size()); }
    ErrorCode GetAt(int32_t index, ScriptValue& name) const override;
    ErrorCode SetAt(int32_t index, const ScriptValue& name) override;
    int32_t FindElement(const ScriptValue& name, int32_t from, int32_t to) const override;
    ErrorCode InitElements(int32_t count, const ScriptValue& fill) override;
    ErrorCode DeleteAt(int32_t index) override { return DeletePairAt(index); }
    bool ToText(std::string& text, const ObjectTextStyle& style) const override;
    ScriptObject* NextObjectElement(size_t& place) const override;

    ErrorCode GetPairAt(int32_t index, ScriptValue& name, ScriptValue& value) const;
    ErrorCode SetPairAt(int32_t index, const ScriptValue& name, const ScriptValue& value);
    ErrorCode SetValueAt(int32_t index, const ScriptValue& value);
    ErrorCode InsertPairAt(int32_t index, const ScriptValue& name, const ScriptValue& value);
    ErrorCode AppendPair(const ScriptValue& name, const ScriptValue& value);
    int32_t AddPairSorted(const ScriptValue& name, const ScriptValue& value);  // its position, 0 when refused
    ErrorCode DeletePairAt(int32_t index);
    void Reorder(std::span<const uint32_t> order, SortMode mode);  // names and values; the mode is the names'

    const Elements& names() const { return names_; }
    const Elements& values() const { return values_; }

 private:
    Elements names_;
    Elements values_;
    SortMode sortMode_ = SortMode::kNone;
};

class CoordObject final : public ScriptObject {
 public:
    explicit CoordObject(ValueType kind) : ScriptObject(kind) {}  // a rect or a point

    int32_t ElementCount() const override { return kind() == ValueType::kRect ? 4 : 2; }
    ErrorCode GetAt(int32_t index, ScriptValue& element) const override;
    ErrorCode SetAt(int32_t index, const ScriptValue& value) override;
    int32_t FindElement(const ScriptValue& value, int32_t from, int32_t to) const override;
    bool ToText(std::string& text, const ObjectTextStyle& style) const override;

    // left, top, right, bottom; or x, y.
    const std::array<int32_t, 4>& coordinates() const { return coordinates_; }
    void SetCoordinates(const std::array<int32_t, 4>& coordinates) {
        coordinates_ = coordinates;
        NoteChanged();
    }

 private:
    std::array<int32_t, 4> coordinates_ = {};
};

// The value at a position of any object: an element, the value of a property, a coordinate. Cleared outside.
ScriptValue ObjectValueAt(const ScriptObject& object, int32_t index);

// The order of elements in searches and sorts: below 0, 0 or above 0. It is no strict order (9 < 10 < "1a" < 9),
// so sort with what survives that.
int ListElementCompare(const ScriptValue& a, const ScriptValue& b);

// The places (from 0) of the elements in their sorted order. Equal ones may change places.
std::vector<uint32_t> SortedOrder(std::span<const ScriptValue> elements, SortMode mode);

ScriptValue NewRectValue(int32_t left, int32_t top, int32_t right, int32_t bottom);
ScriptValue NewPointValue(int32_t x, int32_t y);
// The coordinates of a value of that type, else null.
const CoordObject* RectOf(const ScriptValue& value);
const CoordObject* PointOf(const ScriptValue& value);

}  // namespace player
