#include "player/script/values/value.h"

#include <cstdlib>
#include <new>
#include <vector>

#include "player/script/values/object_table.h"

namespace player {

namespace {

SharedText* NewText(size_t capacity) {
    void* memory = std::malloc(sizeof(SharedText) + capacity);
    if (memory == nullptr) throw std::bad_alloc();
    auto* text = new (memory) SharedText;
    text->capacity = static_cast<uint32_t>(capacity);
    return text;
}

// A list that dies may hold the last reference to another list, and so on for as deep as a script cared to nest
// them. They wait for their turn here instead of dying inside each other.
void DestroyObject(ScriptObject* object) {
    static std::vector<ScriptObject*> dying;
    static bool busy = false;
    dying.push_back(object);
    if (busy) return;
    busy = true;
    while (!dying.empty()) {
        ScriptObject* next = dying.back();
        dying.pop_back();
        delete next;
    }
    busy = false;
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
        std::free(static_cast<SharedText*>(shared));
    } else {
        DestroyObject(static_cast<ScriptObject*>(shared));
    }
}

}  // namespace player
