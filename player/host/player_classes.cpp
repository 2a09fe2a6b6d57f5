#include "player/host/registry/player_classes.h"

#include "modlets/common/file_class.h"

namespace player {
namespace {

std::span<const ZelClass> PlayerClasses() {
    static const ZelClass classes[] = {
        PlayerServicesClass(),  AssetCallbackClass(), SpriteCallbackClass(), PieceObjectClass(),
        GraphicsContextClass(), HandleStreamClass(),  CallbackStreamClass(), InternetStreamClass(),
        ChangeCollectorClass(), NetStatusClass(),
    };
    return classes;
}

std::span<const ZelClass> DataClasses() {
    static const ZelClass classes[] = {DataServicesClass(), PlayerFileClass(), NetSessionClass()};
    return classes;
}

}  // namespace

const EntryPoints& PlayerEntryPoints() { return kBuiltInEntryPoints<PlayerClasses>; }
const EntryPoints& DataEntryPoints() { return kBuiltInEntryPoints<DataClasses>; }

}  // namespace player
