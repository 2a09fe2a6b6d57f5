// Drawing and measuring 1000 short texts, as a full screen of labels does.
#include <benchmark/benchmark.h>

#include <string>
#include <vector>

#include "platform/drawing/canvas.h"

using namespace platform;

namespace {

// Draws or measures the same thousand labels in each round. The font, the texts and, for drawing,
// the canvas are prepared before the loop, so only the text calls and the walk over the strings
// are timed. Each label has its own number, so no two texts are equal.
std::vector<std::string> ShortTexts() {
    std::vector<std::string> texts;
    for (int i = 0; i < 1000; ++i) texts.push_back("Answer " + std::to_string(i) + " of 1000");
    return texts;
}

FontRequest Arial(bool smooth) {
    FontRequest request;
    request.face = "Arial";
    request.height = -16;
    request.smooth = smooth;
    return request;
}

void Draw1000Texts(benchmark::State& run) {
    Surface screen(640, 480, 32);
    Canvas canvas(screen);
    // The first argument chooses smooth letters and the second an opaque background, which gives
    // four combinations in all.
    canvas.state.font = GetFont(Arial(run.range(0) != 0));
    canvas.state.backMode = run.range(1) != 0 ? BackMode::kOpaque : BackMode::kTransparent;
    std::vector<std::string> texts = ShortTexts();
    for (auto _ : run) {
        int at = 0;
        for (const std::string& text : texts) {
            // The two remainders keep each start within the screen and wrap at different points,
            // which scatters the labels: when at is 504, the text starts at 4, 44.
            canvas.TextOut({at % 500, at % 460}, text);
            at += 7;
        }
    }
}
BENCHMARK(Draw1000Texts)
    ->ArgNames({"smooth", "opaque"})
    ->ArgsProduct({{0, 1}, {0, 1}})
    ->Unit(benchmark::kMicrosecond);

void Measure1000Texts(benchmark::State& run) {
    auto font = GetFont(Arial(false));
    std::vector<std::string> texts = ShortTexts();
    for (auto _ : run) {
        int width = 0;
        for (const std::string& text : texts) width += font->TextWidth(text);
        // Uses the sum, so that the compiler cannot drop the measuring as work without a result.
        benchmark::DoNotOptimize(width);
    }
}
BENCHMARK(Measure1000Texts)->Unit(benchmark::kMicrosecond);

}  // namespace
