// How the player and the viewers come by one and the same instance of the viewer services.
#pragma once

#include "zel/registry.h"
#include "zel/viewers.h"

// The instance that their registry entry keeps; empty when no entry gives one.
inline ZelRef<IZelViewerServices> ZelSavedViewerServices(IZelCache& registry) {
    struct Search {
        IZelCache& registry;
        ZelRef<IZelViewerServices> found;
    } search = {registry, {}};
    const auto look = [](IZelDict* entry, const ZelID* classId, const ZelID* interfaceId, void* refcon) {
        Search& own = *static_cast<Search*>(refcon);
        const bool isFound =
            entry != nullptr && classId != nullptr && interfaceId != nullptr &&
            *classId == kZelViewerServices && *interfaceId == IZelViewerServices::kId &&
            own.registry.GetSavedInstance(entry, interfaceId, own.found.OutAny()) == ZelError::kOk;
        return isFound ? kZelStopWalk : ZelError::kOk;
    };
    (void)registry.EnumEntries(look, &search);
    return search.found;
}
