/*
 * Runs the sound decompressors over short codings, generated bytes and empty input, and checks the
 * samples and the answer of a pass. Inflated does a whole round of begin, one step and end, and
 * leaves the answer in result_, which must be looked at before the next call.
 */
#include "modlets/sound/common/staging_block.h"
#include "tests/modlets/sound/sound_fixture.h"
#include "tests/modlets/text_stream.h"

namespace {

constexpr ZelID kMace3 = "29F38B40-9E0B-11D0-8420-00AA00B4DAA4",
                kMace6 = "29F38B45-9E0B-11D0-8420-00AA00B4DAA4";
constexpr ZelID kIma4 = "F3FB97C0-42DA-11D0-80EA-00A0C9086956";

std::string Noise(int count) {
    std::string bytes;
    // The bytes are the same in each run, starting 5, 25, 59, as the sums below depend on them.
    for (int64_t i = 0; i < count; ++i) bytes += static_cast<char>((7 * i * i + 13 * i + 5) % 251);
    return bytes;
}

std::string Interleaved(const std::string& left, const std::string& right, size_t turn) {
    std::string both;
    // Both sides need the same length, since substr throws when it starts behind the end.
    for (size_t i = 0; i < left.size(); i += turn) both += left.substr(i, turn) + right.substr(i, turn);
    return both;
}

class Decompressors : public ModletTest {
 protected:
    using enum ZelError;
    Decompressors() { StartWith({"Yolvent", "Cartwil"}); }

    // One pass; its answer is left in `result_`.
    std::string Inflated(const ZelID& classId, const std::string& coded, int32_t channels = 1,
                         int32_t size = 1000000) {
        const ZelRef in(new TextStream(coded));
        StagingBlock out;
        ZelRef<IZelDict> parameters;
        EXPECT_EQ(Create<IZelDictMaker>(kZelDataServices)->NewDict(parameters.Out()), kOk);
        EXPECT_EQ(parameters->Put(ZelDictType::kLong, &size, 4, kZelKeyChunkSize), kOk);
        const auto decompressor = Create<IZelSoundDecompress>(classId);
        // The channel count is still missing, which must be reported without spoiling the second
        // attempt.
        EXPECT_EQ(decompressor->BeginInflate(in.get(), &out, parameters.get()), kNoKey);
        EXPECT_EQ(parameters->Put(ZelDictType::kLong, &channels, 4, kZelKeyChannelCount), kOk);
        result_ = decompressor->BeginInflate(in.get(), &out, parameters.get());
        if (result_ == kOk) result_ = decompressor->DoInflate(in.get(), &out);
        EXPECT_EQ(decompressor->EndInflate(in.get(), &out), kOk);
        std::vector<uint8_t> samples(static_cast<size_t>(out.Waiting()));
        out.Take(samples);
        return {samples.begin(), samples.end()};
    }
    std::string Sha1(const std::string& bytes) {
        EXPECT_TRUE(WriteText("D:\\IN", bytes));
        EXPECT_EQ(std::system(("cd " + drives_.Host("d") + " && sha1sum IN >OUT").c_str()), 0);
        return TextOf("D:\\OUT").substr(0, 40);
    }

    ZelError result_ = kOk;
};

// The sums are those of another decoder's output.
TEST_F(Decompressors, MaceGivesTheKnownSamples) {
    EXPECT_EQ(Inflated(kMace3, "\x21\x21"), "\x80\x80\x81\x81\x81\x81");
    EXPECT_EQ(Inflated(kMace6, "\xE0"), "\x7F\x7F\x7F\x80\x80\x80");
    EXPECT_EQ(Sha1(Inflated(kMace3, Noise(2000))), "84f31bc2fa7b727db76bd10352bf5a573890d399");
    EXPECT_EQ(Sha1(Inflated(kMace6, Noise(2000))), "797bdeeb0373ed73e232d3bed76c0ec434fddee2");
}

TEST_F(Decompressors, MaceGoesByPassesAndChunks) {
    // One pass takes a chunk of 1000 bytes, at six samples each, and leaves the other 1000
    // undecoded.
    EXPECT_EQ(Inflated(kMace6, Noise(2000), 1, 1000).size(), 6000u);
    EXPECT_EQ(result_, kPassDone);
    EXPECT_EQ(Inflated(kMace6, ""), "");
    EXPECT_EQ(result_, kPassDone);
    // The byte behind the first 10920 sounds as it does at the very start, so nothing is carried
    // over from before.
    EXPECT_TRUE(Inflated(kMace6, Noise(10920) + "\xE0").ends_with(Inflated(kMace6, "\xE0")));
    for (const int32_t channels : {0, 17}) {
        Inflated(kMace3, Noise(100), channels);
        EXPECT_EQ(result_, kBadArgument);
    }
}

TEST_F(Decompressors, ChannelsAreDecodedApart) {
    const std::string left = Noise(680), right = Letters(680);
    // The turn is how many coded bytes a channel has before the other follows, and the samples
    // then alternate singly. 680 is a multiple of 1, 2 and 34, so no turn is cut short.
    const struct {
        ZelID id;
        size_t turn, sampleSize;
    } codings[] = {{kMace3, 2, 1}, {kMace6, 1, 1}, {kIma4, 34, 2}};
    for (const auto& [id, turn, sampleSize] : codings)
        EXPECT_TRUE(Inflated(id, Interleaved(left, right, turn), 2) ==
                    Interleaved(Inflated(id, left), Inflated(id, right), sampleSize))
            << turn;
}

TEST_F(Decompressors, ImaGivesTheKnownSamples) {
    // The upper nine bits of 0x1234 give the start, 4608, and the lower seven the step index, 52.
    // That step is 1060, and the low half of a byte comes first: 0 adds 1060 / 8 = 132, which
    // makes 4740.
    EXPECT_EQ(Inflated(kIma4, "\x12\x34\x70\x8F"),
              Little(4740, 2) + Little(6544, 2) + Little(2671, 2) + Little(2118, 2));
    // Index 127 is held at the last step, 32767, an eighth of which is 4095. The next sample would
    // fall below the range and stops at -32768.
    EXPECT_EQ(Inflated(kIma4, Bytes({0x80, 0xFF, 0xF0})), Little(0x8080 + 4095, 2) + Little(0x8000, 2));
}

TEST_F(Decompressors, ImaTakesWholePacketsAndTellsTheEnd) {
    const struct {
        int coded, size;
        size_t samples;
        // A packet has 34 bytes and gives 64 samples. A size of 3433 is cut to 100 packets, and 33
        // holds none. At the end of the input a partial packet still counts: 3399 bytes are 99
        // packets and 33 bytes, two of them its head, so 6336 + 62 = 6398.
        ZelError result;
    } cases[] = {{5000, 3400, 6400, kOk}, {5000, 3433, 6400, kOk},   {100, 33, 0, kOk},
                 {0, 3400, 0, kPassDone}, {35, 3400, 64, kPassDone}, {3399, 3400, 6398, kPassDone}};
    for (const auto& each : cases) {
        EXPECT_EQ(Inflated(kIma4, Noise(each.coded), 1, each.size).size(), 2 * each.samples) << each.coded;
        EXPECT_EQ(result_, each.result) << each.coded;
    }
}

}  // namespace
