/*
 * Starts programs and opens or prints documents for a jump out of the piece. RunJumpOut repeats
 * LaunchJumpOut for as long as the file is not found and the learner picks another one in the
 * dialog. The request is the state they share: an extension added to the program or a file chosen
 * by the learner is written into it and holds for the rounds that follow. The last result then
 * decides whether the player closes, shows a message or simply goes on.
 */
#include "player/engine/scripting/jump_out.h"

#include <algorithm>

#include "platform/system/programs.h"
#include "player/core/player_state.h"
#include "player/core/str.h"
#include "player/engine/playing/print_screen.h"
#include "player/engine/walk/kernel.h"
#include "player/store/files/file_layer.h"
#include "player/ui/file_dialog.h"
#include "player/ui/show_message.h"

namespace player {

using platform::Launch;

namespace {

constexpr int kCannotExecute = 226;  // message

using Kind = JumpOutRequest::Kind;

bool HasFolder(const FileSpec& file) { return !file.GetFolder().empty(); }

// No extension counts as a program as well. A request that names just a document has an empty
// program, and it passes this test in RunJumpOut for that reason.
bool MayBeProgram(const FileSpec& file) {
    constexpr std::string_view kExtensions[] = {"", "COM", "EXE", "BAT", "PIF"};
    return std::ranges::any_of(kExtensions, [&](std::string_view known) {
        return StrCompareNoCaseAscii(file.GetExtension(), known) == 0;
    });
}

bool PrintsItsProgram(const JumpOutRequest& request) {
    return request.kind == Kind::kPrint && request.document.empty();
}

// A bare name that is nowhere near stays one: it may be a program of this machine.
std::string PathOf(const FileSpec& file) {
    if (file.empty()) return {};
    // A name with a folder is taken at its word; the standard folders are searched only for bare
    // names.
    if (HasFolder(file)) return GetFileSpecFullPath(file);
    const std::optional<FileSpec> found = FindFileInStandardFolders(file);
    return found ? GetFileSpecFullPath(*found) : file.GetName();
}

// The program's folder comes first, then the document's. The result is empty when neither name has
// one, and LaunchJumpOut then skips its second try.
std::string WorkingFolder(const JumpOutRequest& request) {
    const FileSpec& file = HasFolder(request.program) ? request.program : request.document;
    return HasFolder(file) ? FileSpec(GetFileSpecFullPath(file)).GetFolder() : std::string();
}

Launch StartWithDocument(const JumpOutRequest& request) {
    return platform::StartProgram(PathOf(request.program), PathOf(request.document), WorkingFolder(request));
}

Launch LaunchOnce(const JumpOutRequest& request) {
    if (request.kind == Kind::kPrint)
        return platform::PrintDocument(
            PathOf(PrintsItsProgram(request) ? request.program : request.document));
    return request.program.empty() ? platform::OpenDocument(PathOf(request.document))
                                   : StartWithDocument(request);
}

Launch LaunchJumpOut(JumpOutRequest& request) {
    FileSpec& program = request.program;
    // With nothing to start, kNotFound leads RunJumpOut straight to the dialog.
    if (program.empty() && request.document.empty()) return Launch::kNotFound;
    // This machine's own programs have no extension.
    if (!program.empty() && program.GetExtension().empty() && !FileIsReadable(FileSpec(PathOf(program))))
        static_cast<void>(program.SetExtension("EXE"));

    Launch result = LaunchOnce(request);
    // A second try from the working folder, for files that are found only when it is the current
    // one.
    if (const std::string folder = WorkingFolder(request); result == Launch::kNotFound && !folder.empty()) {
        if (ChangeToSpecFolder(FileSpec::OfFolder(folder)) == ErrorCode::kOk) result = LaunchOnce(request);
    }
    // What the system cannot print is shown by the program that was named for it.
    const bool hasFallback = request.kind == Kind::kPrint && !program.empty() && !request.document.empty();
    // If the fallback fails too, the result of the printing is kept, and RunJumpOut reports on
    // that.
    if (result != Launch::kStarted && hasFallback && StartWithDocument(request) == Launch::kStarted)
        return Launch::kStarted;
    return result;
}

bool AskForFile(JumpOutRequest& request) {
    constexpr size_t kShownName = 40;
    // The program is asked for when one was named, otherwise the document.
    const bool hasProgram = !request.program.GetName().empty();
    const FileSpec& missing = hasProgram ? request.program : request.document;
    if (HasFolder(missing)) static_cast<void>(ChangeToSpecFolder(missing));  // it may be gone too
    FileQuestion question;
    question.title = FileDialogTitle(hasProgram ? FileTitle::kWhereIs : FileTitle::kWhereIsProgram,
                                     missing.InfoText(0, kShownName));
    question.filters =
        FileDialogFilters(PrintsItsProgram(request) ? FileFilter::kAllFiles : FileFilter::kRunnable);
    const std::optional<std::string> path = ShowFileDialog(question);
    if (!path) return false;
    // The choice becomes the program if one was asked for or if it may be one itself. When
    // "notes.txt" is missing, choosing "edit.exe" sets the program and keeps the document for it,
    // while choosing "other.txt" replaces the document.
    const FileSpec chosen(*path);
    (hasProgram || MayBeProgram(chosen) ? request.program : request.document) = chosen;
    return true;
}

}  // namespace

void RunJumpOut(JumpOutRequest request) {
    Launch result = Launch::kNotFound;
    do {
        // A program with some other extension, such as TXT, is not tried. The result is then still
        // kNotFound, and the learner is asked.
        if (MayBeProgram(request.program) || PrintsItsProgram(request)) result = LaunchJumpOut(request);
    } while (result == Launch::kNotFound && AskForFile(request));

    if (result == Launch::kStarted && request.kind == Kind::kOpenAndQuit) {
        // The walk is stopped first, so that the piece does not go on until the close is carried
        // out.
        KernelStopUntilClosed();
        RequestPlayerClose();
    } else if (result != Launch::kStarted && result != Launch::kNotFound) {
        // No second message follows when the missing print command has been told of. kNotFound
        // gets none either, since the learner has just cancelled the dialog.
        const bool isTold = request.kind == Kind::kPrint && TellOfMissingPrintCommand();
        if (!isTold) ShowMessage(kCannotExecute, static_cast<int>(result));
    }
}

}  // namespace player
