// PtrArray: numbered slots, counted from 0, that each hold an object or nothing.
// Nothing in the player uses this.
#pragma once

#include <memory>
#include <vector>

#include "player/core/error_code.h"

namespace player {

template <class Object>
class PtrArray {
 public:
    size_t Count() const { return slots_.size(); }  // highest slot in use + 1
    Object* Get(size_t index) const { return index < slots_.size() ? slots_[index].get() : nullptr; }
    void Set(size_t index, std::unique_ptr<Object> object) {
        if (index >= slots_.size()) slots_.resize(index + 1);
        slots_[index] = std::move(object);
    }
    // Empties a slot; the last one goes altogether.
    ErrorCode DeleteAt(size_t index) {
        if (Get(index) == nullptr) return ErrorCode::kInvalidArgument;
        slots_[index].reset();
        if (index + 1 == slots_.size()) slots_.pop_back();
        return ErrorCode::kOk;
    }

 private:
    std::vector<std::unique_ptr<Object>> slots_;
};

}  // namespace player
