#include "player/host/registry/object_state.h"

#include <cstdlib>
#include <cstring>
#include <limits>

#include "player/host/registry/instance.h"
#include "player/host/registry/session.h"
#include "zel/assets.h"
#include "zel/stream.h"

namespace player {
namespace {

constexpr int32_t kGrowth = 1024;

}  // namespace

ZelError SaveModletObject(ZelSession& session, IUnknown& object, Bytes& state) {
    state.clear();
    const auto keeper = ZelQuery<IZelModletPersist>(object);
    int32_t size = 0;
    if (!keeper) return ZelError::kOk;
    const ZelError error = keeper->GetSaveSize(&size);
    if (error != ZelError::kOk || size == 0) return error;
    return CollectWritten(
        session, [&](IZelStream* stream) { return keeper->Save(stream); }, state);
}

// The stream grows with what is written: a size that the plug-in has announced need not be true.
ZelError CollectWritten(ZelSession& session, const std::function<ZelError(IZelStream*)>& write,
                        Bytes& written) {
    const auto control = ZelCreate<IZelHandleControl>(session, kZelHandleStream);
    if (!control) return ZelError::kNoMemory;
    const auto stream = ZelQuery<IZelStream>(*control);
    ZelError error = control->AttachMemory(0, ZelStreamMode::kReadWrite, nullptr, 0, kGrowth);
    if (error == ZelError::kOk) error = stream->Open(ZelStreamMode::kWrite, ZelStreamAccess::kSeekable);
    if (error == ZelError::kOk) error = write(stream.get());
    if (error != ZelError::kOk) return error;
    void* block = nullptr;
    int32_t length = 0;
    error = control->DetachMemory(&block, &length);
    const auto* const bytes = static_cast<const uint8_t*>(block);
    if (error == ZelError::kOk) written.assign(bytes, bytes + length);
    std::free(block);
    return error;
}

ZelError LoadModletObject(ZelSession& session, IUnknown& object, std::span<const uint8_t> state) {
    const auto keeper = ZelQuery<IZelModletPersist>(object);
    if (!keeper || state.empty()) return ZelError::kOk;
    ZelRef<IZelStream> stream;
    const ZelError error = OpenStreamOfCopy(session, state, stream);
    return error == ZelError::kOk ? keeper->Load(stream.get()) : error;
}

ZelError OpenStreamOfCopy(ZelSession& session, std::span<const uint8_t> state, ZelRef<IZelStream>& stream) {
    if (state.size() > std::numeric_limits<int32_t>::max()) return ZelError::kTooLarge;

    const auto control = ZelCreate<IZelHandleControl>(session, kZelHandleStream);
    void* const block = control ? std::malloc(state.size()) : nullptr;
    if (block == nullptr) return ZelError::kNoMemory;
    std::memcpy(block, state.data(), state.size());
    const auto length = static_cast<int32_t>(state.size());
    const ZelError error = control->AttachMemory(length, ZelStreamMode::kRead, block, length, 0);
    if (error != ZelError::kOk) {
        std::free(block);
        return error;
    }
    stream = ZelQuery<IZelStream>(*control);
    return stream->Open(ZelStreamMode::kRead, ZelStreamAccess::kSeekable);
}

}  // namespace player
