// The part that all streams have in common: being open, the modes, the position, and the errors that follow from
// them. A stream class says only where its bytes are:
//
//     class MyStream final : public ZelStreamBase<ZelInterface<MyStream, IZelStream, MyData>> {
//      public:
//         using ZelStreamBase::ZelStreamBase;
//
//      private:
//         ZelStreamState& state() override { return data().stream; }
//         ZelError Begin(ZelStreamMode) override { ... }
//         ZelError ReadAt(int32_t position, std::span<uint8_t> into, int32_t& done) override { ... }
//         int64_t Length() override { ... }
//     };
//
// `Base` may offer any interface that begins with IZelStream. Where a class promises other answers than these,
// it overrides the operation itself.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>

#include "zel/stream.h"

// Lies in the instance's data when all its interfaces are one stream, else in the interface object.
struct ZelStreamState {
    bool isOpen = false;
    ZelStreamMode mode = ZelStreamMode::kRead;
    ZelStreamAccess access = ZelStreamAccess::kSequential;
    int32_t position = 0;
};

constexpr bool IsValid(ZelStreamMode mode) {
    return mode >= ZelStreamMode::kRead && mode <= ZelStreamMode::kWrite;
}
constexpr bool IsValid(ZelStreamAccess access) {
    return access >= ZelStreamAccess::kSequential && access <= ZelStreamAccess::kRandom;
}

template <typename Base>
class ZelStreamBase : public Base {
 public:
    using Base::Base;

    ZelError Open(ZelStreamMode mode, ZelStreamAccess access) override {
        if (state().isOpen) return ZelError::kAlreadyOpen;
        ZelError error = CheckModes(mode, access);
        if (error == ZelError::kOk) error = Begin(mode);
        if (error == ZelError::kOk) state() = {true, mode, access, 0};
        return error;
    }
    ZelError Close() override {
        if (!state().isOpen) return ZelError::kNotOpen;
        state().isOpen = false;
        End();
        return ZelError::kOk;
    }

    ZelError Read(void* buffer, int32_t count, int32_t* done) override {
        int32_t read = 0;
        const ZelError error = ReadAhead(buffer, count, &read);
        state().position += read;
        if (done != nullptr) *done = read;
        return error;
    }
    ZelError ReadAhead(void* buffer, int32_t count, int32_t* done) override {
        const ZelStreamState& stream = state();
        int32_t read = 0;
        ZelError error = CheckTransfer(stream, ZelStreamMode::kWrite, count);
        if (error == ZelError::kOk)
            error = ReadAt(stream.position, {static_cast<uint8_t*>(buffer), Reach(stream, count)}, read);
        if (done != nullptr) *done = read;
        return error == ZelError::kOk && read < count ? ZelError::kEndOfData : error;
    }
    ZelError Write(const void* buffer, int32_t count, int32_t* done) override {
        ZelStreamState& stream = state();
        int32_t written = 0;
        ZelError error = CheckTransfer(stream, ZelStreamMode::kRead, count);
        if (error == ZelError::kOk)
            error = WriteAt(stream.position, {static_cast<const uint8_t*>(buffer), Reach(stream, count)},
                            written);
        stream.position += written;
        if (done != nullptr) *done = written;
        return error == ZelError::kOk && written < count ? ZelError::kStreamFull : error;
    }

    ZelError GetPosition(int32_t* position) override {
        if (!state().isOpen) return ZelError::kNotOpen;
        *position = state().position;
        return ZelError::kOk;
    }
    ZelError SetPosition(int32_t position) override {
        if (!state().isOpen) return ZelError::kNotOpen;
        if (position < 0 || !MayGoTo(position)) return ZelError::kBadPosition;
        state().position = position;
        return ZelError::kOk;
    }
    ZelError GetEnd(int32_t* length) override {
        if (!state().isOpen) return ZelError::kNotOpen;
        const int64_t end = Length();
        if (end > INT32_MAX) return ZelError::kInputOutput;
        *length = static_cast<int32_t>(end);
        return ZelError::kOk;
    }
    ZelError Flush() override { return state().isOpen ? ZelError::kOk : ZelError::kNotOpen; }
    ZelError GetModes(ZelStreamMode* mode, ZelStreamAccess* access) override {
        if (!state().isOpen) return ZelError::kNotOpen;
        *mode = state().mode;
        *access = state().access;
        return ZelError::kOk;
    }

 protected:
    ~ZelStreamBase() = default;

    virtual ZelStreamState& state() = 0;
    virtual ZelError CheckModes(ZelStreamMode mode, ZelStreamAccess access) {
        return IsValid(mode) && IsValid(access) ? ZelError::kOk : ZelError::kBadMode;
    }
    virtual ZelError Begin(ZelStreamMode) { return ZelError::kOk; }  // its failure leaves the stream closed
    virtual void End() {}
    // As many bytes as there are or fit; fewer than asked for are no error here. `done` is 0 at the call.
    virtual ZelError ReadAt(int32_t position, std::span<uint8_t> into, int32_t& done) = 0;
    virtual ZelError WriteAt(int32_t, std::span<const uint8_t>, int32_t&) { return ZelError::kNotAllowed; }
    virtual int64_t Length() = 0;
    // Whether SetPosition may go there; positions past the end are allowed.
    virtual bool MayGoTo(int32_t) { return state().access != ZelStreamAccess::kSequential; }

 private:
    static ZelError CheckTransfer(const ZelStreamState& stream, ZelStreamMode forbidding, int32_t count) {
        if (!stream.isOpen) return ZelError::kNotOpen;
        if (stream.mode == forbidding) return ZelError::kNotAllowed;
        return count < 0 ? ZelError::kBadMode : ZelError::kOk;
    }
    // Positions have 31 bits.
    static size_t Reach(const ZelStreamState& stream, int32_t count) {
        return static_cast<size_t>(count > INT32_MAX - stream.position ? INT32_MAX - stream.position : count);
    }
};

// What ReadAt does for bytes that lie in memory.
inline int32_t ZelReadFromMemory(const void* bytes, int32_t length, int32_t position,
                                 std::span<uint8_t> into) {
    if (position >= length) return 0;
    const size_t count = std::min(into.size(), static_cast<size_t>(length - position));
    std::copy_n(static_cast<const uint8_t*>(bytes) + position, count, into.data());
    return static_cast<int32_t>(count);
}
