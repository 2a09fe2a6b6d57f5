// The decompressor of VOX sound, over the voice codec. Its class id is the coding's.
#include <optional>

#include "modlets/framework/modlet.h"
#include "modlets/sound/common/decompressor.h"
#include "modlets/sound/vox_decompressor/vox_decoder.h"

namespace {

class VoxDecompress final : public ZelInterface<VoxDecompress, IZelSoundDecompress, ZelNoData> {
 public:
    using ZelInterface::ZelInterface;

    ZelError BeginInflate(IZelStream*, IZelStream* out, IZelDict* parameters) override {
        InflateParameters run;
        int32_t codecClass = 0;
        ZelError error = GetInflateParameters(parameters, run);
        if (error == ZelError::kOk) error = GetInflateNumber(parameters, kZelKeyVoxCodec, codecClass);
        if (error != ZelError::kOk) return error;
        const VoiceCodec* const codec = StartedVoiceCodec();
        if (codec == nullptr) return kNoVoiceCodec;
        error = decoder_.emplace(*codec).Start(static_cast<uint32_t>(codecClass), run.numChannels);
        output_ = ZelRef<IZelStream>::Share(error == ZelError::kOk ? out : nullptr);
        parameters_ = ZelRef<IZelDict>::Share(parameters);
        return error;
    }
    ZelError DoInflate(IZelStream* in, IZelStream*) override {
        if (in == nullptr || !output_) return ZelError::kNoMemory;
        // The last pass must be able to end where the samples do, so its size is looked up each time.
        int32_t size = 0;
        ZelError error = GetInflateNumber(parameters_.get(), kZelKeyChunkSize, size);
        if (error == ZelError::kOk) error = decoder_->Decode(*in, size, *output_);
        return error == ZelError::kOk ? ZelError::kPassDone : error;
    }
    ZelError EndInflate(IZelStream*, IZelStream*) override { return AbortInflate(); }
    ZelError AbortInflate() override {
        output_ = {};
        parameters_ = {};
        decoder_.reset();
        return ZelError::kOk;
    }

 private:
    ZelRef<IZelDict> parameters_;
    std::optional<VoxDecoder> decoder_;
    ZelRef<IZelStream> output_;  // only while there is a started decoder
};

void Describe(RegistryWriter& registry) { registry.Entry(kZelCodingVox, IZelMMTerminator::kId); }

}  // namespace

MODLET_FILE(
    ZelMakeClass<ZelNoData, ModletRegister<Describe>, VoxDecompress, VoiceCodecTerminator>(kZelCodingVox, 1))
