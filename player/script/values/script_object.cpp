/*
 * Makes object values and works on them for callers that need not know their class. The property
 * functions check the kind, cast to the property list and go by the position of a name there.
 * Questions that reach into nested objects share one walk over the object elements. Changes are
 * dated by one clock, which NextObjectTime moves on and ObjectChangedSince compares with.
 */
#include "player/script/values/script_object.h"

#include <utility>
#include <vector>

#include "player/script/values/list_object.h"

namespace player {

// Visits an object and everything inside it once, whatever the objects share.
class ObjectWalk {
 public:
    // Whether visit(object) holds for any of them.
    template <class Visit>
    static bool Any(const ScriptObject& start, Visit visit) {
        static uint32_t lastWalk = 0;
        uint32_t walk = ++lastWalk;
        // Waiting objects are kept on the heap, so deep nesting cannot exhaust the call stack.
        std::vector<const ScriptObject*> waiting = {&start};
        while (!waiting.empty()) {
            const ScriptObject* object = waiting.back();
            waiting.pop_back();
            if (object->walkedAt_ == walk) continue;
            object->walkedAt_ = walk;
            if (visit(*object)) return true;
            for (size_t place = 0; const ScriptObject* inner = object->NextObjectElement(place);) {
                waiting.push_back(inner);
            }
        }
        return false;
    }
};

// With a count of 0 or less, lists stay empty and coordinates zero. An unsuitable kind gives a
// default value.
ScriptValue NewObjectValue(ValueType kind, int32_t count, const ScriptValue& fill) {
    ScriptObject* object = nullptr;
    switch (kind) {
        case ValueType::kRect:
        case ValueType::kPoint: object = new CoordObject(kind); break;
        case ValueType::kLinearList: object = new ListObject; break;
        case ValueType::kPropertyList:
        case ValueType::kEvent: object = new PropListObject(kind); break;
        default: return {};
    }
    ScriptValue value(object);
    --object->references;  // the value is its only owner
    if (count > 0 && object->InitElements(count, fill) != ErrorCode::kOk) return {};
    return value;
}

ErrorCode ObjectGetProperty(const ScriptObject& object, const ScriptValue& name, ScriptValue& value) {
    if (!object.IsPropertyKind()) return ErrorCode::kInvalidArgument;
    const auto& list = static_cast<const PropListObject&>(object);
    // Positions count from 1 and 0 means not found: a name at position 3 has its value at
    // values()[2].
    int32_t index = list.FindElement(name, 1, list.ElementCount());
    if (index == 0) return ErrorCode::kInvalidArgument;
    value = list.values()[static_cast<size_t>(index) - 1];
    return ErrorCode::kOk;
}

ErrorCode ObjectPutProperty(ScriptObject& object, const ScriptValue& name, const ScriptValue& value) {
    if (!object.IsPropertyKind()) return ErrorCode::kInvalidArgument;
    auto& list = static_cast<PropListObject&>(object);
    int32_t index = list.FindElement(name, 1, list.ElementCount());
    return index == 0 ? list.AppendPair(name, value) : list.SetValueAt(index, value);
}

// Unlike ObjectPutProperty, appends without looking for the name first.
ErrorCode ObjectAddProperty(ScriptObject& object, const ScriptValue& name, const ScriptValue& value) {
    if (!object.IsPropertyKind()) return ErrorCode::kInvalidArgument;
    return static_cast<PropListObject&>(object).AppendPair(name, value);
}

std::string ObjectValueToText(const ScriptValue& value, const ObjectTextStyle& style) {
    std::string text;
    const ScriptObject* object = value.object();
    // A ToText that fails may have written a part already, so that is dropped.
    if (object != nullptr && !object->ToText(text, style)) text.clear();
    return text;
}

bool AnyObjectChanged() { return ScriptObject::anyChanged_; }

uint32_t NextObjectTime() {
    ScriptObject::anyChanged_ = false;
    return ++ScriptObject::clock_;
}

bool ObjectChangedSince(const ScriptObject& object, uint32_t time) {
    // The time itself counts: for 8, an object changed at 8 is reported, one changed at 7 is not.
    return ObjectWalk::Any(object, [time](const ScriptObject& each) { return each.changedAt_ >= time; });
}

bool ObjectHolds(const ScriptObject& inner, const ScriptObject& outer) {
    size_t place = 0;
    // Without inner objects, comparing the two replaces the walk. Either way an object holds
    // itself.
    if (outer.NextObjectElement(place) == nullptr) return &inner == &outer;
    return ObjectWalk::Any(outer, [&inner](const ScriptObject& each) { return &each == &inner; });
}

}  // namespace player
