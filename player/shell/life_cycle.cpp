#include "player/shell/life_cycle.h"

#include <functional>
#include <memory>
#include <string_view>
#include <utility>

#include "platform/desktops/machine.h"
#include "platform/system/modules.h"
#include "player/core/internal_error.h"
#include "player/core/intl.h"
#include "player/core/mem_block.h"
#include "player/core/net_profile.h"
#include "player/core/settings.h"
#include "player/core/str.h"
#include "player/display/pictures/pictures.h"
#include "player/engine/buttons/button_windows.h"
#include "player/engine/engine.h"
#include "player/engine/state/run_state.h"
#include "player/host/registry/session.h"
#include "player/media/drivers/movie_drivers.h"
#include "player/media/drivers/quick_time.h"
#include "player/media/internet/download.h"
#include "player/media/ole/ole_libraries.h"
#include "player/script/functions/functions.h"
#include "player/shell/main_window.h"
#include "player/shell/message_loop.h"
#include "player/shell/partner.h"
#include "player/shell/piece_host.h"
#include "player/shell/rehearsal_keys.h"
#include "player/shell/start_piece.h"
#include "player/store/pieces/piece_file.h"
#include "player/text/text.h"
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
    InitSettingsFile(IsDrivenByPartner());
    return true;
}

void ReadScreenSize() { platform::SetScreenSize(ReadSetting("Screen", "Size")); }

void LookForBandwidthLog() { NetProfEnabled(platform::ProgramFolder()); }

constexpr StartStep kFoundation[] = {
    {"memory ceiling", Start<MemCeilingInit>},
    {"strings", Start<StrInit>},
    {"separators", Start<InitIntlSeparators>},
};

constexpr StartStep kCoreModules[] = {
    {"settings file", StartSettings},
    {"screen size", Start<ReadScreenSize>},
    {"script functions and variables", Start<StartScriptFunctions>},
    {"names of rehearsed keys", Start<StartRehearsalKeys>},
};

constexpr StartStep kUserInterface[] = {
    {"internet access", Start<InitInternetAccess>},
    {"main window", RegisterMainWindowClass},  // the first window: all others belong to it
    {"system menu", InitSystemMenu},
    {"dialog classes", RegisterDialogClasses},
    {"picture buttons", RegisterBmpButtonClass},
    {"drawn buttons", RegisterCustomButtonClass},
    {"progress bar", RegisterProgressClass, true},
    {"pictures", Start<StartPictures>},
    {"text", Start<StartText>},
    {"flowline engine", Start<StartEngine>},
    {"QuickTime", Start<InitQuickTimeFromSettings>},
    {"piece files", Start<InitPieceHost>},
    {"plug-ins", Start<ZelSessionInit>},
    {"bandwidth log", Start<LookForBandwidthLog>},
};

constexpr ExitStep kExit[] = {
    {"internet access", ShutdownInternetAccess},
    {"piece files", [] { ClosePiece(); }},
    {"QuickTime", TermQuickTimeFromSettings},
    {"flowline engine", StopEngine},
    {"movie drivers", FreeExtMovieDrivers},
    {"OLE", OleShutdown},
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

// Does the work; whatever it throws is an internal error, which has been logged and shown when this returns.
void Guarded(const std::function<void()>& work) {
    // Address space that is given back for the report and the exit routines when memory has run out.
    constexpr size_t kReserve = 16 << 20;
    static std::unique_ptr<char[]> reserve(new char[kReserve]);
    try {
        try {
            work();
        } catch (const std::bad_alloc&) {
            reserve.reset();
            ReportInternalError("out of memory", 0);
        } catch (const std::exception& error) {
            ReportInternalError(error.what(), 0);
        } catch (const InternalError&) {
            // It has been logged and shown where it was raised.
        } catch (...) {
            ReportInternalError("exception", 0);
        }
    } catch (...) {
        // A report ends by throwing; one that fails cannot be reported in its turn.
    }
}

void ShutdownPlayer() {
    static bool done = false;
    if (std::exchange(done, true)) return;
    for (const ExitStep& step : kExit) Guarded(step.stop);
}

int RunToTheEnd(const std::string& commandLine) {
    if (!RunSteps(kFoundation)) return 0;
    ParsePartnerSwitches(commandLine);
    if (!RunSteps(kCoreModules)) ReportInternalError("main2_w", 245);
    if (!RunSteps(kUserInterface)) ReportInternalError("main2_w", 276);
    bool isWelcome = NotifyPartnerWindow(true);
    OpenStartPiece(commandLine);
    if (!isWelcome) RequestQuit(QuitMode::kReturn, false);
    return RunMessageLoop();
}

}  // namespace

int RunPlayer(const std::string& commandLine) {
    int exitCode = 0;
    Guarded([&] { exitCode = RunToTheEnd(commandLine); });
    ShutdownPlayer();
    return exitCode;
}

}  // namespace player
