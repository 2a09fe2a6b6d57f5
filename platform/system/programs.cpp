#include "platform/system/programs.h"

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstdlib>
#include <optional>
#include <string>
#include <vector>

#include "platform/system/clock.h"
#include "platform/system/codepage.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "platform/system/prompter.h"

namespace platform {
namespace {

// Those that have ended are laid to rest when the next one starts, or with the player.
void ForgetEndedPrograms(std::vector<pid_t>& started) {
    std::erase_if(started, [](pid_t program) { return waitpid(program, nullptr, WNOHANG) != 0; });
}

// The commands that open and print say by their status that nothing takes the document, and say it at once. Success
// cannot be awaited: on some desktops the command lasts as long as the program that it has found.
bool RefusesAtOnce(pid_t command) {
    constexpr uint32_t kAtOnce = 1000, kPause = 5;
    const uint32_t start = ClockMs();
    int status = 0;
    while (waitpid(command, &status, WNOHANG) == 0 && ClockMs() - start < kAtOnce) Sleep(kPause);
    return status != 0;
}

Result<pid_t, Launch> Start(std::vector<std::string> arguments, std::string_view folder) {
    static std::vector<pid_t> started;
    ForgetEndedPrograms(started);

    std::vector<char*> pointers;
    for (std::string& argument : arguments) pointers.push_back(argument.data());
    pointers.push_back(nullptr);

    posix_spawn_file_actions_t actions;
    posix_spawnattr_t attributes;
    posix_spawn_file_actions_init(&actions);
    posix_spawnattr_init(&attributes);
    posix_spawn_file_actions_addclosefrom_np(&actions, 3);  // our connections to servers are not its business
    // It goes on when the player's terminal closes.
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID);
    std::optional<std::string> hostFolder = HostPath(folder);
    bool canStartThere = hostFolder && access(hostFolder->c_str(), X_OK) == 0;
    if (canStartThere) posix_spawn_file_actions_addchdir_np(&actions, hostFolder->c_str());
    pid_t program = 0;
    int error = posix_spawn(&program, pointers[0], &actions, &attributes, pointers.data(), environ);
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&actions);

    if (error == ENOENT) return Launch::kNotFound;
    if (error != 0) return Launch::kAccessDenied;
    started.push_back(program);
    return program;
}

bool IsFile(std::string_view path) {
    Result<FileInfo, FileError> info = GetFileInfo(path);
    return info && (info->attributes & kAttributeFolder) == 0;
}

bool IsWindowsProgram(std::string_view path) {
    Result<File, FileError> file = File::Open(path, Access::kRead);
    uint8_t mark[2] = {};
    return file && file->ReadAt(0, mark) && mark[0] == 'M' && mark[1] == 'Z';
}

std::string_view NameIn(std::string_view path) { return path.substr(AnsiFindLast(path, "\\/:") + 1); }

// A namesake of this machine stands in for a program that is there or that came with Windows, never for one that a
// piece has lost: its INSTALL.EXE is not our `install`.
bool IsLost(std::string_view program) {
    const std::string_view name = NameIn(program);
    if (name == program || IsFile(program)) return false;
    const std::string path = AnsiLower(FullPath(program));
    return std::ranges::none_of(std::array{WindowsFolder(), SystemFolder()}, [&](const std::string& folder) {
        return path == AnsiLower(folder + '\\' + std::string(name));
    });
}

std::optional<std::string> HostProgramFor(std::string_view program) {
    if (IsFile(program) && !IsWindowsProgram(program)) {
        std::optional<std::string> host = HostPath(program);
        if (host && access(host->c_str(), X_OK) == 0) return host;
    }
    std::string_view name = NameIn(program);
    return FindHostProgram(Utf8FromAnsi(AnsiLower(name.substr(0, name.rfind('.')))));
}

std::string Quoted(std::string_view text) { return " \"" + std::string(text) + '"'; }

Launch GiveToDesktop(std::string_view verb, const char* program, std::string_view document) {
    if (!IsFile(document)) return Launch::kNotFound;
    if (IsRehearsal()) {
        ReportToRehearsal(std::string(verb) + Quoted(document));
        return Launch::kStarted;
    }
    std::optional<std::string> host = FindHostProgram(program);
    if (!host) return Launch::kNoProgram;
    const Result<pid_t, Launch> command = Start({*host, *HostPath(document)}, ".");
    if (!command) return command.error();
    return RefusesAtOnce(*command) ? Launch::kNoProgram : Launch::kStarted;
}

}  // namespace

std::optional<std::string> FindHostProgram(const std::string& name) {
    const char* path = std::getenv("PATH");
    std::string_view folders = path != nullptr ? path : "";
    while (!name.empty() && !folders.empty()) {
        std::string_view folder = folders.substr(0, folders.find(':'));
        folders.remove_prefix(std::min(folder.size() + 1, folders.size()));
        std::string file = std::string(folder) + '/' + name;
        if (folder.starts_with('/') && access(file.c_str(), X_OK) == 0) return file;
    }
    return std::nullopt;
}

Launch StartProgram(std::string_view program, std::string_view document, std::string_view folder) {
    if (program.empty() || IsLost(program)) return Launch::kNotFound;
    if (IsRehearsal()) {
        if (NameIn(program) != program && !IsFile(program)) return Launch::kNotFound;
        ReportToRehearsal("start" + Quoted(program) + (document.empty() ? "" : Quoted(document)));
        return Launch::kStarted;
    }
    std::optional<std::string> host = HostProgramFor(program);
    if (!host) return Launch::kNotFound;
    std::vector<std::string> arguments = {*host};
    // Always a full path, also of a name that no file can have: the program must not take it for a switch.
    if (!document.empty()) arguments.push_back(HostPath(document).value_or(Utf8FromAnsi(FullPath(document))));
    const Result<pid_t, Launch> started = Start(std::move(arguments), folder.empty() ? "." : folder);
    return started ? Launch::kStarted : started.error();
}

Launch OpenDocument(std::string_view document) { return GiveToDesktop("open", "xdg-open", document); }
Launch PrintDocument(std::string_view document) { return GiveToDesktop("print", "lp", document); }

}  // namespace platform
