// An open stream over bytes that a test has made.
#pragma once

#include <string>

#include "player/host/runtime/plain_object.h"
#include "zel/stream_base.h"

// The base asks for state, bytes and length through the three private overrides, so tests see only
// the stream interface. It starts open for reading, at position 0.
class TextStream final : public ZelStreamBase<player::PlainObject<IZelStream>> {
 public:
    explicit TextStream(std::string bytes) : bytes_(std::move(bytes)) {}

 private:
    ZelStreamState& state() override { return state_; }
    // Reading at the end is no error; `done` tells how many bytes came.
    ZelError ReadAt(int32_t position, std::span<uint8_t> into, int32_t& done) override {
        done = ZelReadFromMemory(bytes_.data(), static_cast<int32_t>(bytes_.size()), position, into);
        return ZelError::kOk;
    }
    int64_t Length() override { return std::ssize(bytes_); }

    const std::string bytes_;
    ZelStreamState state_ = {true, ZelStreamMode::kRead, ZelStreamAccess::kRandom, 0};
};
