// The record store's and the icon tree's hot paths. Behind each the time that it must not pass.
#include <benchmark/benchmark.h>
#include <zlib.h>

#include <fstream>
#include <random>

#include "player/store/icons/node_record.h"
#include "player/store/pieces/piece_file.h"
#include "player/store/records/packing.h"
#include "player/store/records/record_store.h"
#include "tests/platform/test_drives.h"
#include "tests/store/quiet_piece_host.h"
#include "tools/piece/piece_maker.h"

namespace player {
namespace {

// Times the record store, the packing and the icon tree with data built on the spot. Most of it
// lives in memory; only the last benchmark lays out folders and files on test drives. The helpers
// open a store in the fixed piece slot or learner slot, so a benchmark that uses one closes it
// again before another opens the same slot. Preparation stays before the timed loop, and nearly
// every failed call aborts, so that no time is reported for work that was not done.
void OpenMemoryPiece(const std::string& text) {
    auto piece = piece::MakePiece(text);
    RecordStoreOpenParams params;
    params.slot = kPieceSlot;
    params.bytes = std::make_unique<MemoryFile>(*piece);
    if (OpenRecordStore(std::move(params)) != ErrorCode::kOk || WorldOpen(kPieceSlot) != ErrorCode::kOk)
        std::abort();
}

// Writes the piece as text, one display icon for each number from "Icon 0" on, and leaves it open
// in the piece slot. The caller ends it with WorldClose.
void OpenPieceOf(int icons) {
    std::string text = "piece \"Large\"\n";
    for (int i = 0; i < icons; ++i) text += "display \"Icon " + std::to_string(i) + "\"\n";
    OpenMemoryPiece(text);
}

// Both callers' needs meet in the two flags: the files handed over are empty, so a new store must
// be allowed, and records are then written to it. The file belongs to the store afterwards.
void OpenLearner(std::unique_ptr<ByteFile> file) {
    RecordStoreOpenParams params;
    params.slot = kLearnerSlot;
    params.type = kLearnerFile;
    params.writable = params.allowNew = true;
    params.bytes = std::move(file);
    if (OpenRecordStore(std::move(params)) != ErrorCode::kOk) std::abort();
}

// Eight letters with equal chances carry three bits in each byte, so packing can save a good half
// but not everything. The fixed seed gives the same bytes in every run, which keeps times
// comparable.
Bytes CompressibleBytes(size_t size) {
    std::mt19937 random(1);
    Bytes bytes(size);
    for (uint8_t& byte : bytes) byte = static_cast<uint8_t>("abcdefgh"[random() % 8]);
    return bytes;
}

void NodeProperty(benchmark::State& state) {  // 20 ns
    OpenPieceOf(5000);
    // The numbers run from 7 to 5006, as many as the piece has icons, and start over, so that
    // successive calls ask for different nodes.
    unsigned number = 7;
    for (auto _ : state) {
        benchmark::DoNotOptimize(NodeGetProperty(MakeId(kPieceSlot, number), 0x203, 0x6C0));
        if (++number == 5007) number = 7;
    }
    WorldClose(kPieceSlot);
}
BENCHMARK(NodeProperty);

void FindByName(benchmark::State& state) {  // 100 us
    OpenPieceOf(20000);
    // The name is written in another case than the piece's "Icon 15000", so the comparison has to
    // ignore case to find it. Three quarters of the icons stand before it.
    for (auto _ : state) benchmark::DoNotOptimize(NodeFindByName(kPieceSlot, "icon 15000"));
    WorldClose(kPieceSlot);
}
BENCHMARK(FindByName);

void LoadAndRelease(benchmark::State& state) {  // 200 ns
    OpenLearner(std::make_unique<MemoryFile>());
    for (unsigned number = 1; number <= 100; ++number) {
        if (StoreRecord(MakeId(kLearnerSlot, number), 2, Bytes(100)) != ErrorCode::kOk) std::abort();
    }
    // Flushed before the loop, so that the loads do not compete with changes that still wait to be
    // saved.
    if (FlushRecordStore(kLearnerSlot) != ErrorCode::kOk) std::abort();
    unsigned number = 1;
    for (auto _ : state) {
        benchmark::DoNotOptimize(LoadRecord(MakeId(kLearnerSlot, number)));
        // Goes round from 1 to 100: 99 gives 100, and 100 gives 1. The loaded record is dropped at
        // the end of the statement above, so its release is timed too.
        number = number % 100 + 1;
    }
    CloseRecordStore(kLearnerSlot);
}
BENCHMARK(LoadAndRelease);

// What assigning a long text to a variable does. The time must not grow with the number of records.
void ReplaceText(benchmark::State& state) {
    OpenLearner(std::make_unique<MemoryFile>());
    std::vector<RecordId> texts;
    for (int64_t i = 0; i < state.range(0); ++i) texts.push_back(NewRecord(kLearnerSlot, 2));
    size_t next = 0;
    Bytes text = CompressibleBytes(100);
    for (auto _ : state) {
        RecordId old = texts[next];
        texts[next] = NewRecord(kLearnerSlot, 2);
        // The new record is filled before the old one goes, and after each round the store holds
        // as many records as before, so the argument stays true however long the loop runs.
        if (StoreRecord(texts[next], 2, text) != ErrorCode::kOk || DeleteRecord(old) != ErrorCode::kOk)
            std::abort();
        // 7919 is prime and divides none of the three sizes, so the steps reach every text before
        // one comes again. With 10 texts the order is 0, 9, 8, 7 and so on.
        next = (next + 7919) % texts.size();
    }
    CloseRecordStore(kLearnerSlot);
}
BENCHMARK(ReplaceText)->Arg(10)->Arg(1000)->Arg(60000);

void SaveOneOf5000(benchmark::State& state) {  // 50 ms
    OpenLearner(std::make_unique<MemoryFile>());
    Bytes content = CompressibleBytes(1000);
    for (unsigned number = 1; number <= 5000; ++number) {
        if (StoreRecord(MakeId(kLearnerSlot, number), 2, content) != ErrorCode::kOk) std::abort();
    }
    if (FlushRecordStore(kLearnerSlot) != ErrorCode::kOk) std::abort();
    for (auto _ : state) {
        if (StoreRecord(MakeId(kLearnerSlot, 2500), 2, content) != ErrorCode::kOk) std::abort();
        // The flush belongs to the measured work: one changed record among 5000 has to reach the
        // file in each round.
        if (FlushRecordStore(kLearnerSlot) != ErrorCode::kOk) std::abort();
    }
    CloseRecordStore(kLearnerSlot);
}
BENCHMARK(SaveOneOf5000)->Unit(benchmark::kMillisecond);

// A record of 20 MB: the store's way, and zlib by itself; at most a tenth more.
void InflateLarge(benchmark::State& state) {
    constexpr size_t kSize = 20'000'000;
    // The same packed bytes go straight to zlib's uncompress below, so PackRecord has to yield a
    // plain zlib stream with nothing of its own in front.
    Bytes packed = *PackRecord(53, CompressibleBytes(kSize));
    for (auto _ : state) {
        if (state.range(0) == 0) {
            // Set anew in each round, because uncompress reads the room from it and then
            // overwrites it with the length written.
            uLongf size = kSize;
            // Allocated without clearing, so that zlib's time holds no filling of 20 MB with
            // zeros.
            std::unique_ptr<uint8_t[]> record(new uint8_t[kSize]);
            if (uncompress(record.get(), &size, packed.data(), packed.size()) != Z_OK) std::abort();
        } else {
            Bytes record;
            if (InflateRecord(packed, kSize, record) != ErrorCode::kOk) std::abort();
        }
    }
}
BENCHMARK(InflateLarge)->ArgName("store")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

// 20 libraries, a search path of 8 folders with 2000 files each.
void OpenWithLibraries(benchmark::State& state) {  // 300 ms
    TestDrives drives;
    std::string path;
    for (int folder = 0; folder < 8; ++folder) {
        std::string name = "F" + std::to_string(folder);
        // Builds D:\F0;D:\F1 and so on up to D:\F7; the semicolon is left out before the first
        // folder.
        path += (path.empty() ? "D:\\" : ";D:\\") + name;
        std::string hostFolder = drives.Host("d/" + name);
        std::filesystem::create_directory(hostFolder);
        for (int file = 0; file < 2000; ++file)
            std::ofstream(hostFolder + "/file" + std::to_string(file) + ".txt");
    }
    Bytes library = *piece::MakePiece("library \"L\"\ndisplay \"Logo\"\n");
    std::string text = "piece \"P\"\n";
    for (int i = 0; i < 20; ++i) {
        std::string name = "LIB" + std::to_string(i) + ".Q6E";
        text += "display \"" + std::to_string(i) + "\"\n    link \"" + name + "\" 7\n";
        // The remainder spreads the libraries over the search path: LIB0 lies in F0, LIB7 in F7
        // and LIB19 in F3. The links give bare names, so the folders have to be searched.
        static_cast<void>(platform::ReplaceFile("D:\\F" + std::to_string(i % 8) + "\\" + name, library));
    }
    static_cast<void>(platform::ReplaceFile("D:\\P.Q6R", *piece::MakePiece(text)));
    PieceHost host = QuietPieceHost();
    host.searchPath = [&path] { return path; };
    SetPieceHost(host);
    for (auto _ : state) {
        if (!TryOpenPiece(FileSpec("D:\\P.Q6R"))) std::abort();
        ClosePiece();
    }
    // The host's searchPath refers to the local path, so the host is replaced before that string
    // goes away.
    SetPieceHost({});
}
BENCHMARK(OpenWithLibraries)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace player
