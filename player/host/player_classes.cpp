#include "player/host/player_classes.h"

#include "zel/assets.h"
#include "zel/graphics.h"
#include "zel/network.h"
#include "zel/services.h"
#include "zel/stream.h"

namespace player {
namespace {

// Classes that come with later rooms: listed, without an interface to offer.
struct NothingYet {
    explicit NothingYet(ZelInstanceHeader&) {}
};

template <typename... Interfaces>
ZelClass Later(const ZelID& id) {
    return ZelMakeClass<NothingYet, ZelNotYet<Interfaces>...>(id, 1);
}

std::span<const ZelClass> Classes() {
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

}  // namespace

const EntryPoints& PlayerEntryPoints() {
    static constexpr EntryPoints kEntryPoints = {
        .getClassObject = [](const ZelID&, const ZelID&, void**) { return ZelError::kNoClass; },
        .getInterface =
            [](ZelInstanceHeader* instance, const ZelID& classId, const ZelID& interfaceId, void** out) {
                return ZelGetInterface(Classes(), instance, classId, interfaceId, out);
            },
        .getClassForm =
            [](const ZelID& classId, int32_t* size, ZelCreateProcedure* create,
               ZelDestroyProcedure* destroy) {
                return ZelGetClassForm(Classes(), classId, size, create, destroy);
            },
        .canUnloadNow = ZelCanUnloadNow,
        .getClassInfo =
            [](IZelHostAllocator* allocator, ModletGetClassInfoRec** list) {
                return ZelGetClassInfo(Classes(), allocator, list);
            },
    };
    return kEntryPoints;
}

}  // namespace player
