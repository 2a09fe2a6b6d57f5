#include "player/core/internal_error.h"

#include <cstdio>
#include <ctime>
#include <utility>

#include "platform/controls/dialogs.h"
#include "platform/system/clock.h"
#include "platform/system/debugger.h"
#include "platform/system/files.h"
#include "platform/system/modules.h"
#include "platform/system/paths.h"
#include "platform/windows/messages.h"
#include "player/core/resources.h"
#include "player/core/settings.h"
#include "player/core/version.h"

namespace player {

namespace {

constexpr int kLogName = 49;
constexpr int kDebugSection = 6898;
constexpr int kShowErrorsKey = 6899;
constexpr size_t kLongestKind = 20;

std::function<OpenFileNames()> openFileNames;

class Guard {
 public:
    explicit Guard(bool& flag) : flag_(flag), outer_(std::exchange(flag, true)) {}
    ~Guard() { flag_ = outer_; }
    bool nested() const { return outer_; }

 private:
    bool& flag_;
    bool outer_;
};

bool IsLogWanted() {
    std::string value = ReadSetting(LoadResString(kDebugSection), LoadResString(kShowErrorsKey));
    return !value.empty() && std::string_view("YyTt1").find(value[0]) != std::string_view::npos;
}

std::string LogEntry(std::string_view kind, std::string_view text) {
    constexpr std::string_view kLineEnd = "\r\n";
    std::string entry;
    auto line = [&](std::string_view content) { entry.append(content).append(kLineEnd); };
    if (kind == "trace") {
        line(text);
        return entry;
    }
    line("+++ " + std::string(kind.substr(0, kLongestKind)) + ": " + std::string(text));

    std::time_t now = static_cast<std::time_t>(platform::LocalWallClock());
    std::tm parts = {};
    char when[32] = "";
    gmtime_r(&now, &parts);
    std::strftime(when, sizeof when, "%m/%d/%y %H:%M:%S", &parts);
    line(when);

    line(platform::ProgramPath() + " " + GetVersionText());
    line(SystemDescription());
    if (openFileNames) {
        OpenFileNames names = openFileNames();
        if (!names.piece.empty()) line("Course: " + names.piece);
        if (!names.records.empty()) line("Records: " + names.records);
    }
    line("");
    return entry;
}

// A log that cannot be written is skipped: the error itself matters more.
void AppendToLog(const std::string& entry) {
    using namespace platform;
    std::string path = WindowsFolder() + "\\" + LoadResString(kLogName);
    Result<File, FileError> log = File::Open(path, Access::kReadWrite);
    if (!log && log.error() == FileError::kNotFound) {
        log = File::Open(path, Access::kReadWrite, Share::kAny, Create::kNew);
    }
    if (!log) return;
    std::span<const uint8_t> bytes(reinterpret_cast<const uint8_t*>(entry.data()), entry.size());
    if (log->WriteAt(log->size(), bytes) != FileError::kNone) return;
}

}  // namespace

void SetErrorLogFiles(std::function<OpenFileNames()> files) { openFileNames = std::move(files); }

bool WriteErrorLog(std::string_view kind, std::string_view text) {
    static bool writing = false;
    Guard guard(writing);
    if (guard.nested()) return true;
    if (!IsLogWanted()) return false;
    AppendToLog(LogEntry(kind, text));
    return true;
}

void ReportInternalError(std::string_view module, int line) {
    static bool reporting = false;
    std::string report = std::string(module) + ", " + std::to_string(line);
    // A report during a report comes from the code that shows it: showing that one too would never end.
    Guard guard(reporting);
    if (guard.nested()) throw InternalError{report};

    WriteErrorLog("Internal Error", report);
    platform::ShowFatalBox("Internal Error", report);
    if (platform::GetKeyState(platform::kVkControl) < 0 && platform::GetKeyState(platform::kVkMenu) < 0) {
        platform::BreakIntoDebugger();
    }
    throw InternalError{report};
}

}  // namespace player
