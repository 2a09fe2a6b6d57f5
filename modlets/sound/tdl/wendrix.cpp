// The reader of TDL files. Its stream gives the stored bytes, or expands them when a decoder is installed.
#include <optional>

#include "modlets/sound/common/sound_reader.h"
#include "modlets/sound/tdl/tdl_file.h"

namespace {

// ParseTdlStream tests number ranges and no signature, so a stream that passes is only perhaps a
// TDL file.
constexpr SoundFileKind kTdl = {.classId = "4A3C7E60-40D3-11D0-A183-444553540000",
                                .name = "TDL",
                                .formatName = "kZelCfFormat_TDL",
                                .creator = "nQst",
                                .fileType = "TdlT",
                                .patterns = "*.tdl",
                                .canRead = ZelError::kMaybeReadable,
                                .containers = {kZelNullID, kZelContainerTdl},
                                .expands = true};

class TdlStream final : public CodedSoundStream<TdlStream, SoundFile> {
 public:
    using CodedSoundStream::CodedSoundStream;

    ZelError SetReader(IZelReader*) override {
        // The old run ends first, with the file and decoder it was begun with.
        expansion_.reset();
        // Stored samples need no decoder, so this succeeds without one.
        if (!data().IsCoded()) return ZelError::kOk;
        if (!HasFile()) return ZelError::kNotReady;
        ZelRef<IZelTdlDecoder> decoder;
        const ZelError error = ModletCreate(host(), format().compressionId, decoder);
        // Without a decoder expansion_ stays empty, and ReadSound answers kNotReady for coded
        // sound.
        if (error == ZelError::kOk) expansion_.emplace(std::move(decoder), file(), format());
        return error;
    }
    ZelError Close() override {
        // Ending the run passes the file to the decoder once more, so it comes before the base
        // class closes.
        expansion_.reset();
        return CodedSoundStream::Close();
    }
    ZelError SetPosition(int32_t position) override {
        // What waits belongs to the old position. The next Read begins a new run at the new one
        // and drops the leading frames again.
        if (expansion_) expansion_->Stop();
        return CodedSoundStream::SetPosition(position);
    }

 private:
    ZelError ReadSound(std::span<uint8_t> into, int32_t& done) override {
        if (!data().IsCoded()) return file().Read(into.data(), static_cast<int32_t>(into.size()), &done);
        return expansion_ ? expansion_->Read(into, done) : ZelError::kNotReady;
    }

    std::optional<TdlExpansion> expansion_;
};

void Describe(RegistryWriter& registry) { DescribeSoundReader(registry, kTdl); }

}  // namespace

MODLET_FILE(ZelMakeClass<SoundFile, ModletRegister<Describe>, ModletAgent,
                         SoundReader<kTdl, SoundFile, ParseTdlStream>, TdlStream>(kTdl.classId, 1))
