// A record of the learner's records file that holds what a module of this folder keeps. Its number stands in the
// module's block of the run state.
#pragma once

#include <span>
#include <utility>

#include "player/engine/state/records_file.h"
#include "player/engine/state/run_state.h"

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

// The row of a module that keeps one record and nothing else; its block is { u32 0, u16 record }. `kRead` fills the
// cleared module, and answers false when the bytes make no sense.
template <void (*kClear)(), bool (*kRead)(Bytes), Bytes (*kWrite)()>
RunStateHandler OneRecordHandler(void (*event)(RunStateEvent) = nullptr) {
    static StateRecord record(sizeof(uint32_t));
    auto startNew = [](bool) {
        kClear();
        return record.Make();
    };
    auto restore = [](std::span<const uint8_t> block) {
        kClear();
        std::optional<Bytes> stored = record.Load(block);
        return stored && kRead(std::move(*stored)) ? ErrorCode::kOk : ErrorCode::kWrongSize;
    };
    auto save = [](std::span<uint8_t> block) { return record.Save(block, kWrite()); };
    auto reset = [] {
        record.Drop();
        kClear();
    };
    return {.startNew = startNew,
            .restore = restore,
            .save = save,
            .release = kClear,
            .reset = reset,
            .event = event};
}

}  // namespace player
