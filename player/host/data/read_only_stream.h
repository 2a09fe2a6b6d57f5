// What the player's streams over records and over addresses have in common: they are only read, and three operations
// answer the same whether they are open or not. `Data` is the class's, and a ZelStreamState.
#pragma once

#include "zel/implement.h"
#include "zel/stream_base.h"

namespace player {

template <typename Self, typename Data>
class ReadOnlyStream : public ZelStreamBase<ZelInterface<Self, IZelStream, Data>> {
 public:
    using ZelStreamBase<ZelInterface<Self, IZelStream, Data>>::ZelStreamBase;

    ZelError Write(const void*, int32_t, int32_t* done) final {
        if (done != nullptr) *done = 0;
        return ZelError::kNotAllowed;
    }
    ZelError Flush() final { return ZelError::kOk; }
    ZelError GetModes(ZelStreamMode* mode, ZelStreamAccess* access) final {
        *mode = state().mode;
        *access = state().access;
        return ZelError::kOk;
    }

 protected:
    ~ReadOnlyStream() = default;

 private:
    ZelStreamState& state() final { return this->data(); }
    ZelError CheckModes(ZelStreamMode mode, ZelStreamAccess) final {
        return mode == ZelStreamMode::kRead ? ZelError::kOk : ZelError::kNotAllowed;
    }
};

}  // namespace player
