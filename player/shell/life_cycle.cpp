#include "player/shell/life_cycle.h"

#include <string_view>
#include <utility>

#include "player/core/internal_error.h"
#include "player/core/intl.h"
#include "player/core/mem_block.h"
#include "player/core/settings.h"
#include "player/core/str.h"
#include "player/engine/engine.h"
#include "player/host/registry/session.h"
#include "player/script/functions/functions.h"
#include "player/shell/main_window.h"
#include "player/shell/message_loop.h"
#include "player/shell/piece_host.h"
#include "player/shell/rehearsal_keys.h"
#include "player/shell/start_piece.h"
#include "player/store/pieces/piece_file.h"
#include "player/ui/dialog_form.h"
#include "player/ui/progress.h"
#include "player/ui/system_menu.h"

namespace player {

namespace {

struct StartStep {
    std::string_view name;
    bool (*start)();
    bool mayFail = false;  // start-up goes on without the module
};

struct ExitStep {
    std::string_view name;
    void (*stop)();
};

// For a module whose start cannot fail.
template <void (*start)()>
bool Start() {
    start();
    return true;
}

bool StartSettings() {
    constexpr bool kDrivenByPartner = false;
    InitSettingsFile(kDrivenByPartner);
    return true;
}

constexpr StartStep kFoundation[] = {
    {"memory ceiling", Start<MemCeilingInit>},
    {"strings", Start<StrInit>},
    {"separators", Start<InitIntlSeparators>},
};

constexpr StartStep kCoreModules[] = {
    {"settings file", StartSettings},
    {"script functions and variables", Start<StartScriptFunctions>},
    {"names of rehearsed keys", Start<StartRehearsalKeys>},
};

constexpr StartStep kUserInterface[] = {
    {"main window", RegisterMainWindowClass},  // first: all others belong to it
    {"system menu", InitSystemMenu},
    {"dialog classes", RegisterDialogClasses},
    {"progress bar", RegisterProgressClass, true},
    {"flowline engine", Start<StartEngine>},
    {"piece files", Start<InitPieceHost>},
    {"plug-ins", Start<ZelSessionInit>},
};

constexpr ExitStep kExit[] = {
    {"piece files", [] { ClosePiece(); }},
    {"flowline engine", StopEngine},
    {"plug-ins", ZelSessionShutdown},
};

template <size_t count>
bool RunSteps(const StartStep (&steps)[count]) {
    for (const StartStep& step : steps) {
        if (step.start() || step.mayFail) continue;
        WriteErrorLog("Start", step.name);
        return false;
    }
    return true;
}

void ShutdownPlayer() {
    static bool done = false;
    if (std::exchange(done, true)) return;
    for (const ExitStep& step : kExit) step.stop();
}

int RunToTheEnd(const std::string& commandLine) {
    if (!RunSteps(kFoundation)) return 0;
    if (!RunSteps(kCoreModules)) ReportInternalError("main2_w", 245);
    if (!RunSteps(kUserInterface)) ReportInternalError("main2_w", 276);
    OpenStartPiece(commandLine);
    int exitCode = RunMessageLoop();
    ShutdownPlayer();
    return exitCode;
}

}  // namespace

int RunPlayer(const std::string& commandLine) {
    try {
        return RunToTheEnd(commandLine);
    } catch (const InternalError&) {
        // It has been logged and shown where it was raised.
    }
    try {
        ShutdownPlayer();
    } catch (const InternalError&) {
        // The exit routines behind the one that failed are lost; the process ends in any case.
    }
    return 0;
}

}  // namespace player
