// A voice codec for the tests. A file's format tag is its class: 1 can be used, 2 cannot, 3 is not listed, and the
// rest are not recognised. A frame has 20 bits; two of them, five bytes, decode to each byte four times.
#include <algorithm>

#include "modlets/sound/common/voice_library.h"

namespace {

constexpr uint32_t kSystem = 77;
constexpr int kTagPlace = 20, kUnit = 5, kCopies = 4, kUnitsAtOnce = 7;

}  // namespace

int systemsStarted = 0, systemsStopped = 0, decodersAlive = 0;

int16_t VCTSYSTEMINIT(uint32_t* system, int16_t* classCount) {
    ++systemsStarted;
    *system = kSystem;
    *classCount = 2;
    return 0;
}

int16_t VCTSYSTEMCLEANUP(uint32_t* system) {
    systemsStopped += *system == kSystem;
    return 0;
}

int16_t VCTUTILITYGETINPUTINFO(VctBlock* request, VctInputInfo* info) {
    info->codecClass = request->input.bytes[kTagPlace];
    return request->system != kSystem || info->codecClass > 3;
}

int16_t VCTCODECGETCLASSINFO(uint32_t system, int16_t index, VctClassInfo* info) {
    *info = {index == 0 ? 2u : 1u, index != 0, 4000, 20, {8000, 2, 1}};
    return system != kSystem;
}

int16_t DCMPVOXINIT(VctBlock*) {
    ++decodersAlive;
    return 0;
}

int16_t DCMPVOXCONVERT(VctBlock* block) {
    VctData &in = block->input, &out = block->output;
    for (int left = std::min(in.size / kUnit, kUnitsAtOnce) * kUnit; left > 0; --left, out.offset += kCopies)
        std::fill_n(out.bytes + out.offset, kCopies, in.bytes[in.offset++]);
    return 0;
}

int16_t DCMPVOXFREE(VctBlock*) {
    --decodersAlive;
    return 0;
}
