/*
 * Starts and stops the plug-in host. The session opens first, because the script modlets and the
 * viewer services are handed it, and both are stopped before it closes.
 */
#include "player/host/host.h"

#include "player/display/drawing/piece_palette.h"
#include "player/host/assets/external_assets.h"
#include "player/host/registry/session.h"
#include "player/host/scripting/script_modlets.h"
#include "player/host/services/modlet_transitions.h"
#include "player/host/services/notifications.h"
#include "player/host/services/viewer_host.h"
#include "player/host/services/zel_values.h"

namespace player {

void ZelSessionInit() {
    OpenPlayerSession();
    StartZelValues();
    StartAssetTypes();
    SetPaletteListener([] { (void)ZelBroadcastNotification(kZelNotifyPalette); });
    RegisterModletTransitions();
    ScriptModletHostInit(*ZelGetSession());
    (void)ViewerServicesStart(*ZelGetSession());  // without them each medium tells that it has no reader
}

void ZelSessionShutdown() {
    ViewerServicesStop();
    ScriptModletHostShutdown();
    StopAssetTypes();
    FreeModletTransitions();
    ZelNotifyReleaseAll();
    ClosePlayerSession();
    // Not a mirror of the start: the values were started after the session opened, yet they stop
    // only once it is closed.
    StopZelValues();
}

}  // namespace player
