/*
 * Lists the classes that the player offers from within itself, in two groups with an entry point
 * each: one for the player's services and streams, one for the data services and files. Some have
 * their implementation here, others are placeholders that know their interfaces by name.
 */
#include "player/host/services/player_classes.h"

#include "zel/assets.h"
#include "zel/graphics.h"
#include "zel/network.h"
#include "zel/services.h"
#include "zel/stream.h"

namespace player {
namespace {

// Classes that come with later rooms: listed, without an interface to offer.
template <typename... Interfaces>
ZelClass Later(const ZelID& id) {
    // One ZelNotYet for each interface named, so a class is declared by its identifier and
    // interface types alone.
    return ZelMakeClass<ZelNoData, ZelNotYet<Interfaces>...>(id, 1);
}

std::span<const ZelClass> PlayerClasses() {
    // Static because the span returned refers to the array, which must outlive the call.
    static const ZelClass classes[] = {
        PlayerServicesClass(),
        Later<IZelMMAssetCallbackOld, IZelMMAssetCallback, IZelAssetCallbackInit, IZelAssetIcon,
              IZelAssetFile>(kZelAssetCallback),
        Later<IZelMMSpriteCallback, IZelSpriteEvents>(kZelSpriteCallback),
        Later<IZelPiece>(kZelPieceObject),
        Later<IZelMMGC, IZelMMGCInit>(kZelGraphicsContext),
        HandleStreamClass(),
        CallbackStreamClass(),
        Later<IZelStream, IZelUrlStream, IZelNetSink, IZelStreamControl>(kZelInternetStream),
        Later<IZelMMChangeCollector, IZelChangeCollectorInit>(kZelChangeCollector),
        Later<IZelNetSink, IZelNetStatus>(kZelNetStatus),
    };
    return classes;
}

std::span<const ZelClass> DataClasses() {
    static const ZelClass classes[] = {DataServicesClass(), FileObjectClass()};
    return classes;
}

}  // namespace

const EntryPoints& PlayerEntryPoints() { return kBuiltInEntryPoints<PlayerClasses>; }
const EntryPoints& DataEntryPoints() { return kBuiltInEntryPoints<DataClasses>; }

}  // namespace player
