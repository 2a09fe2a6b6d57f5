#include "player/script/value.h"

#include <cstdlib>
#include <new>
#include <vector>

#include "player/script/object_table.h"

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
    tag_ = Tag(object->kind()) | kCounted;
    Put<Counted*>(object);
    ++object->references;
}

void ScriptValue::SetText(std::string_view text) {
    if (text.size() <= kInlineLimit) {
        tag_ = Tag(ValueType::kString, static_cast<unsigned>(text.size()) + 1);
        std::memcpy(rest_, text.data(), text.size());
        return;
    }
    SharedText* shared = NewText(text.size());
    shared->length = static_cast<uint32_t>(text.size());
    std::memcpy(shared->characters(), text.data(), text.size());
    tag_ = kCounted;
    Put<Counted*>(shared);
}

void ScriptValue::Append(std::string_view more) {
    std::string_view old = text();
    size_t length = old.size() + more.size();
    if (!(tag_ & kCounted) && length <= kInlineLimit) {
        std::memmove(rest_ + old.size(), more.data(), more.size());
        tag_ = Tag(ValueType::kString, static_cast<unsigned>(length) + 1);
        return;
    }
    if (tag_ & kCounted) {
        auto* shared = static_cast<SharedText*>(Get<Counted*>());
        if (shared->references == 1 && length <= shared->capacity) {
            std::memcpy(shared->characters() + shared->length, more.data(), more.size());
            shared->length = static_cast<uint32_t>(length);
            return;
        }
    }
    // `more` may be a part of the old text, which therefore lives until both are copied.
    SharedText* grown = NewText(length * 2);
    std::memcpy(grown->characters(), old.data(), old.size());
    std::memcpy(grown->characters() + old.size(), more.data(), more.size());
    grown->length = static_cast<uint32_t>(length);
    Release();
    tag_ = kCounted;
    Put<Counted*>(grown);
}

void ScriptValue::ReleaseCounted() {
    Counted* counted = Get<Counted*>();
    if (--counted->references != 0) return;
    if (IsString()) {
        std::free(static_cast<SharedText*>(counted));
    } else {
        DestroyObject(static_cast<ScriptObject*>(counted));
    }
}

}  // namespace player
