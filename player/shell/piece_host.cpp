#include "player/shell/piece_host.h"

#include "platform/windows/cursors.h"
#include "platform/windows/windows.h"
#include "player/core/char_map.h"
#include "player/core/internal_error.h"
#include "player/core/player_state.h"
#include "player/display/presentation_window.h"
#include "player/engine/walk/kernel.h"
#include "player/engine/state/records_file.h"
#include "player/engine/state/run_state.h"
#include "player/engine/walk/stage.h"
#include "player/shell/message_loop.h"
#include "player/store/icons/char_map_tables.h"
#include "player/store/files/file_layer.h"
#include "player/store/pieces/piece_file.h"
#include "player/ui/change_disk.h"
#include "player/ui/file_dialog.h"
#include "player/ui/show_message.h"

namespace player {

namespace {

constexpr int kCannotOpen = 15;  // message, with the reason in sub-text 1
constexpr int kBecauseOfError = 1;

void ShowWaitCursor(bool on) {
    platform::SetCursor(platform::LoadCursor(on ? platform::kCursorWait : platform::kCursorArrow));
}

std::optional<FileSpec> AskForFile(const FileQuestion& question) {
    std::optional<std::string> path = ShowFileDialog(question);
    return path ? std::optional<FileSpec>(*path) : std::nullopt;
}

std::optional<FileSpec> AskForPiece() {
    FileQuestion question;
    question.title = FileDialogTitle(FileTitle::kSelect);
    question.filters = FileDialogFilters(FileFilter::kPackagedFiles);
    question.folder = FolderSetting::kPackages;
    return AskForFile(question);
}

std::optional<FileSpec> AskForLibrary(const std::string& library) {
    FileQuestion question;
    question.title = FileDialogTitle(FileTitle::kFindLibrary);
    question.prompt = FindLibraryPrompt(library);
    question.filters = FileDialogFilters(FileFilter::kPackagedLibraries);
    question.folder = FolderSetting::kLibraries;
    return AskForFile(question);
}

void Present(unsigned openFlags) {
    platform::WindowId window = platform::GetMainWindow();
    platform::SetWindowText(window, GetPieceTitle());
    SetPresentationCaption(true);  // the piece before may have gone without
    ApplyPresentationWindowStyle(window, (openFlags & kKeepWindowPlace) != 0);
    if (!PieceKeepsCaption()) SetPresentationCaption(false);
    BroadcastRunState(RunStateEvent::kShown);
    if ((openFlags & kDontRunResumeIcon) == 0) RunResumeIcon();
}

}  // namespace

void InitPieceHost() {
    PieceHost host;
    host.waitCursor = ShowWaitCursor;
    host.showOpenFailure = [](const std::string& file, const std::string& reason) {
        ShowMessage(kCannotOpen, kBecauseOfError, file, reason);
    };
    host.recordsFile = LocateRecordsFile;
    host.openRecordSession = OpenRecordSession;
    host.newRecordSession = NewRecordSession;
    host.closeRecordSession = CloseRecordSession;
    host.loadFontMap = [](uint16_t slot) {
        LoadCharMapTables(slot);
        return ErrorCode::kOk;
    };
    host.afterClosing = [](bool) { GetCharMap().Reset(); };
    host.present = Present;
    host.askForPiece = AskForPiece;
    host.askForLibrary = AskForLibrary;
    host.closePlayer = [] { RequestPlayerClose(); };
    SetPieceHost(std::move(host));
    SetDiskRequest(AskForDisk);
    SetSoundStopper([] { stage.stopSound(); });
    stage.pumpMessages = PumpAllMessages;
    SetErrorLogFiles([] {
        bool hasRecords = PieceIsOpen() && !RecordsFileHasNoHandle();
        return OpenFileNames{PieceFile().Path(), hasRecords ? GetRecordsFile().Path() : std::string()};
    });
}

void ClosePresentation() {
    if (PieceIsOpen()) {
        // A session that cannot be saved must not keep the learner from leaving.
        static_cast<void>(SaveRecordSession(false));
        BroadcastRunState(RunStateEvent::kWindowClosing);
        ClosePiece();
    }
    platform::DestroyWindow(platform::GetMainWindow());
}

}  // namespace player
