// Runs pieces made from text, step by step, on a machine of their own whose clock moves only when somebody waits.
#pragma once

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <string>

#include "platform/desktops/machine.h"
#include "platform/system/clock.h"
#include "platform/windows/windows.h"

#include "player/engine/engine.h"
#include "player/engine/state/run_state.h"
#include "player/engine/state/tasks.h"
#include "player/engine/walk/idle.h"
#include "player/engine/walk/kernel.h"
#include "player/script/functions/functions.h"
#include "player/script/language/interpreter.h"
#include "player/script/language/names.h"
#include "player/store/files/byte_file.h"
#include "player/store/files/file_spec.h"
#include "player/store/records/record_store.h"
#include "tests/store/test_pieces.h"

namespace player {

// Sets up a whole player inside the test's own process: a machine with a temporary drive C:, a
// main window, and a record session on a piece held in memory. A test alternates Run, which steps
// the piece until it waits or ends, with Wait, which moves the clock and runs the idle loop, and
// looks at the result through Icon and Value. The static helpers act on the engine of the process
// and not on an object, so only one PieceRun may exist at a time.
class PieceRun {
 public:
    // How such a text reads is told in tools/piece/piece_maker.h.
    explicit PieceRun(std::string_view text) : PieceRun(MakeTestPiece(text)) {}
    // folder_ and machine_ are already built when this body runs, so the platform calls below have
    // a machine to work on.
    explicit PieceRun(Bytes piece) {
        platform::StartRehearsalClock(0x1000000);
        platform::WindowClass windowClass;
        windowClass.name = "piece";
        windowClass.procedure = platform::DefWindowProc;
        platform::RegisterClass(windowClass);
        platform::SetMainWindow(platform::CreateWindow("piece", "", platform::kWsPopup, {0, 0, 100, 100},
                                                       platform::kNoWindow, 0, 0));
        SetPieceFile(FileSpec("C:\\TEST.Q6R"));

        StartScriptFunctions();
        StartEngine();
        SetMessagePump(DispatchAll);
        RecordStoreOpenParams params;
        params.slot = kPieceSlot;
        params.bytes = std::make_unique<MemoryFile>(std::move(piece));
        // The ASSERT macros cannot be used in a constructor, so a step that fails here is reported
        // and the following steps still run.
        EXPECT_EQ(OpenRecordStore(std::move(params)), ErrorCode::kOk);
        EXPECT_EQ(WorldOpen(kPieceSlot), ErrorCode::kOk);
        EXPECT_EQ(NewRecordSession(nullptr), ErrorCode::kOk);
    }
    ~PieceRun() {
        CloseRecordSession();
        WorldClose(kPieceSlot);
        StopEngine();
    }
    PieceRun(const PieceRun&) = delete;
    PieceRun& operator=(const PieceRun&) = delete;

    // Lets time pass, and the idle loop with it.
    static void Wait(uint32_t milliseconds) {
        // The sum may wrap past 32 bits, so IsDue decides instead of a plain comparison. Each
        // round asks only for the time still left, so a message that ends a wait early does not
        // lengthen the whole.
        for (uint32_t end = platform::ClockMs() + milliseconds; !platform::IsDue(platform::ClockMs(), end);) {
            ExecIdleLoop(kAllTasks);
            platform::WaitForMessage(end - platform::ClockMs());
            DispatchAll();
        }
    }

    // Steps until the piece waits or has ended; how many. Stops a piece that never does.
    int Run(int most = 10000) {
        for (int steps = 1; steps <= most; ++steps) {
            // The step that reports the halt is counted too, so a piece that halts at once gives
            // 1.
            if (ExecKernelStep()) return steps;
        }
        ADD_FAILURE() << "still busy";
        return most;
    }

    static NodeId Icon(std::string_view title) { return NodeFindByName(kPieceSlot, title).icon; }
    static std::string Value(std::string_view name) {
        return ValueToString(GetVariable(kRootIcon, 0, FindVariableOrSysVar(kRootIcon, name)));
    }
    static void Assign(std::string_view name, const ScriptValue& value) {
        SetVariable(kRootIcon, 0, FindVariableOrSysVar(kRootIcon, name), value);
    }
    std::string Path(const std::string& file) const { return folder_.path + "/" + file; }

 private:
    static bool DispatchAll() {
        platform::Message message;
        while (platform::PeekMessage(message, platform::kNoWindow, 0, 0, platform::Peek::kRemove)) {
            platform::DispatchMessage(message);
        }
        return true;
    }

    struct Folder {  // drive C:
        // The process number keeps test programs that run side by side apart; two folders within
        // one process would share a name.
        std::string path = std::filesystem::temp_directory_path() / ("q6_piece_" + std::to_string(getpid()));
        Folder() { std::filesystem::create_directories(path); }
        // The overload with an error code reports failure without throwing, which a destructor
        // must not do.
        ~Folder() {
            std::error_code ignored;
            std::filesystem::remove_all(path, ignored);
        }
    };
    static platform::MachineOptions Options(const std::string& folder) {
        platform::MachineOptions options;
        options.userFolder = folder;
        return options;
    }

    // Must stand before machine_: members are built in this order, and machine_ needs the path.
    // The folder is also removed last, after the machine is gone.
    Folder folder_;
    platform::Machine machine_{Options(folder_.path)};
};

}  // namespace player
