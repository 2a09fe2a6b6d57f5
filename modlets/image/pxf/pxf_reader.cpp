// The reader of PXF images. The receptor chooses among seven sizes.
#include "modlets/framework/media_stream.h"
#include "modlets/framework/reader.h"
#include "modlets/image/pxf/pxf_decoder.h"

namespace {

constexpr ZelID kPxfReader = "D8EA4F00-A98B-11CF-B917-000502700A03";
constexpr char kFormatName[] = "kZelCfFormat_PXF";

class PxfReader final : public ModletStrictReader<PxfReader, ZelNoData, IZelReceptorPixels> {
 public:
    using ModletStrictReader::ModletStrictReader;

    // Reading will show.
    ZelError CanRead(const ZelStorageMedium&, int32_t) override { return ZelError::kOk; }

    ZelError Read(IZelReceptor* receptor, const ZelID& receptorId) override {
        // Must come before the unchecked cast to IZelReceptorPixels below.
        if (receptor == nullptr || receptorId != IZelReceptorPixels::kId) return ZelError::kBadArgument;
        MediaStream stream;
        ZelError error = stream.Open(host(), source().get(), kFormatName);
        if (error == ZelError::kOk) error = DeliverPxf(*stream, static_cast<IZelReceptorPixels&>(*receptor));
        // DeliverPxf itself settles a kEndOfData that comes from the rows. One from InquireFormat
        // or EndPixels still arrives here, and is no failure to the caller either.
        return error == ZelError::kEndOfData ? ZelError::kOk : error;  // the receptor has had enough
    }
};

void Describe(RegistryWriter& registry) {
    DescribeAgent(registry, kPxfReader,
                  {.name = "Qdrm PXF",
                   .formatName = kFormatName,
                   .patterns = "*.pxf",
                   .fileTypes = "PXF ",
                   .creator = "Qdrm"});
    // The id listed is the one that Read insists on.
    registry.Entry(kPxfReader, IZelReader::kId).Ids(kZelKeyUnderstoodReceptors, {IZelReceptorPixels::kId});
}

}  // namespace

MODLET_FILE(ZelMakeClass<ZelNoData, ModletRegister<Describe>, ModletAgent, PxfReader>(kPxfReader, 1))
