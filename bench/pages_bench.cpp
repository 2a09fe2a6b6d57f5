// Turning a page in frameworks of several sizes, and searching a thousand icons with a kilobyte of text each.
#include <benchmark/benchmark.h>

#include "bench/scene.h"
#include "player/engine/pages/navigation.h"
#include "player/engine/pages/page_search.h"
#include "player/engine/presentation/presentation.h"
#include "player/text/text.h"

namespace player {
namespace {

// The lines of `ofEachPage` go below a display that is indented by four, so they need eight spaces
// of their own and a line break at the end.
std::string Book(int64_t pages, const std::string& ofEachPage) {
    std::string text =
        "piece \"Book\"\nframework \"Book\"\n    list entry\n        display \"Head\"\n"
        "            rectangle 0,0 400,20 fill red\n";
    for (int page = 0; page < pages; ++page) text += "    display \"\"\n" + ofEachPage;
    return text;
}

// Steps until the kernel has nothing more to do at once, then draws, so that a timed turn includes
// its drawing.
void Walk() {
    while (!ExecKernelStep()) continue;
    FlushDisplay();
}

// From the link to the new page on the screen.
void PageTurn(benchmark::State& state) {
    // Text has to be started before the scene, whose constructor already runs the piece up to its
    // first page.
    StartText();
    Scene scene(Book(state.range(0), "        text 10,30 390,200 \"A page with a line of text\"\n"));
    Walk();
    for (auto _ : state) {
        // The loop may run more often than there are pages, so a turn from the last page has to
        // succeed as well, or the program aborts.
        if (!NavigateBy({.kind = Destination::kNext, .source = KernelCurrentIcon()})) std::abort();
        Walk();
    }
}
BENCHMARK(PageTurn)->Arg(10)->Arg(1000)->Arg(10000)->Unit(benchmark::kMicrosecond);

void Search(benchmark::State& state, const char* query, bool indexed, SearchOptions options) {
    // The number in each sentence is the length so far: 0, then 43, then 87. "cat" is in none of
    // them, so those searches cannot end early at a match.
    std::string words;
    while (words.size() < 1024)
        words += "the quick brown fox jumps over " + std::to_string(words.size()) + " lazy dogs ";
    StartText();
    Scene scene(Book(
        1000, "        text 10,30 390,200 \"" + words + "\"\n" + (indexed ? "        word_index\n" : "")));
    for (auto _ : state) state.counters["matches"] = HotTextSearch(query, options);
}
BENCHMARK_CAPTURE(Search, AbsentWord, "cat", false, {})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Search, AbsentWordWithIndex, "cat", true, {})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Search, PartOfWord, "cat", false, {.partsOfWords = true})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Search, EveryOccurrence, "fox dog*", true, {.everyOccurrence = true})
    ->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace player
