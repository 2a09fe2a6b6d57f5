#include "player/script/values/value.h"

#include <new>
#include <vector>

#include "player/script/values/script_object.h"

namespace player {

namespace {

SharedText* NewText(size_t capacity) {
    auto* text = new (ScriptMemory::Take(sizeof(SharedText) + capacity)) SharedText;
    text->capacity = static_cast<uint32_t>(capacity);
    return text;
}

// A list that dies may hold the last reference to another list, and so on for as deep as a script cared to nest
// them. They wait for their turn here instead of dying inside each other. Values die until the very end of the
// process, so nothing here may be a static with a destructor.
void DestroyObject(ScriptObject* object) {
    static std::vector<ScriptObject*>* dying = nullptr;
    if (dying != nullptr) return dying->push_back(object);
    std::vector<ScriptObject*> waiting;
    dying = &waiting;
    delete object;
    while (!waiting.empty()) {
        ScriptObject* next = waiting.back();
        waiting.pop_back();
        delete next;
    }
    dying = nullptr;
}

}  // namespace

ScriptValue::ScriptValue(ScriptObject* object) {
    if (object == nullptr) return;
    Hold(object->kind(), object);
    ++object->references;
}

void ScriptValue::Hold(ValueType type, Counted* shared) {
    Fill(Tag(type) | kCounted, reinterpret_cast<uintptr_t>(shared));
}

void ScriptValue::SetText(std::string_view text) {
    if (text.size() <= kInlineLimit) {
        Fill(Tag(ValueType::kString, static_cast<unsigned>(text.size()) + 1), 0);
        text.copy(bytes_ + kTextStart, text.size());
        return;
    }
    SharedText* shared = NewText(text.size());
    shared->length = static_cast<uint32_t>(text.size());
    text.copy(shared->characters(), text.size());
    Hold(ValueType::kString, shared);
}

void ScriptValue::Append(std::string_view more) {
    std::string_view old = text();
    size_t length = old.size() + more.size();
    if (!(tag() & kCounted) && length <= kInlineLimit) {
        more.copy(bytes_ + kTextStart + old.size(), more.size());
        uint16_t longer = Tag(ValueType::kString, static_cast<unsigned>(length) + 1);
        std::memcpy(bytes_, &longer, sizeof(longer));
        return;
    }
    if (tag() & kCounted) {
        auto* shared = static_cast<SharedText*>(counted());
        if (shared->references == 1 && length <= shared->capacity) {
            more.copy(shared->characters() + shared->length, more.size());
            shared->length = static_cast<uint32_t>(length);
            return;
        }
    }
    // `more` may be a part of the old text, which therefore lives until both are copied.
    SharedText* grown = NewText(length * 2);
    old.copy(grown->characters(), old.size());
    more.copy(grown->characters() + old.size(), more.size());
    grown->length = static_cast<uint32_t>(length);
    Release();
    Hold(ValueType::kString, grown);
}

void ScriptValue::ReleaseCounted() {
    Counted* shared = counted();
    if (--shared->references != 0) return;
    if (IsString()) {
        ScriptMemory::GiveBack(shared, sizeof(SharedText) + static_cast<SharedText*>(shared)->capacity);
    } else {
        DestroyObject(static_cast<ScriptObject*>(shared));
    }
}

}  // namespace player
