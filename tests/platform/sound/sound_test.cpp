#include "platform/sound/sound.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <thread>

#include "platform/sound/sound_line.h"
#include "platform/sound/sound_packing.h"
#include "platform/system/clock.h"

using namespace platform;

namespace {

std::shared_ptr<WaveBuffer> Buffer(size_t size) {
    auto buffer = std::make_shared<WaveBuffer>();
    buffer->data.assign(size, 0x80);
    return buffer;
}

// Mono blocks of 7 + 3 bytes and 8 frames; one pair of coefficients (256, 0): a sample is the last one plus
// the difference.
WaveFormat PackedFormat() {
    WaveFormat format;
    format.tag = 2;
    format.samplesPerSecond = 8000;
    format.bitsPerSample = 4;
    format.blockAlign = 10;
    format.extra = {8, 0, 1, 0, 0, 1, 0, 0};
    return format;
}

std::vector<int16_t> Samples(const std::vector<uint8_t>& bytes) {
    std::vector<int16_t> samples;
    for (size_t i = 0; i + 1 < bytes.size(); i += 2) {
        samples.push_back(static_cast<int16_t>(bytes[i] | bytes[i + 1] << 8));
    }
    return samples;
}

}  // namespace

TEST(WaveOut, TakesAsLongAsTheSoundInARehearsal) {
    StartRehearsalClock(1000);
    WaveFormat format;
    format.samplesPerSecond = 10000;
    auto wave = WaveOut::Open(format);
    ASSERT_NE(wave, nullptr);
    EXPECT_EQ(WaveOutDeviceCount(), 1);
    auto first = Buffer(5000);
    auto second = Buffer(5000);
    wave->Write(first);
    wave->Write(second);

    AdvanceRehearsalClock(600);
    wave->Poll();
    EXPECT_TRUE(first->done);
    EXPECT_FALSE(second->done);
    EXPECT_NEAR(wave->PositionInBytes(), 6000, 20);

    wave->Pause();
    AdvanceRehearsalClock(5000);
    wave->Poll();
    EXPECT_FALSE(second->done);
    wave->Restart();
    AdvanceRehearsalClock(500);
    wave->Poll();
    EXPECT_TRUE(second->done);
    EXPECT_EQ(wave->PositionInBytes(), 10000U);

    // Time without data counts for nothing; Reset gives back what waits and starts at 0 again.
    AdvanceRehearsalClock(5000);
    auto third = Buffer(5000);
    wave->Write(third);
    wave->Poll();
    EXPECT_FALSE(third->done);
    wave->Reset();
    EXPECT_TRUE(third->done);
    EXPECT_EQ(wave->PositionInBytes(), 0U);
}

TEST(WaveOut, PackedSoundCountsInPackedBytes) {
    StartRehearsalClock(1000);
    auto wave = WaveOut::Open(PackedFormat());
    ASSERT_NE(wave, nullptr);
    auto buffer = Buffer(995);  // ends inside a block
    auto rest = Buffer(5);
    wave->Write(buffer);
    wave->Write(rest);
    AdvanceRehearsalClock(50);  // 400 frames
    EXPECT_NEAR(wave->PositionInBytes(), 500, 15);
    AdvanceRehearsalClock(50);
    wave->Poll();
    EXPECT_TRUE(rest->done);
    EXPECT_EQ(wave->PositionInBytes(), 1000U);
}

TEST(WaveOut, RefusesWhatCannotBePlayed) {
    auto opens = [](auto change, WaveFormat format) {
        change(format);
        return WaveOut::Open(format) != nullptr;
    };
    WaveFormat plain;
    EXPECT_TRUE(opens([](WaveFormat& f) { f.samplesPerSecond = 22257; }, plain));
    EXPECT_FALSE(opens([](WaveFormat& f) { f.samplesPerSecond = 0; }, plain));
    EXPECT_FALSE(opens([](WaveFormat& f) { f.bitsPerSample = 12; }, plain));
    EXPECT_FALSE(opens([](WaveFormat& f) { f.channels = 0; }, plain));
    EXPECT_FALSE(opens([](WaveFormat& f) { f.tag = 7; }, plain));
    EXPECT_FALSE(opens([](WaveFormat& f) { f.bitsPerSample = 8; }, PackedFormat()));
    EXPECT_FALSE(opens([](WaveFormat& f) { f.blockAlign = 7; }, PackedFormat()));
    EXPECT_FALSE(opens([](WaveFormat& f) { f.extra.assign(32, 0); }, PackedFormat()));
    EXPECT_FALSE(opens([](WaveFormat& f) { f.extra.clear(); }, PackedFormat()));
}

TEST(PackedSound, Decodes) {
    auto sound = PackedSound::FromFormat(PackedFormat());
    ASSERT_TRUE(sound);
    // Step 16, second sample 100, first 50; differences 1, -1, 7, 0, 0, -8. The step grows with large ones.
    std::vector<uint8_t> block = {0, 16, 0, 100, 0, 50, 0, 0x1F, 0x70, 0x08};
    EXPECT_EQ(Samples(sound->Decode(block)), (std::vector<int16_t>{50, 100, 116, 100, 212, 212, 212, -28}));

    // A pair that does not exist: silence, and the next block is whole.
    std::vector<uint8_t> two = block;
    two[0] = 9;
    two.insert(two.end(), block.begin(), block.end());
    std::vector<int16_t> samples = Samples(sound->Decode(two));
    ASSERT_EQ(samples.size(), 16U);
    EXPECT_EQ(std::count(samples.begin(), samples.begin() + 8, 0), 8);
    EXPECT_EQ(samples[15], -28);
}

TEST(PackedSound, WildBytesStayInsideTheirLimits) {
    WaveFormat format = PackedFormat();
    format.channels = 2;
    format.blockAlign = 501;
    format.extra = {0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0x7F, 0x00, 0x80, 0x01};
    auto sound = PackedSound::FromFormat(format);
    ASSERT_TRUE(sound);
    std::vector<uint8_t> data(501 * 20);
    uint32_t random = 1;
    for (uint8_t& byte : data) byte = static_cast<uint8_t>((random = random * 1664525 + 1013904223) >> 24);
    for (size_t i = 0; i < data.size(); i += 501) data[i] = data[i + 1] = 0;
    size_t frames = static_cast<size_t>(sound->framesPerBlock());
    EXPECT_EQ(sound->Decode(data).size(), frames * 4 * 20);
}

// SDL's own stand-in for a sound card writes what it is given into a file.
TEST(CardLine, BringsTheSamplesToTheCard) {
    std::string file = testing::TempDir() + "q6sound" + std::to_string(getpid());
    setenv("SDL_AUDIODRIVER", "disk", 1);
    setenv("SDL_DISKAUDIOFILE", file.c_str(), 1);
    setenv("SDL_DISKAUDIODELAY", "1", 1);
    ASSERT_TRUE(HasSoundCard());
    auto line = OpenCardLine({.channels = 1, .bits = 8, .rate = 11025});
    ASSERT_NE(line, nullptr);
    line->SetVolume(65535, 0);
    line->SetPaused(true);
    line->Add(std::vector<uint8_t>(2000, 0xC0));
    line->Add(std::vector<uint8_t>(2000, 0xC0));
    EXPECT_EQ(line->FramesPlayed(), 0U);
    line->SetPaused(false);
    for (int i = 0; i < 5000 && line->FramesPlayed() < 4000; ++i) {
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    EXPECT_EQ(line->FramesPlayed(), 4000U);
    // The card writes on after the last sample; silence at the file's end shows that all is there.
    std::vector<int16_t> samples;
    for (int i = 0; i < 5000 && (samples.size() < 32000 || samples[samples.size() - 2] != 0); ++i) {
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
        // Only what is there now: the file may grow faster than it can be read.
        std::vector<uint8_t> bytes(std::filesystem::file_size(file) / 4 * 4);
        std::ifstream(file, std::ios::binary)
            .read(reinterpret_cast<char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
        samples = Samples(bytes);
    }
    line.reset();
    std::filesystem::remove(file);
    auto loud = [](int16_t sample) { return sample > 16000 && sample < 16800; };
    // 4000 frames become four times as many, on the left only.
    EXPECT_NEAR(static_cast<double>(std::count_if(samples.begin(), samples.end(), loud)), 16000, 1100);
    for (size_t i = 1; i < samples.size(); i += 2) ASSERT_EQ(samples[i], 0);
}
