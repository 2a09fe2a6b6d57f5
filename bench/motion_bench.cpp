// Transitions, motions and movies in the whole program, on the real clock. Each piece writes down how long its part
// took; a piece that does nothing tells what starting and ending cost. They need a display (xvfb-run bench_motion):
// the desktop library's driver that shows nothing cannot sleep, and wakes a thousand times a second.
#include <benchmark/benchmark.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

#include "bench/children.h"
#include "tests/test_folders.h"
#include "tools/piece/piece_maker.h"
#include "tools/piece/piece_scripts.h"

namespace {

namespace fs = std::filesystem;

struct Cost {
    double seconds = 0;
    double processorSeconds = 0;
    int lateFrames = 0;
};

Cost Play(const fs::path& home, const std::string& icons) {
    auto made = piece::MakePiece(R"(
piece "Measured"
variable began = 0
variable late = 0
variable frame = 0
variable frames = 0
variable first = 0
display "Ground"
    rectangle 0,0 640,480 fill blue
display "Mover"
    ellipse 0,200 100,280 fill red
calculation "Begin"
    script
        began := SystemSeconds
)" + icons + R"(
calculation "End"
    script
        WriteExtFile("C:\\TOOK.TXT", ((SystemSeconds - began) * 1000) ^ " " ^ late)
        Quit()
)",
                                 {piece::CompileScript, {}});
    if (!made) std::abort();
    std::ofstream(home / "P.Q6R") << std::string(made->begin(), made->end());
    std::string command = "SDL_AUDIODRIVER=dummy Q6_HOME='" + home.string() + "' " +
                          ShellWord(BinariesFolder() + "/q6play") + " 'C:\\P.Q6R'";
    double before = ProcessorTimeOfChildren(), milliseconds = 0;
    int late = 0;
    if (std::system(command.c_str()) != 0 || !(std::ifstream(home / "TOOK.TXT") >> milliseconds >> late))
        std::abort();
    return {milliseconds / 1000, ProcessorTimeOfChildren() - before, late};
}

// The icons are played so many times over, and the time is that of one round.
void Measure(benchmark::State& state, const std::string& icons, int rounds = 1) {
    if (std::getenv("DISPLAY") == nullptr) return state.SkipWithError("needs a display");
    const fs::path home = fs::temp_directory_path() / ("q6bench-" + std::to_string(getpid()));
    fs::create_directories(home);
    std::string all;
    for (int round = 0; round < rounds; ++round)
        all += icons + "display \"Shows what is pending\"\n    rectangle 0,0 1,1\n";
    Play(home, "");  // the first start registers the plug-in files
    for (auto _ : state) {
        Cost ground = Play(home, ""), cost = Play(home, all);
        state.SetIterationTime(cost.seconds / rounds);
        state.counters["percent_of_core"] =
            100 * (cost.processorSeconds - ground.processorSeconds) / cost.seconds;
        state.counters["late_frames"] = cost.lateFrames;
    }
    fs::remove_all(home);
}
#define PLAYED(name, ...)                         \
    BENCHMARK_CAPTURE(Measure, name, __VA_ARGS__) \
        ->Unit(benchmark::kMillisecond)           \
        ->UseManualTime()                         \
        ->Iterations(1)

// Goals: over within 520 ms, with under 25 percent of a core.
PLAYED(FinestDissolve, R"(
display "Next"
    rectangle 0,0 640,480 fill green
    transition = dissolve
    transition_time = "0.5"
    transition_smoothness = "0"
)",
       6);

// The one that bench_transitions finds slowest. Goals: over within 2,100 ms, with under 25 percent of a core.
PLAYED(SlowestTransition, R"(
display "Next"
    rectangle 0,0 640,480 fill green
    modlet_transition "Dissolve, Boxy Squares"
    transition_time = "2"
    transition_smoothness = "1"
)",
       2);

// Goal: under 5 percent of a core.
PLAYED(SlowMotion, R"(
motion "Across"
    target "Mover" to 500,200
    time = "10"
)");

// 320 x 240 at 15 frames a second, in each of which every pixel changes.
std::string MovieBesideSound(const std::string& settings = "") {
    std::string text = R"(
data "silence" = chars "RIFF" u32 1764036 chars "WAVEfmt " u32 16 u16 1 2 u32 44100 176400 u16 4 16
    chars "data" u32 1764000 zeros 1764000
sound "Beside"
    audio stored WAV data "silence"
    concurrency = concurrent
movie "Stripes"
    play = fixed
    times = "10"
)" + settings + "    frames 15\n";
    for (int frame = 0; frame < 15; ++frame) {
        text += "        frame\n            a = FF0000\n            b = 00FF00\n            c = 0000FF\n";
        for (int y = 0; y < 240; ++y) {
            text += "            ";
            for (int x = 0; x < 320; ++x) text += "abc"[(x / 8 + y + frame) % 3];
            text += '\n';
        }
    }
    return text;
}

// Goals: over within a frame of 10 seconds, with under 3 percent of a core.
PLAYED(Movie, MovieBesideSound());

// The same, looked at every 5 ms. Of its 150 frames, one that is not seen within half a frame of its time is late.
// Goal: none.
PLAYED(WatchedMovie, MovieBesideSound("    concurrency = concurrent\n") + R"(
decision "While it plays"
    repeat = until_true
    until = "~MoviePlaying"
    map "A look"
        calculation "Count"
            script
                if MediaPosition@"Stripes" <> frame then
                    frame := MediaPosition@"Stripes"
                    if frames = 0 then first := SystemSeconds
                    if SystemSeconds - first > (frames + 0.5) / 15 then late := late + 1
                    frames := frames + 1
                end if
        wait "A moment"
            time = "0.005"
calculation "Never seen"
    script
        late := late + Max(150 - frames, 0)
)");

}  // namespace
