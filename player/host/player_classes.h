// The player's own classes. They are listed, created and queried like those of a plug-in file: the session gets
// the same five functions. A class lives in the file that holds its code; player_classes.cpp lists them all, in
// an order that plug-ins may know.
#pragma once

#include "player/host/modlet_library.h"
#include "zel/implement.h"

namespace player {

const EntryPoints& PlayerEntryPoints();

ZelClass PlayerServicesClass();  // player_services.cpp
ZelClass HandleStreamClass();    // handle_stream.cpp
ZelClass CallbackStreamClass();  // callback_stream.cpp

}  // namespace player
