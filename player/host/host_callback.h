// What every instance of a plug-in has in its header: the way to make other instances, to the registry and to the
// player's services. Those are interfaces of one object of the player's class, which the session makes once the
// classes of all files are known.
#pragma once

#include "zel/modlet.h"

namespace player {

class ZelSession;

class HostCallback final : public IZelHostCallback {
 public:
    explicit HostCallback(ZelSession& session) : session_(&session) {}

    ZelError QueryInterface(const ZelID& id, void** out) override;
    uint32_t AddRef() override { return ++references_; }
    uint32_t Release() override;
    ZelError CreateInstance(const ZelID& classId, const ZelID& interfaceId, void** out) override;
    IZelCache* GetCache() override;
    intptr_t ClearOnError(intptr_t status, void** out) override;
    void Reserved6(intptr_t, void*) override {}

    void SetPlayer(ZelRef<IUnknown> services) { player_ = std::move(services); }
    void LeaveSession();  // for those who keep it longer: nothing is offered any more

 private:
    ~HostCallback() = default;

    ZelSession* session_;
    ZelRef<IUnknown> player_;
    uint32_t references_ = 1;
};

}  // namespace player
