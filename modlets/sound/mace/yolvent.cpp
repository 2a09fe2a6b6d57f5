// The two decompressors of MACE sound. They have no registry entries: a caller knows their class ids.
#include "modlets/framework/modlet.h"
#include "modlets/sound/mace/mace_decoder.h"

namespace {

constexpr ZelID kMace3 = "29F38B40-9E0B-11D0-8420-00AA00B4DAA4";
constexpr ZelID kMace6 = "29F38B45-9E0B-11D0-8420-00AA00B4DAA4";

// The ratio is part of the type, so the class id alone decides it, and no parameter has to carry
// it.
template <MaceRatio ratio>
class MaceDecompress final : public ZelInterface<MaceDecompress<ratio>, IZelSoundDecompress, ZelNoData> {
 public:
    using MaceDecompress::ZelInterface::ZelInterface;

    ZelError BeginInflate(IZelStream*, IZelStream*, IZelDict* parameters) override {
        // Filled in apart, so that run_ keeps its former values when the parameters are refused.
        InflateParameters run;
        const ZelError error = GetInflateParameters(parameters, run);
        if (error != ZelError::kOk) return error;
        // DoInflate has the count turned into an unsigned number, where a negative one would
        // become huge.
        if (run.numChannels < 1 || run.numChannels > kMostMaceChannels) return ZelError::kBadArgument;
        run_ = run;
        return ZelError::kOk;
    }
    // Each call is a complete pass; no decoder state outlives it, so the two methods below have
    // nothing to undo.
    ZelError DoInflate(IZelStream* in, IZelStream* out) override {
        return in == nullptr || out == nullptr ? ZelError::kNoMemory : InflateMace(ratio, run_, *in, *out);
    }
    ZelError EndInflate(IZelStream*, IZelStream*) override { return ZelError::kOk; }
    ZelError AbortInflate() override { return ZelError::kOk; }

 private:
    InflateParameters run_;
};

}  // namespace

MODLET_FILE(ZelMakeClass<ZelNoData, MaceDecompress<MaceRatio::k3To1>>(kMace3, 1),
            ZelMakeClass<ZelNoData, MaceDecompress<MaceRatio::k6To1>>(kMace6, 1))
