// The reader of WAVE files. It expands nothing: the samples are passed on as they are stored.
#include "modlets/sound/common/empty_writer.h"
#include "modlets/sound/common/sound_reader.h"
#include "modlets/sound/common/wave_header.h"

namespace {

// The class id also keys the writer's entry in Describe and the class made at the end, so a change
// here moves both.
constexpr SoundFileKind kWav = {.classId = "677F0AE0-9621-11CF-B738-00AA00427621",
                                .name = "WAVE",
                                .formatName = "kZelCfFormat_WAV",
                                .creator = "????",
                                .fileType = "WAVE",
                                .patterns = "*.wav",
                                .canRead = ZelError::kOk,
                                .containers = {kZelContainerWave, kZelNullID},
                                .expands = false};

// Running out of data keeps its own code, so a caller can tell it from a format that is refused;
// every other failure becomes kUnsupportedFormat.
ZelError ParseWavStream(IZelStream& file, SoundFile& found) {
    const ZelError error = ReadWaveHeader(file, ZelError::kUnsupportedFormat, found.soundFormat);
    return error == ZelError::kOk || error == ZelError::kEndOfData ? error : ZelError::kUnsupportedFormat;
}

class WavStream final : public SoundStream<WavStream, SoundFile> {
 public:
    using SoundStream::SoundStream;

 private:
    // A read asks for no more than GetRest still allows, so it stops there even if the file goes
    // on behind: with room for 4096 bytes and a rest of 1000, it asks for 1000. If GetRest fails,
    // `done` is left as it was.
    ZelError ReadSound(std::span<uint8_t> into, int32_t& done) override {
        int32_t rest = 0;
        const ZelError error = GetRest(rest);
        if (error != ZelError::kOk) return error;
        return file().Read(into.data(), std::min(static_cast<int32_t>(into.size()), rest), &done);
    }
};

void Describe(RegistryWriter& registry) {
    DescribeSoundReader(registry, kWav);
    registry.Entry(kWav.classId, IZelWriter::kId)
        .Ids(kZelKeyProvidedReceptors, {IZelReceptorSoundBuffer::kId})
        .Flag(kZelKeyHasUI, true);
}

}  // namespace

MODLET_FILE(ZelMakeClass<SoundFile, ModletRegister<Describe>, ModletAgent,
                         SoundReader<kWav, SoundFile, ParseWavStream>, WavStream,
                         EmptyWriter<FirstOptions::kNone>, EmptyReceptor>(kWav.classId, 1))
