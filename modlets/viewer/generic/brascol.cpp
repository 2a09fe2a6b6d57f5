// The generic viewer: it shows every image and plays every sound for which there is a reader. The viewer services
// do the work; a viewer holds what they have delivered, which is an image or a sound.
#include "modlets/viewer/framework/viewer_parts.h"
#include "modlets/viewer/generic/format_registration.h"

// `shows` is left out, because this viewer has no format of its own. `.viewer` is the class made
// at the end of the file, and `.asset` is the one that RegisterFormats enters for the formats of
// the readers.
constexpr ViewerFile kViewerFile = {.common = "B23ACDC2-510C-11D0-8420-00AA00B4DAA4",
                                    .asset = "77E2CE86-CD3E-11CF-B995-0800076F51A0",
                                    .viewer = "61C545EC-D910-11CF-B2FA-0800076F51A0",
                                    .actor = "85E972E6-CD3E-11CF-B995-0800076F51A0",
                                    .name = "TEPViewer"};

namespace {

constexpr int32_t kChannel = 0;
constexpr ZelError kNotDone = static_cast<ZelError>(1);  // no failure

// The state of one viewer, on which TepViewer, TepPlayer and TepDrawing all work: TepViewer fills
// it, the others use it. At most one of `image` and `sound` is set, because a read tries for a
// sound only when no reader took the object as an image.
struct TepData : ViewerData<ZelError::kNoInterface> {
    ~TepData() { Purge(); }
    // The sound is closed before its reference goes. The mask has to go with the image: InkMask
    // asks for a new one only when the ink changes, so the next image would be drawn through the
    // old mask. `object`, `reader`, the two infos and the play settings stay.
    void Purge() {
        if (sound) (void)sound->Close();
        sound = {};
        image = {};
        mask = {};
    }

    // Set after a successful read only, and kept by Purge. StreamControl goes back to it for the
    // stream as it was before the reader decoded it.
    ZelRef<IZelDataObject> object;
    ZelRef<IZelReader> reader;  // of viewers; it has the options

    ZelRef<IZelNativeImage> image;
    VSImageInfo imageInfo;
    InkMask mask;

    ZelRef<IZelStream> sound;
    VSSoundInfo soundInfo;
    ViewerPlayState state = ViewerPlayState::kStopped;
    // Rate and count outlive a Purge and a new read, so they may be set before there is a sound;
    // Play hands them over with the cue.
    int32_t rate = 0x10000;
    int32_t playCount = 1;
};

// For containers other than WAVE and AIFF the answer points into `info`, so it must not outlive
// it. The coding matters within the two known containers only: a WAVE with any coding but MS ADPCM
// is plain "WAVE".
const char* SoundFormatName(const VSSoundInfo& info) {
    const ZelID& coding = info.codingId;
    if (info.format.containerId == kZelContainerWave)
        return coding == kZelCodingMsAdpcm ? "WAVE (MSADPCM)" : "WAVE";
    if (info.format.containerId != kZelContainerAiff) return info.readerName.data();
    return coding == kZelNullID        ? "AIFF"
           : coding == kZelCodingMace3 ? "AIFC (3:1)"
           : coding == kZelCodingMace6 ? "AIFC (6:1)"
                                       : "AIFC (4:1)";
}

class TepViewer final : public ModletViewer<TepViewer, TepData> {
 public:
    using ModletViewer::ModletViewer;

    // Goes through a data object and not a stream, because StreamControl needs the object again at
    // every Play. The local reference may end here, since a successful read takes its own share.
    ZelError ReadFromFile(const char* path) override {
        ZelRef<IZelDataObject> object;
        const ZelError error = data().services.viewer->TepDataObjectFromFile(path, object.Out());
        return error == ZelError::kOk ? ReadFromDataObject(object.get()) : error;
    }
    ZelError ReadFromDataObject(IZelDataObject* object) override {
        TepData& viewer = data();
        IZelViewerServices& services = *viewer.services.viewer;
        // The reader is looked up before anything is dropped: if there is none, the image or sound
        // of the last read stays.
        ZelError error =
            services.TepGetReaderFromDataObject(object, IZelReceptorViewer::kId, 1, viewer.reader.Out());
        if (error != ZelError::kOk) return error;
        viewer.Purge();
        error = services.TepAcquireImageFromDataObject(object, viewer.image.Out(), &viewer.imageInfo);
        // Only the two answers that mean "no reader" lead on to the sound. Any other failure
        // belongs to an image that was recognised, and is returned as it is. For a sound object
        // the image call gives kNoReader, the sound call replaces that with kOk, and the read has
        // succeeded.
        if (error == ZelError::kNoReader || error == ZelError::kNoMoreReaders)
            error = services.TepAcquireSoundFromDataObject(object, viewer.sound.Out(), &viewer.soundInfo);
        if (error == ZelError::kOk) viewer.object = ZelRef<IZelDataObject>::Share(object);
        return error;
    }
    // Drops what is shown but not the reader, so the options can still be edited. Afterwards
    // GetSize answers 0.
    ZelError Purge() override {
        data().Purge();
        return ZelError::kOk;
    }

    // Without a reader there are no options to ask for, which is no error. The choice is handed to
    // the reader; the image or sound at hand is not read again.
    ZelError InvokePropsEditor() override {
        if (!data().reader) return ZelError::kOk;
        ZelRef<IZelDict> options;
        const ZelError error = data().reader->GetReaderOptionsFromUser(0, options.Out());
        return error == ZelError::kOk ? data().reader->SetReaderOptions(options.get()) : error;
    }
    // At most one of the two lines writes. When nothing is held the buffer stays as it was.
    void GetFormatName(char* buffer, int32_t size) override {
        if (data().image) CopyName(data().imageInfo.readerName.data(), buffer, size);
        if (data().sound) CopyName(SoundFormatName(data().soundInfo), buffer, size);
    }
    // The references are tested and not the infos, because Purge leaves the old numbers in
    // `imageInfo` and `soundInfo`.
    int32_t GetSize() override {
        return data().image ? data().imageInfo.size : data().sound ? data().soundInfo.format.dataSize : 0;
    }
};

// There is one channel for all viewers, so that of an image keeps its hands off.
class TepPlayer final : public ZelInterface<TepPlayer, IZelPlayerViewer, TepData> {
 public:
    using ZelInterface::ZelInterface;

    // Only notes the state; nothing starts or stops. SetPlayRate relies on it to know whether the
    // channel is playing for this viewer.
    void SetPlayState(ViewerPlayState state) override { data().state = state; }
    ViewerPlayState GetPlayState() override { return data().state; }

    // Cues the decoded stream on the channel and plays it only if the cue was taken. The temporary
    // from StreamControl lives until the cue has returned. An image, an empty viewer and a refused
    // cue all answer kOk.
    ZelError Play() override {
        const TepData& viewer = data();
        if (viewer.sound &&
            sounds().SoundWaveCueStream(kChannel, viewer.soundInfo.format, viewer.sound.get(),
                                        StreamControl().get(), viewer.rate, viewer.playCount) != 0)
            sounds().SoundWavePlay(kChannel);
        return ZelError::kOk;
    }
    ZelError Stop() override {
        // Only an image holds back. A viewer that holds nothing stops the channel too, for
        // instance after Purge has dropped its sound.
        if (!data().image) sounds().SoundWaveStop(kChannel);
        return ZelError::kOk;
    }
    ZelError Idle() override {
        sounds().SoundService();
        return ZelError::kOk;
    }

    // `size` is how large the caller believes the structure to be. The smaller of the two sizes is
    // copied, so a caller with a shorter structure gets just its beginning, and one with a longer
    // structure finds the rest untouched. Negative sizes are refused first, because as a size_t
    // they would become huge and pass for a full copy.
    ZelError GetSoundInfo(ZelSoundFormat* format, int16_t size) override {
        if (format == nullptr || size < 0) return ZelError::kBadArgument;
        if (!data().sound) return kNotDone;
        std::memcpy(static_cast<void*>(format), &data().soundInfo.format,
                    std::min(static_cast<size_t>(size), sizeof *format));
        return ZelError::kOk;
    }
    // The rate is kept in any case and serves the next Play. The channel is touched only while
    // this viewer's own sound plays, as it may be playing for another viewer. kNotDone means that
    // the rate is stored but the channel did not take it.
    ZelError SetPlayRate(int32_t rate) override {
        data().rate = rate;
        if (!data().sound || data().state != ViewerPlayState::kPlaying) return ZelError::kOk;
        return sounds().SoundWaveChangeRate(kChannel, rate) != 0 ? ZelError::kOk : kNotDone;
    }
    int32_t GetPlayRate() override { return data().rate; }
    // Reaches the channel with the next Play; a sound that is already playing keeps its count.
    ZelError SetPlayCount(int32_t count) override {
        data().playCount = count;
        return ZelError::kOk;
    }

 private:
    IZelSoundServices& sounds() const { return *data().services.sounds; }

    // Of the stream that lies under the reader's; empty when that has none.
    ZelRef<IZelStreamControl> StreamControl() const {
        ZelRef<IZelDataObjectMaker> maker;
        ZelRef<IZelEnumFormats> formats;
        ZelRef<IZelStream> stream;
        ZelFormatRecord first;
        // Each step runs only if the one before succeeded, and any failure ends in an empty
        // reference, with which Play cues all the same. `object` needs no test: Play asks for the
        // control only when there is a sound, and a read that leaves a sound has also set the
        // object.
        ZelError error = ModletCreate(host(), kZelDataServices, maker);
        if (error == ZelError::kOk) error = data().object->EnumFormats(1, formats.Out());
        if (error == ZelError::kOk) error = formats->Reset();
        if (error == ZelError::kOk) error = formats->Next(1, &first, nullptr);
        if (error == ZelError::kOk)
            error = maker->StreamFromDataObject(data().object.get(), first, stream.Out());
        return error == ZelError::kOk ? ZelQuery<IZelStreamControl>(*stream) : ZelRef<IZelStreamControl>();
    }
};

// The image side of the viewer. Draw and HitTest bring the mask up to date before they use it, so
// that it fits the ink of the call. Without an image the rectangle is empty, the depth 0, and both
// answer kNotReady.
class TepDrawing final : public ZelInterface<TepDrawing, IZelImageViewer, TepData> {
 public:
    using ZelInterface::ZelInterface;

    void GetRect(ZelRect* out) override {
        // A negative height stands for rows stored from the top, and BitmapRect makes it positive:
        // width 64 and height -48 give right 64 and bottom 48.
        const ZelBitmapInfo* const info = image() == nullptr ? nullptr : image()->GetBitmapInfo();
        *out = info == nullptr ? ZelRect() : BitmapRect(info->header);
    }
    int32_t GetDepth() override { return image() == nullptr ? 0 : data().imageInfo.depth; }

    ZelError Draw(IZelMMGC* context, const ZelRect& source, const ZelRect& destination, ZelInk ink,
                  const ZelMMColorSpec* foreground, const ZelMMColorSpec* background) override {
        const ZelError error = UpdateMask(ink);
        if (error != ZelError::kOk) return error;
        return images().DrawNativeImage(image(), context, data().mask.context(), source, destination, ink,
                                        foreground, background);
    }
    ZelError HitTest(const ZelRect& rect, ZelInk ink, int32_t* hit) override {
        *hit = 0;
        // Has to come first, because InkMask::HitTest goes by the ink of the last Update and not
        // by one it is given.
        const ZelError error = UpdateMask(ink);
        if (error != ZelError::kOk) return error;
        ZelRect picture;
        GetRect(&picture);
        // With a mask, the mask decides. For kCopy, or an ink that wants a mask but got none,
        // touching the picture's rectangle is enough. Other inks, such as kGhost, look at the
        // pixels.
        return data().mask.HitTest(images(), picture, rect, hit,
                                   [&] { return images().HitTestNativeImage(image(), rect, ink, hit); });
    }

 private:
    IZelImageServices& images() const { return *data().services.images; }
    IZelNativeImage* image() const { return data().image.get(); }

    // Asks for a mask only when the ink differs from the last one. InkMask starts with kCopy and
    // no mask, so plain copies never ask. After a failure the old ink stays noted, and the next
    // call tries again.
    ZelError UpdateMask(ZelInk ink) {
        if (image() == nullptr) return ZelError::kNotReady;
        return data().mask.Update(
            ink, [&](IZelMMGC** mask) { return images().GetMaskGCFromNativeImage(image(), mask, ink); });
    }
};

}  // namespace

// The three interface classes are made together over one TepData. The other classes come from the
// framework, except the last, which enters the formats of the readers.
MODLET_FILE(ViewerCommonClass(), ViewerAssetClass(),
            ZelMakeClass<TepData, TepViewer, TepPlayer, TepDrawing>(kViewerFile.viewer, 1),
            ViewerActorClass(), FormatRegistrationClass())
