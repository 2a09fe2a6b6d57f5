// The class behind the host callback: each service of zel/services.h and zel/values.h is one of its interfaces.
// What they need of the rooms above is handed in here at start-up.
#pragma once

#include <optional>
#include <string_view>

#include "player/host/runtime/memory_handles.h"
#include "player/script/values/value.h"
#include "player/store/records/record_id.h"
#include "zel/values.h"

namespace player {

struct PlayerServices {
    MemoryHandles handles;
};

// What a plug-in sends to the piece, as it has come.
struct ModletEvent {
    int32_t name = 0;            // a symbol
    IUnknown* sender = nullptr;  // may be null, or no IZelEventSource
    int32_t count = 0;
    const ZelMMValue* arguments = nullptr;
    std::optional<int32_t> replyRefcon = {};  // it wants a reply
    NodeId icon = 0;                          // of a sprite
};

struct PlayerServiceHooks {
    void (*stopSound)() = [] {};
    uint16_t (*createVariable)(NodeId icon, std::string_view name) = nullptr;  // its id; 0: none
    void (*wake)() = [] {};  // the loop that sleeps must work out anew for how long
    ZelError (*postEvent)(const ModletEvent& event) = [](const ModletEvent&) { return ZelError::kOk; };
    // An asset wants to hear when an expression of its icon no longer gives `value`, or what it gives now.
    void (*watchIconValue)(NodeId icon, uint16_t property, const ScriptValue* value) = nullptr;
    void (*forgetIconValue)(NodeId icon, uint16_t property) = nullptr;
};
PlayerServiceHooks& ServiceHooks();

bool PieceIsRunning();

}  // namespace player
