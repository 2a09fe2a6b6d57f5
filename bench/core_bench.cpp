// Hot paths of the player's containers. What a run does many times a second has to stay far below a millisecond.
#include <benchmark/benchmark.h>

#include "player/core/item_list.h"
#include "player/core/quick_sort.h"
#include "player/script/values/symbols.h"

namespace {

using namespace player;

// The last of 40 items, as an icon's property is looked up.
void ItemLookUp(benchmark::State& state) {
    TaggedItemList list;
    for (uint16_t id = 1; id <= 40; ++id) (void)ItemSet(list, id, Bytes(10 + id));
    for (auto _ : state) benchmark::DoNotOptimize(list.Find(40));
}
BENCHMARK(ItemLookUp);

void Sort20000(benchmark::State& state, int (*valueAt)(int)) {
    std::vector<int> values;
    for (int i = 0; i < 20000; ++i) values.push_back(valueAt(i));
    for (auto _ : state) {
        std::vector<int> copy = values;
        QuickSortHuge(std::span(copy), [](int a, int b) { return a < b ? -1 : a > b; });
        benchmark::DoNotOptimize(copy.data());
    }
}
BENCHMARK_CAPTURE(Sort20000, reversed, [](int i) { return -i; })->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Sort20000, two_values, [](int i) { return i % 2; })->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Sort20000, random, [](int i) { return i * 7919 % 20011; })->Unit(benchmark::kMillisecond);

void SymbolLookUp(benchmark::State& state) {
    std::vector<std::string> names;
    SymbolDict symbols;
    for (int i = 0; i < 2000; ++i) {
        names.push_back("variable" + std::to_string(i * 37));
        symbols.Intern(names.back());
    }
    size_t next = 0;
    for (auto _ : state) benchmark::DoNotOptimize(symbols.Find(names[next = (next + 7) % names.size()]));
}
BENCHMARK(SymbolLookUp);

}  // namespace
