// The player's own classes. They are listed, created and queried like those of a plug-in file: the session
// gets the same five functions. A class lives in the file that holds its code; player_classes.cpp lists them
// all, in an order that plug-ins may know.
#pragma once

#include "player/host/registry/modlet_library.h"
#include "zel/implement.h"

namespace player {

// What a library of the player's own answers from its class table.
template <std::span<const ZelClass> (*classes)()>
constexpr EntryPoints kBuiltInEntryPoints = {
    .getClassObject = [](const ZelID&, const ZelID&, void**) { return ZelError::kNoClass; },
    .getInterface =
        [](ZelInstanceHeader* instance, const ZelID& classId, const ZelID& interfaceId, void** out) {
            return ZelGetInterface(classes(), instance, classId, interfaceId, out);
        },
    .getClassForm =
        [](const ZelID& classId, int32_t* size, ZelCreateProcedure* create, ZelDestroyProcedure* destroy) {
            return ZelGetClassForm(classes(), classId, size, create, destroy);
        },
    .canUnloadNow = ZelCanUnloadNow,
    .getClassInfo = [](IZelHostAllocator* allocator,
                       ModletGetClassInfoRec** list) { return ZelGetClassInfo(classes(), allocator, list); },
};

const EntryPoints& PlayerEntryPoints();

// Classes without which no medium ever loads: the data services, the file object and the internet session. They
// are not among the player's listed ones, so they come as a library beside it.
const EntryPoints& DataEntryPoints();

ZelClass PlayerServicesClass();   // player_services.cpp
ZelClass AssetCallbackClass();    // asset_callbacks.cpp
ZelClass SpriteCallbackClass();   // asset_callbacks.cpp
ZelClass PieceObjectClass();      // piece_object.cpp
ZelClass GraphicsContextClass();  // graphics_context.cpp
ZelClass ChangeCollectorClass();  // change_collector.cpp
ZelClass HandleStreamClass();     // handle_stream.cpp
ZelClass CallbackStreamClass();   // callback_stream.cpp
ZelClass DataServicesClass();     // data_services.cpp
ZelClass InternetStreamClass();   // internet_stream.cpp
ZelClass NetStatusClass();        // net_status.cpp
ZelClass NetSessionClass();       // net_session.cpp

}  // namespace player
