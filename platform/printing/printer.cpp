/*
 * Finds the printer, tells how much of a sheet it can print on, and turns one picture into a PDF
 * page that is handed over. PrintPage builds the whole page in memory, then picks one of two
 * routes: a spawned `lp`, or a numbered file in a rehearsal. Both write the page through Spool,
 * which tells a lack of memory from other write errors. On the system's route, job.goesOn is asked
 * until the command has ended.
 */
#include "platform/printing/printer.h"

#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <memory>
#include <vector>

#include "platform/system/codepage.h"
#include "platform/system/profile.h"
#include "platform/system/programs.h"
#include "platform/system/prompter.h"

namespace platform {

namespace {

constexpr const char* kPrintCommand = "lp";

// In points.
constexpr int kPointsPerInch = 72;
constexpr int kMargin = 18;
constexpr Size kA4 = {595, 842}, kLetter = {612, 792};

Size PaperOf(const PrinterSettings& settings) {
    const Size upright = settings.letterPaper ? kLetter : kA4;
    return settings.landscape ? Size{upright.height, upright.width} : upright;
}

// Takes NAME from `NAME,DRIVER,PORT`: "Laser,PCL,LPT1:" has its commas at 5 and 9 and gives
// "Laser". A driver or port of nothing but spaces counts as lacking. Without a comma, first is
// npos and first + 1 wraps to 0, which the next check catches.
std::optional<std::string> DeviceOf(std::string_view line) {
    const size_t first = line.find(','), second = line.find(',', first + 1);
    if (first == 0 || first == line.npos || second == line.npos) return std::nullopt;
    const bool hasDriver = line.find_first_not_of(' ', first + 1) < second;
    const bool hasPort = line.find_first_not_of(' ', second + 1) != line.npos;
    return hasDriver && hasPort ? std::optional(std::string(line.substr(0, first))) : std::nullopt;
}

using HostFile = std::unique_ptr<FILE, int (*)(FILE*)>;

// Must run right after the file was opened: for a null file, errno still has to be the one that
// opening left. The flush brings out write errors that buffering would hide, and puts the bytes
// where another process can read them.
Printed Spool(const HostFile& file, const std::string& page) {
    if (file && std::fwrite(page.data(), 1, page.size(), file.get()) == page.size() &&
        std::fflush(file.get()) == 0)
        return Printed::kDone;
    return errno == ENOMEM ? Printed::kNoSpoolMemory : Printed::kNoSpoolSpace;
}

Printed AwaitCommand(pid_t command, const PrintJob& job) {
    int status = 0;
    pid_t ended = 0;
    // The loop has no pause of its own, so goesOn sets its pace. An error of waitpid returns -1,
    // which ends the loop and counts as refused.
    while ((ended = waitpid(command, &status, WNOHANG)) == 0) {
        if (job.goesOn()) continue;
        kill(command, SIGKILL);
        // Collects the killed command, which would otherwise stay behind as a zombie.
        waitpid(command, nullptr, 0);
        return Printed::kCancelled;
    }
    return ended == command && WIFEXITED(status) && WEXITSTATUS(status) == 0 ? Printed::kDone
                                                                             : Printed::kRefused;
}

// The command reads the page as its standard input, from a file without a name.
Printed HandToSystem(const PrintJob& job, const std::string& page) {
    const std::optional<std::string> program = FindHostProgram(kPrintCommand);
    if (!program) return Printed::kNoPrinter;
    const HostFile file(std::tmpfile(), std::fclose);
    if (const Printed spooled = Spool(file, page); spooled != Printed::kDone) return spooled;
    // The command inherits the file offset along with the descriptor. After writing it stands at
    // the end, where the command would find nothing to read.
    lseek(fileno(file.get()), 0, SEEK_SET);

    // These strings must outlive the spawn, since arguments holds only pointers into them.
    const std::string title = Utf8FromAnsi(job.title), printer = Utf8FromAnsi(job.printer);
    std::vector<const char*> arguments = {
        program->c_str(), "-s", "-t",
        title.c_str(),    "-o", job.settings.letterPaper ? "media=Letter" : "media=A4"};
    if (!printer.empty()) arguments.insert(arguments.end(), {"-d", printer.c_str()});
    arguments.push_back(nullptr);

    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_adddup2(&actions, fileno(file.get()), STDIN_FILENO);
    // Comes after the dup2, as the actions run in order and the page's own descriptor is closed
    // here too. The command keeps only 0, 1 and 2.
    posix_spawn_file_actions_addclosefrom_np(&actions, STDERR_FILENO + 1);
    pid_t command = 0;
    const int error = posix_spawn(&command, arguments[0], &actions, nullptr,
                                  const_cast<char* const*>(arguments.data()), environ);
    posix_spawn_file_actions_destroy(&actions);
    return error != 0 ? Printed::kNoPrinter : AwaitCommand(command, job);
}

Printed HandToRehearsal(const std::string& page) {
    const std::string path = NextPrintedFile();
    const Printed written = Spool(HostFile(std::fopen(path.c_str(), "wb"), std::fclose), page);
    if (written == Printed::kDone) ReportToRehearsal("page -> " + path.substr(path.rfind('/') + 1));
    return written;
}

}  // namespace

bool HasPrintCommand() { return IsRehearsal() || FindHostProgram(kPrintCommand); }

std::optional<std::string> FindPrinter() {
    // A single line cannot contain a line break, so this default tells a missing line, which means
    // the default printer, from an empty one, which means none.
    constexpr std::string_view kNoLine = "\n";
    if (!HasPrintCommand()) return std::nullopt;
    const std::string line = ReadWinIni("windows", "device", kNoLine);
    return line == kNoLine ? std::string() : DeviceOf(line);
}

Size PrintableSize(const PrinterSettings& settings) {
    // Multiplies before dividing to lose less: A4 upright is (595 - 36) * 300 / 72 = 2329 dots
    // wide.
    const auto dots = [](int side) { return (side - 2 * kMargin) * kPrinterDotsPerInch / kPointsPerInch; };
    return {dots(PaperOf(settings).width), dots(PaperOf(settings).height)};
}

Printed PrintPage(const PrintJob& job, const Surface& picture) {
    constexpr double kDot = double{kPointsPerInch} / kPrinterDotsPerInch;
    const std::string page =
        MakePdfPage(picture, {PaperOf(job.settings), kMargin, kMargin, job.pictureSize.width * kDot,
                              job.pictureSize.height * kDot});
    if (!job.goesOn()) return Printed::kCancelled;
    return IsRehearsal() ? HandToRehearsal(page) : HandToSystem(job, page);
}

}  // namespace platform
