/*
 * Wraps samples in a RIFF file and reads them either expanded by a voice codec library or as
 * stored. The codec is copied in after the player has started, so it is looked for only when a
 * sound needs it. The tests expect it to make four bytes of each coded one, and its exported
 * counters show whether decoders and systems are released.
 */
#include "platform/system/modules.h"
#include "tests/modlets/sound/sound_fixture.h"

namespace {

constexpr Choice kExpanded = {.coding = 1}, kAsInTheFile = {.container = 1};

std::string VoxFile(uint32_t codecClass, uint32_t bits, const std::string& data) {
    // The chunk behind the samples would be heard if a reader ran past the end of the data.
    return Wave(FormatChunk(codecClass, 1, 8000, bits) + Chunk("data", data) + Chunk("LIST", Letters(500)));
}

class Vox : public SoundTest {
 protected:
    static constexpr char kCodec[] = "D:\\MODLETS\\VCT16151.DLL";

    Vox() : SoundTest("14DCD3C0-F62E-11D1-B73D-444553540000", "D:\\X.VOX") {
        StartWith({"Ormidel", "Zibbrel"});
    }
    void InstallCodec() {
        std::filesystem::copy_file(BinariesFolder() + "/libtest_voice_codec.so",
                                   drives_.Host("d/MODLETS/VCT16151.DLL"));
    }
    // Loads the library by the path it was installed under and reads an exported int. The type is
    // not checked, so the name must be that of an int.
    static int Counter(const char* name) {
        return *static_cast<int*>(platform::Module::Load(kCodec).Symbol(name));
    }
};

TEST_F(Vox, WithoutTheCodecTheSoundIsRefused) {
    EXPECT_EQ(Acquire(VoxFile(1, 16, Letters(100)), kExpanded), kWrongState);
    EXPECT_FALSE(kept_->stream);
}

TEST_F(Vox, RefusesWhatTheCodecCannotDecode) {
    InstallCodec();
    for (const uint32_t codecClass : {2, 3, 4})
        EXPECT_EQ(Acquire(VoxFile(codecClass, 16, Letters(100)), kExpanded), kUnsupportedFormat)
            << codecClass;
    // Without a data chunk the search runs to the end of the file.
    EXPECT_EQ(Acquire(Wave(FormatChunk(1, 1, 8000, 16))), kEndOfData);
}

TEST_F(Vox, ExpandsEveryWholeFrameAndNothingBehindThem) {
    InstallCodec();
    // The three bytes of "cut" added below are too few for a frame and must leave no trace in the
    // sound.
    const std::string frames = Letters(70005), sound = EachRepeated(frames, 4);
    for (const int32_t atOnce : {20480, 33, 1000000}) {
        ASSERT_EQ(Acquire(VoxFile(1, 16, frames + "cut"), kExpanded), kOk);
        // Comparing inside EXPECT_TRUE keeps a failure from printing 280020 bytes.
        EXPECT_TRUE(ReadToEnd(atOnce) == sound) << atOnce;
        EXPECT_EQ(result_, kEndOfData);
        ASSERT_EQ(stream().SetPosition(0), kOk);
        const std::string again = Read(10000);
        // A read may stop short of the 10000 bytes wanted, so only its least size and its content
        // are fixed.
        EXPECT_GE(again.size(), 9000u);
        EXPECT_TRUE(sound.starts_with(again));
    }
    // Each Acquire let go of the stream before it, so one decoder is left after three rounds; it
    // ends with its stream.
    EXPECT_EQ(Counter("decodersAlive"), 1);
    kept_ = {};
    EXPECT_EQ(Counter("decodersAlive"), 0);
    EXPECT_EQ(Counter("systemsStarted"), 2);  // once for each plug-in file
    Restart();
    EXPECT_EQ(Counter("systemsStopped"), 2);
}

TEST_F(Vox, StoredSamplesComeInTheMannerOfAiff) {
    InstallCodec();
    ASSERT_EQ(Acquire(VoxFile(1, 8, Bytes({0x80, 0, 1}))), kOk);
    // Samples of 8 bits have their top bit flipped, so 0x80, the middle, becomes 0. Those of 16
    // bits have their bytes swapped, and an odd last byte is dropped.
    EXPECT_EQ(Read(100), Bytes({0, 0x80, 0x81}));
    EXPECT_EQ(result_, kEndOfData);
    ASSERT_EQ(Acquire(VoxFile(1, 16, "abcde")), kOk);
    EXPECT_EQ(Read(100), "badc");
    ASSERT_EQ(Acquire(VoxFile(1, 8, "abc"), kAsInTheFile), kOk);
    EXPECT_EQ(format().containerId, kZelContainerAiff);
    // The samples begin at 12 + 24 + 8 = 44 and here come unchanged, although the format names
    // AIFF.
    EXPECT_EQ(Read(47).substr(44), "abc");
    EXPECT_THAT(Buffers(VoxFile(1, 16, "abcdef"), {}, 4), testing::ElementsAre("badc", "fe"));
}

}  // namespace
