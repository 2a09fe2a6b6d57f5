// The viewers at work: an image of the screen's size drawn again, plainly and through its alpha, beside memcpy of as
// many screen pixels; and a bitmap file of 12 megapixels loaded beside bmptopnm.
#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include <cstring>
#include <filesystem>
#include <fstream>

#include "platform/system/paths.h"
#include "player/host/host.h"
#include "player/host/registry/instance.h"
#include "player/host/registry/session.h"
#include "player/host/services/graphics_context.h"
#include "player/host/services/viewer_host.h"

using namespace player;

namespace {

// Measures the viewer services against plain tools by processor time. Plugins keeps the drives and
// the session alive for the length of a benchmark and has to be created before any service is
// asked for. Inside the loop each round runs our work and its yardstick one after the other
// through Cost, and the sums give a ratio as a counter. The time that the library itself prints
// covers both, so the ratio is the figure to read.
struct Plugins {
    Plugins() {
        platform::StartDrives(folder.string());
        ZelSessionInit();
    }
    ~Plugins() { ZelSessionShutdown(); }
    const std::filesystem::path folder = std::filesystem::temp_directory_path() / "q6bench";
};

// Seconds of the processor: our own and those of the programs that we have waited for.
template <typename Work>
double Cost(Work work) {
    const auto used = [] {
        timespec own;
        rusage others;
        clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &own);
        getrusage(RUSAGE_CHILDREN, &others);
        // Whole seconds are added apart from the fractions, which are first brought to
        // nanoseconds. Half a second of our own, 500,000,000 ns, and 250,000 us of a child make
        // 750,000,000 ns, or 0.75 seconds.
        return static_cast<double>(own.tv_sec + others.ru_utime.tv_sec + others.ru_stime.tv_sec) +
               static_cast<double>(own.tv_nsec + 1000 * (others.ru_utime.tv_usec + others.ru_stime.tv_usec)) /
                   1e9;
    };
    const double before = used();
    work();
    return used() - before;
}

// Fills the memory with bytes that look random but are the same in every run. The product wraps at
// 32 bits and its top byte is kept: 0, 1 and 2 give 0, 158 and 60.
void Speckle(void* bits, uint32_t size) {
    for (uint32_t i = 0; i < size; ++i)
        static_cast<uint8_t*>(bits)[i] = static_cast<uint8_t>(i * 2654435761U >> 24);
}

void DrawAgain(benchmark::State& state, uint16_t depth, ZelInk ink) {
    constexpr ZelRect kScreen = {0, 0, 480, 640};
    const Plugins plugins;
    const auto image = ZelCreate<IZelNativeImage>(*ZelGetSession(), kZelNativeImage);
    const ZelBitmapInfo info = {{.width = kScreen.right, .height = kScreen.bottom, .bitCount = depth}};
    ZelRef<IZelImageServices> images;
    // The order matters: the image gets its format, then is locked, and only then are its bits
    // asked for. The first failure skips the rest.
    if (!image || image->Init(&info, 1) != ZelError::kOk || image->Lock() != ZelError::kOk ||
        ViewerServices()->GetImageInterface(images.Out()) != ZelError::kOk)
        return state.SkipWithError("no viewer services");
    Speckle(image->GetBits(), image->GetBitmapInfo()->header.imageSize);
    // The alpha values vary from pixel to pixel as well, so the blended run cannot get by with one
    // case such as fully opaque.
    Speckle(image->GetAlphaBits(), image->GetAlphaBitmapInfo()->header.imageSize);

    platform::Surface screen(kScreen.right, kScreen.bottom, 32);
    const platform::Surface other = screen;
    platform::Canvas canvas(screen);
    const LentContext context(canvas);
    double ours = 0, theirs = 0;
    for (auto _ : state) {
        ours += Cost([&] {
            (void)images->DrawNativeImage(image.get(), context.get(), nullptr, kScreen, kScreen, ink, nullptr,
                                          nullptr);
        });
        // Timed in the same round as the drawing, so that a change in the machine's speed touches
        // both sums.
        theirs += Cost(
            [&] { std::memcpy(screen.Row(0), other.Row(0), size_t{4} * kScreen.right * kScreen.bottom); });
    }
    state.counters["to_memcpy"] = ours / theirs;
}
BENCHMARK_CAPTURE(DrawAgain, TrueColor, 24, ZelInk::kCopy)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(DrawAgain, Indexed, 8, ZelInk::kCopy)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(DrawAgain, Blended, 24, ZelInk::kAlpha)->Unit(benchmark::kMicrosecond);

double PeakMemory() {
    rusage own;
    getrusage(RUSAGE_SELF, &own);
    // Linux gives this in kilobytes. It is the highest value so far and never falls, so a
    // difference shows only growth beyond the earlier peak.
    return static_cast<double>(own.ru_maxrss) * 1024;
}

void LoadBitmapFile(benchmark::State& state) {
    constexpr int kWidth = 4000, kHeight = 3000;
    const Plugins plugins;
    // The drive C: lies in this folder, so the same file is C:\BIG.BMP for the viewer and a host
    // path for the shell.
    const std::string path = plugins.folder / "BIG.BMP";
    const std::string size = std::to_string(kWidth) + ' ' + std::to_string(kHeight);
    if (std::system(("ppmpat -argyle2 " + size + " | ppmtobmp -quiet -bpp 24 > " + path).c_str()) != 0)
        return state.SkipWithError("netpbm is missing");
    // Taken after the set-up, so that the memory used for starting the plug-ins is not counted as
    // part of loading.
    const double memoryBefore = PeakMemory();
    double ours = 0, theirs = 0;
    for (auto _ : state) {
        ours += Cost([&] {
            // Local to the work, so letting go of the loaded picture is part of our cost.
            ZelRef<IZelMMXAsset> asset;
            if (ViewerServices()->TepAcquireViewer("C:\\BIG.BMP", nullptr, 0, asset.Out()) != ZelError::kOk ||
                asset->StreamInMedia(nullptr) != ZelError::kOk)
                state.SkipWithError("not read");
        });
        theirs += Cost([&] {
            // The exec puts bmptopnm in the shell's place instead of adding a process. std::system
            // waits for it, which is what makes its time appear among the children's.
            if (std::system(("exec bmptopnm -quiet " + path + " > /dev/null").c_str()) != 0)
                state.SkipWithError("bmptopnm is missing");
        });
    }
    state.counters["to_bmptopnm"] = ours / theirs;
    // The picture has 4000 x 3000 pixels of 3 bytes, 36,000,000 bytes. A result of 1 means that
    // the peak has grown by one such picture, 2 by two.
    state.counters["memory_to_picture"] = (PeakMemory() - memoryBefore) / (3.0 * kWidth * kHeight);
}
BENCHMARK(LoadBitmapFile)->Unit(benchmark::kMillisecond)->Iterations(5);

}  // namespace
