/*
 * Collects the samples of one sound as 16-bit data and writes them as a WAV file when it ends.
 * Without a file name only the report at the beginning is made, and Add and End do nothing.
 */
#include "platform/sound/heard_sound.h"

#include <algorithm>
#include <fstream>

#include "platform/system/codepage.h"
#include "platform/system/prompter.h"

namespace platform {

HeardSound::HeardSound(const SampleFormat& format) : format_(format), file_(NextHeardFile()) {
    ReportToRehearsal("sound " + std::to_string(format.rate) +
                      (format.channels == 1 ? " Hz mono" : " Hz stereo") +
                      (file_.empty() ? "" : " -> " + AnsiFromUtf8(file_)));
}

void HeardSound::Add(std::span<const uint8_t> samples) {
    if (file_.empty()) return;
    if (format_.bits == 16) {
        samples_.append(samples.begin(), samples.end());
        return;
    }
    // Flipping the top bit turns unsigned into signed, and the result becomes the high byte:
    // silence 0x80 gives 0, 0xFF gives 0x7F00.
    for (uint8_t sample : samples) samples_ += {'\0', static_cast<char>(sample ^ 0x80)};
}

void HeardSound::End(uint64_t framesPlayed) {
    if (file_.empty()) return;
    const auto channels = static_cast<uint64_t>(format_.channels);
    const auto rate = static_cast<uint64_t>(format_.rate);
    const uint64_t frameSize = 2 * channels;
    // Drops what was queued but never played; the minimum keeps resize from adding samples.
    samples_.resize(std::min<uint64_t>(samples_.size(), framesPlayed * frameSize));

    auto number = [](uint64_t value, int bytes) {
        std::string stored;
        for (int i = 0; i < bytes; ++i) stored += static_cast<char>(value >> 8 * i);
        return stored;
    };
    constexpr int kPlainSamples = 1;
    const std::string format = number(kPlainSamples, 2) + number(channels, 2) + number(rate, 4) +
                               number(rate * frameSize, 4) + number(frameSize, 2) + number(16, 2);
    const std::string head =
        "WAVEfmt " + number(format.size(), 4) + format + "data" + number(samples_.size(), 4);
    std::ofstream file(file_, std::ios::binary);
    // The RIFF size counts what follows it: 36 bytes of head plus the samples. The flush lets the
    // check below see write errors.
    file << "RIFF" << number(head.size() + samples_.size(), 4) << head << samples_ << std::flush;
    if (!file && IsRehearsal()) FailRehearsal("the sound cannot be written to " + file_);
}

}  // namespace platform
