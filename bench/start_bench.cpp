// The whole program from outside: how long until it shows its first picture, in a rehearsal and in a desktop's window,
// and what it costs while there is nothing to do. All but the first need a display: xvfb-run bench_start
#include <benchmark/benchmark.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "bench/children.h"
#include "tools/piece/piece_maker.h"
#include "tools/piece/piece_scripts.h"

namespace {

namespace fs = std::filesystem;

// The program beside this one, with a drive C: of its own.
class Player {
 public:
    Player() : folder_(fs::temp_directory_path() / ("q6bench-" + std::to_string(getpid()))) {
        fs::create_directories(folder_);
    }
    ~Player() { fs::remove_all(folder_); }
    Player(const Player&) = delete;
    Player& operator=(const Player&) = delete;

    const fs::path& folder() const { return folder_; }

    // Without steps on the desktop, without a piece the tour.
    pid_t Start(const std::string& steps, std::string piece = "") const {
        const fs::path programs = fs::read_symlink("/proc/self/exe").parent_path();
        std::string program = programs / "q6play";
        if (piece.empty()) piece = programs / "samples" / "tour.q6r";
        std::vector<std::string> environment = {"Q6_HOME=" + (folder_ / "home").string()};
        if (!steps.empty()) {
            std::ofstream(folder_ / "steps.txt") << steps;
            environment.push_back("Q6_REHEARSAL=" + (folder_ / "steps.txt").string());
        }
        for (char** inherited = environ; *inherited != nullptr; ++inherited)
            environment.push_back(*inherited);
        std::vector<char*> pointers;
        for (std::string& variable : environment) pointers.push_back(variable.data());
        pointers.push_back(nullptr);
        char* arguments[] = {program.data(), piece.data(), nullptr};
        pid_t process = 0;
        posix_spawn(&process, program.c_str(), nullptr, nullptr, arguments, pointers.data());
        return process;
    }

 private:
    fs::path folder_;
};

// With the end of the process, which comes right after the picture. The plug-in files are known from an earlier run.
void StartToFirstPicture(benchmark::State& state) {
    Player player;
    std::string picture = player.folder() / "first.png";
    waitpid(player.Start("screen " + picture + "\n"), nullptr, 0);
    if (!fs::exists(picture)) return state.SkipWithError("the player has shown nothing");
    const double before = ProcessorTimeOfChildren();
    for (auto _ : state) waitpid(player.Start("close\n"), nullptr, 0);
    state.counters["processor_ms"] = {(ProcessorTimeOfChildren() - before) * 1000,
                                      benchmark::Counter::kAvgIterations};
}
BENCHMARK(StartToFirstPicture)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(20);

// The same with all that the desktop's libraries do to open a window, for a piece that shows a text and quits.
void StartInAWindow(benchmark::State& state) {
    if (std::getenv("DISPLAY") == nullptr) return state.SkipWithError("needs a display");
    const auto made = piece::MakePiece(R"(
piece "Brief"
display "Greeting"
    text 10,10 300,60 "Hello"
wait "Until it is shown"
    time = "0.001"
calculation "End"
    script
        Quit()
)",
                                       {piece::CompileScript, {}});
    if (!made) std::abort();
    Player player;
    const std::string file = player.folder() / "brief.q6r";
    std::ofstream(file) << std::string(made->begin(), made->end());
    waitpid(player.Start("", file), nullptr, 0);
    for (auto _ : state) waitpid(player.Start("", file), nullptr, 0);
}
BENCHMARK(StartInAWindow)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(20);

void IdlePercentOfProcessor(benchmark::State& state) {
    constexpr int kSettle = 3;  // seconds
    constexpr int kSeconds = 10;
    if (std::getenv("DISPLAY") == nullptr) {
        state.SkipWithError("needs a display");
        return;
    }
    Player player;
    auto processorTime = [](pid_t process) {
        std::ifstream file("/proc/" + std::to_string(process) + "/schedstat");  // nanoseconds first
        double nanoseconds = 0;
        file >> nanoseconds;
        return nanoseconds / 1e9;
    };
    for (auto _ : state) {
        pid_t process = player.Start("");
        sleep(kSettle);
        double before = processorTime(process);
        sleep(kSeconds);
        state.counters["percent"] = (processorTime(process) - before) / kSeconds * 100;
        kill(process, SIGTERM);
        waitpid(process, nullptr, 0);
    }
}
BENCHMARK(IdlePercentOfProcessor)->Iterations(1)->Unit(benchmark::kSecond)->UseRealTime();

}  // namespace
