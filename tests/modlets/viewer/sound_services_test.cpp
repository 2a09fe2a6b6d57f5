/*
 * Plays made-up samples through the sound services on a rehearsal clock and compares the bytes
 * written down with the bytes put in. The fixture is its own prompter: NextHeardFile hands out a
 * newly numbered file at each request, and Heard stops the sound and reads the latest one back. A
 * test cues or plays a stream, lets time go by with PassTime, then asks for length, position or
 * bytes. SoundSprite goes the same way, but from a WAVE file through a sprite's events and
 * properties.
 */
#include "platform/system/clock.h"
#include "platform/system/prompter.h"
#include "tests/modlets/text_stream.h"
#include "tests/modlets/viewer/sprite_fixture.h"

namespace {

// Speeds are fixed point with 16 fraction bits, so 0x10000 is the sound's own speed and 0x20000
// twice that. A frame is two channels of two bytes, hence 4 * 44100 = 176400 bytes a second.
constexpr int32_t kOwnSpeed = 0x10000, kDataStart = 46, kRate = 44100, kBytesASecond = 4 * kRate;

// Acts as a stream still arriving: a request is ready once it asks for no more than `arrived`
// bytes, which the test raises by hand.
struct Arrival final : player::PlainObject<IZelStreamControl> {
    int32_t IsDataReady(int32_t bytes) override { return bytes <= arrived; }
    int32_t GetReadAhead() override { return 5000; }
    ZelError ServiceReadAhead() override { return ZelError::kOk; }
    int32_t arrived = 0;
};

// The clock is made up, and what reaches the line is written down.
class SoundServices : public SpriteTest, platform::Prompter {
 protected:
    void SetUp() override { StartSound({"Sembrix"}); }
    void StartSound(std::initializer_list<const char*> modlets) {
        platform::StartRehearsalClock(1000);
        platform::SetPrompter(this);
        StartViewers(modlets);
        ASSERT_EQ(services().GetSoundInterface(sounds_.Out()), ZelError::kOk);
    }
    void TearDown() override {
        // An ASSERT that fails in StartSound leaves only that function, so `sounds_` can still be
        // null here. The prompter is this object and has to be taken out before it dies.
        if (sounds_) sounds_->SoundWaveStop(0);
        platform::SetPrompter(nullptr);
    }

    // Stereo, 16 bits; no two frames are alike.
    static std::string Samples(int milliseconds) {
        std::string samples;
        // Each frame holds its own number in four bytes; 20 ms give 441 * 20 / 10 = 882 frames, or
        // 3528 bytes.
        for (int frame = 0; frame < kRate / 100 * milliseconds / 10; ++frame) samples += Stored(4, {frame});
        return samples;
    }
    static ZelSoundFormat FormatOf(const std::string& samples) {
        ZelSoundFormat format;
        // Positions in the format count from the start of the stream, so they include the 46
        // filler bytes that Cue puts in front.
        format.dataOffset = format.startPosition = kDataStart;
        format.endPosition = kDataStart + static_cast<int32_t>(samples.size());
        format.sampleRate = kRate;
        format.bitsPerSample = 16;
        format.channels = 2;
        format.blockAlign = 4;
        return format;
    }
    bool Cue(const std::string& samples, const ZelSoundFormat& format, int32_t rate = kOwnSpeed,
             int32_t loops = 1, IZelStreamControl* control = nullptr) {
        const ZelRef<TextStream> stream(new TextStream(std::string(kDataStart, 'x') + samples));
        return sounds_->SoundWaveCueStream(0, format, stream.get(), control, rate, loops) == 1;
    }
    void Play(const std::string& samples, int32_t rate = kOwnSpeed, int32_t loops = 1) {
        ASSERT_TRUE(Cue(samples, FormatOf(samples), rate, loops));
        ASSERT_EQ(sounds_->SoundWavePlay(0), 1);
    }
    // Services as the player does; answers how long the sound went on.
    int PassTime(int longest = 60000) {
        // Time moves in steps of 100 ms, so answers are multiples of 100; a sound that is still on
        // at the limit gives `longest` itself.
        int passed = 0;
        for (; passed < longest && sounds_->SoundWaveStillPlaying(0) == 1; passed += 100)
            platform::AdvanceRehearsalClock(100);
        return passed;
    }
    std::string Heard() {  // on the last line
        sounds_->SoundWaveStop(0);
        // The first 44 bytes of the file come before the samples and are dropped.
        return TextOf("HEARD" + std::to_string(lines_)).substr(44);
    }
    int32_t Position() {
        int32_t position = -1;
        EXPECT_EQ(sounds_->SoundWaveGetPosition(0, &position), 1);
        return position;
    }

    ZelRef<IZelSoundServices> sounds_;

 private:
    platform::ModalAnswer Ask(platform::WindowId, bool) override { return {}; }
    std::string NextHeardFile() override { return drives_.Host("d/HEARD" + std::to_string(++lines_)); }
    void Fail(std::string_view why) override { ADD_FAILURE() << why; }
    int lines_ = 0;
};

// Allows for the 100 ms steps of PassTime: 2000 passes from 1800 to 2100.
auto Lasts(int milliseconds) {
    return testing::AllOf(testing::Ge(milliseconds - 200), testing::Le(milliseconds + 100));
}

TEST_F(SoundServices, EverySampleIsHeardWithoutAGap) {
    // The 20 ms sound repeated 200 times must last 4000 ms, and 40 seconds at fourfold speed 10000
    // ms.
    const struct {
        int milliseconds, speed, loops;
    } cases[] = {{2000, 1, 1}, {2000, 1, 3}, {20, 1, 200}, {40000, 4, 1}};
    for (const auto [milliseconds, speed, loops] : cases) {
        const std::string samples = Samples(milliseconds);
        // The extra byte is half-begun data: FormatOf counts it in the end position, but it makes
        // no whole frame and must not be heard.
        Play(samples + "x", speed * kOwnSpeed, loops);
        EXPECT_THAT(PassTime(), Lasts(milliseconds * loops / speed));
        std::string all;
        for (int i = 0; i < loops; ++i) all += samples;
        EXPECT_TRUE(Heard() == all) << milliseconds << " ms, " << loops << " times";
    }
    // Zero loops means without end, so PassTime runs into its limit.
    Play(Samples(100), kOwnSpeed, 0);
    EXPECT_EQ(PassTime(9000), 9000);
}

TEST_F(SoundServices, PausesAndSeeksByWholeFrames) {
    EXPECT_EQ(sounds_->SoundWaveSetPosition(0, 8), 1);
    const std::string samples = Samples(1000);
    Play(samples);
    PassTime(500);
    ASSERT_EQ(sounds_->SoundWavePause(0), 1);
    const int32_t paused = Position();
    EXPECT_NEAR(paused, kBytesASecond / 2, kBytesASecond / 20);
    // A paused sound still counts as playing, so all 3000 ms go by while the position stands
    // still.
    EXPECT_EQ(PassTime(3000), 3000);
    EXPECT_EQ(Position(), paused);
    ASSERT_EQ(sounds_->SoundWavePlay(0), 1);
    EXPECT_THAT(PassTime(), Lasts(500));

    // 1003 is rounded down to a whole frame of 4 bytes, 1000. The seek after the end makes the
    // sound count as playing again, but it waits for SoundWavePlay.
    ASSERT_EQ(sounds_->SoundWaveSetPosition(0, 1003), 1);
    EXPECT_EQ(PassTime(300), 300);
    EXPECT_EQ(Position(), 1000);
    ASSERT_EQ(sounds_->SoundWavePlay(0), 1);
    PassTime();
    EXPECT_TRUE(Heard() == samples.substr(1000));
}

TEST_F(SoundServices, ANewRateGoesOnWhereTheSoundStands) {
    const std::string samples = Samples(1000);
    Play(samples, kOwnSpeed, 3);
    PassTime(1400);
    ASSERT_EQ(sounds_->SoundWaveChangeRate(0, 2 * kOwnSpeed), 1);
    // Of 3000 ms, 1600 are left after 1400, and at double speed they take 800.
    EXPECT_THAT(PassTime(), Lasts(800));
    const std::string heard = Heard();
    // The last file starts at the change of rate, so it holds the rest of the second pass and the
    // whole third: more than one copy, less than two.
    EXPECT_TRUE((samples + samples).ends_with(heard) && heard.size() > samples.size());

    Play(samples);
    // A rate of 1 / 65536 is refused, and the refusal also ends the sound that was playing.
    EXPECT_EQ(sounds_->SoundWaveChangeRate(0, 1), 0);
    EXPECT_EQ(sounds_->SoundWaveStillPlaying(0), 0);
}

TEST_F(SoundServices, AStartWaitsForItsData) {
    const ZelRef<Arrival> arrival(new Arrival);
    const std::string samples = Samples(300);
    ASSERT_TRUE(Cue(samples, FormatOf(samples), kOwnSpeed, 1, arrival.get()));
    ASSERT_EQ(sounds_->SoundWavePlay(0), 1);
    // Without data the sound counts as playing but stays at position 0.
    EXPECT_EQ(PassTime(1000), 1000);
    EXPECT_EQ(Position(), 0);
    // 5000 is just what GetReadAhead asks for: the first service call reports work done, the
    // second finds nothing more to do.
    arrival->arrived = 5000;
    EXPECT_EQ(sounds_->SoundService(), 1);
    EXPECT_EQ(sounds_->SoundService(), 0);
    arrival->arrived = INT32_MAX;
    PassTime();
    EXPECT_TRUE(Heard() == samples);
}

TEST_F(SoundServices, FourBitDataNeedsItsCoefficients) {
    const std::string block(256, 0);
    ZelSoundFormat format = FormatOf(block);
    format.compressionId = kZelCodingMsAdpcm;
    format.bitsPerSample = 4;
    format.blockAlign = 256;
    // The tail holds 244 samples a block, 7 pairs, then the pairs themselves. For two channels,
    // 256 bytes less 2 * 7 of block header leave 242 samples a channel, plus the 2 in the header:
    // 244.
    std::ranges::copy(Stored(2, {244, 7, 256, 0, 512, -256, 0, 0, 192, 64, 240, 0, 460, -208, 392, -232}),
                      format.formatTailBytes.begin());
    EXPECT_TRUE(Cue(block, format));
    // Byte 12 is the low byte of the third pair's first coefficient, so one changed number is
    // enough for a refusal.
    format.formatTailBytes[12] = 1;
    EXPECT_FALSE(Cue(block, format));
}

class SoundSprite : public SoundServices {
    void SetUp() override { StartSound({"Sembrix", "Brascol", "Vintrel", "Rupvail"}); }
};

TEST_F(SoundSprite, PlaysItsFileWhileItIsShown) {
    const std::string samples = Samples(1000);
    // The LIST chunk after the data checks that playing stops at the end of the data chunk and not
    // at the end of the file.
    const std::string chunks = "WAVEfmt " + Stored(4, {16}) + Stored(2, {1, 2}) +
                               Stored(4, {kRate, kBytesASecond}) + Stored(2, {4, 16}) + "data" +
                               Stored(4, {std::ssize(samples)}) + samples + "LIST" + Stored(4, {4, -1});
    ASSERT_EQ(Load("A.WAV", "RIFF" + Stored(4, {std::ssize(chunks)}) + chunks), ZelError::kOk);
    EXPECT_EQ(Property("format") + ' ' + Property("channelCount") + ' ' + Property("sampleRate") + ' ' +
                  Property("sampleSize") + ' ' + Property("dataRate") + ' ' + Property("size"),
              "WAVE 2 44100 16 176400 176400");
    ASSERT_EQ(Set("playCount", {ZelMMValue::kInteger, 2}), ZelError::kOk);
    ASSERT_EQ(Set("playRate", {ZelMMValue::kInteger, kOwnSpeed / 2}), ZelError::kOk);
    Send(ZelSpriteEvent::kShown);
    // Two passes of 1000 ms at half speed make 4000 ms.
    EXPECT_THAT(PassTime(), Lasts(4000));
    EXPECT_TRUE(Heard() == samples + samples);

    Send(ZelSpriteEvent::kShown);
    // Load puts the image's actor into `actor_`, so the sound's actor is held here to receive its
    // own event later.
    const ZelRef<IZelMMXSpriteActor> sound = actor_;
    std::filesystem::copy_file(TestDataFolder() + "/jpeg/white_black.jpg", drives_.Host("d/GIVEN"));
    ASSERT_EQ(Load("A.JPG", TextOf("GIVEN")), ZelError::kOk);
    Send(ZelSpriteEvent::kGone);
    EXPECT_EQ(sounds_->SoundWaveStillPlaying(0), 1) << "an image that goes leaves the sound alone";
    actor_ = sound;
    Send(ZelSpriteEvent::kGone);
    EXPECT_EQ(sounds_->SoundWaveStillPlaying(0), 0);
}

}  // namespace
