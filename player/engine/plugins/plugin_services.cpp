/*
 * Connects the plug-in host to the running piece by filling its service hooks, then starts this
 * folder's other parts. A watch on an icon's value becomes a trigger of kind kPluginObject, and
 * the handler for that kind passes the value on to the icon's asset. The state of script plug-ins
 * is saved and restored along with the variables store.
 */
#include "player/engine/plugins/plugin_services.h"

#include "player/engine/playing/sound_channel.h"
#include "player/engine/plugins/modlet_events.h"
#include "player/engine/plugins/sprite_functions.h"
#include "player/engine/plugins/tracking.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/idle.h"
#include "player/engine/walk/script_host.h"
#include "player/host/assets/external_assets.h"
#include "player/host/scripting/script_modlets.h"
#include "player/host/services/player_services.h"
#include "player/host/services/zel_values.h"
#include "player/store/icons/icon_items.h"

namespace player {
namespace {

// Triggers name the icon, never the asset, which they may outlive.
void WatchIconValue(NodeId icon, uint16_t property, const ScriptValue* value) {
    // The first value is set only once the trigger is attached; with a null `value` the trigger is
    // attached and nothing is set here.
    if (AttachIconTrigger(TriggerKind::kPluginObject, icon, property) && value != nullptr)
        SetTriggerValue(icon, property, *value);
}

void ModletObjectTriggerHandler(NodeId icon, uint16_t property, const ScriptValue& value, uint32_t) {
    ModletAssetPtr asset = LookupAsset(icon);
    ArgumentCells cell(1);
    // The asset counts its expressions from 1, so kFirstModletExpression arrives as 1 and the next
    // property as 2. A value that cannot be converted is dropped without a call.
    if (asset && ZelValueFromVar(value, cell[0]) == ZelError::kOk)
        (void)asset->asset().Notify(property - kFirstModletExpression + 1, cell.data());
}

}  // namespace

void StartPluginServices() {
    ServiceHooks().stopSound = StopSound;
    ServiceHooks().createVariable = [](NodeId icon, std::string_view name) {
        return RunVariables().CreateRuntimeVariable(icon, name);
    };
    const auto save = [](Bytes& block) {
        block = ScriptModletSaveState();
        return true;
    };
    RunVariables().SetPluginState(VariablesStore::kPluginHandlers, {save, ScriptModletRestoreState});
    ServiceHooks().wake = KickIdleTimer;
    ServiceHooks().watchIconValue = WatchIconValue;
    ServiceHooks().forgetIconValue = [](NodeId icon, uint16_t property) {
        RescanTriggersWith(property, icon);
    };
    SetTriggerHandler(TriggerKind::kPluginObject, ModletObjectTriggerHandler);

    StartModletEvents();
    StartSpriteFunctions();
    StartTracking();
}

}  // namespace player
