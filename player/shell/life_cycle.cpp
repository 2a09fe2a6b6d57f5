#include "player/shell/life_cycle.h"

#include <functional>
#include <memory>
#include <string_view>
#include <utility>

#include "platform/desktops/machine.h"
#include "platform/system/desktop_formats.h"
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
#include "player/engine/playing/sound_channel.h"
#include "player/engine/walk/piece_jumps.h"
#include "player/host/host.h"
#include "player/media/drivers/movie_drivers.h"
#include "player/media/drivers/quick_time.h"
#include "player/media/internet/download.h"
#include "player/media/ole/ole_libraries.h"
#include "player/script/functions/functions.h"
#include "player/script/language/unserved_rows.h"
#include "player/shell/main_window.h"
#include "player/shell/message_loop.h"
#include "player/shell/partner.h"
#include "player/shell/piece_host.h"
#include "player/shell/rehearsal_keys.h"
#include "player/shell/start_piece.h"
#include "player/store/icons/node_swap.h"
#include "player/store/pieces/piece_file.h"
#include "player/store/records/record_store.h"
#include "player/store/records/record_swap.h"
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

std::string switches;  // the command line, for the step that reads it

void ReadPartnerSwitches() { ParsePartnerSwitches(switches); }

void FindSettingsFile() { InitSettingsFile(IsDrivenByPartner()); }

void ReadScreenSize() { platform::SetScreenSize(ReadSetting("Screen", "Size")); }

void ReadScreenDepth() {
    if (!platform::ChooseScreenDepth(ReadSetting("Screen", "Depth")))
        WriteErrorLog("Screen", "the depth can only be 8; it is true colour instead");
}

void LookForBandwidthLog() { NetProfEnabled(platform::ProgramFolder()); }

bool AllRowsAreServed() {
    const std::vector<std::string> rows = UnservedRows();
    for (const std::string& row : rows) WriteErrorLog("Start", row);
    return rows.empty();
}

// Modules that have nothing to do at one end of their life are named at the place where they would do it.
constexpr StartStep kFoundation[] = {
    {"memory ceiling", Start<MemCeilingInit>},
    {"strings", Start<StrInit>},
    {"separators", Start<InitIntlSeparators>},
    // Symbols, handles of file names and the list of open files begin empty.
};

constexpr StartStep kCoreModules[] = {
    // The windoids' caption is measured when first drawn. Tasks start with the engine.
    {"partner switches", Start<ReadPartnerSwitches>},
    {"settings file", Start<FindSettingsFile>},
    {"screen size", Start<ReadScreenSize>},
    {"screen depth", Start<ReadScreenDepth>},
    {"script functions and variables", Start<StartScriptFunctions>},
    // The videodisc's state, the node world, text styles and script objects begin empty; the stemmer's tables and
    // the system palette are read when first used.
    {"names of rehearsed keys", Start<StartRehearsalKeys>},
};

constexpr StartStep kUserInterface[] = {
    {"internet access", Start<InitInternetAccess>},
    // Font map and character map come with a piece; fonts and room for unpacking are made when needed.
    {"main window", RegisterMainWindowClass},  // the first window: all others belong to it
    {"system menu", InitSystemMenu},
    {"dialog classes", RegisterDialogClasses},
    {"picture buttons", RegisterBmpButtonClass},
    {"drawn buttons", RegisterCustomButtonClass},
    {"progress bar", RegisterProgressClass, true},
    // Download lists, the bitmap cache, record stores, libraries and the last error of outside code begin empty. The
    // clock is the machine's.
    {"icon pages", Start<StartNodeConversion>},
    {"pictures", Start<StartPictures>},
    {"text", Start<StartText>},
    {"flowline engine", Start<StartEngine>},  // with tasks, cursors, buttons, movies, sound and the run state
    {"QuickTime", Start<InitQuickTimeFromSettings>},
    {"piece files", Start<InitPieceHost>},
    {"plug-ins", Start<ZelSessionInit>},
    // OLE is loaded by a piece that uses it.
    {"bandwidth log", Start<LookForBandwidthLog>},
};

// Every room hands something in to these tables, so they are looked at last.
constexpr StartStep kChecks[] = {
    {"converters of byte order", AllSwapConvertersAreSet},
    {"handlers of script functions and variables", AllRowsAreServed},
};

// Only what reaches beyond the process, or holds somebody else's code, has to be ended. What is mere memory goes with
// the process: settings, menus, fonts, cursors, buttons, palette, bitmap cache, brush, printer settings, stems, styles,
// maps, script objects, symbols and waiting keys. The metrics of windows are never changed.
constexpr ExitStep kExit[] = {
    {"internet access", ShutdownInternetAccess},
    {"piece files", [] { ClosePiece(); }},  // with libraries, node world and the run state; nothing is saved
    {"QuickTime", TermQuickTimeFromSettings},
    {"sound", StopSound},
    {"flowline engine", StopEngine},  // videodisc, jump stack and tasks
    {"record stores", CloseAllRecordStores},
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

enum StartFailure { kCoreModulesFailed = 245, kUserInterfaceFailed = 276 };

void ReportFailedStart(StartFailure stage) { ReportInternalError("main2_w", stage); }

// False when there is not even enough to report a failure with.
bool StartModules() {
    if (!RunSteps(kFoundation)) return false;
    if (!RunSteps(kCoreModules)) ReportFailedStart(kCoreModulesFailed);
    if (!RunSteps(kUserInterface)) ReportFailedStart(kUserInterfaceFailed);
    return true;
}

int RunToTheEnd(const std::string& commandLine) {
    switches = commandLine;
    if (!StartModules()) return 0;
    if (!RunSteps(kChecks)) ReportFailedStart(kUserInterfaceFailed);
    bool isWelcome = NotifyPartnerWindow(true);
    OpenStartPiece(commandLine);
    if (!isWelcome) RequestQuit();
    return RunMessageLoop();
}

}  // namespace

void ReadCodePage() {
    InitSettingsFile(false);
    const std::string wanted = ReadSetting("System", "CodePage", platform::DesktopCodePage());
    const std::string unknown = platform::ChooseCodePage(wanted);
    if (!unknown.empty()) WriteErrorLog("Start", "There is no code page " + unknown + '.');
}

int RunPlayer(const std::string& commandLine) {
    int exitCode = 0;
    Guarded([&] { exitCode = RunToTheEnd(commandLine); });
    ShutdownPlayer();
    return exitCode;
}

bool WithModulesStarted(const std::function<void()>& work) {
    bool isDone = false;
    Guarded([&] {
        if (!StartModules()) return;
        work();
        isDone = true;
    });
    ShutdownPlayer();
    return isDone;
}

}  // namespace player
