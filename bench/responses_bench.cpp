// What a learner's input costs, and what waiting for it does.
#include <benchmark/benchmark.h>

#include <ctime>

#include "bench/scene.h"
#include "platform/system/clock.h"
#include "player/engine/responses/clicks.h"
#include "player/engine/responses/keys.h"
#include "player/engine/state/tasks.h"
#include "player/engine/walk/idle.h"

namespace player {
namespace {

// 100 pictures under 200 hot spots, each of which has a cursor and shows a picture of its own.
std::string CrowdedQuestion() {
    // Ten rows of ten: picture 57 has its corner at 7 * 62 = 434 and 5 * 46 = 230.
    std::string text = "piece \"Crowd\"\n";
    for (int i = 0; i < 100; ++i) text += BitmapIcon("", i % 10 * 62, i / 10 * 46, 56, 40);
    text += "interaction \"Ask\"\n";
    for (int i = 0; i < 200; ++i) {
        // Twenty columns by ten rows fill the window, with gaps of 2 and 8 pixels between the
        // spots. The last, 199, goes from 608,432 to 638,472.
        int left = i % 20 * 32, top = i / 20 * 48;
        text +=
            "    display \"\" hot_spot\n        cursor = 6\n        erased = at_next_branch\n        area "
            "= " +
            std::to_string(left) + " " + std::to_string(top) + " " + std::to_string(left + 30) + " " +
            std::to_string(top + 40) + "\n        ellipse 200,150 440,330 fill " +
            (i % 2 ? "red\n" : "blue\n");
    }
    return text;
}

// Goal: under 50 us.
void MoveOverHotSpotsAndPictures(benchmark::State& state) {
    Scene scene(CrowdedQuestion());
    int step = 0;
    for (auto _ : state) {
        ++step;
        // The factors share no divisor with the window's sides, so the points spread over all of
        // it: 37,53, then 74,106, and at step 20 it is 100,100.
        MouseDispatch(platform::kWmMouseMove, {step * 37 % 640, step * 53 % 480});
    }
}
BENCHMARK(MoveOverHotSpotsAndPictures)->Unit(benchmark::kMicrosecond);

// Goal: under 2 ms. It ends only when the interaction waits again.
void ClickToPicture(benchmark::State& state) {
    Scene scene(CrowdedQuestion());
    int step = 0;
    for (auto _ : state) {
        // The height 450 lies in the bottom row, spots 180 to 199. Step 1 gives x = 42, in spot
        // 181, and step 2 gives 74, in spot 182. Neighbours differ in colour, so each click
        // changes the picture.
        Point point(++step % 20 * 32 + 10, 450);
        MouseDispatch(platform::kWmLButtonDown, point);
        // Without this check, a click that missed would be timed as a very quick answer.
        if (!KernelIsBusy()) state.SkipWithError("the click took nothing");
        while (!ExecIdleStep(kAllTasks)) continue;
        MouseDispatch(platform::kWmLButtonUp, point);
    }
}
BENCHMARK(ClickToPicture)->Unit(benchmark::kMillisecond);

// Goal: under 2 percent of a core.
void WaitingWithAKeyAndAPolledCondition(benchmark::State& state) {
    constexpr uint32_t kTime = 2000;
    // No script assigns n, so the outcome of the condition stays the same and the interaction goes
    // on waiting.
    Scene scene(R"(
piece "Idle"
variable n
interaction "Ask"
    map "a" keypress
    map "" conditional
        condition = "n > 5"
        auto_match = while_true
)");
    PostKey('z');
    for (auto _ : state) {
        std::clock_t start = std::clock();
        // The end is an unsigned sum that may wrap around, hence IsDue and not a plain comparison.
        // It is tested only between messages, so a round can last slightly longer than kTime.
        for (uint32_t end = platform::ClockMs() + kTime; !platform::IsDue(platform::ClockMs(), end);) {
            ExecIdleLoop(kAllTasks);
            platform::Message message;
            platform::GetMessage(message);
            platform::DispatchMessage(message);
        }
        // std::clock counts processor time, not waiting: 0.04 seconds of it in the 2 seconds make
        // 2 percent.
        state.counters["percent"] =
            100.0 * static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC / (kTime * 0.001);
    }
}
BENCHMARK(WaitingWithAKeyAndAPolledCondition)->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace player
