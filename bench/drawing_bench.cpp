// Drawing at the size of the screen. Copies and fills also tell their time as a ratio to memcpy of the same
// bytes, which they should stay close to.
#include <benchmark/benchmark.h>

#include <cstring>
#include <ctime>

#include "platform/desktops/machine.h"
#include "platform/drawing/canvas.h"
#include "platform/drawing/pixels.h"
#include "platform/windows/screen.h"
#include "platform/windows/screen_palette.h"
#include "player/display/drawing/bitmap_cache.h"
#include "player/display/pictures/picture_play.h"

namespace platform {
namespace {

// Times drawing operations on surfaces of 640 by 480 pixels. The cached bitmap, the copies, the
// fill, the inversion and the stretch hand their drawing to Measure, which sets the processor time
// of one iteration against that of a memcpy of 1,228,800 bytes. The shapes, the line and the
// palette change report only the library's own times. Surfaces are made before the timed loop, so
// their allocation does not count.
constexpr int kWidth = 640;
constexpr int kHeight = 480;

double ProcessorSeconds() { return static_cast<double>(std::clock()) / CLOCKS_PER_SEC; }

// The time of one full-screen memcpy, in seconds.
double MemcpyTime() {
    // Measured once, by whichever benchmark asks first; later calls return the stored value.
    static const double time = [] {
        // Filling both buffers touches their pages beforehand, so that the rounds below time
        // copying and not the first use of memory.
        std::vector<uint8_t> from(size_t{kWidth} * kHeight * 4, 1);
        std::vector<uint8_t> to(from.size(), 2);
        constexpr int kRounds = 5000;
        const double start = ProcessorSeconds();
        for (int i = 0; i < kRounds; ++i) {
            std::memcpy(to.data(), from.data(), from.size());
            // Nothing reads the copy, so without these two calls the compiler could drop the loop.
            benchmark::DoNotOptimize(to.data());
            benchmark::ClobberMemory();
        }
        return (ProcessorSeconds() - start) / kRounds;
    }();
    return time;
}

// Runs the drawing and adds the column "to_memcpy".
template <class Draw>
void Measure(benchmark::State& state, Draw draw) {
    // Taken before the start is noted: the first call runs 5000 copies, which would otherwise
    // count as drawing.
    const double unit = MemcpyTime();
    const double start = ProcessorSeconds();
    for (auto _ : state) {
        draw();
        benchmark::ClobberMemory();
    }
    const double time = ProcessorSeconds() - start;
    // If 1000 iterations take 0.2 s and a memcpy 0.0001 s, the column shows 0.0002 / 0.0001 = 2.
    state.counters["to_memcpy"] = time / static_cast<double>(state.iterations()) / unit;
}

// A picture of one masked bitmap, drawn again from the bitmap cache. Goal: 4.
void CachedMaskedBitmap(benchmark::State& state) {
    constexpr player::RecordId kPicture = player::MakeId(player::kPieceSlot, 7);
    player::CachedBitmap bitmap;
    bitmap.destination = bitmap.image.emplace(kWidth, kHeight, 32).bounds();
    Canvas(bitmap.mask.emplace(kWidth, kHeight, 1)).Ellipse(bitmap.destination);
    player::InitBitmapCache(1);
    AddToBitmapCache(kPicture, player::kWholePicture, std::move(bitmap));
    Surface screen(kWidth, kHeight, 32);
    Canvas canvas(screen);
    Measure(state, [&] { player::RunPictContext(canvas, kPicture, {}, true); });
}
BENCHMARK(CachedMaskedBitmap);

// The arguments are the depth of the source and the raster operation. The ratio is to 32-bit bytes
// at every depth, since that is what the screen receives.
void FullScreenCopy(benchmark::State& state) {
    Surface screen(kWidth, kHeight, 32);
    Surface picture(kWidth, kHeight, static_cast<int>(state.range(0)));
    Canvas canvas(screen);
    const Canvas source(picture);
    Measure(state, [&] {
        canvas.Blt(screen.bounds(), source, {0, 0}, static_cast<RasterOp>(state.range(1)));
    });
}
BENCHMARK(FullScreenCopy)
    ->ArgNames({"bits", "operation"})
    ->Args({32, kSrcCopy})
    ->Args({32, kSrcAnd})
    ->Args({24, kSrcCopy})
    ->Args({8, kSrcCopy})
    ->Args({1, kSrcCopy})
    ->Args({32, kPatternSelectsSrc});

void FullScreenFill(benchmark::State& state) {
    Surface screen(kWidth, kHeight, 32);
    Canvas canvas(screen);
    Measure(state, [&] { canvas.FillRect(screen.bounds(), Rgb(1, 2, 3)); });
}
BENCHMARK(FullScreenFill);

void FullScreenInvert(benchmark::State& state) {
    Surface screen(kWidth, kHeight, 32);
    Canvas canvas(screen);
    Measure(state, [&] { canvas.InvertRect(screen.bounds()); });
}
BENCHMARK(FullScreenInvert);

// Source and destination are the same surface and overlap: rows 10 to 479 move to rows 0 to 469.
// The copy must not overwrite a row before that row has been read.
void Scroll(benchmark::State& state) {
    Surface screen(kWidth, kHeight, 32);
    Canvas canvas(screen);
    Measure(state, [&] { canvas.Blt({0, 0, kWidth, kHeight - 10}, canvas, {0, 10}); });
}
BENCHMARK(Scroll);

// The source has half the width and height and 8 bits, so each of its pixels becomes a block of 2
// by 2 in another depth.
void StretchToScreen(benchmark::State& state) {
    Surface screen(kWidth, kHeight, 32);
    Surface picture(kWidth / 2, kHeight / 2, 8);
    Canvas canvas(screen);
    const Canvas source(picture);
    Measure(state, [&] { canvas.StretchBlt(screen.bounds(), source, picture.bounds()); });
}
BENCHMARK(StretchToScreen);

void SmallRectangle(benchmark::State& state) {
    Surface screen(kWidth, kHeight, 32);
    Canvas canvas(screen);
    canvas.state.brush = Brush::Solid(Rgb(200, 0, 0));
    for (auto _ : state) canvas.Rectangle({20, 20, 80, 60});
}
BENCHMARK(SmallRectangle);

void LargeEllipse(benchmark::State& state) {
    Surface screen(kWidth, kHeight, 32);
    Canvas canvas(screen);
    canvas.state.brush = Brush::Solid(Rgb(200, 0, 0));
    for (auto _ : state) canvas.Ellipse({20, 20, 420, 320});
}
BENCHMARK(LargeEllipse);

void DiagonalLine(benchmark::State& state) {
    Surface screen(kWidth, kHeight, 32);
    Canvas canvas(screen);
    for (auto _ : state) {
        // Needed in each turn, because a line starts where the last one ended; the second would
        // otherwise have no length.
        canvas.MoveTo({0, 0});
        canvas.LineTo({640, 480});
    }
}
BENCHMARK(DiagonalLine);

// A screen of 256 colours gets others, and is shown. Goal: under 5 ms. With 1, a photograph is drawn anew for them.
void PaletteChange(benchmark::State& state) {
    const Machine machine({});
    ChooseScreenDepth("8");
    Surface photograph(kWidth, kHeight, 24);
    // All three parts stay below 256: the last pixel, x 639 and y 479, gets 254, 254 and 306081 /
    // 1300 = 235.
    for (int y = 0; y < kHeight; ++y) {
        for (int x = 0; x < kWidth; ++x)
            photograph.SetPixelAt(x, y, TrueValue(Rgb(x * 255 / kWidth, y * 255 / kHeight, x * y / 1300)));
    }
    Palette palettes[2];
    // 236 colours leave 20 places free in a table of 256. Entry 235 is (240, 150, 50) in the first
    // palette and (120, 75, 25) in the second; only entry 0, black, is the same in both.
    for (int i = 0; i < 236; ++i) {
        palettes[0].colors.push_back(Rgb(i / 36 * 40, i / 6 % 6 * 50, i % 6 * 50));
        palettes[1].colors.push_back(Rgb(i / 36 * 20, i / 6 % 6 * 25, i % 6 * 25));
    }
    int turn = 0;
    for (auto _ : state) {
        // The turn flips before it is used, so the palettes come in the order 1, 0, 1, and no turn
        // asks for the one already there.
        RealizePalette(kNoWindow, palettes[turn ^= 1], PaletteUse::kKeepsSystemColors);
        if (state.range(0) != 0) Canvas(ScreenSurface()).Blt(photograph.bounds(), photograph, {});
        ShowScreen();
    }
}
BENCHMARK(PaletteChange)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace platform
