// The voice codec as one plug-in file holds it: bound and started at its first use, stopped when the player ends.
#pragma once

#include "modlets/sound/common/voice_library.h"
#include "zel/implement.h"
#include "zel/registry.h"

struct VoiceCodec {
    decltype(&VCTSYSTEMCLEANUP) cleanUp = nullptr;
    decltype(&VCTUTILITYGETINPUTINFO) getInputInfo = nullptr;
    decltype(&VCTCODECGETCLASSINFO) getClassInfo = nullptr;
    decltype(&DCMPVOXINIT) initDecoder = nullptr;
    decltype(&DCMPVOXCONVERT) convert = nullptr;
    decltype(&DCMPVOXFREE) freeDecoder = nullptr;
    uint32_t system = 0;
    int16_t classCount = 0;

    // kUnsupportedFormat when there is no such class.
    ZelError FindClass(uint32_t codecClass, VctClassInfo& info) const {
        for (int16_t index = 0; index < classCount; ++index) {
            if (getClassInfo(system, index, &info) != 0) return ZelError::kWrongState;
            if (info.codecClass == codecClass) return ZelError::kOk;
        }
        return ZelError::kUnsupportedFormat;
    }
};

// Null when the library is not there or does not start; the answer for the sound is then kNoVoiceCodec.
const VoiceCodec* StartedVoiceCodec();
constexpr ZelError kNoVoiceCodec = ZelError::kWrongState;

// Stops it. The class needs a registry entry with this interface.
class VoiceCodecTerminator final : public ZelInterface<VoiceCodecTerminator, IZelMMTerminator, ZelNoData> {
 public:
    using ZelInterface::ZelInterface;
    void Terminate() override;
};
