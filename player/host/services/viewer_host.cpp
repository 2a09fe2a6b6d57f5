#include "player/host/services/viewer_host.h"

#include "player/host/registry/instance.h"
#include "player/host/registry/session.h"
#include "zel/viewer_entry.h"

namespace player {
namespace {

ZelRef<IZelViewerServices> services;

}  // namespace

ZelError ViewerServicesStart(ZelSession& session) {
    ZelRef<IZelViewerServices> found = ZelSavedViewerServices(session.registry());
    if (!found) {
        const ZelError error =
            ZelCreateInstance(session, kZelViewerServices, IZelViewerServices::kId, found.OutAny());
        if (error != ZelError::kOk) return error == ZelError::kNoClass ? ZelError::kOk : error;
    }
    (void)found->Startup();
    services = std::move(found);
    return ZelError::kOk;
}

void ViewerServicesStop() {
    if (services) (void)services->Shutdown();
    services = {};
}

IZelViewerServices* ViewerServices() { return services.get(); }

}  // namespace player
