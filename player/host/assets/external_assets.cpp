/*
 * Makes one asset per icon from the plug-in class registered under the icon's type, and moves its
 * properties and media between plug-in and store. StartAssetTypes must run first, since
 * FindOrCreateAsset looks the type up in the list it fills. Open then attaches the plug-in object
 * and either reads its stored properties or lets it build new content, which is saved at once.
 * Media come later, when the base class calls ReadMedia, which first makes room by purging.
 * MediaStateChanged records the size and age that the purge goes by.
 */
#include "player/host/assets/external_assets.h"

#include <algorithm>
#include <map>

#include "player/core/mem_block.h"
#include "player/host/network/internet_stream.h"
#include "player/host/registry/instance.h"
#include "player/host/registry/object_state.h"
#include "player/host/registry/session.h"
#include "player/host/runtime/error_map.h"
#include "player/script/language/host.h"
#include "player/script/language/variable_rows.h"
#include "player/script/values/symbols.h"
#include "player/store/files/file_layer.h"
#include "player/store/icons/icon_file_spec.h"
#include "player/store/icons/node_record.h"
#include "player/store/pieces/piece_file.h"
#include "player/store/records/record_store.h"
#include "player/store/records/record_types.h"
#include "zel/file.h"

namespace player {
namespace {

constexpr int32_t kNewContentFlags = 2;
// 1 MiB, asked for before media are read, whatever their real size.
constexpr int32_t kRoomForMedia = 0x100000;

struct AssetType {
    std::string name;
    ZelRef<RegistryEntry> entry;
    std::string path;
};
std::vector<AssetType> types;

// The pointer leads into the vector and holds until the list of types is changed.
const AssetType* FindType(Symbol symbol) {
    const auto found =
        std::ranges::find(types, symbol, [](const AssetType& type) { return SymbolId(type.name); });
    return found == types.end() ? nullptr : &*found;
}

// Called for the entries of the registry's folders. Those that are not sprite assets are passed
// over with kOk.
ZelError AddType(IZelDict*, const char* path, uint32_t, uint32_t, int32_t, IZelDict*, IZelDict* dictionary,
                 const ZelID*, const ZelID* interfaceId, void*) {
    constexpr size_t kLongestName = 31;
    auto* const entry = static_cast<RegistryEntry*>(dictionary);
    if (*interfaceId != IZelMMXAsset::kId || entry->GetLong(kZelKeyActorType) != kZelSpriteActorType)
        return ZelError::kOk;
    std::string name = entry->GetText(kZelKeySymbolString);
    // The first plug-in to register a symbol keeps it; later ones with the same symbol are
    // ignored, as are empty names and those over 31 characters.
    if (!name.empty() && name.size() <= kLongestName && FindType(SymbolId(name)) == nullptr)
        types.push_back({std::move(name), ZelRef<RegistryEntry>::Share(entry), path});
    return ZelError::kOk;
}

// With 600 KiB free and 1 MiB wanted, a round asks for the missing 424 KiB. The loop also ends
// when a purge frees nothing, as when the remaining media are shown or changed; it would otherwise
// run forever.
void EnsureFreeMemory(int32_t bytes) {
    while (AssetMemoryInUse() > 0 && MemFreeSpace() < bytes && PurgeAssets(bytes - MemFreeSpace()) > 0)
        continue;
}

// Not yet opened. kNotFound when the icon names none, or it is nowhere on the search path.
ZelError LinkedFileStream(NodeId icon, ZelRef<IZelStream>& out) {
    std::optional<FileSpec> file = IconFileSpec(icon).Resolve();
    if (!file) return ZelError::kNotFound;
    // An internet address is not looked for on the search path.
    if (file->kind() == FileSpec::Kind::kInternet) return NewUrlStream(file->Path(), out);
    ResolveFileSpecRelative(*file);
    file = LocateFileOnSearchPath(*file);
    if (!file) return ZelError::kNotFound;
    const auto object = ZelCreate<IZelFileObject>(*ZelGetSession(), kZelFileObject);
    if (!object) return ZelError::kNoClass;
    const ZelError error = object->SetSysSpec(GetFileSpecFullPath(*file).c_str(), 0);
    return error != ZelError::kOk ? error : object->GetStream(0, out.Out());
}

class ExternalAsset final : public ModletAssetRef {
 public:
    explicit ExternalAsset(NodeId icon) : icon_(icon) {}
    NodeId icon() const override { return icon_; }

    ZelError Open(RegistryEntry& entry) {
        ZelRef<IZelMMXAsset> made;
        ZelError error = ZelGetRegistry()->CreateFromEntry(&entry, &IZelMMXAsset::kId, made.OutAny());
        if (error != ZelError::kOk) return error;
        int32_t assetCaps = 0;
        // A class registered without caps is taken to have none.
        if (entry.Get(ZelDictType::kRaw, &assetCaps, sizeof(assetCaps), kZelKeyAssetCaps) != ZelError::kOk)
            assetCaps = 0;
        // The callback must be in place before properties are read or content is made, since the
        // plug-in may use it during either.
        error = Attach(std::move(made), assetCaps);
        if (error != ZelError::kOk) return error;
        // The setting tells whether an earlier PrepareNewContent managed to save the asset.
        return Setting(icon_, kSpriteIsSetUp) ? ReadProperties() : PrepareNewContent();
    }

    // Changed media exist in memory alone and would be lost, so they are kept until they have been
    // saved.
    bool MayBePurged() const { return !hasSprites() && mediaLoaded_ && (dirty_ & kMediaChanged) == 0; }
    uint64_t touched() const { return touched_; }
    int32_t memSize() const { return memSize_; }

 private:
    using Asset = IZelMMXAsset;

    ZelError PrepareNewContent() {
        InvalidateBounds();
        ZelError error = asset().PrepareNewContent(kNewContentFlags);
        if (error != ZelError::kOk) return error;
        // The plug-in now holds the media itself. Without this mark LoadMedia would try to read
        // them, and without kMediaChanged a purge could drop them before they are saved.
        mediaLoaded_ = true;
        dirty_ = kMediaChanged;
        error = SaveProperties();
        if (error == ZelError::kOk) error = SaveMedia();
        // A packaged file has no room for another record: the asset then keeps its media for good.
        const bool isSaved = error == ZelError::kOk;
        if (!isSaved && error != ZelError::kTooManyRecords) return error;
        if (isSaved) dirty_ = 0;
        MediaStateChanged();
        // Stays off when there was no room, so that the next Open makes the content anew instead
        // of reading properties with no media behind them.
        SetSetting(icon_, kSpriteIsSetUp, isSaved);
        return ZelError::kOk;
    }

    // A size of 0 is a success that leaves the bytes empty, and the plug-in is not asked to write.
    ZelError StreamOut(ZelError (Asset::*getSize)(int32_t*), ZelError (Asset::*write)(IZelStream*),
                       Bytes& bytes) {
        int32_t size = 0;
        const ZelError error = (asset().*getSize)(&size);
        if (error != ZelError::kOk || size == 0) return error;
        return CollectWritten(
            *ZelGetSession(), [&](IZelStream* stream) { return (asset().*write)(stream); }, bytes);
    }
    // With nothing stored the plug-in is not called and keeps its own defaults.
    ZelError StreamIn(ZelError (Asset::*read)(IZelStream*), std::span<const uint8_t> bytes) {
        if (bytes.empty()) return ZelError::kOk;
        ZelRef<IZelStream> stream;
        const ZelError error = OpenStreamOfCopy(*ZelGetSession(), bytes, stream);
        return error == ZelError::kOk ? (asset().*read)(stream.get()) : error;
    }

    ZelError SaveProperties() {
        Bytes bytes;
        const ZelError error = StreamOut(&Asset::GetStreamOutPropsSize, &Asset::StreamOutProps, bytes);
        if (error != ZelError::kOk) return error;
        if (bytes.size() > kItemLengthLimit) return ZelError::kTooLarge;
        return ZelErrorFromPlayer(WorldSetNodeItemData(icon_, kAssetPropertiesItem, bytes));
    }
    ZelError ReadProperties() {
        return StreamIn(&Asset::StreamInProps, WorldGetNodeItemPtr(icon_, kAssetPropertiesItem));
    }

    RecordId MediaRecord() const { return NodeGetLinkedNode(icon_); }
    // Empty media write no record, and one that is already there stays.
    ZelError SaveMedia() {
        Bytes bytes;
        const ZelError error = StreamOut(&Asset::GetStreamOutMediaSize, &Asset::StreamOutMedia, bytes);
        if (error != ZelError::kOk || bytes.empty()) return error;
        RecordRef record = {true, kAssetMediaRecord, MediaRecord()};
        // An icon with no media record gets a new one in its own file; otherwise the old record is
        // overwritten.
        if (record.id == 0) record.id = MakeId(SlotOf(icon_), kNewRecordNumber);
        const ErrorCode stored = StoreRecordByRef(record, std::move(bytes));
        // The link is set after the record has been stored, so it does not point to one that
        // failed. It holds the low 16 bits of the id.
        if (stored == ErrorCode::kOk) SetSetting(icon_, kSameFileLink, static_cast<uint16_t>(record.id));
        return ZelErrorFromPlayer(stored);
    }
    ZelError ReadMedia() override {
        EnsureFreeMemory(kRoomForMedia);
        // A linked file goes before the icon's own record, unless the caps say that the plug-in
        // ignores it. If reading it fails, the record is not tried instead.
        if ((caps & kIgnoresLinkedFile) == 0 && IconFileSpec(icon_).Resolve()) return ReadLinkedFile();
        // No record is no error: the asset simply has no stored media.
        if (MediaRecord() == 0) return ZelError::kOk;
        const RecordPtr record = LoadRecord(MediaRecord());
        return record ? StreamIn(&Asset::StreamInMedia, record->bytes) : ZelError::kRecordUnreadable;
    }
    ZelError ReadLinkedFile() {
        ZelRef<IZelStream> stream;
        ZelError error = LinkedFileStream(icon_, stream);
        if (error == ZelError::kOk) error = stream->Open(ZelStreamMode::kRead, ZelStreamAccess::kSeekable);
        return error == ZelError::kOk ? asset().StreamInMedia(stream.get()) : error;
    }

    void MediaStateChanged() override {
        static uint64_t touches = 0;
        // A running count shared by all assets, not a time, so no two assets have the same age.
        touched_ = ++touches;
        int32_t size = 0;
        memSize_ = asset().GetInMemMediaSize(&size) == ZelError::kOk ? std::max(size, 0) : 0;
    }

    const NodeId icon_;
    uint64_t touched_ = 0;
    int32_t memSize_ = 0;
};

// Ordered by icon, which gives AllAssets its order.
std::map<NodeId, std::shared_ptr<ExternalAsset>> assets;

}  // namespace

ZelError FindOrCreateAsset(NodeId icon, ModletAssetPtr& out) {
    out = LookupAsset(icon);
    if (out) return ZelError::kOk;
    if (WorldGetNodeItemPtr(icon, kAssetTypeItem).empty()) return ZelError::kWrongState;
    const Symbol symbol = SymbolId(AssetTypeOf(icon), true);
    if (symbol.id == 0) return ZelError::kNoMemory;
    const AssetType* const type = FindType(symbol);
    if (type == nullptr) return ZelError::kNoAssetType;

    // In the table from the start, so that a script that the plug-in runs meanwhile does not make a second one.
    const auto asset = assets[icon] = std::make_shared<ExternalAsset>(icon);
    const ZelError error = asset->Open(*type->entry);
    if (error == ZelError::kOk) {
        out = asset;
    } else {
        // Removed again, so that the next request makes a fresh attempt.
        assets.erase(icon);
    }
    return error;
}

ModletAssetPtr LookupAsset(NodeId icon) {
    const auto found = assets.find(icon);
    return found == assets.end() ? nullptr : found->second;
}

std::vector<ModletAssetPtr> AllAssets() {
    std::vector<ModletAssetPtr> all;
    for (const auto& [icon, asset] : assets) all.push_back(asset);
    return all;
}

void RemoveAsset(NodeId icon) {
    const auto found = assets.find(icon);
    // The entry is taken out first and destroyed at the end of the statement. A plug-in that calls
    // back while its asset ends therefore finds it no longer in the table.
    if (found != assets.end() && !found->second->hasSprites()) (void)assets.extract(found);
}

// As in RemoveAsset, the table is already empty when the assets end.
void FreeAssetTable() { std::exchange(assets, {}); }

std::string AssetTypeOf(NodeId icon) {
    return ItemGetString(WorldNodeDataPtr(icon), kAssetTypeItem, kItemLengthLimit);
}

int64_t AssetMemoryInUse() {
    int64_t total = 0;
    for (const auto& [icon, asset] : assets) total += asset->memSize();
    return total;
}

// Unloads the longest unused first until enough is freed: asked for 1000 with media of 600, 500
// and 300, it unloads two and returns 1100. The list holds the assets, since plug-in code runs
// during the loop.
int64_t PurgeAssets(int64_t bytes) {
    std::vector<std::shared_ptr<ExternalAsset>> byAge;
    for (const auto& [icon, asset] : assets) byAge.push_back(asset);
    std::ranges::sort(byAge, {}, &ExternalAsset::touched);
    int64_t freed = 0;
    for (const auto& asset : byAge) {
        if (freed >= bytes) break;
        if (!asset->MayBePurged()) continue;
        // Counted before unloading, which resets the size. At least 1, so that an asset reporting
        // no size still counts as progress for EnsureFreeMemory.
        freed += std::max(asset->memSize(), 1);
        (void)asset->UnloadMedia();
    }
    return freed;
}

void SetIconFile(NodeId icon, std::string_view path) {
    // Without a place for the icon's file the path is dropped silently.
    if (VariablePlace* const place = GetScriptHost().FindPlace(icon, icon, kFileOfIcon)) place->value = path;
}

void StartAssetTypes() { ZelForEachFolderEntry(AddType, nullptr); }

void StopAssetTypes() {
    FreeAssetTable();
    types.clear();
}

std::string AssetTypesText() {
    std::string text;
    for (const AssetType& type : types) {
        for (const std::string& part : {type.name, type.entry->GetText("displayNameString"), type.path})
            text += (part.empty() ? "???" : part) + "\r    ";
        text += "global\r";
    }
    return text;
}

}  // namespace player
