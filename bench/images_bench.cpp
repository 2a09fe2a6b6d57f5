// Plug-in files at work: making an object of one, and reading a picture of 12 megapixels in each format
// beside another program that does so. Times are the processor's; memory is the peak of one read, with the
// receptor's copy, over the size of that copy.
//
// The first touch of that copy's pages can cost several times what decoding a JPEG does. It counts only against a
// peer that holds the whole picture too.
#include <benchmark/benchmark.h>
#include <malloc.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "bench/children.h"
#include "platform/system/modules.h"
#include "platform/system/paths.h"
#include "player/host/registry/instance.h"
#include "player/host/registry/player_classes.h"
#include "player/host/registry/session.h"
#include "player/host/runtime/plain_object.h"
#include "zel/data.h"
#include "zel/pixels.h"

using namespace player;

namespace {

// Reads a large picture through a plug-in reader and sets the processor time against that of a
// command-line program on the same file. MakePhotograph writes PLAIN, the contest's maker turns it
// into BIG, the reader decodes BIG into a Canvas, and the peer decodes it once more as a child
// process. The commands see the work folder directly, while the session sees it as drive C:. All
// contests share the file names there, so two must not run at once.
constexpr ZelID kJpegReader = "4AE48C00-703F-11CF-A1BA-00AA0060CAA5";
constexpr int kWidth = 4000, kHeight = 3000;

// Counts this process only; the time of the peers comes from ProcessorTimeOfChildren.
double ProcessorTime() { return static_cast<double>(std::clock()) / CLOCKS_PER_SEC; }

// Keeps the pixels, as a receptor must.
class Canvas final : public PlainObject<IZelReceptorPixels> {
 public:
    ZelError SetRefCon(void*) override { return ZelError::kOk; }
    ZelError SetStatus(void*) override { return ZelError::kOk; }
    // Writes to none of the pointers, so the values that the reader put there stand.
    ZelError InquireFormat(int32_t, ZelPixelType*, int32_t, ZelImageSize*, int32_t, int32_t,
                           ZelRowOrder*) override {
        return ZelError::kOk;
    }
    // Must come before the first row, since it sets the row length and the buffer. Three channels
    // give rows of 12,000 bytes and a picture of 36,000,000.
    ZelError BeginPixels(const ZelPixelFormat& format) override {
        rowBytes_ = static_cast<size_t>(format.width * format.channels);
        const double start = ProcessorTime();
        // Resizing a new vector fills it with zeros and so touches its pages. That cost is timed
        // by itself, for ReadImage to subtract where the peer has no such copy.
        pixels_.resize(size());
        secondsForMemory_ = ProcessorTime() - start;
        return ZelError::kOk;
    }
    ZelError SetPixels(int32_t row, const void* pixels, int32_t count) override {
        // Each row has its fixed place, so rows may come in any order, as in an interlaced file.
        // The count is in bytes and must not exceed a row.
        std::memcpy(pixels_.data() + static_cast<size_t>(row) * rowBytes_, pixels,
                    static_cast<size_t>(count));
        return ZelError::kOk;
    }
    ZelError EndPixels() override { return ZelError::kOk; }
    // Counts on a picture of kHeight rows, as MakePhotograph makes them.
    size_t size() const { return rowBytes_ * kHeight; }
    double secondsForMemory() const { return secondsForMemory_; }

 private:
    double secondsForMemory_ = 0;
    size_t rowBytes_ = 0;
    std::vector<char> pixels_;
};

std::filesystem::path Folder() { return std::filesystem::temp_directory_path() / "q6bench"; }

void Start(ZelSession& session) {
    platform::StartDrives(Folder().string());
    (void)session.AddBuiltIn(PlayerEntryPoints());
    (void)session.AddBuiltIn(DataEntryPoints());
    (void)session.AddFolder(platform::ProgramFolder() + "MODLETS\\", 5);
    (void)session.Start();
}

void PluginCreateQueryRelease(benchmark::State& state) {
    ZelSession session("");
    Start(session);
    for (auto _ : state) {
        const auto reader = ZelCreate<IZelReader>(session, kJpegReader);
        benchmark::DoNotOptimize(ZelQuery<IZelAgent>(*reader));
    }
}
BENCHMARK(PluginCreateQueryRelease);

// Of one channel for formats with a palette.
void MakePhotograph(const char* name, int channels) {
    std::vector<char> row(static_cast<size_t>(kWidth * channels));
    std::ofstream picture(Folder() / name, std::ios::binary);
    picture << (channels == 1 ? "P5 " : "P6 ") << kWidth << ' ' << kHeight << " 255\n";
    // A fixed start gives the same noise, and so the same file, in every run.
    uint32_t noise = 1;
    for (int y = 0; y < kHeight; ++y) {
        for (int x = 0; x < kWidth * channels; ++x) {
            noise = noise * 1664525 + 1013904223;
            // The pattern stays below 200 and the top four bits of the noise add at most 15, so
            // 214 is the largest value and fits a byte.
            row[static_cast<size_t>(x)] = static_cast<char>(
                ((x / 24 * 3 + y / 5) ^ (x % channels * 80)) % 200 + static_cast<int>(noise >> 28));
        }
        picture.write(row.data(), static_cast<std::streamsize>(row.size()));
    }
}

// The shell's messages are silenced. A program that is missing or fails gives a status other than
// 0, and so false.
bool Run(const std::string& command) {
    return std::system(("exec 2>/dev/null; cd " + Folder().string() + " && " + command).c_str()) == 0;
}

// The most bytes that were in use since the last call.
double TakePeakMemory() {
    std::ifstream status("/proc/self/status");
    double kilobytes = 0;
    // Goes through the file word by word; the word after the label is the peak in kilobytes.
    for (std::string word; status >> word;)
        if (word == "VmHWM:") status >> kilobytes;
    // Hands freed memory back before the peak is reset, or the next measurement would start from
    // memory no longer in use.
    malloc_trim(0);
    // Writing 5 sets the peak back to what is resident now.
    std::ofstream("/proc/self/clear_refs") << "5";
    return kilobytes * 1024;
}

struct Contest {
    ZelID reader;
    const char* format;
    int channels;
    const char* maker;  // makes the file BIG of the file PLAIN
    const char* peer;
    bool peerHoldsPicture = true;
};
// djpeg passes its rows on as it decodes, so the last value keeps the cost of the receptor's
// memory out of the comparison.
Contest Jpeg(const char* maker) {
    return {kJpegReader, "kZelCfFormat_JPEG", 3, maker, "djpeg BIG >/dev/null", false};
}
Contest Tiff(const char* maker) {
    return {"9CA092D8-BDFA-11CF-860D-000502D0A999", "kZelCfFormat_TIFF", 3, maker,
            "tiff2rgba -c none BIG PEER"};
}
Contest Gif(const char* maker) {
    return {"4AE48C03-703F-11CF-A1BA-00AA0060CAA5", "kZelCfFormat_GIF", 1, maker,
            "gif2rgb -1 -o /dev/null BIG"};
}
Contest Targa(const char* maker, int channels) {
    return {"4AE4FFFF-703F-11CF-A1BA-00AA0060CAA5", "kZelCfFormat_TGA", channels, maker,
            "tgatoppm BIG >/dev/null"};
}

void ReadImage(benchmark::State& state, const Contest& contest) {
    std::filesystem::create_directories(Folder());
    MakePhotograph("PLAIN", contest.channels);
    if (!Run(contest.maker)) return state.SkipWithError("the program that makes the file is missing");
    ZelSession session("");
    Start(session);
    const auto services = ZelCreate<IZelDataObjectMaker>(session, kZelDataServices);
    const auto reader = ZelCreate<IZelReader>(session, contest.reader);
    ZelFormatRecord format;
    ZelRef<IZelDataObject> object;
    (void)ZelQuery<IZelFormatTable>(*services)->FormatIdFromName(contest.format, &format.format);
    (void)services->NewDataObject(object.Out());
    (void)services->PutFile(object.get(), format, "C:\\BIG", 0);

    double ours = 0, memory = 0;
    // This total only grows and already holds the maker's time, so the peers' share is a
    // difference.
    const double theirsBefore = ProcessorTimeOfChildren();
    for (auto _ : state) {
        TakePeakMemory();
        // The call before reset the peak, so this one returns the memory in use just before the
        // read.
        const double memoryBefore = TakePeakMemory(), start = ProcessorTime();
        // A new canvas for each read, so that its memory counts in every peak.
        const ZelRef<Canvas> canvas(new Canvas);
        (void)reader->SetReaderDataSource(object.get());
        if (reader->Read(canvas.get(), IZelReceptorPixels::kId) != ZelError::kOk)
            state.SkipWithError("not read");
        // Of 0.30 s with 0.02 s for memory, 0.28 s count against djpeg and the full 0.30 s against
        // the other peers.
        const double took =
            ProcessorTime() - start - (contest.peerHoldsPicture ? 0 : canvas->secondsForMemory());
        ours += took;
        state.SetIterationTime(took);
        // Taken while the canvas still exists. A rise of 45 MB for a picture of 36 MB gives 1.25;
        // the largest of the reads is kept.
        memory = std::max(memory, (TakePeakMemory() - memoryBefore) / static_cast<double>(canvas->size()));
        // Run once for each read, so both sums cover the same number of pictures.
        if (!Run(contest.peer)) state.SkipWithError("the other program is missing");
    }
    // Below 1 the reader needs less processor time than the peer.
    state.counters["to_peer"] = ours / (ProcessorTimeOfChildren() - theirsBefore);
    state.counters["memory_to_picture"] = memory;
    // Not every contest makes PEER; removing a file that does not exist does no harm.
    for (const char* name : {"PLAIN", "BIG", "PEER"}) std::filesystem::remove(Folder() / name);
}
#define CONTEST(name, contest) \
    BENCHMARK_CAPTURE(ReadImage, name, contest)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(3)
CONTEST(JpegBaseline, Jpeg("cjpeg -quality 85 PLAIN >BIG"));
CONTEST(JpegProgressive, Jpeg("cjpeg -progressive PLAIN >BIG"));
CONTEST(TiffStrips, Tiff("ppm2tiff -c lzw -r 16 PLAIN BIG"));
CONTEST(TiffOneStrip, Tiff("ppm2tiff -c lzw -r 3000 PLAIN BIG"));
// The strips go to PEER first, and tiffcp rewrites them as tiles in BIG. The contest's peer later
// overwrites PEER.
CONTEST(TiffTiles, Tiff("ppm2tiff -c none -r 16 PLAIN PEER && tiffcp -t -c lzw PEER BIG"));
CONTEST(Gif, Gif("pamtogif PLAIN >BIG"));
CONTEST(GifInterlaced, Gif("pamtogif -interlace PLAIN >BIG"));
CONTEST(TargaColors, Targa("ppmtotga -rgb PLAIN >BIG", 3));
// ppmtoppm turns the grey file into a colour one for ppmtotga. It has at most 215 different
// values, which fit a map of 256.
CONTEST(TargaMapped, Targa("ppmtoppm <PLAIN | ppmtotga -cmap >BIG", 1));

}  // namespace
