/*
 * Finds the viewer, image and sound services once and holds them for the rest of the plug-in,
 * which reads them through FileServices. Interrogate fills the shared record and Terminate empties
 * it, so outside that span the references are null.
 */
#include "modlets/viewer/framework/viewer_file.h"
#include "zel/viewer_entry.h"

namespace {

SharedServices services;
ZelRef<IZelMMInterrogator> interrogated;  // keeps the file loaded while it holds the services

class Interrogator final : public ZelInterface<Interrogator, IZelMMInterrogator, ZelNoData> {
 public:
    using ZelInterface::ZelInterface;
    void Interrogate() override {
        interrogated = ZelRef<IZelMMInterrogator>::Share(this);
        const ZelRef<IZelCache> registry(host().GetCache());
        if (!registry || services.viewer) return;
        // Collected in a local first, so that a failure at any step, Startup included, leaves the
        // shared record all null.
        SharedServices found;
        found.viewer = ZelSavedViewerServices(*registry);
        if (found.viewer && found.viewer->GetImageInterface(found.images.Out()) == ZelError::kOk &&
            found.viewer->GetSoundInterface(found.sounds.Out()) == ZelError::kOk &&
            found.viewer->Startup() == ZelError::kOk)
            services = std::move(found);
    }
};

class Terminator final : public ZelInterface<Terminator, IZelMMTerminator, ZelNoData> {
 public:
    using ZelInterface::ZelInterface;
    void Terminate() override {
        // Shutdown needs the viewer services, so it comes before they are released. The reference
        // that keeps the file loaded goes last.
        if (services.viewer) (void)services.viewer->Shutdown();
        services = {};
        interrogated = {};
    }
};

void Describe(RegistryWriter& registry) {
    registry.Entry(kViewerFile.common, IZelMMInterrogator::kId)
        .Entry(kViewerFile.common, IZelMMTerminator::kId);
}

}  // namespace

const SharedServices& FileServices() { return services; }

ZelClass ViewerCommonClass() {
    return ZelMakeClass<ZelNoData, ModletRegister<Describe>, Interrogator, Terminator>(kViewerFile.common, 1);
}
