// The viewer services: they find the reader for a file or data object and get an image, a sound or a whole viewer
// from it. The player and all viewers share the instance that the registry keeps, and with it the one channel of
// sound. What Startup binds belongs to the file, so that any other instance works too.
#include <optional>

#include "modlets/framework/modlet.h"
#include "modlets/viewer/services/image_services.h"
#include "modlets/viewer/services/native_image.h"
#include "modlets/viewer/services/wave_channel.h"
#include "zel/file.h"
#include "zel/pixels.h"

namespace {

// The helpers that the services work through. The count begins at 1 for the Startup that binds
// them.
struct BoundServices {
    ZelRef<IZelDataObjectMaker> objects;
    ZelRef<IZelFormatTable> formats;
    ZelRef<IZelFileObject> file;
    ZelRef<IZelReaderFinder> readers;
    int32_t starts = 1;
};
std::optional<BoundServices> bound;  // from the first Startup to the last Shutdown

constexpr int16_t kFinderFlag = 1;

// Finds the format number of a file in two steps: the file object tells the type of the file, then
// the format table turns path and type into a number. Before Startup it gives kWrongState, so
// callers that go on only after kOk may use bound without a check of their own.
ZelError FormatOfFile(const char* path, uint16_t& format) {
    if (!bound) return ZelError::kWrongState;
    ZelError error = bound->file->SetSysSpec(path, 1);
    if (error != ZelError::kOk) return error;
    int32_t fileType = 0;
    // It captures nothing, so it can serve as a plain callback; the type gets out through refcon.
    const auto keepType = [](const char*, const char*, int32_t, int32_t, int32_t, int32_t type,
                             void* refcon) {
        *static_cast<int32_t*>(refcon) = type;
        return ZelError::kOk;
    };
    if (bound->file->EachFile(0, keepType, &fileType) != ZelError::kOk) return ZelError::kNotFound;
    // Starts at 1 so that a call which fails without setting it passes on its own error instead of
    // kNoReader.
    int32_t found = 1;
    error = bound->formats->FormatIdOfFile(path, fileType, 1, &found, &format);
    return error == ZelError::kBadArgument || found == 0 ? ZelError::kNoReader : error;
}

// What ChooseReader finds out. The name goes into the caller's info, and the format is needed to
// measure the data.
struct ChosenReader {
    ZelRef<IZelReader> reader;
    std::array<char, 256> name = {};
    uint16_t format = 0;
};

// The first that is offered; no other is tried when it fails to read.
ZelError ChooseReader(IZelDataObject* object, const ZelID& receptorId, int16_t flag, ChosenReader& chosen) {
    if (!bound) return ZelError::kWrongState;
    ZelRef<IZelEnumTepAgentInfo> readers;
    ZelRef<IZelTepAgentInfo> first;
    ZelRef<IUnknown> unused;
    ZelError error = bound->readers->FindReaders(object, flag, receptorId, readers.Out());
    // Each step runs only if all before it succeeded, and the first error goes out unchanged. With
    // no reader in the list, that is whatever Next returns.
    if (error == ZelError::kOk) error = readers->Reset();
    if (error == ZelError::kOk) error = readers->Next(1, first.Out(), nullptr);
    if (error == ZelError::kOk)
        error = first->GetName(static_cast<int32_t>(chosen.name.size()), chosen.name.data());
    // The second output is not needed here, but GetFormat asks for a place to put it.
    if (error == ZelError::kOk) error = first->GetFormat(&chosen.format, unused.Out());
    // Comes last, so a reader is requested only once its name and format are known.
    return error == ZelError::kOk ? first->GetReader(object, chosen.reader.Out()) : error;
}

// Makes a receptor, ties it to the record and lets the reader run. The receptor is let go on
// return, while the record lies with the caller and keeps the results. As delivery is untyped, it
// must be the record that belongs to Receptor.
template <typename Receptor>
ZelError ReadInto(IZelHostCallback& host, IZelReader& reader, void* delivery) {
    ZelRef<Receptor> receptor;
    ZelError error = ModletCreate(host, kViewerReceptors, receptor);
    if (error == ZelError::kOk) error = receptor->SetRefCon(delivery);
    return error == ZelError::kOk ? reader.Read(receptor.get(), Receptor::kId) : error;
}

// Uses bound unchecked, so call it only after ChooseReader has succeeded. A size that cannot be
// found is 0 and no error, since it is merely told to the caller and the image can be read without
// it.
int32_t SizeOfData(IZelDataObject* object, uint16_t format) {
    ZelRef<IZelStream> stream;
    int32_t size = 0;
    if (bound->objects->StreamFromDataObject(object, {.format = format}, stream.Out()) != ZelError::kOk ||
        stream->Open(ZelStreamMode::kRead, ZelStreamAccess::kRandom) != ZelError::kOk)
        return 0;
    // Reset because a failed GetEnd may have written something.
    if (stream->GetEnd(&size) != ZelError::kOk) size = 0;
    (void)stream->Close();
    return size;
}

// A reader that says it has read must have delivered something.
template <typename Interface>
ZelError HandOut(ZelError error, ZelRef<Interface>& delivered, Interface** out) {
    // On success the reference passes to the caller through Detach. On failure out becomes null,
    // and anything delivered so far is released with the caller's record.
    if (error == ZelError::kOk && !delivered) error = ZelError::kNotReady;
    *out = error == ZelError::kOk ? delivered.Detach() : nullptr;
    return error;
}

// The way from a path to a result: FormatOfFile names the format, TepDataObjectFromFile wraps the
// file in a data object, ChooseReader picks a reader for it, ReadInto has that reader fill a
// record, and HandOut gives the result away. The methods that take a data object join in at
// ChooseReader.
class ViewerServices final : public ZelInterface<ViewerServices, IZelViewerServices, ZelNoData> {
 public:
    using ZelInterface::ZelInterface;

    ZelError Startup() override {
        if (bound) {
            // Two Startups need two Shutdowns before the helpers are released.
            ++bound->starts;
            return ZelError::kOk;
        }
        // Collected in a local first: if one helper cannot be made, those already there are
        // released, bound stays empty and a later Startup can try again.
        BoundServices services;
        ZelError error = ModletCreate(host(), kZelDataServices, services.objects);
        if (error == ZelError::kOk) error = ModletCreate(host(), kZelDataServices, services.formats);
        if (error == ZelError::kOk) error = ModletCreate(host(), kZelFileObject, services.file);
        if (error == ZelError::kOk) error = ModletCreate(host(), kZelDataServices, services.readers);
        if (error == ZelError::kOk) bound = std::move(services);
        return error;
    }
    ZelError Shutdown() override {
        // A Shutdown without a Startup does nothing, as the count is touched only while bound.
        if (bound && --bound->starts == 0) bound.reset();
        return ZelError::kOk;
    }

    ZelError TepGetReaderInfo(IZelDataObject* object, const ZelID& receptorId, int16_t flag,
                              IZelEnumTepAgentInfo** out) override {
        *out = nullptr;
        return bound ? bound->readers->FindReaders(object, flag, receptorId, out) : ZelError::kWrongState;
    }
    ZelError TepGetReaderFromDataObject(IZelDataObject* object, const ZelID& receptorId, int16_t flag,
                                        IZelReader** out) override {
        ChosenReader chosen;
        // The reader is passed by reference, so HandOut sees what ChooseReader stored, whichever
        // argument is evaluated first.
        return HandOut(ChooseReader(object, receptorId, flag, chosen), chosen.reader, out);
    }
    int32_t TepReceptorExistsInReader(IZelReader* reader, const ZelID& receptorId) override {
        int32_t count = 0;
        if (reader == nullptr || reader->CountUnderstoodReceptorIDs(&count) != ZelError::kOk) return 0;
        for (int32_t index = 0; index < count; ++index) {
            ZelID id;
            // An ID that cannot be read is passed over, and the search goes on.
            if (reader->GetNthUnderstoodReceptorID(index, &id) == ZelError::kOk && id == receptorId) return 1;
        }
        return 0;
    }

    ZelError TepDataObjectFromFile(const char* path, IZelDataObject** out) override {
        ZelRef<IZelDataObject> object;
        ZelFormatRecord record;
        ZelError error = FormatOfFile(path, record.format);
        // Reached only after FormatOfFile succeeded, which shows that bound is there.
        if (error == ZelError::kOk) error = bound->objects->NewDataObject(object.Out());
        if (error == ZelError::kOk) error = bound->objects->PutFile(object.get(), record, path, 0);
        return HandOut(error, object, out);
    }
    ZelError TepStreamFromDataObject(IZelDataObject* object, const char* formatName,
                                     IZelStream** out) override {
        *out = nullptr;
        if (!bound) return ZelError::kWrongState;
        ZelFormatRecord record;
        const ZelError error = bound->formats->FormatIdFromName(formatName, &record.format);
        return error == ZelError::kOk ? bound->objects->StreamFromDataObject(object, record, out) : error;
    }
    ZelError TepStreamFromFile(const char* path, IZelStream** out) override {
        constexpr int32_t kBufferSize = 1024;
        *out = nullptr;
        if (!bound) return ZelError::kWrongState;
        // The file object is shared by all calls and keeps no path for this one, so it must be
        // pointed at the path before GetStream.
        const ZelError error = bound->file->SetSysSpec(path, 1);
        return error == ZelError::kOk ? bound->file->GetStream(kBufferSize, out) : error;
    }

    int32_t TepFileIsCorrectFormat(const char* path, const char* formatName) override {
        uint16_t own = 0, named = 0;
        // FormatOfFile has to stand first: it fails without bound, and the next operand relies on
        // that.
        return FormatOfFile(path, own) == ZelError::kOk &&
               bound->formats->FormatIdFromName(formatName, &named) == ZelError::kOk && own == named;
    }
    // Also sets format to the number of formatName as soon as the lookup succeeds, even if the
    // object turns out not to offer it and the answer is 0.
    int32_t TepDataObjectIsCorrectFormat(IZelDataObject* object, const char* formatName,
                                         uint16_t* format) override {
        ZelRef<IZelEnumFormats> offered;
        if (!bound || object == nullptr || object->EnumFormats(1, offered.Out()) != ZelError::kOk ||
            bound->formats->FormatIdFromName(formatName, format) != ZelError::kOk ||
            offered->Reset() != ZelError::kOk)
            return 0;
        // Any result but kOk ends the search, the end of the list as well as an error.
        for (ZelFormatRecord record; offered->Next(1, &record, nullptr) == ZelError::kOk;)
            if (record.format == *format) return 1;
        return 0;
    }

    ZelError TepAcquireImageFromDataObject(IZelDataObject* object, IZelNativeImage** out,
                                           VSImageInfo* info) override {
        ChosenReader chosen;
        PixelDelivery delivery;
        ZelError error = ChooseReader(object, IZelReceptorPixels::kId, kFinderFlag, chosen);
        // Measured once the reader is chosen, because the format to ask for comes from it.
        const int32_t size = error == ZelError::kOk ? SizeOfData(object, chosen.format) : 0;
        // The image must exist before the Read, since the receptor fills it rather than making
        // one.
        if (error == ZelError::kOk) error = ModletCreate(host(), kZelNativeImage, delivery.image);
        if (error == ZelError::kOk) error = ReadInto<IZelReceptorPixels>(host(), *chosen.reader, &delivery);
        // Filled in on failure too, then with depth 0 and whatever name and size were found. The
        // sound's info, by contrast, is written only on success.
        if (info != nullptr) *info = {chosen.name, error == ZelError::kOk ? delivery.depth : 0, size};
        return HandOut(error, delivery.image, out);
    }
    ZelError TepAcquireSoundFromDataObject(IZelDataObject* object, IZelStream** out,
                                           VSSoundInfo* info) override {
        ChosenReader chosen;
        SoundDelivery delivery;
        ZelError error = ChooseReader(object, IZelReceptorSoundStream::kId, kFinderFlag, chosen);
        if (error == ZelError::kOk)
            error = ReadInto<IZelReceptorSoundStream>(host(), *chosen.reader, &delivery);
        if (error == ZelError::kOk && info != nullptr)
            *info = {chosen.name, delivery.format, delivery.codingId};
        return HandOut(error, delivery.stream, out);
    }
    ZelError TepAcquireViewerFromDataObject(IZelDataObject* object, char* name, int32_t size,
                                            IZelMMXAsset** out) override {
        ChosenReader chosen;
        // The receptor writes the name straight into the caller's buffer during the Read, so it
        // may be filled although the call then fails. A null name or a size of 0 leaves it out.
        ViewerDelivery delivery = {name, size, {}};
        ZelError error = ChooseReader(object, IZelReceptorViewer::kId, kFinderFlag, chosen);
        if (error == ZelError::kOk) error = ReadInto<IZelReceptorViewer>(host(), *chosen.reader, &delivery);
        return HandOut(error, delivery.asset, out);
    }

    ZelError TepAcquireImage(const char* path, IZelNativeImage** out, VSImageInfo* info) override {
        *out = nullptr;
        // Out was cleared beforehand because FromFile may fail before the method that would set it
        // is called.
        return FromFile(path, &ViewerServices::TepAcquireImageFromDataObject, out, info);
    }
    ZelError TepAcquireSound(const char* path, IZelStream** out, VSSoundInfo* info) override {
        *out = nullptr;
        return FromFile(path, &ViewerServices::TepAcquireSoundFromDataObject, out, info);
    }
    ZelError TepAcquireViewer(const char* path, char* name, int32_t size, IZelMMXAsset** out) override {
        *out = nullptr;
        return FromFile(path, &ViewerServices::TepAcquireViewerFromDataObject, name, size, out);
    }

    ZelError GetImageInterface(IZelImageServices** out) override {
        // The same object carries the interface, as the class at the end of the file joins all
        // three services.
        return QueryInterface(IZelImageServices::kId, reinterpret_cast<void**>(out));
    }
    ZelError GetSoundInterface(IZelSoundServices** out) override {
        return QueryInterface(IZelSoundServices::kId, reinterpret_cast<void**>(out));
    }

 private:
    // Turns a path into a data object and passes it on to the given method. The object is released
    // on return, so it lasts just as long as the acquiring.
    template <typename Acquire, typename... Arguments>
    ZelError FromFile(const char* path, Acquire acquire, Arguments... arguments) {
        ZelRef<IZelDataObject> object;
        const ZelError error = TepDataObjectFromFile(path, object.Out());
        return error == ZelError::kOk ? (this->*acquire)(object.get(), arguments...) : error;
    }
};

struct ServicesData {
    std::shared_ptr<WaveOutChannel> channel;  // null when nothing is cued
};

// Plays one sound at a time for each instance. The unnamed first number of the methods is ignored,
// so every caller acts on the same channel, and with nothing cued most answer 0.
class SoundServices final : public ZelInterface<SoundServices, IZelSoundServices, ServicesData> {
 public:
    using ZelInterface::ZelInterface;

    int32_t SoundWaveCueStream(int32_t, const ZelSoundFormat& format, IZelStream* stream,
                               IZelStreamControl* control, int32_t rate, int32_t loops) override {
        // Refused before the reset, so a null stream leaves the present sound alone.
        if (stream == nullptr) return 0;
        // The old channel is given up before the new one is cued, so the two do not compete; if
        // cueing fails, nothing is cued afterwards.
        data().channel.reset();
        if (bound) data().channel = WaveOutChannel::Cue(format, *stream, control, rate, loops);
        return data().channel != nullptr;
    }
    int32_t SoundWaveStop(int32_t) override {
        // Drops only this reference. If an operation is running in Ask, the channel lasts until it
        // returns.
        data().channel.reset();
        return 0;
    }

    int32_t SoundService() override { return Ask(&WaveOutChannel::Service); }
    int32_t SoundWavePlay(int32_t) override { return Ask(&WaveOutChannel::Play); }
    int32_t SoundWavePause(int32_t) override { return Ask(&WaveOutChannel::Pause); }
    int32_t SoundWaveStillPlaying(int32_t) override { return Ask(&WaveOutChannel::StillPlaying); }
    int32_t SoundWaveChangeRate(int32_t, int32_t rate) override {
        return Ask(&WaveOutChannel::ChangeRate, rate);
    }
    int32_t SoundWaveGetPosition(int32_t, int32_t* position) override {
        return position != nullptr && Ask(&WaveOutChannel::GetPosition, *position);
    }
    int32_t SoundWaveSetPosition(int32_t, int32_t position) override {
        // With nothing cued this reports success, unlike the other calls that go through Ask.
        return !data().channel || Ask(&WaveOutChannel::Seek, position);
    }

 private:
    // A stream that waits for its data lets the player run on, which may stop the sound meanwhile.
    template <typename Operation, typename... Arguments>
    bool Ask(Operation operation, Arguments&... arguments) {
        // This copy keeps the channel alive during the call. Without it, a stop or a new cue from
        // within would destroy the object whose method is still running. The arguments come by
        // reference so that GetPosition can write its result.
        const std::shared_ptr<WaveOutChannel> channel = data().channel;
        return channel && ((*channel).*operation)(arguments...);
    }
};

// Only the viewer interface is entered; the image and sound services are reached from it through
// GetImageInterface and GetSoundInterface.
void Describe(RegistryWriter& registry) { registry.Entry(kZelViewerServices, IZelViewerServices::kId); }

}  // namespace

// Three classes leave this file: the services, of which SoundServices alone uses the shared
// ServicesData, the native image, and the receptors that ReadInto creates.
MODLET_FILE(ZelMakeClass<ServicesData, ModletRegister<Describe>, ViewerServices, ImageServices,
                         SoundServices>(kZelViewerServices, 1),
            NativeImageClass(), ReceptorsClass())
