// Opening a piece looks for each of its libraries and media in many folders, by names in any letter case.
#include <benchmark/benchmark.h>

#include <filesystem>
#include <fstream>

#include "platform/system/paths.h"
#include "player/store/files/file_layer.h"

namespace {

constexpr int kFolders = 8;
constexpr int kFiles = 2000;
constexpr int kLibraries = 20;

// 20 libraries along a search path of 8 folders of 2000 files each; all lie in the last one.
void FindLibraries(benchmark::State& state) {
    const std::filesystem::path root = std::filesystem::temp_directory_path() / "q6bench-files";
    std::string searchPath;
    for (int folder = 0; folder < kFolders; ++folder) {
        const std::string name = "Folder" + std::to_string(folder);
        std::filesystem::create_directories(root / name);
        for (int file = 0; file < kFiles; ++file)
            std::ofstream(root / name / ("File" + std::to_string(file)));
        searchPath += "C:\\" + name + ';';
    }
    for (int library = 0; library < kLibraries; ++library) {
        std::ofstream(root / "Folder7" / ("Library" + std::to_string(library) + ".q6e"));
    }
    platform::StartDrives(root.string());

    for ([[maybe_unused]] auto _ : state) {
        for (int library = 0; library < kLibraries; ++library) {
            player::FileSpec spec("LIBRARY" + std::to_string(library) + ".Q6E");
            if (!player::FindFileOnPathList(searchPath, spec)) state.SkipWithError("not found");
        }
    }
    std::filesystem::remove_all(root);
}
BENCHMARK(FindLibraries)->Unit(benchmark::kMillisecond);

}  // namespace
