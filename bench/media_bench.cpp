// From a sound icon to its first sample, for a stereo file of a minute: the real program plays a piece of many such
// icons, each of which starts its sound and cuts off the last. "ms_a_sound" is what one adds to a piece without any.
#include <benchmark/benchmark.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "bench/children.h"
#include "tests/test_folders.h"
#include "tools/piece/piece_maker.h"
#include "tools/piece/piece_scripts.h"

namespace {

const std::filesystem::path kFolder = std::filesystem::temp_directory_path() / "q6bench_media";

void Write(const std::string& name, const player::Bytes& bytes) {
    std::ofstream(kFolder / name, std::ios::binary)
        .write(reinterpret_cast<const char*>(bytes.data()), std::ssize(bytes));
}

void WriteSound() {
    constexpr uint32_t kRate = 44100, kSize = 60 * 4 * kRate;
    player::ByteWriter out;
    out.Text("RIFF");
    out.U32(kSize + 36);
    out.Text("WAVEfmt ");
    for (const uint32_t field : {16u, 1u | 2u << 16, kRate, 4 * kRate, 4u | 16u << 16}) out.U32(field);
    out.Text("data");
    out.U32(kSize);
    out.Zeros(kSize);
    Write("S.WAV", out.bytes());
}

// Processor seconds.
double Play(int sounds) {
    std::string text = "piece \"Sounds\"\n";
    for (int i = 0; i < sounds; ++i)
        text += "sound \"S\"\n    audio linked \"S.WAV\"\n    concurrency = concurrent\n";
    const auto made = piece::MakePiece(text + "calculation \"End\"\n    script\n        Quit(1)\n",
                                       {.compile = piece::CompileScript, .readFile = {}});
    if (!made) std::abort();
    Write("P.Q6R", *made);
    const std::string command = "SDL_VIDEODRIVER=dummy SDL_AUDIODRIVER=dummy Q6_HOME='" + kFolder.string() +
                                "' " + ShellWord(BinariesFolder() + "/q6play") + " 'C:\\P.Q6R'";
    const double before = ProcessorTimeOfChildren();
    if (std::system(command.c_str()) != 0) std::abort();
    return ProcessorTimeOfChildren() - before;
}

void SoundIconToFirstSample(benchmark::State& state) {
    constexpr int kSounds = 50;
    std::filesystem::create_directories(kFolder / "WINDOWS");
    WriteSound();
    Play(1);
    for (auto _ : state) state.counters["ms_a_sound"] = (Play(kSounds) - Play(0)) * 1000 / kSounds;
    std::filesystem::remove_all(kFolder);
}
BENCHMARK(SoundIconToFirstSample)->Iterations(1);

}  // namespace
