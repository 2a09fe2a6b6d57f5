/*
 * Checks the reader of WAV files against small files built chunk by chunk: what it finds, what it
 * refuses, and how it hands over streams and buffers. The first container offered gives the file
 * from its header to the end of the samples, the second gives the samples alone. The last tests
 * feed the reader from a stream in a data object and try the writer that shares its class id.
 */
#include "tests/modlets/sound/sound_fixture.h"
#include "tests/modlets/text_stream.h"

namespace {

using testing::ElementsAre;

constexpr ZelID kWavAgent = "677F0AE0-9621-11CF-B738-00AA00427621";
constexpr Choice kSamplesOnly = {.container = 1};
// These strings are built from one another, so their order here matters.
const std::string kSamples = Letters(1000), kFormat = FormatChunk(1, 1, 22050, 8),
                  kData = Chunk("data", kSamples);
const std::string kFile = Wave(kFormat + kData + Chunk("LIST", "no sound"));

class Wav : public SoundTest {
 protected:
    Wav() : SoundTest(kWavAgent, "D:\\X.WAV") { StartWith({"Rupvail"}); }
};

TEST_F(Wav, PositionsAreThoseOfTheChosenContainer) {
    ASSERT_EQ(Acquire(kFile), kOk);
    // 12 bytes of RIFF header, 24 of format chunk and 8 of data header put the samples at 44. The
    // end is 1044, before the LIST chunk.
    EXPECT_THAT(Places(), ElementsAre(44, 1000, 44, 1044, 1044));
    EXPECT_EQ(format().containerId, kZelContainerWave);
    EXPECT_EQ(format().compressionId, kZelNullID);
    EXPECT_EQ(format().frameCount, 1000);
    EXPECT_EQ(ReadToEnd(300), kFile.substr(0, 1044));

    ASSERT_EQ(Acquire(kFile, kSamplesOnly), kOk);
    EXPECT_THAT(Places(), ElementsAre(0, 1000, 0, 1000, 1000));
    EXPECT_EQ(ReadToEnd(300), kSamples);
    // A position a little behind the end is accepted and reads nothing; only a far one is refused.
    EXPECT_EQ(stream().SetPosition(1002), kOk);
    EXPECT_EQ(Read(10), "");
    EXPECT_EQ(stream().SetPosition(INT32_MAX), kBadPosition);
}

TEST_F(Wav, FindsTheSamplesAmongOtherChunks) {
    // Three bytes without padding. The cases below follow it with nothing, a zero or a space, and
    // the data chunk must be found each time.
    const std::string odd = Chunk("note", "odd");
    for (const std::string& chunks :
         {kData + kFormat, kFormat + odd + kData, kFormat + odd + '\0' + kData, kFormat + odd + ' ' + kData,
          FormatChunk(1, 1, 48000, 8, Little(30, 2) + Letters(32)) + kData,
          FormatChunk(1, 1, 8000, 0, Little(300, 2) + Letters(300)) + kData,
          kFormat + "data" + Little(0xFFFFFFFF, 4) + kSamples}) {
        ASSERT_EQ(Acquire(Wave(chunks), kSamplesOnly), kOk);
        EXPECT_EQ(ReadToEnd(4096), kSamples);
        // Plain samples hand on no tail, even where the file has one.
        EXPECT_EQ(format().formatTailBytes[0], 0);
    }
}

TEST_F(Wav, CodedSamplesComeAsStoredWithTheirTail) {
    ASSERT_EQ(Acquire(Wave(FormatChunk(2, 2, 22050, 4, Little(32, 2) + Letters(32)) + kData), kSamplesOnly),
              kOk);
    EXPECT_EQ(format().compressionId, kZelCodingMsAdpcm);
    // The tail comes without its two length bytes. Reading it as a C string also checks that a
    // zero follows the 32 letters.
    EXPECT_EQ(reinterpret_cast<const char*>(format().formatTailBytes.data()), Letters(32));
    EXPECT_EQ(ReadToEnd(4096), kSamples);
}

TEST_F(Wav, RefusesDamagedFiles) {
    for (const std::string& file :
         {std::string(), kFormat + kData, Wave(kFormat), Wave(kData),
          Wave(FormatChunk(7, 1, 48000, 8) + kData), Wave(FormatChunk(1, 0, 8000, 8) + kData),
          Wave(FormatChunk(1, 1, 0, 8) + kData), Wave("loop" + Little(0xFFFFFFF8, 4) + kFormat + kData)})
        EXPECT_EQ(Acquire(file), kUnsupportedFormat) << file.size();
    // Cut after 10 of the 16 bytes of the format chunk.
    EXPECT_EQ(Acquire(kFile.substr(0, 30)), kEndOfData);
    // ReaderOf empties kept_ before the argument is evaluated, so the receptor is null here, and
    // its kind is not one for sound.
    EXPECT_EQ(ReaderOf(kFile)->Read(kept_.get(), IZelReceptorPixels::kId), kBadArgument);
}

TEST_F(Wav, FillsBuffersUntilOneIsNotFull) {
    // The first buffer is exactly full, so the reader asks for another and ends with it empty.
    // With 600 the second holds 400 and is already the last.
    EXPECT_THAT(Buffers(kFile, kSamplesOnly, INT32_MAX), ElementsAre(kSamples, ""));
    EXPECT_THAT(Buffers(kFile, kSamplesOnly, 600),
                ElementsAre(kSamples.substr(0, 600), kSamples.substr(600)));
}

TEST_F(Wav, AStreamOfThePieceCanBeReadAgainAndAgain) {
    const ZelRef bytes(new TextStream(kFile));
    const auto maker = Create<IZelDataObjectMaker>(kZelDataServices);
    ZelFormatRecord wav;
    ZelRef<IZelDataObject> object;
    // Closed before it is handed over, so that the reader has to open it itself.
    ASSERT_EQ(bytes->Close(), kOk);
    ASSERT_EQ(ZelQuery<IZelFormatTable>(*maker)->FormatIdFromName("kZelCfFormat_WAV", &wav.format), kOk);
    ASSERT_EQ(maker->NewDataObject(object.Out()), kOk);
    ASSERT_EQ(maker->PutStream(object.get(), wav, bytes.get()), kOk);
    const auto reader = Create<IZelReader>(kWavAgent);
    // The first round leaves the stream at its end; the second must still get the samples from
    // their start.
    for (int i = 0; i < 2; ++i) {
        kept_ = ZelRef(new StreamKeeper(kSamplesOnly));
        ASSERT_EQ(reader->SetReaderDataSource(object.get()), kOk);
        ASSERT_EQ(reader->Read(kept_.get(), IZelReceptorSoundStream::kId), kOk);
        EXPECT_EQ(ReadToEnd(4096), kSamples);
    }
}

TEST_F(Wav, TheWriterTakesASourceAndWritesNothing) {
    const auto writer = Create<IZelWriter>(kWavAgent);
    const ZelStorageMedium medium = {kZelMediumFile, const_cast<char*>("D:\\OUT.WAV")};
    ASSERT_TRUE(WriteText("D:\\OUT.WAV", "old"));
    EXPECT_EQ(writer->WriteToZelStorageMedium(medium), kBadArgument);
    ASSERT_EQ(writer->SetWriterDataSource(ReaderOf(kFile).get()), kOk);
    // With a source the writer says that more follows, but the file keeps its old content.
    EXPECT_EQ(writer->WriteToZelStorageMedium(medium), kMoreFollows);
    EXPECT_EQ(TextOf("D:\\OUT.WAV"), "old");
}

}  // namespace
