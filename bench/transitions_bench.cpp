// Copies through graphics contexts, beside memcpy, and the work of the plug-in's transitions on a whole screen.
#include <benchmark/benchmark.h>

#include <cstring>
#include <ctime>
#include <filesystem>

#include "platform/system/paths.h"
#include "player/host/host.h"
#include "player/host/registry/session.h"
#include "player/host/services/graphics_context.h"
#include "zel/assets.h"

using namespace platform;
using namespace player;

namespace {

// Compares ways to bring one full picture onto another surface. Screens starts the drives and the
// plug-in session and wraps two surfaces of equal size in graphics contexts, one as source and one
// as target. The copy benchmarks go through these contexts, with memcpy on the bare rows as the
// yardstick. The transition benchmark takes actors from the registry and runs each through Cue,
// Continue and Finish.
constexpr ZelRect kScreen = {0, 0, 480, 640};

struct Screens {
    // The session is started before the contexts are created, and the destructor goes the opposite
    // way.
    Screens() {
        StartDrives((std::filesystem::temp_directory_path() / "q6bench").string());
        ZelSessionInit();
        picture.FillRect(pictureSurface.bounds(), kWhite);
        picture.Ellipse(pictureSurface.bounds());
        (void)CreateGraphicsContext(window, kNoWindow, to.Out());
        (void)CreateGraphicsContext(picture, kNoWindow, from.Out());
    }
    ~Screens() {
        // Members are destroyed only after the destructor's body, so the contexts must be let go
        // here, while the session still runs.
        to = from = {};
        ZelSessionShutdown();
    }
    void Copy(const ZelRect& rect, ZelInk ink) {
        (void)to->CopyFrom(rect, from.get(), rect, ink, nullptr, nullptr);
    }

    Surface windowSurface{640, 480, 32}, pictureSurface{640, 480, 32};
    // Declared after the surfaces because each canvas is built on one; members are created in this
    // order and destroyed in reverse.
    Canvas window{windowSurface}, picture{pictureSurface};
    ZelRef<IZelMMGC> to, from;
};

void MemcpyOfAScreen(benchmark::State& state) {
    Screens screens;
    for (auto _ : state) {
        // One copy from row 0 covers the whole screen, which relies on the rows lying one after
        // another without gaps, at 4 bytes a pixel.
        std::memcpy(screens.windowSurface.Row(0), screens.pictureSurface.Row(0), 640 * 480 * 4);
        benchmark::ClobberMemory();
    }
}
BENCHMARK(MemcpyOfAScreen)->Unit(benchmark::kMicrosecond);

void CopyFromAScreen(benchmark::State& state) {
    Screens screens;
    for (auto _ : state) screens.Copy(kScreen, ZelInk::kCopy);
}
BENCHMARK(CopyFromAScreen)->Unit(benchmark::kMicrosecond);

void CopyFromTenThousandBlocks(benchmark::State& state) {
    Screens screens;
    for (auto _ : state) {
        for (int block = 0; block < 10'000; ++block) {
            // 40 blocks across and 30 down cover the screen, so 10,000 go over it eight times and
            // a third. Block 1241 is column 1 of row 31, which wraps to row 1: x and y are both
            // 16. The rectangle takes top and left first.
            const int x = block % 40 * 16, y = block / 40 % 30 * 16;
            screens.Copy({y, x, y + 16, x + 16}, ZelInk::kCopy);
        }
    }
}
BENCHMARK(CopyFromTenThousandBlocks)->Unit(benchmark::kMicrosecond);

void CopyFromSmallPartWithInk(benchmark::State& state) {
    Screens screens;
    for (auto _ : state) screens.Copy({60, 80, 92, 112}, static_cast<ZelInk>(state.range(0)));
}
BENCHMARK(CopyFromSmallPartWithInk)->Arg(36)->Arg(8)->Unit(benchmark::kMicrosecond);

// Does all the steps of 2 seconds without waiting for them.
void RunAtOnce(Screens& screens, IZelDict* entry, int chunk) {
    ZelRef<IZelMMXAsset> asset;
    ZelRef<IZelMMTransitionActor> actor;
    (void)ZelGetRegistry()->GetSavedInstance(entry, nullptr, asset.OutAny());
    (void)asset->NewXActor(actor.OutAny());
    // The elapsed time is already the full duration, so the actor has no reason to hold back steps
    // that are not yet due.
    const TransitionParams params = {.chunk = chunk, .duration = 2000, .elapsed = 2000};
    (void)actor->Cue(screens.to.get(), screens.from.get(), kScreen, params);
    // Continue may do a part at a time; only a done other than 0 ends the loop and lets Finish
    // follow.
    for (int32_t done = 0; done == 0;)
        (void)actor->Continue(screens.to.get(), screens.from.get(), kScreen, params, &done);
    (void)actor->Finish(screens.to.get(), screens.from.get(), kScreen, params);
}

// With chunks of one pixel, which is the most work. The label names it.
void SlowestTransition(benchmark::State& state) {
    Screens screens;
    RegistryEntry* slowest = nullptr;
    // Starts below zero, so that a transition too quick for the clock, with 0 ticks, is still
    // taken when there is no slower one.
    std::clock_t longest = -1;
    for (const auto& place : ZelGetRegistry()->AllEntries()) {
        if (place.entry->GetLong(kZelKeyActorType) != kZelTransitionActorType) continue;
        const std::clock_t began = std::clock();
        RunAtOnce(screens, place.entry.get(), 1);
        if (const std::clock_t took = std::clock() - began; took > longest) {
            longest = took;
            // The bare pointer is used after the loop, so it relies on the registry keeping its
            // entries while the session runs.
            slowest = place.entry.get();
        }
    }
    if (slowest == nullptr) return state.SkipWithError("no plug-in offers a transition");
    state.SetLabel(slowest->GetText("displayNameString"));
    for (auto _ : state) RunAtOnce(screens, slowest, 1);
}
BENCHMARK(SlowestTransition)->Unit(benchmark::kMillisecond);

}  // namespace
