// Expanded sound between a decoder and whoever reads it. The decoder sees an open stream and writes to it; what it
// has written waits until it is taken. The block is a member of its owner, who lets go of the decoder first, so
// references to it are not counted.
#pragma once

#include <vector>

#include "zel/stream_base.h"

class StagingBlock final : public ZelStreamBase<IZelStream> {
 public:
    ZelError QueryInterface(const ZelID& id, void** out) override {
        *out = id == IUnknown::kId || id == IZelStream::kId ? this : nullptr;
        return *out != nullptr ? ZelError::kOk : ZelError::kNoInterface;
    }
    uint32_t AddRef() override { return 1; }
    uint32_t Release() override { return 1; }

    int32_t Waiting() const { return std::max(std::min(state_.position, Size()) - taken_, 0); }
    // Both answer how many there were.
    int32_t Take(std::span<uint8_t> into) {
        return Drop(ZelReadFromMemory(bytes_.data(), taken_ + Waiting(), taken_, into));
    }
    int32_t Drop(int64_t most) {
        const auto count = static_cast<int32_t>(std::min<int64_t>(most, Waiting()));
        taken_ += count;
        return count;
    }
    void Rewind() { state_.position = taken_ = 0; }

 private:
    static constexpr size_t kLargest = 16 << 20;

    int32_t Size() const { return static_cast<int32_t>(bytes_.size()); }
    ZelStreamState& state() override { return state_; }
    int64_t Length() override { return Size(); }
    ZelError ReadAt(int32_t, std::span<uint8_t>, int32_t&) override { return ZelError::kNotAllowed; }
    ZelError WriteAt(int32_t position, std::span<const uint8_t> bytes, int32_t& done) override {
        const size_t end = static_cast<size_t>(position) + bytes.size();
        if (end > kLargest) return ZelError::kNoMemory;
        if (end > bytes_.size()) bytes_.resize(end);
        std::ranges::copy(bytes, bytes_.begin() + position);
        done = static_cast<int32_t>(bytes.size());
        return ZelError::kOk;
    }

    ZelStreamState state_ = {true, ZelStreamMode::kWrite, ZelStreamAccess::kRandom, 0};
    std::vector<uint8_t> bytes_;
    int32_t taken_ = 0;
};
