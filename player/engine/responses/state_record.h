// A record of the learner's records file that holds what a module of this folder keeps. Its number stands in the
// module's block of the run state.
#pragma once

#include <span>
#include <utility>

#include "player/engine/state/records_file.h"

namespace player {

class StateRecord {
 public:
    explicit constexpr StateRecord(size_t placeInBlock) : at_(placeInBlock) {}

    ErrorCode Make() {
        number_ = NewRecord();
        return number_ != 0 ? ErrorCode::kOk : ErrorCode::kMemoryFull;
    }
    std::optional<Bytes> Load(std::span<const uint8_t> block) {
        number_ = LoadU16(&block[at_]);
        return LoadRecordsRecord(number_);
    }
    ErrorCode Save(std::span<uint8_t> block, Bytes bytes) const {
        StoreU16(&block[at_], number_);
        return WriteRecord(number_, std::move(bytes));
    }
    void Drop() { DropRecord(std::exchange(number_, 0)); }

 private:
    size_t at_;
    uint16_t number_ = 0;
};

}  // namespace player
