/*
 * Builds sound files with a 40-byte header and checks what their reader hands out: the coded bytes
 * as stored, or sound expanded by a separately installed decoder. The tests expect that decoder to
 * give each coded byte twice, so kSound is what kCoded must become. Decoded sound loses its
 * leading frames whenever decoding starts, while stored bytes keep theirs.
 */
#include "tests/modlets/sound/sound_fixture.h"

namespace {

using testing::ElementsAre;

constexpr Choice kExpanded = {.coding = 1}, kAsInTheFile = {.container = 1};
const std::string kCoded = Letters(5003), kSound = EachRepeated(kCoded, 2);

// Stereo, 16 bits; the data begins at 40.
std::string TdlFile(uint32_t leadingFrames, const std::string& data, uint32_t rate = 22050,
                    uint32_t frames = 2500) {
    std::string file;
    // Ten fields of four bytes make the 40 bytes that the first field names. Reversing Little puts
    // the highest byte first.
    for (const uint32_t field : {40u, 0u, rate, 0u, leadingFrames, frames, 6u, 7u, 0x00020002u, 0u}) {
        const std::string bytes = Little(field, 4);
        file.append(bytes.rbegin(), bytes.rend());
    }
    return file + data;
}

class Tdl : public SoundTest {
 protected:
    Tdl() : SoundTest("4A3C7E60-40D3-11D0-A183-444553540000", "D:\\X.TDL") {}
    void StartWithDecoder() {
        // The decoder has to be in place before the player starts.
        Install("tdl_decoder", "decoder.k16");
        StartWith({"Wendrix"});
    }
};

TEST_F(Tdl, WithoutADecoderThereAreOnlyTheStoredBytes) {
    StartWith({"Wendrix"});
    EXPECT_EQ(Acquire(TdlFile(0, kCoded), kExpanded), kNoClass);
    EXPECT_FALSE(kept_->stream);

    ASSERT_EQ(Acquire(TdlFile(2, kCoded)), kOk);
    // The sizes come from the header, not from the data: 2500 frames of 4 bytes less 40 are 9960,
    // though only 5003 bytes follow. In the file's own container places move by 40, and the end is
    // the real one, 40 + 5003.
    EXPECT_THAT(Places(), ElementsAre(0, 9960, 0, 9960, 9960));
    EXPECT_EQ(format().bytesPerSecond, 88200);
    EXPECT_EQ(format().tdlField7Copy, 7);
    EXPECT_EQ(ReadToEnd(4096), kCoded);
    ASSERT_EQ(Acquire(TdlFile(2, kCoded), kAsInTheFile), kOk);
    EXPECT_THAT(Places(), ElementsAre(40, 9960, 40, 10000, 5043));
    EXPECT_THAT(Buffers(TdlFile(0, "abcdefgh", 8000, 12), {}, INT32_MAX), ElementsAre("abcdefgh"));

    EXPECT_EQ(Acquire(TdlFile(0, "").substr(0, 35)), kEndOfData);
    // This many frames of 4 bytes would pass the range of 32 bits.
    EXPECT_EQ(Acquire(TdlFile(0, kCoded, 22050, 0x7FFFFFFF)), kUnsupportedFormat);
}

TEST_F(Tdl, EachRunGivesAllButItsLeadingFrames) {
    StartWithDecoder();
    // Of a step that does not fit, a multiple of 8 bytes is taken: 1500 frames leave 150 bytes of the third.
    for (const auto& [leading, first] : {std::pair{0u, 1000u}, {1u, 1000u}, {1500u, 150u + 848}}) {
        ASSERT_EQ(Acquire(TdlFile(leading, kCoded), kExpanded), kOk);
        // Of 1001 bytes wanted 1000 come, the nearest multiple of 8 below. In the last case 150
        // are left over, and of the other 851 wanted 848 are taken.
        EXPECT_EQ(Read(1001), kSound.substr(4 * leading, first));
        // Going back to the start begins a new run, which must drop the leading frames again.
        ASSERT_EQ(stream().SetPosition(0), kOk);
        EXPECT_EQ(ReadToEnd(1001), kSound.substr(4 * leading)) << leading;
        EXPECT_EQ(result_, kOk);
    }
    std::string joined;
    for (const std::string& buffer : Buffers(TdlFile(0, kCoded), kExpanded, 3001)) joined += buffer;
    EXPECT_EQ(joined, kSound);
}

TEST_F(Tdl, DamageEndsAReadBehindTheGoodBytes) {
    StartWithDecoder();
    // The good bytes expand to 2 * 1025 = 2050, and these must arrive together with the error.
    ASSERT_EQ(Acquire(TdlFile(0, kCoded.substr(0, 1025) + "!"), kExpanded), kOk);
    EXPECT_EQ(Read(9000), kSound.substr(0, 2050));
    EXPECT_EQ(result_, kDamagedMedia);
}

TEST_F(Tdl, AnchorsAreTimesOrFrames) {
    StartWith({"Wendrix"});
    ASSERT_EQ(Acquire(TdlFile(0, kCoded)), kOk);
    ZelRef<IZelDict> anchor;
    ASSERT_EQ(Create<IZelDictMaker>(kZelDataServices)->NewDict(anchor.Out()), kOk);
    EXPECT_EQ(stream().SetPositionFromDict(anchor.get()), kBadArgument);
    const int32_t frame = 10;
    double seconds = 2.5;
    ASSERT_EQ(anchor->Put(ZelDictType::kLong, &frame, 4, kZelKeyAnchorFrame), kOk);
    EXPECT_EQ(stream().SetPositionFromDict(anchor.get()), kOk);
    EXPECT_EQ(Position(), 40);
    ASSERT_EQ(anchor->Put(ZelDictType::kDouble, &seconds, 8, kZelKeyAnchorTime), kOk);
    EXPECT_EQ(stream().SetPositionFromDict(anchor.get()), kOk);
    // The dictionary still holds the frame, but the time wins: 2.5 s * 22050 = 55125 frames of 4
    // bytes.
    EXPECT_EQ(Position(), 4 * 55125);

    const auto secondsNow = [&] {
        EXPECT_EQ(stream().GetPositionToDict(anchor.Out()), kOk);
        EXPECT_EQ(anchor->Get(ZelDictType::kDouble, &seconds, 8, kZelKeyAnchorTime), kOk);
        return seconds;
    };
    // The position stands at 2.5 seconds, yet only whole seconds are told.
    EXPECT_EQ(secondsNow(), 2.0);
    // A rate of 0 must give the time 0 and not the result of dividing by it.
    ASSERT_EQ(Acquire(TdlFile(0, kCoded, 0)), kOk);
    EXPECT_EQ(secondsNow(), 0.0);
}

}  // namespace
