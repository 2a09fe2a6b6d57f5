// One sound of a rehearsal, from its first samples until it is stopped or closed. It is reported when it begins,
// and written to a file when it ends if the steps have asked to listen.
#pragma once

#include <span>
#include <string>

#include "platform/sound/sound_line.h"

namespace platform {

class HeardSound {
 public:
    explicit HeardSound(const SampleFormat& format);
    void Add(std::span<const uint8_t> samples);
    void End(uint64_t framesPlayed);

 private:
    SampleFormat format_;
    std::string file_;     // empty: nobody listens
    std::string samples_;  // of 16 bits, as the file has them
};

}  // namespace platform
