#include "player/host/registry/host_callback.h"

#include "player/host/registry/instance.h"
#include "player/host/registry/registry.h"
#include "player/host/registry/session.h"
#include "player/host/runtime/allocator.h"

namespace player {

ZelError HostCallback::QueryInterface(const ZelID& id, void** out) {
    if (PlainObject::QueryInterface(id, out) == ZelError::kOk) return ZelError::kOk;
    if (!player_) return ZelError::kNoInterface;
    const ZelError error = player_->QueryInterface(id, out);
    if (error == ZelError::kOk) return error;
    *out = nullptr;
    if (id != IZelHostAllocator::kId) return error;
    session_->allocator().AddRef();
    *out = static_cast<IZelHostAllocator*>(&session_->allocator());
    return ZelError::kOk;
}

void HostCallback::LeaveSession() {
    player_ = {};
    session_ = nullptr;
}

ZelError HostCallback::CreateInstance(const ZelID& classId, const ZelID& interfaceId, void** out) {
    *out = nullptr;
    if (session_ == nullptr) return ZelError::kWrongState;
    return ZelCreateInstance(*session_, classId, interfaceId, out);
}

IZelCache* HostCallback::GetCache() {
    if (session_ == nullptr) return nullptr;
    session_->registry().AddRef();
    return &session_->registry();
}

intptr_t HostCallback::ClearOnError(intptr_t status, void** out) {
    if (status != 0 && out != nullptr) *out = nullptr;
    return status;
}

}  // namespace player
