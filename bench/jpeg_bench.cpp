// Plug-in files at work: making an object of one, and reading a photograph of 12 megapixels beside djpeg,
// which does the same with the same library.
#include <benchmark/benchmark.h>

#include <chrono>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "platform/system/modules.h"
#include "platform/system/paths.h"
#include "player/host/runtime/instance.h"
#include "player/host/runtime/plain_object.h"
#include "player/host/services/player_classes.h"
#include "player/host/registry/session.h"
#include "zel/data.h"
#include "zel/pixels.h"

using namespace player;

namespace {

// Reads one JPEG by turns through the plug-in reader and with djpeg, and reports the ratio of the
// two times. MakePhotograph writes BIG.PPM and has cjpeg make BIG.JPG of it; ReadJpeg then hands
// that file to the reader once and reads it in each turn into the same Canvas. The times are those
// of a steady wall clock, so the start of the djpeg process counts as part of its time.
constexpr ZelID kJpegReader = "4AE48C00-703F-11CF-A1BA-00AA0060CAA5";
constexpr int kWidth = 4000, kHeight = 3000;

// Keeps the pixels, as a receptor must.
class Canvas final : public PlainObject<IZelReceptorPixels> {
 public:
    ZelError SetRefCon(void*) override { return ZelError::kOk; }
    ZelError SetStatus(void*) override { return ZelError::kOk; }
    ZelError InquireFormat(int32_t, ZelPixelType*, int32_t, ZelImageSize*, int32_t, int32_t,
                           ZelRowOrder*) override {
        return ZelError::kOk;
    }
    // Nothing to prepare: the buffer has its full size from the start.
    ZelError BeginPixels(const ZelPixelFormat&) override { return ZelError::kOk; }
    ZelError SetPixels(int32_t row, const void* pixels, int32_t count) override {
        // Rows lie 12,000 bytes apart, so row 2 starts at 24,000. This holds only for three
        // channels of one byte each.
        std::memcpy(pixels_.data() + static_cast<size_t>(row) * kWidth * 3, pixels,
                    static_cast<size_t>(count));
        return ZelError::kOk;
    }
    ZelError EndPixels() override { return ZelError::kOk; }

 private:
    // 36,000,000 bytes, allocated and zeroed along with the canvas. ReadJpeg makes the canvas
    // before its loop, so this cost is in no measured time.
    std::vector<char> pixels_ = std::vector<char>(size_t{kWidth} * kHeight * 3);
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

// Returns whether cjpeg succeeded. The options go into the command line as they are, so they have
// to be words that cjpeg knows.
bool MakePhotograph(const std::filesystem::path& folder, const std::string& options) {
    // Comes first because opening a stream for writing does not create the folder.
    std::filesystem::create_directories(folder);
    std::vector<char> row(kWidth * 3);
    std::ofstream picture(folder / "BIG.PPM", std::ios::binary);
    picture << "P6 " << kWidth << ' ' << kHeight << " 255\n";
    uint32_t noise = 1;
    for (int y = 0; y < kHeight; ++y) {
        for (int x = 0; x < kWidth * 3; ++x) {
            // Overflow is intended here: unsigned arithmetic wraps, and the same start gives the
            // same noise each time.
            noise = noise * 1664525 + 1013904223;
            // For x = 49 and y = 10 the pattern is (6 + 2) ^ 80 = 88, to which the noise adds 0 to
            // 15. The sum is never above 199 + 15 = 214.
            row[static_cast<size_t>(x)] = static_cast<char>(((x / 24 * 3 + y / 5) ^ (x % 3 * 80)) % 200 +
                                                            static_cast<int>(noise >> 28));
        }
        picture.write(row.data(), static_cast<std::streamsize>(row.size()));
    }
    // Closed before cjpeg starts, or the last rows might still be in the stream's buffer and
    // missing from the file.
    picture.close();
    const std::string target = (folder / "BIG.JPG").string();
    return std::system(
               ("cjpeg " + options + " -outfile " + target + ' ' + (folder / "BIG.PPM").string()).c_str()) ==
           0;
}

void ReadJpeg(benchmark::State& state, const char* options) {
    const std::filesystem::path folder = Folder();
    // Without the file there is nothing to compare, so the benchmark ends before a session is
    // made.
    if (!MakePhotograph(folder, options)) return state.SkipWithError("cjpeg is missing");
    ZelSession session("");
    Start(session);
    const auto services = ZelCreate<IZelDataObjectMaker>(session, kZelDataServices);
    const auto reader = ZelCreate<IZelReader>(session, kJpegReader);
    ZelFormatRecord format;
    ZelRef<IZelDataObject> object;
    (void)ZelQuery<IZelFormatTable>(*services)->FormatIdFromName("kZelCfFormat_JPEG", &format.format);
    (void)services->NewDataObject(object.Out());
    (void)services->PutFile(object.get(), format, "C:\\BIG.JPG", 0);
    (void)reader->SetReaderDataSource(object.get());
    const ZelRef<Canvas> canvas(new Canvas);

    using Clock = std::chrono::steady_clock;
    Clock::duration ours{}, theirs{};
    // With exec, djpeg takes the place of the shell instead of running as a further process beside
    // it. Its output is thrown away, so no disk writing is in its time.
    const std::string djpeg = "exec djpeg -outfile /dev/null " + (folder / "BIG.JPG").string();
    for (auto _ : state) {
        const auto start = Clock::now();
        if (reader->Read(canvas.get(), IZelReceptorPixels::kId) != ZelError::kOk)
            state.SkipWithError("not read");
        // Ends the reader's time and starts that of djpeg, so nothing between the two goes
        // uncounted.
        const auto middle = Clock::now();
        if (std::system(djpeg.c_str()) != 0) state.SkipWithError("djpeg is missing");
        ours += middle - start;
        theirs += Clock::now() - middle;
        // Only the reader's time goes to the library; that of djpeg shows in the ratio alone.
        state.SetIterationTime(std::chrono::duration<double>(middle - start).count());
    }
    // Both sums count ticks of the same clock over the same turns, so the unit cancels out: 0.5
    // means half the time of djpeg.
    state.counters["to_djpeg"] = static_cast<double>(ours.count()) / static_cast<double>(theirs.count());
}
// The minimum of 3 seconds refers to the time set by hand, so a run lasts longer by the share of
// djpeg.
BENCHMARK_CAPTURE(ReadJpeg, Baseline, "-quality 85")
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->MinTime(3);
BENCHMARK_CAPTURE(ReadJpeg, Progressive, "-progressive")
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->MinTime(3);

}  // namespace
