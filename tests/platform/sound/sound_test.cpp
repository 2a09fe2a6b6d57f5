/*
 * These tests drive playback twice: against a simulated clock, where time moves by request and
 * buffers are reported done by Poll, and against SDL's file-writing driver, whose output is read
 * back and measured. The decoder for packed sound is tested between the two, on hand-made blocks
 * whose results can be worked out on paper. The simulated clock is shared by the process, so those
 * tests set it to a known value first. The card tests share one output file and note its length
 * before playing, so that earlier sound is not read again.
 */
#include "platform/sound/sound.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <numbers>
#include <thread>

#include "platform/sound/sound_line.h"
#include "platform/sound/sound_packing.h"
#include "platform/system/clock.h"

using namespace platform;

namespace {

std::shared_ptr<WaveBuffer> Buffer(size_t size) {
    auto buffer = std::make_shared<WaveBuffer>();
    // 0x80 is the middle of unsigned 8-bit samples, so a plain buffer holds silence.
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
    // Little-endian 16-bit numbers: 8 frames, 1 pair, then 256 and 0. Two samples lie in the 7
    // bytes of the block's head and six more in the half bytes of the other 3, which makes the 8
    // frames.
    format.extra = {8, 0, 1, 0, 0, 1, 0, 0};
    return format;
}

std::vector<int16_t> Samples(const std::vector<uint8_t>& bytes) {
    std::vector<int16_t> samples;
    // Comparing i + 1 with the size leaves out an odd last byte and also holds for an empty
    // vector, where size() - 1 would wrap.
    for (size_t i = 0; i + 1 < bytes.size(); i += 2) {
        // The low byte comes first, and the cast restores the sign: 0xE4, 0xFF becomes 0xFFE4,
        // which is -28.
        samples.push_back(static_cast<int16_t>(bytes[i] | bytes[i + 1] << 8));
    }
    return samples;
}

}  // namespace

// At 10000 one-byte frames a second a buffer of 5000 bytes lasts 500 ms. The steps depend on each
// other, since the position keeps adding up until Reset.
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
    // 500 ms for the first buffer and 100 ms of the second make 5000 + 1000 bytes. The tolerance
    // is 2 ms, because reading the simulated clock moves it too.
    EXPECT_NEAR(wave->PositionInBytes(), 6000, 20);

    wave->Pause();
    AdvanceRehearsalClock(5000);
    wave->Poll();
    EXPECT_FALSE(second->done);
    wave->Restart();
    // 400 ms of sound are left and 500 pass, so the position has to stop exactly at the end of the
    // data.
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
    // Together the buffers are 1000 bytes, or 100 blocks of 8 frames, which last 100 ms at 8000
    // frames a second. The last block has five bytes in either buffer, so it can be played only if
    // they are joined.
    auto buffer = Buffer(995);  // ends inside a block
    auto rest = Buffer(5);
    wave->Write(buffer);
    wave->Write(rest);
    AdvanceRehearsalClock(50);  // 400 frames
    // 400 frames are 50 blocks of 10 bytes. The tolerance is a block and a half.
    EXPECT_NEAR(wave->PositionInBytes(), 500, 15);
    AdvanceRehearsalClock(50);
    wave->Poll();
    EXPECT_TRUE(rest->done);
    EXPECT_EQ(wave->PositionInBytes(), 1000U);
}

TEST(WaveOut, RefusesWhatCannotBePlayed) {
    // The format is taken by value, so a change does not leak into the next case and a refusal has
    // one cause.
    auto opens = [](auto change, WaveFormat format) {
        change(format);
        return WaveOut::Open(format) != nullptr;
    };
    WaveFormat plain;
    // An unusual rate is accepted, so the refusals below are not about rates missing from a list.
    EXPECT_TRUE(opens([](WaveFormat& f) { f.samplesPerSecond = 22257; }, plain));
    EXPECT_FALSE(opens([](WaveFormat& f) { f.samplesPerSecond = 0; }, plain));
    EXPECT_FALSE(opens([](WaveFormat& f) { f.bitsPerSample = 12; }, plain));
    EXPECT_FALSE(opens([](WaveFormat& f) { f.channels = 0; }, plain));
    EXPECT_FALSE(opens([](WaveFormat& f) { f.tag = 7; }, plain));
    EXPECT_FALSE(opens([](WaveFormat& f) { f.bitsPerSample = 8; }, PackedFormat()));
    // Seven bytes hold just the head of a block, while the extra data still promises 8 frames.
    EXPECT_FALSE(opens([](WaveFormat& f) { f.blockAlign = 7; }, PackedFormat()));
    // Zeros here mean no frames in a block and no coefficient pairs.
    EXPECT_FALSE(opens([](WaveFormat& f) { f.extra.assign(32, 0); }, PackedFormat()));
    EXPECT_FALSE(opens([](WaveFormat& f) { f.extra.clear(); }, PackedFormat()));
}

TEST(PackedSound, Decodes) {
    auto sound = PackedSound::FromFormat(PackedFormat());
    ASSERT_TRUE(sound);
    // Step 16, second sample 100, first 50; differences 1, -1, 7, 0, 0, -8. The step grows with large ones.
    std::vector<uint8_t> block = {0, 16, 0, 100, 0, 50, 0, 0x1F, 0x70, 0x08};
    // The second sample of the head is the older one and comes out first. With step 16 follow 100
    // + 16, 116 - 16 and 100 + 7 * 16 = 212. The 7 enlarges the step, the two zeros let it shrink
    // to 30, and 212 - 8 * 30 gives -28.
    EXPECT_EQ(Samples(sound->Decode(block)), (std::vector<int16_t>{50, 100, 116, 100, 212, 212, 212, -28}));

    // A pair that does not exist: silence, and the next block is whole.
    std::vector<uint8_t> two = block;
    // The first byte of a block chooses the pair, and 0 is the only one this format has.
    two[0] = 9;
    two.insert(two.end(), block.begin(), block.end());
    std::vector<int16_t> samples = Samples(sound->Decode(two));
    ASSERT_EQ(samples.size(), 16U);
    // The bad block still yields its 8 frames, which keeps the sound behind it in time.
    EXPECT_EQ(std::count(samples.begin(), samples.begin() + 8, 0), 8);
    EXPECT_EQ(samples[15], -28);
}

TEST(PackedSound, WildBytesStayInsideTheirLimits) {
    WaveFormat format = PackedFormat();
    format.channels = 2;
    format.blockAlign = 501;
    // The numbers are 65535 frames and 65535 pairs, far more than 501 bytes of block or the few
    // bytes here can hold, then the extreme coefficients 32767 and -32768 and a stray byte.
    format.extra = {0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0x7F, 0x00, 0x80, 0x01};
    auto sound = PackedSound::FromFormat(format);
    ASSERT_TRUE(sound);
    std::vector<uint8_t> data(501 * 20);
    uint32_t random = 1;
    // The fixed seed makes a failure repeatable. The top byte is taken because the low bits of
    // such a generator repeat after a short while.
    for (uint8_t& byte : data) byte = static_cast<uint8_t>((random = random * 1664525 + 1013904223) >> 24);
    // The first two bytes choose a pair for the left and the right channel. Pair 0 exists, so the
    // blocks are really computed instead of becoming silence.
    for (size_t i = 0; i < data.size(); i += 501) data[i] = data[i + 1] = 0;
    size_t frames = static_cast<size_t>(sound->framesPerBlock());
    // Decode returns bytes: two channels of two bytes make 4 a frame, for 20 blocks.
    EXPECT_EQ(sound->Decode(data).size(), frames * 4 * 20);
}

// SDL's own stand-in for a sound card writes what it is given into a file, much faster than it would be played.
class CardLine : public testing::Test {
 protected:
    static void SetUpTestSuite() {
        // SDL reads these variables when its audio starts, so they must be set before
        // HasSoundCard() or any line asks for the card.
        setenv("SDL_AUDIODRIVER", "disk", 1);
        setenv("SDL_DISKAUDIOFILE", file_.c_str(), 1);
        setenv("SDL_DISKAUDIODELAY", "1", 1);
        ASSERT_TRUE(HasSoundCard());
    }
    static void TearDownTestSuite() { std::filesystem::remove(file_); }

    static void Nap() { std::this_thread::sleep_for(std::chrono::milliseconds(2)); }

    // What the card is given of a sound, left and right in turn. The sound comes in pieces of many sizes.
    static std::vector<int16_t> Play(const SampleFormat& format, const std::vector<uint8_t>& sound) {
        const auto line = OpenCardLine(format);
        const size_t start = Written(), frames = sound.size() / format.frameSize();
        // Pausing first keeps the card from playing early pieces while later ones are still being
        // added.
        line->SetPaused(true);
        // The pieces have 1, 7, 49, 343, 398 and so on frames. As 2003 is prime, count never
        // becomes 0, which would make this loop endless.
        for (size_t at = 0, count = 1; at < frames; at += count, count = count * 7 % 2003) {
            const auto first = sound.begin() + static_cast<ptrdiff_t>(at * format.frameSize());
            const size_t size = std::min(count, frames - at) * format.frameSize();
            line->Add({first, first + static_cast<ptrdiff_t>(size)});
        }
        EXPECT_EQ(line->FramesPlayed(), 0U);
        line->SetPaused(false);
        // The waits are bounded at about ten seconds, so a stuck card fails the test instead of
        // hanging it.
        for (int i = 0; i < 5000 && line->FramesPlayed() < frames; ++i) Nap();
        EXPECT_EQ(line->FramesPlayed(), frames);
        const size_t end = Written() + 65536;  // what is written lies in a buffer for a while
        for (int i = 0; i < 5000 && Written() < end; ++i) Nap();
        std::vector<uint8_t> bytes(end - start);
        std::ifstream file(file_, std::ios::binary);
        file.seekg(static_cast<std::streamoff>(start));
        file.read(reinterpret_cast<char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
        return Samples(bytes);
    }

 private:
    static size_t Written() {
        // Rounding down to whole frames of 4 bytes makes the samples read from here begin with a
        // left one.
        return std::filesystem::exists(file_) ? std::filesystem::file_size(file_) / 4 * 4 : 0;
    }
    // The process number keeps test programs that run at the same time from writing into one file.
    static inline const std::string file_ = testing::TempDir() + "q6sound" + std::to_string(getpid());
};

TEST_F(CardLine, BringsTheSamplesToTheCard) {
    std::vector<uint8_t> sound;
    // 0xC0 lies 64 above the middle, which is 16384 in 16 bits, and 0x80 is silence.
    for (int i = 0; i < 4000; ++i) sound.insert(sound.end(), {0xC0, 0x80});
    const std::vector<int16_t> samples = Play({.channels = 2, .bits = 8, .rate = 11025}, sound);
    // Each frame becomes four, also the last ones, on the left only.
    const auto isLoud = [](int16_t sample) { return sample > 8000; };
    // 4000 frames at 11025 become 16000 at 44100. The limit of 8000 is about half the height, so a
    // smoothed edge moves the count by a few samples at most.
    EXPECT_NEAR(static_cast<double>(std::ranges::count_if(samples, isLoud)), 16000, 8);
    for (size_t i = 1; i < samples.size(); i += 2) ASSERT_EQ(samples[i], 0);
}

TEST_F(CardLine, TheCardRestsOnceNobodyUsesIt) {
    const auto works = [] {  // the card's thread, beside this one
        return std::distance(std::filesystem::directory_iterator("/proc/self/task"), {}) > 1;
    };
    // The second round shows that a card which was closed can be opened again.
    for (int i = 0; i < 2; ++i) {
        auto line = OpenCardLine({});
        CloseUnusedCard({});
        EXPECT_TRUE(works());
        line.reset();
        // The card has been unused for a moment, not an hour, so it has to go on.
        CloseUnusedCard(std::chrono::hours(1));
        EXPECT_TRUE(works());
        CloseUnusedCard({});
        for (int nap = 0; nap < 5000 && works(); ++nap) Nap();  // an ended thread is listed for a moment
        EXPECT_FALSE(works());
    }
}

// What is left when the tone is taken out is noise.
TEST_F(CardLine, AToneIsCleanAtEveryRate) {
    constexpr double kStep = 2 * std::numbers::pi * 1000;
    for (const int rate : {7418, 8000, 11025, 12127, 22050, 22254, 44100, 48000}) {
        std::vector<uint8_t> sound;
        for (int i = 0; i < rate; ++i) {
            const auto sample = static_cast<int16_t>(std::lround(16000 * std::sin(kStep * i / rate)));
            sound.insert(sound.end(), {static_cast<uint8_t>(sample), static_cast<uint8_t>(sample >> 8)});
        }
        const std::vector<int16_t> samples = Play({.channels = 1, .bits = 16, .rate = rate}, sound);
        const auto first = std::ranges::find_if(samples, [](int16_t sample) { return sample != 0; });
        ASSERT_GT(samples.end() - first, 80000);
        double sine = 0, cosine = 0, power = 0;
        // 39690 frames at 44100 are exactly 900 waves of 1000 Hz. With a broken wave the sums
        // below would mix tone and noise.
        constexpr int kFrames = 39690;  // whole waves, without the beginning and the end
        // 4000 samples are an even number, so steps of two stay on the channel where the sound
        // began.
        const auto middle = first + 4000;
        for (int i = 0; i < kFrames; ++i) {
            const double sample = middle[2 * i];
            sine += sample * std::sin(kStep * i / 44100);
            cosine += sample * std::cos(kStep * i / 44100);
            power += sample * sample;
        }
        // Sine and cosine together find the tone whatever its phase. For height A both squares add
        // up to (A * kFrames / 2)², so this is A² * kFrames / 2, the tone's share of power.
        const double tone = 2 * (sine * sine + cosine * cosine) / kFrames;
        // 60 dB leave the noise less than a millionth of the tone's energy.
        EXPECT_GT(10 * std::log10(tone / (power - tone)), 60) << rate;
    }
}
