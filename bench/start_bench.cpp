// The whole program from outside, with the tour: how long until it shows its first picture, and what it costs while there is
// nothing to do. The second needs a display: xvfb-run bench_start --benchmark_filter=Idle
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

    pid_t Start(const std::string& steps) const {
        const fs::path programs = fs::read_symlink("/proc/self/exe").parent_path();
        std::string program = programs / "q6play", piece = programs / "samples" / "tour.q6r";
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
