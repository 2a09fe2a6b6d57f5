#include "player/shell/life_cycle.h"

#include <gmock/gmock.h>

#include "player/core/internal_error.h"
#include "player/store/icons/node_world.h"
#include "player/store/pieces/piece_file.h"
#include "tests/platform/test_drives.h"
#include "tests/test_folders.h"
#include "tests/ui/fatal_box.h"

namespace player {
namespace {

using namespace platform;
using testing::ContainsRegex;

// The player's state lasts as long as its process, so each run has one of its own.
#define EXPECT_IN_OWN_PROCESS(run) EXPECT_EXIT(std::_Exit(run ? 0 : 1), testing::ExitedWithCode(0), "")

bool Expect(bool condition, const char* what) {
    if (!condition) std::fprintf(stderr, "%s\n", what);
    return condition;
}

// An internal error deep inside a dialog of the running player.
bool RunWithError(
    const std::string& showErrors, std::string& log,
    void (*fail)() = [] { ReportInternalError("main2_w", 245); }) {
    TestScreen screen;
    auto piece = TestDataFolder() + "/cases/p0.q6r";
    WriteText("C:\\WINDOWS\\Q6W.INI", "[Debug]\r\nShowErrors=" + showErrors + "\r\n");
    bool wasOpen = false;
    screen.Then([&] {
        wasOpen = PieceIsOpen();
        PressEnterUntilSeen(screen);
        fail();
    });
    int exitCode = RunPlayer(PlayerPath(piece));
    log = TextOf("C:\\WINDOWS\\Q6W.LOG");
    return Expect(exitCode == 0, "exit code") && Expect(wasOpen, "the piece has not opened") &&
           Expect(!PieceIsOpen() && !WorldSlotIsOpen(kPieceSlot), "the piece has not been closed");
}

TEST(LifeCycleTest, AnInternalErrorIsLoggedAndStillShutsEverythingDown) {
    EXPECT_IN_OWN_PROCESS([] {
        std::string log;
        if (!RunWithError("yes", log)) return false;
        return Expect(log.starts_with("+++ Internal Error: main2_w, 245\r\n"), log.c_str()) &&
               Expect(log.find("\r\nCourse: ") != std::string::npos, log.c_str()) &&
               Expect(log.ends_with("\r\n\r\n"), log.c_str());
    }());
    EXPECT_IN_OWN_PROCESS([] {
        std::string log;
        return RunWithError("no", log) && Expect(log == "<error 2>", log.c_str());
    }());
}

TEST(LifeCycleTest, RunningOutOfMemoryIsAnInternalError) {
    EXPECT_IN_OWN_PROCESS([] {
        std::string log;
        return RunWithError("yes", log, [] { throw std::bad_alloc(); }) &&
               Expect(log.starts_with("+++ Internal Error: out of memory"), log.c_str());
    }());
}

TEST(LifeCycleTest, TheEndOfTheSessionEndsThePlayerFromInsideADialog) {
    EXPECT_IN_OWN_PROCESS([] {
        TestScreen screen;
        screen.Then([] {
            InputEvent end;
            end.kind = InputEvent::kEndSession;
            PutInput(end);
        });
        return Expect(RunPlayer("") == 0, "exit code") && Expect(!IsWindow(GetMainWindow()), "window");
    }());
}

}  // namespace
}  // namespace player
