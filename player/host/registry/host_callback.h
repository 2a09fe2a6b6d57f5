// What every instance of a plug-in has in its header: the way to make other instances, to the registry and to
// the player's services. Those are interfaces of one object of the player's class, which the session makes
// once the classes of all files are known.
#pragma once

#include "player/host/runtime/plain_object.h"
#include "zel/modlet.h"

namespace player {

class ZelSession;

class HostCallback final : public PlainObject<IZelHostCallback> {
 public:
    explicit HostCallback(ZelSession& session) : session_(&session) {}

    ZelError QueryInterface(const ZelID& id, void** out) override;
    ZelError CreateInstance(const ZelID& classId, const ZelID& interfaceId, void** out) override;
    IZelCache* GetCache() override;
    intptr_t ClearOnError(intptr_t status, void** out) override;
    void Reserved6(intptr_t, void*) override {}

    void SetPlayer(ZelRef<IUnknown> services) { player_ = std::move(services); }
    void LeaveSession();  // for those who keep it longer: nothing is offered any more

 private:
    ZelSession* session_;
    ZelRef<IUnknown> player_;
};

}  // namespace player
