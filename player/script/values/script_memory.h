// The bytes of all live objects and long texts. Taking them never fails; the interpreter looks at the sum and ends
// the evaluation that has raised it beyond the bound.
#pragma once

#include <cstddef>
#include <new>

namespace player {

class ScriptMemory {
 public:
    static constexpr size_t kBound = 256 << 20;

    static size_t used() { return used_; }
    static void* Take(size_t bytes) {
        void* memory = ::operator new(bytes);
        used_ += bytes;
        return memory;
    }
    static void GiveBack(void* memory, size_t bytes) {
        used_ -= bytes;
        ::operator delete(memory);
    }

 private:
    static inline size_t used_ = 0;
};

// For the containers inside objects.
template <class Element>
struct ScriptAllocator {
    using value_type = Element;
    Element* allocate(size_t count) {
        return static_cast<Element*>(ScriptMemory::Take(count * sizeof(Element)));
    }
    void deallocate(Element* memory, size_t count) {
        ScriptMemory::GiveBack(memory, count * sizeof(Element));
    }
    bool operator==(const ScriptAllocator&) const = default;
};

}  // namespace player
