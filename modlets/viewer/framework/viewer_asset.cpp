// The asset. Its medium comes from a file name that is set as a property, or from the data object that it was given
// as a reader; the viewer is made when it is first needed and stays.
#include "modlets/framework/host_services.h"
#include "modlets/framework/reader.h"
#include "modlets/viewer/framework/viewer_file.h"
#include "zel/services.h"

namespace {

constexpr int32_t kNameSize = 256;

// Reader and asset are two interfaces of one object and share this data: the source that the
// reader is given is what StreamInMedia loads later.
struct AssetData : ReaderData, HostServices<IZelHostUtilities> {
    using HostServices::HostServices;

    // An existing viewer is kept together with what it has loaded, so this can be called before
    // each use.
    ZelError NeedViewer(IZelHostCallback& host) {
        return viewer ? ZelError::kOk : ModletCreate(host, kViewerFile.viewer, viewer);
    }

    ZelRef<IZelMMAssetCallback> callback;
    ZelRef<IZelViewer> viewer;
    // True from a successful load until FreeMedia or a failed load. It implies that viewer is set,
    // which FreeMedia relies on.
    bool isLoaded = false;
    std::array<char, kNameSize + 1> fileName = {};
};

class AssetReader final : public ModletStrictReader<AssetReader, AssetData, IZelReceptorViewer> {
 public:
    using ModletStrictReader::ModletStrictReader;

    ZelError CanRead(const ZelStorageMedium&, int32_t) override { return ZelError::kOk; }

    // Nothing is loaded yet, and a viewer that cannot be made shows when it is asked for again.
    ZelError Read(IZelReceptor* receptor, const ZelID& receptorId) override {
        // The cast below is valid for this one receptor type alone, so the id is compared first.
        if (receptor == nullptr || receptorId != IZelReceptorViewer::kId) return ZelError::kBadArgument;
        (void)data().NeedViewer(host());
        // The asset is another interface of this same object. Detach passes the reference on to
        // the receptor instead of releasing it here.
        ZelRef<IZelMMXAsset> asset;
        const ZelError error = QueryInterface(IZelMMXAsset::kId, asset.OutAny());
        if (error != ZelError::kOk) return error;
        return static_cast<IZelReceptorViewer*>(receptor)->SetXAsset(kViewerFile.name, asset.Detach());
    }
};

class Asset final : public ZelInterface<Asset, IZelMMXAsset, AssetData> {
 public:
    using ZelInterface::ZelInterface;

    ZelError GetProp(int32_t symbol, ZelMMValue* out) override {
        // Each name is paired with the field of ZelSoundFormat that answers it, so one loop serves
        // them all and a further int32_t field needs just a row.
        static constexpr std::pair<const char*, int32_t ZelSoundFormat::*> kSoundProperties[] = {
            {"channelCount", &ZelSoundFormat::channels},
            {"sampleRate", &ZelSoundFormat::sampleRate},
            {"sampleSize", &ZelSoundFormat::bitsPerSample},
            {"dataRate", &ZelSoundFormat::bytesPerSecond}};
        // Comes before the test for a viewer, since the name is kept here, even when loading it
        // failed.
        if (Names(symbol, "filename")) return values().StringToValue(data().fileName.data(), out);
        if (!data().viewer) return ZelError::kUnknownProperty;
        IZelViewer& viewer = *data().viewer;
        if (Names(symbol, "size")) return values().IntegerToValue(viewer.GetSize(), out);
        if (Names(symbol, "format")) {
            // Zeroed, and one longer than the limit passed on, which leaves room for the closing
            // zero.
            char name[kNameSize + 1] = {};
            viewer.GetFormatName(name, kNameSize);
            return values().StringToValue(name, out);
        }
        if (Names(symbol, "colorDepth")) {
            const auto image = ZelQuery<IZelImageViewer>(viewer);
            return image ? values().IntegerToValue(image->GetDepth(), out) : ZelError::kNoInterface;
        }
        // A matching name ends the loop with its value or an error. A viewer that cannot play
        // answers kNoInterface, so asking a still picture for sampleRate differs from asking for
        // an unknown name.
        for (const auto& [name, field] : kSoundProperties) {
            if (!Names(symbol, name)) continue;
            const auto player = ZelQuery<IZelPlayerViewer>(viewer);
            ZelSoundFormat format;
            const ZelError error =
                player ? player->GetSoundInfo(&format, sizeof format) : ZelError::kNoInterface;
            return error == ZelError::kOk ? values().IntegerToValue(format.*field, out) : error;
        }
        return ZelError::kUnknownProperty;
    }

    ZelError SetProp(int32_t symbol, const ZelMMValue* value) override {
        // Setting the name loads the file at once, and the result is that of the load. Setting the
        // same name again reads the file anew.
        if (Names(symbol, "filename")) {
            (void)values().ValueGetString(value, data().fileName.data(), kNameSize);
            return LoadFile();
        }
        const bool isRate = Names(symbol, "playRate");
        // Rate and count go to the one viewer that the asset's sprites share, so they are not
        // settings of a single sprite.
        if (!data().viewer || (!isRate && !Names(symbol, "playCount"))) return ZelError::kUnknownProperty;
        const auto player = ZelQuery<IZelPlayerViewer>(*data().viewer);
        if (!player) return ZelError::kNoInterface;
        int32_t number = 0;
        (void)values().ValueGetInteger(value, &number);
        (void)(isRate ? player->SetPlayRate(number) : player->SetPlayCount(number));
        return ZelError::kOk;
    }

    ZelError CallFunction(int32_t, int32_t, const ZelMMValue*, ZelMMValue*) override {
        return ZelError::kNoFunction;
    }
    ZelError SetCallback(IZelMMAssetCallback* callback) override {
        data().callback = ZelRef<IZelMMAssetCallback>::Share(callback);
        return ZelError::kOk;
    }
    ZelError Notify(int32_t, void*) override { return ZelError::kOk; }
    ZelError GetDefaultRect(ZelRect* out) override {
        if (!data().viewer) return ZelError::kOk;
        if (const auto image = ZelQuery<IZelImageViewer>(*data().viewer)) image->GetRect(out);
        return ZelError::kOk;
    }
    ZelError PrepareNewContent(int32_t) override {
        (void)FreeMedia();
        (void)FreeProps();
        return ZelError::kOk;
    }

    // The medium is never stored with the asset.
    ZelError StreamOutMedia(IZelStream*) override { return ZelError::kOk; }
    ZelError StreamInMedia(IZelStream*) override {
        // The stream is ignored; the medium comes from the source. What LoadFile has loaded is not
        // replaced. A missing source is no error, which lets NewXActor make a sprite before a file
        // name is set.
        if (data().isLoaded || !data().viewer || !data().source) return ZelError::kOk;
        return NoteLoad(data().viewer->ReadFromDataObject(data().source.get()));
    }
    ZelError FreeMedia() override {
        // The flag is read and cleared in one step, so a second call does nothing. The viewer
        // itself stays, and StreamInMedia can fill it again from the source.
        if (std::exchange(data().isLoaded, false)) (void)data().viewer->Purge();
        return ZelError::kOk;
    }
    ZelError GetInMemMediaSize(int32_t* size) override { return SizeOf(size); }
    ZelError GetStreamOutMediaSize(int32_t* size) override { return SizeOf(size); }

    ZelError StreamOutProps(IZelStream* stream) override {
        return Forward(&IZelViewer::StreamOutProps, stream);
    }
    ZelError StreamInProps(IZelStream* stream) override {
        return Forward(&IZelViewer::StreamInProps, stream);
    }
    ZelError FreeProps() override { return Forward(&IZelViewer::FreeProps); }
    ZelError GetInMemPropsSize(int32_t* size) override {
        return SizeOf(size, &IZelViewer::GetInMemPropsSize);
    }
    ZelError GetStreamOutPropsSize(int32_t* size) override {
        return SizeOf(size, &IZelViewer::GetStreamOutPropsSize);
    }

    ZelError NewXActor(void** out) override {
        *out = nullptr;
        ZelRef<IZelMMXSpriteActor> actor;
        // The viewer must exist before StreamInMedia, which would otherwise skip the load and
        // still report success. A failed load ends the sequence, so no sprite is made and out
        // stays null.
        ZelError error = data().NeedViewer(host());
        if (error == ZelError::kOk) error = StreamInMedia(nullptr);
        if (error == ZelError::kOk) error = ModletCreate(host(), kViewerFile.actor, actor);
        // The notices below travel as void pointers, which the actor casts back to IZelMMXAsset
        // and IZelViewer. The explicit cast of this matters because an object's bases can lie at
        // different addresses.
        if (error != ZelError::kOk) return error;
        (void)actor->Notify(kHereIsAsset, static_cast<IZelMMXAsset*>(this));
        (void)actor->Notify(kHereIsViewer, data().viewer.get());
        *out = actor.Detach();
        return ZelError::kOk;
    }

    ZelError InvokeMediaEditor(int32_t*) override { return ZelError::kOk; }
    ZelError InvokePropsEditor() override { return Forward(&IZelViewer::InvokePropsEditor); }
    ZelError FinishPropsEditor(int32_t keep, int32_t* changed) override {
        return Forward(&IZelViewer::FinishPropsEditor, keep, changed);
    }
    ZelError InvokeAboutBox() override { return Forward(&IZelViewer::InvokeAboutBox); }
    ZelError ImageStaticThumb(IZelMMGC*, const ZelRect&) override { return ZelError::kOk; }
    ZelError BeginImageAnimThumb(IZelMMGC*, const ZelRect&) override { return ZelError::kOk; }
    ZelError ServiceImageAnimThumb(IZelMMGC*, const ZelRect&) override { return ZelError::kOk; }
    ZelError EndImageAnimThumb(IZelMMGC*, const ZelRect&) override { return ZelError::kOk; }

 private:
    IZelHostUtilities& values() const { return data().Service<IZelHostUtilities>(); }
    // The host turns the name into its number for comparison. A failed lookup counts as no match;
    // otherwise the 0 in named would fit a symbol 0.
    bool Names(int32_t symbol, const char* name) const {
        int32_t named = 0;
        return values().SymbolFromString(name, &named) == ZelError::kOk && named == symbol;
    }

    // Without a viewer nothing is called, and that is reported as success. A caller that needs an
    // answer has to set it beforehand, as SizeOf does with its 0.
    template <typename Operation, typename... Arguments>
    ZelError Forward(Operation operation, Arguments... arguments) {
        return data().viewer ? ((*data().viewer).*operation)(arguments...) : ZelError::kOk;
    }
    ZelError SizeOf(int32_t* size, ZelError (IZelViewer::*ask)(int32_t*) = nullptr) {
        *size = 0;
        return ask == nullptr ? ZelError::kOk : Forward(ask, size);
    }

    // Both ways of loading end here, so the flag follows the last attempt. After a failure it is
    // false, and the next StreamInMedia may try the source again.
    ZelError NoteLoad(ZelError result) {
        data().isLoaded = result == ZelError::kOk;
        return result;
    }
    void TellSprites(ActorNotice notice) {
        if (data().callback) (void)data().callback->SendToListeners(notice, nullptr);
    }
    ZelError LoadFile() {
        // Sprites stop their players before the old medium is purged, and are told to resume only
        // once the new one is in. After a failure the players keep the kToBeResumed mark, and a
        // later successful load by name can start them.
        TellSprites(kMediaWillChange);
        ZelError error = data().NeedViewer(host());
        if (error != ZelError::kOk) return error;
        (void)FreeMedia();
        error = NoteLoad(data().viewer->ReadFromFile(data().fileName.data()));
        if (error == ZelError::kOk) TellSprites(kMediaHasChanged);
        return error;
    }
};

void Describe(RegistryWriter& registry) {
    const ViewerFile::Format& shows = kViewerFile.shows;
    // The entry offers the asset class as a reader of this format, and names the same receptor
    // that Read accepts.
    registry.Entry(kViewerFile.asset, IZelReader::kId)
        .Text(kZelKeyName, shows.name)
        .Text(kZelKeyFormat, shows.format)
        .Text(kZelKeyFileCreator, "????")
        .Text(kZelKeyFileTypes, shows.fileTypes)
        .Text(kZelKeyMacScrapTypes, shows.fileTypes)
        .Text(kZelKeyFileExts, shows.extensions)
        .Text(kZelKeyFormatCategory, "Image")
        .Text(kZelKeyFormatPlatforms, "AllPlatforms")
        .Ids(kZelKeyUnderstoodReceptors, {IZelReceptorViewer::kId});
}

}  // namespace

ZelClass ViewerAssetClass() {
    // The value is defined in each viewer's own source and is not known when this one is compiled,
    // so the choice falls at run time. The two classes differ in the registration alone.
    if (kViewerFile.shows.name == nullptr)
        return ZelMakeClass<AssetData, AssetReader, Asset>(kViewerFile.asset, 1);
    return ZelMakeClass<AssetData, ModletRegister<Describe>, AssetReader, Asset>(kViewerFile.asset, 1);
}
