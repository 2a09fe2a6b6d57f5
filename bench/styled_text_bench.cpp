// Laying out, typing into, scrolling and updating styled text.
#include <benchmark/benchmark.h>

#include "player/text/editing/embedded_text.h"
#include "player/text/editing/text_paint.h"
#include "player/text/editing/text_scroll.h"
#include "tests/text/test_styles.h"

using namespace player;

namespace {

// Measures the text editor's layout and painting on texts made up here. LongText or a loop of
// spans builds the text, LayOut brings its layout up to date, and PaintChanges draws what the text
// has noted as changed. Code that alters text or runs directly must invalidate the layout before
// the next LayOut, while the editing calls are followed by LayOut alone.
constexpr Rect kScreen(0, 0, 640, 480);

void LayOut(TextEditState& text) { benchmark::DoNotOptimize(LayoutTextEdit(text)); }

// Paragraphs of some 300 bytes, with another run every 30.
TextEditState LongText(int64_t bytes) {
    LoadTestStyles();
    TextEditState text(kScreen, kPieceSlot);
    // Adds whole pieces of 30 bytes, the tenth of which ends the paragraph. A request for 0 bytes
    // adds none and just yields an empty text with the styles loaded.
    for (int i = 0; text.length() < bytes; ++i) {
        text.text += i % 10 == 9 ? "and so this paragraph ends it\r" : "a few words of common lengths ";
        // Pushed after the text has grown, so the run begins where the next piece will; the last
        // one begins at the very end.
        text.runs.push_back({text.length(), 0, i % 2 == 0 ? kPlainStyle : kJustifiedStyle});
    }
    LayOut(text);
    return text;
}

void PaintChanges(TextEditState& text) {
    static platform::Surface screen(kScreen.width(), kScreen.height(), 32);
    platform::Canvas canvas(screen);
    // The exchange takes the changed area and leaves an empty one, so the next call paints only
    // what changed since. The static surface is created once and keeps its picture between calls.
    TextEditPaint(text, canvas, std::exchange(text.changed, {}));
}

void FullLayout(benchmark::State& state) {
    TextEditState text = LongText(state.range(0));
    for (auto _ : state) {
        // Without this the second round would find a finished layout and measure next to nothing.
        InvalidateTextLayout(text);
        LayOut(text);
    }
}
BENCHMARK(FullLayout)->Arg(3000)->Arg(30000)->Unit(benchmark::kMicrosecond);

void KeyAtTheEnd(benchmark::State& state) {
    TextEditState text = LongText(30000);
    text.selection = {text.length(), text.length()};
    for (auto _ : state) {
        TextEditReplaceSelection(text, "x");
        LayOut(text);
        // Selects the x just typed, so the next round replaces it and the text does not grow with
        // the number of rounds.
        --text.selection.start;
    }
}
BENCHMARK(KeyAtTheEnd)->Unit(benchmark::kMicrosecond);

void ScrollStep(benchmark::State& state) {
    TextEditState text = LongText(30000);
    AttachTextScroll(text);
    for (auto _ : state) {
        // Moves on by 12 and wraps below 10000, so the loop can run for any time.
        TextScrollTo(text, (text.scroll->position + 12) % 10000);
        PaintChanges(text);
    }
}
BENCHMARK(ScrollStep)->Unit(benchmark::kMicrosecond);

// Argument 1: everything is laid out and drawn, for comparison.
void OneOfFiftyValues(benchmark::State& state) {
    TextEditState text = LongText(0);
    for (uint32_t id = 1; id <= 50; ++id) {
        text.text += "Value: {";
        // The span covers just the brace, from length - 1 to length, and the two runs below begin
        // at the brace and right behind it.
        text.spans.push_back({text.length() - 1, text.length(), id, SpanKind::kEmbedded});
        text.runs.insert(text.runs.end(), {{text.length() - 1}, {text.length()}});
        text.text += id % 3 == 0 ? "\r" : "  ";
    }
    InvalidateTextLayout(text);
    int32_t value = 0;
    for (auto _ : state) {
        // Value 25 stands in the middle of the 50. The number differs from the one before in each
        // round, also when 999 is followed by 0, so there is always something to update.
        EmbedEvalAt(text, 25, ++value % 1000);
        if (state.range(0) == 1) InvalidateTextLayout(text);
        LayOut(text);
        PaintChanges(text);
    }
}
BENCHMARK(OneOfFiftyValues)->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

}  // namespace
