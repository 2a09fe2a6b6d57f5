// The core's hot paths. What a run of a piece does many times a second has to stay far below a millisecond.
#include <benchmark/benchmark.h>

#include "player/core/dm_list.h"
#include "player/core/dyn_array.h"
#include "player/core/hash_index.h"
#include "player/core/item_list.h"
#include "player/core/str.h"

namespace {

using namespace player;

// The last of 40 items, as an icon's property is looked up.
void ItemLookUp(benchmark::State& state) {
    TaggedItemList list;
    for (uint16_t id = 1; id <= 40; ++id) (void)ItemSet(list, id, Bytes(10 + id));
    for (auto _ : state) benchmark::DoNotOptimize(list.Find(40));
}
BENCHMARK(ItemLookUp);

void BlockAllocation(benchmark::State& state) {
    for (auto _ : state) {
        MemBlockPtr block = MemAlloc(24);
        block.data()[0] = 1;
        benchmark::DoNotOptimize(block.data());
    }
}
BENCHMARK(BlockAllocation);

struct Variable {
    uint32_t owner;
    uint16_t id;
    uint8_t value[16];
};

int ByOwnerAndId(const Variable& a, const Variable& b) {
    int order = CompareKey32(a.owner, b.owner);
    return order != 0 ? order : CompareKey16(a.id, b.id);
}

DynArray<Variable> Variables(uint16_t count) {
    DynArray<Variable> variables;
    for (uint32_t i = 0; i < count; ++i) {
        // 7919 is prime, so every id comes once, in no order.
        Variable variable{.owner = 1, .id = static_cast<uint16_t>(i * 7919 % count), .value = {}};
        variables.InsertSorted(variable, ByOwnerAndId);
    }
    return variables;
}

void SortedSearch(benchmark::State& state) {
    DynArray<Variable> variables = Variables(5000);
    uint16_t id = 0;
    for (auto _ : state) {
        id = static_cast<uint16_t>((id + 7919) % 5000);
        benchmark::DoNotOptimize(
            variables.FindSorted(Variable{.owner = 1, .id = id, .value = {}}, ByOwnerAndId));
    }
}
BENCHMARK(SortedSearch);

void SortedInsertionOf5000(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(Variables(5000).Count());
}
BENCHMARK(SortedInsertionOf5000)->Unit(benchmark::kMillisecond);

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

void NameLookUp(benchmark::State& state) {
    std::vector<std::string> names;
    HashIndex index = *HashIndex::Create(2000);
    for (uint16_t id = 1; id <= 2000; ++id) {
        names.push_back("variable" + std::to_string(id * 37));
        index.Add(names.back(), id);
    }
    size_t next = 0;
    for (auto _ : state) {
        const std::string& name = names[next = (next + 7) % names.size()];
        benchmark::DoNotOptimize(
            index.Find(name, [&](uint16_t id) { return StrCompareNoCase(names[id - 1U], name) == 0; }));
    }
}
BENCHMARK(NameLookUp);

// A pointer move over 300 objects.
void WalkOver300Objects(benchmark::State& state) {
    struct Object {
        uint32_t id;
        int left, right;
    };
    DmList<Object> list;
    for (int i = 0; i < 300; ++i) list.Append(std::make_unique<Object>(Object{0, i, i + 10}));
    for (auto _ : state) {
        int hits = 0;
        for (Object& object : list.Backwards()) hits += object.left <= 150 && object.right > 150;
        benchmark::DoNotOptimize(hits);
    }
}
BENCHMARK(WalkOver300Objects);

}  // namespace
