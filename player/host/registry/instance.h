// Making instances of classes, the player's and those of plug-in files. What a creation hands out is an
// interface; the instance itself lives as long as any interface of it.
#pragma once

#include "zel/modlet.h"

namespace player {

class ModletLibrary;
class ZelSession;

// Of a registered class: kNoClass when nobody offers it, kWrongState before all plug-in files are known. A
// failure leaves nothing behind, and `out` null.
ZelError ZelCreateInstance(ZelSession& session, const ZelID& classId, const ZelID& interfaceId, void** out);

template <typename Interface>
ZelRef<Interface> ZelCreate(ZelSession& session, const ZelID& classId) {
    ZelRef<Interface> made;
    (void)ZelCreateInstance(session, classId, Interface::kId, made.OutAny());
    return made;
}

}  // namespace player
