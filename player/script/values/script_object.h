// Objects: what values of the types rect, point, linear list, property list and event refer to. An object is
// counted by the values that hold it and dies with the last one. Copies of a value share it, so a change is
// seen through every variable that holds the object, directly or inside a list.
//
// Triggers must notice such changes. Objects do not know their holders; every change of an object's contents
// leaves the current time of a small clock in it (NoteChanged). Whoever watches variables asks once in a while:
// AnyObjectChanged tells whether anything happened at all, ObjectChangedSince whether an object, or one inside
// it, changed. So writing an element costs two stores, however many lists hold the list.
//
// No object may hold itself: storing tests ObjectHolds. Walks over nested objects keep their own list instead
// of recursing, or use a NestingGuard, since a script can nest lists a million deep.
//
// list_object.h has the classes.
#pragma once

#include <string>

#include "player/core/error_code.h"
#include "player/script/values/script_memory.h"
#include "player/script/values/value.h"

namespace player {

constexpr int32_t kElementLimit = 32767;  // of lists

// Unsorted lists take new elements at their end, sorted ones at their place.
enum class SortMode : uint8_t { kNone = 0, kAscending = 1, kDescending = 2 };

// How an object becomes text.
struct ObjectTextStyle {
    bool defaultNumbers = true;  // integers with format 0, reals with 0x080B; else:
    uint32_t numberFormat = 0;
    bool escape = false;  // return, tab, quote and backslash inside texts as backslash sequences
    char separator = 0;   // between elements, with a blank after it; 0: the object's own ", "
};

// Positions count from 1. Operations that a class does not have answer kInvalidArgument, 0 or nothing.
class ScriptObject : public Counted {
 public:
    explicit ScriptObject(ValueType kind) : kind_(kind) {}
    ScriptObject(const ScriptObject&) = delete;
    ScriptObject& operator=(const ScriptObject&) = delete;
    virtual ~ScriptObject() = default;
    static void* operator new(size_t bytes) { return ScriptMemory::Take(bytes); }
    static void operator delete(void* memory, size_t bytes) { ScriptMemory::GiveBack(memory, bytes); }

    ValueType kind() const { return kind_; }
    bool IsPropertyKind() const { return kind_ >= ValueType::kPropertyList; }

    virtual int32_t ElementCount() const = 0;
    virtual ErrorCode GetAt(int32_t index, ScriptValue& element) const = 0;
    virtual ErrorCode SetAt(int32_t index, const ScriptValue& value) = 0;  // beyond the end: InsertAt
    virtual int32_t FindElement(const ScriptValue& value, int32_t from, int32_t to) const = 0;  // 0: none
    virtual ErrorCode InitElements(int32_t, const ScriptValue&) { return ErrorCode::kOk; }  // of a new object
    virtual int32_t Add(const ScriptValue&) { return 0; }                                   // its position
    virtual ErrorCode InsertAt(int32_t, const ScriptValue&) { return ErrorCode::kInvalidArgument; }
    virtual ErrorCode Append(const ScriptValue&) { return ErrorCode::kInvalidArgument; }
    virtual ErrorCode DeleteAt(int32_t) { return ErrorCode::kInvalidArgument; }
    // Writes the object behind a text. False when it is nested too deep or makes the text too long.
    virtual bool ToText(std::string& text, const ObjectTextStyle& style) const = 0;
    // The next object among the elements from a place on (counted from 0 over names and values), which moves
    // behind it; null at the end.
    virtual ScriptObject* NextObjectElement(size_t&) const { return nullptr; }

    void NoteChanged() {
        changedAt_ = clock_;
        anyChanged_ = true;
    }

 private:
    friend bool AnyObjectChanged();
    friend uint32_t NextObjectTime();
    friend bool ObjectChangedSince(const ScriptObject&, uint32_t);
    friend bool ObjectHolds(const ScriptObject&, const ScriptObject&);
    friend class ObjectWalk;

    static inline uint32_t clock_ = 1;
    static inline bool anyChanged_ = false;

    ValueType kind_;
    uint32_t changedAt_ = 0;
    mutable uint32_t walkedAt_ = 0;
};

inline ScriptObject* ScriptValue::object() const {
    return IsObject() ? static_cast<ScriptObject*>(counted()) : nullptr;
}

// A new object with `count` copies of a value (rects and points have their fixed coordinates). A cleared value
// when it cannot be made.
ScriptValue NewObjectValue(ValueType kind, int32_t count = 0, const ScriptValue& fill = ScriptValue());

// --- Property lists and events, by name; kInvalidArgument for other objects and absent names ---

ErrorCode ObjectGetProperty(const ScriptObject& object, const ScriptValue& name, ScriptValue& value);
ErrorCode ObjectPutProperty(ScriptObject& object, const ScriptValue& name, const ScriptValue& value);
ErrorCode ObjectAddProperty(ScriptObject& object, const ScriptValue& name, const ScriptValue& value);

// The text of an object value; empty for other values and for what is nested too deep or too long.
std::string ObjectValueToText(const ScriptValue& value, const ObjectTextStyle& style = {});

// --- Changes ---

bool AnyObjectChanged();    // since the last NextObjectTime
uint32_t NextObjectTime();  // begins a new span of time and returns its number
bool ObjectChangedSince(const ScriptObject& object, uint32_t time);  // at that time or later, at any depth

// Whether `inner` is `outer` or lies in it, at any depth.
bool ObjectHolds(const ScriptObject& inner, const ScriptObject& outer);

// Stands in routines that call themselves for the objects inside an object. Lists can be nested deeper than the
// machine's stack reaches, and a list that holds another one twice, and so on, has more elements than memory.
class NestingGuard {
 public:
    explicit NestingGuard(int32_t elements) {
        if (depth_++ == 0) elementsLeft_ = kElementBudget;
        elementsLeft_ -= elements + kObjectItself;
    }
    ~NestingGuard() { --depth_; }
    NestingGuard(const NestingGuard&) = delete;
    NestingGuard& operator=(const NestingGuard&) = delete;
    // What the text of an element takes beside it.
    void CountText(std::string_view text) { elementsLeft_ -= text.size() / sizeof(ScriptValue); }
    bool IsTooMuch() const { return depth_ > kDeepest || elementsLeft_ < 0; }

 private:
    static constexpr int kDeepest = 1000;
    static constexpr int32_t kObjectItself = 6;  // what an object takes beside its elements, in elements
    static constexpr int64_t kElementBudget = 4'000'000;  // for one call from outside
    static inline int depth_ = 0;
    static inline int64_t elementsLeft_ = kElementBudget;
};

}  // namespace player
