// A call of an outside function with two integers, beside a plain call of the same entry.
#include <benchmark/benchmark.h>

#include <filesystem>

#include "platform/system/files.h"
#include "platform/system/modules.h"
#include "platform/system/paths.h"
#include "player/media/drivers/external_functions.h"
#include "player/store/files/file_layer.h"
#include "player/store/pieces/piece_file.h"
#include "tools/piece/piece_maker.h"

using namespace player;

namespace {

// The tests' library, beside a piece whose function 1 is its Sum.
FileSpec Library() {
    // The initializer runs on the first call only, so both benchmarks share one set of drives, one
    // piece host and one open piece, whichever of them runs first.
    static const FileSpec library = [] {
        platform::StartDrives((std::filesystem::temp_directory_path() / "q6bench").string());
        FileSpec file(platform::ProgramFolder() + "TEST_LIBRARIES\\toolbox.so"), pieceFile("C:\\OUTSIDE.Q6R");
        PieceHost host;
        host.searchPath = [] { return std::string(); };
        SetPieceHost(host);
        // The function is the first icon in the text. CallWithTwoIntegers reaches it by that
        // number, so an icon put before it would shift the id.
        auto made = piece::MakePiece("piece \"Sum\"\nfunction \"Sum\" \"LLL\" library \"toolbox.so\"\n");
        (void)platform::ReplaceFile(pieceFile.Path(), *made);
        (void)OpenPiece(kPieceSlot, pieceFile, false, false);
        SetPieceFile(file);  // libraries are looked for beside it
        return file;
    }();
    return library;
}

void PlainCall(benchmark::State& state) {
    // The entry is an address inside the library, so the library is held here until the loop has
    // ended.
    LoadedLibrary library = LoadLibraryOnPath(Library());
    if (!library) return state.SkipWithError("the tests' library is not built");
    auto* sum = (*library)->Entry<int32_t(int32_t, int32_t)>("Sum");
    for (auto _ : state) benchmark::DoNotOptimize(sum(2, 3));
}
BENCHMARK(PlainCall);

void CallWithTwoIntegers(benchmark::State& state) {
    ScriptValue arguments[] = {2, 3};
    auto call = [&] { return ValueToInteger(CallUserFunction(MakeId(kPieceSlot, 1), 1, arguments)); };
    // Library() has to come first, as it opens the piece that call() looks into. The trial call
    // expects 2 + 3 = 5 and keeps the cost of a first call out of the loop.
    if (!FileIsReadable(Library()) || call() != 5)
        return state.SkipWithError("the tests' library is not built");
    for (auto _ : state) benchmark::DoNotOptimize(call());
}
BENCHMARK(CallWithTwoIntegers);

}  // namespace
