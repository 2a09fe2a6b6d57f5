// The plug-in file Palvesk: one registry entry for each transition of the catalog. An asset only remembers which one it
// stands for, and tells its actors.
#include "modlets/framework/asset.h"
#include "modlets/framework/modlet.h"
#include "modlets/transitions/actor.h"
#include "modlets/transitions/catalog.h"

using namespace transitions;

namespace {

constexpr ZelID kRegisterClass = "95BA6D60-4F4E-11CF-8150-00AA005F3C08";
constexpr ZelID kAssetClass = "8FBCEB40-4F4E-11CF-8150-00AA005F3C08";
constexpr char kKeyTransId[] = "transID";

void Describe(RegistryWriter& registry) {
    const auto number = [&](const char* key, int32_t value) {
        registry.Put(key, ZelDictType::kLong, &value, sizeof value);
    };
    const auto bits = [&](const char* key, uint32_t value) {
        registry.Put(key, ZelDictType::kRaw, &value, sizeof value);
    };
    // Numbers follow the order of kCatalog: the increment comes before the value is stored, so the
    // first row gets 1 and the third 3. A row put in the middle therefore renumbers those behind
    // it. No row gets 0, which is what AssetData starts with.
    int32_t transId = 0;
    for (const Transition& transition : kCatalog) {
        registry.Entry(kAssetClass, IZelMMXAsset::kId);
        number(kZelKeyActorType, kZelTransitionActorType);
        bits(kZelKeyAssetCaps, 0);
        bits("transitionCaps", kTakesArea | transition.takes);
        registry.Text(kZelKeySymbolString, transition.symbol)
            .Text("displayNameString", transition.title)
            .Text("displayCategoryString", transition.category);
        // A default for chunk or duration goes into the entry only if the transition takes that
        // option. The area default needs no such test, since kTakesArea is set for each transition
        // above.
        if ((transition.takes & kTakesChunk) != 0)
            number("transitionDefaultChunkSize", transition.usualChunk);
        if ((transition.takes & kTakesDuration) != 0) number("transitionDefaultDuration", kUsualDuration);
        number("transitionDefaultArea", 1);
        number(kKeyTransId, ++transId);
    }
}

struct AssetData {
    int32_t transId = 0;
};

class AssetInit final : public ZelInterface<AssetInit, IZelInitFromDict, AssetData> {
 public:
    using ZelInterface::ZelInterface;
    ZelError InitFromDict(IZelDict* entry) override {
        if (entry == nullptr) return ZelError::kBadArgument;
        // The key is the one that Describe wrote, with the same type and size. If Get fails, its
        // error becomes the result.
        return entry->Get(ZelDictType::kLong, &data().transId, sizeof(int32_t), kKeyTransId);
    }
};

class Asset final : public ModletAsset<Asset, AssetData> {
 public:
    using ModletAsset::ModletAsset;
    // The actor is told the address of the number in this asset's data, as a void pointer, so both
    // sides have to agree on int32_t. A failed creation returns before out is written.
    ZelError NewXActor(void** out) override {
        ZelRef<IZelMMTransitionActor> actor;
        const ZelError error = ModletCreate(host(), kActorClass, actor);
        if (error != ZelError::kOk) return error;
        (void)actor->Notify(kNotifyTransId, &data().transId);
        *out = actor.Detach();
        return ZelError::kOk;
    }
};

}  // namespace

MODLET_FILE(ZelMakeClass<ZelNoData, ModletRegister<Describe>>(kRegisterClass, 1),
            ZelMakeClass<AssetData, AssetInit, Asset>(kAssetClass, 1), ActorClass())
