// The tests' TDL coding as a plug-in file.
#include "modlets/framework/modlet.h"
#include "tests/modlets/sound/codecs/tdl_coding.h"

namespace {

class Decoder final : public TdlCoding<ZelInterface<Decoder, IZelTdlDecoder, ZelNoData>> {
 public:
    using TdlCoding::TdlCoding;
};

}  // namespace

MODLET_FILE(ZelMakeClass<ZelNoData, Decoder>(kZelCodingTdl, 1))
