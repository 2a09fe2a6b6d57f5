// What the viewer plug-ins share. Each file has a viewer class of its own, which loads one medium and draws or plays
// it (viewer_parts.h), and the three classes below, which make an asset with sprites of it. A file names them:
//
//     constexpr ViewerFile kViewerFile = {...};
//     MODLET_FILE(ViewerCommonClass(), ViewerAssetClass(), ZelMakeClass<...>(kViewerFile.viewer, 1),
//                 ViewerActorClass())
#pragma once

#include "modlets/framework/modlet.h"
#include "zel/viewers.h"

struct ViewerFile {
    ZelID common, asset, viewer, actor;  // the classes
    const char* name;                    // as a viewer receptor is told it

    // The one format that the file shows. Without a name the asset registers nothing.
    struct Format {
        const char* name = nullptr;
        const char* format = nullptr;
        const char* fileTypes = nullptr;
        const char* extensions = nullptr;
    } shows = {};
};
extern const ViewerFile kViewerFile;  // defined by each file

ZelClass ViewerCommonClass();  // finds the viewer services when the player starts, and lets go when it ends
ZelClass ViewerAssetClass();   // owns a viewer; also a reader, which delivers itself
ZelClass ViewerActorClass();   // one for each sprite of an asset

// All there, or all null.
struct SharedServices {
    ZelRef<IZelViewerServices> viewer;
    ZelRef<IZelImageServices> images;
    ZelRef<IZelSoundServices> sounds;
};
const SharedServices& FileServices();

// What a sprite actor is told by Notify. The last three reach it through the player's list of an asset's sprites.
enum ActorNotice : int32_t {
    kHereIsAsset = 1,
    kHereIsViewer = 2,
    kMediaWillChange = 3,
    kMediaHasChanged = 4,
    kNewPlayRate = 5,  // points to an int32_t
};
