// The decompressor of IMA ADPCM sound. It has no registry entries: a caller knows its class id.
#include "modlets/framework/modlet.h"
#include "modlets/sound/ima/ima_decoder.h"

namespace {

// The id that callers must name to get this class, since it is listed nowhere else.
constexpr ZelID kIma4 = "F3FB97C0-42DA-11D0-80EA-00A0C9086956";

class ImaDecompress final : public ZelInterface<ImaDecompress, IZelSoundDecompress, ZelNoData> {
 public:
    using ZelInterface::ZelInterface;

    ZelError BeginInflate(IZelStream*, IZelStream* out, IZelDict* parameters) override {
        ZelError error = GetInflateParameters(parameters, run_);
        // A size of zero or less is refused here, so InflateIma starts with a positive iSize.
        if (error == ZelError::kOk && run_.iSize <= 0) error = ZelError::kNoMemory;
        // After a failed start output_ is empty, and DoInflate answers kNoMemory instead of
        // decoding with refused parameters.
        output_ = ZelRef<IZelStream>::Share(error == ZelError::kOk ? out : nullptr);
        return error;
    }
    // Writes to the stream given to BeginInflate, not to the one passed here.
    ZelError DoInflate(IZelStream* in, IZelStream*) override {
        return in == nullptr || !output_ ? ZelError::kNoMemory : InflateIma(run_, *in, *output_);
    }
    ZelError EndInflate(IZelStream*, IZelStream*) override {
        // Lets go of the output, so DoInflate fails until the next BeginInflate.
        output_ = {};
        return ZelError::kOk;
    }
    ZelError AbortInflate() override { return ZelError::kOk; }

 private:
    InflateParameters run_;
    ZelRef<IZelStream> output_;
};

}  // namespace

MODLET_FILE(ZelMakeClass<ZelNoData, ImaDecompress>(kIma4, 1))
