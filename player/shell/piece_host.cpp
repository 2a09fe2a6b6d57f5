/*
 * Gives the code that opens and closes pieces its hold on the screen, the dialogs, the records
 * file and OLE. At start-up InitPieceHost fills a PieceHost with callbacks and hands it over,
 * together with separate hooks for the lesson folder, disk requests, sound, the message pump and
 * the error log. Present turns the main window into the window of a piece. ClosePresentation goes
 * the other way: it ends the session while the piece is still open, closes the piece, and destroys
 * the window last.
 */
#include "player/shell/piece_host.h"

#include "platform/desktops/machine.h"
#include "platform/system/paths.h"
#include "platform/windows/cursors.h"
#include "platform/windows/windows.h"
#include "player/core/internal_error.h"
#include "player/core/player_state.h"
#include "player/display/drawing/draw_style.h"
#include "player/display/objects/screen_pass.h"
#include "player/display/pictures/pictures.h"
#include "player/display/presentation_window.h"
#include "player/engine/playing/sound_channel.h"
#include "player/engine/plugins/tracking.h"
#include "player/engine/responses/cursor_areas.h"
#include "player/engine/state/records_file.h"
#include "player/engine/state/run_state.h"
#include "player/engine/walk/idle.h"
#include "player/engine/walk/kernel.h"
#include "player/host/scripting/script_modlets.h"
#include "player/media/drivers/external_functions.h"
#include "player/media/drivers/movie_drivers.h"
#include "player/media/ole/ole_object.h"
#include "player/script/variables/player_variables.h"
#include "player/shell/message_loop.h"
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

// No path from the dialog becomes no FileSpec, so callers need only one test for an unanswered
// question.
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

// The library's name goes into the prompt alone. Nothing here compares the answer with it, so the
// chosen file can have another name.
std::optional<FileSpec> AskForLibrary(const std::string& library) {
    FileQuestion question;
    question.title = FileDialogTitle(FileTitle::kFindLibrary);
    question.prompt = FindLibraryPrompt(library);
    question.filters = FileDialogFilters(FileFilter::kPackagedLibraries);
    question.folder = FolderSetting::kLibraries;
    return AskForFile(question);
}

// For a path on C: the reason from UserFolderFailure goes first. The error code gets its say only
// when that reason is empty.
void ShowRecordsFailure(const FileSpec& records, ErrorCode error) {
    std::string reason = records.Path().starts_with("C:") ? platform::UserFolderFailure() : "";
    if (reason.empty()) {
        if (error == ErrorCode::kDiskNotReady) error = ErrorCode::kNoSuchPath;  // it has no text of its own
        // Asked as if for writing, so an instance that merely reads the file counts too. Its
        // answer takes precedence over the error that was passed in.
        bool isInUse = FileInUseByOtherInstance(records, true) == ErrorCode::kOpenElsewhere;
        reason = FileErrorText(isInUse ? ErrorCode::kOpenElsewhere : error);
    }
    ShowMessage(kCannotOpen, kBecauseOfError, records.Path(), reason);
}

// The order matters: the window is restored and styled first, then attached to the screen, and
// only then is the run told that it is shown and the resume icon run.
void Present(unsigned openFlags) {
    platform::WindowId window = platform::GetMainWindow();
    // An icon cannot be given the size that the piece needs.
    if (platform::IsMinimized(window))
        platform::SendMessage(window, platform::kWmSysCommand, platform::kScRestore, 0);
    platform::SetWindowText(window, GetPieceTitle());
    SetBackgroundColor(PieceWindowColor());
    SetPresentationCaption(true);  // the piece before may have gone without
    ApplyPresentationWindowStyle(window, (openFlags & kKeepWindowPlace) != 0);
    // The caption goes only now, after the style has been applied with it.
    if (!PieceKeepsCaption()) SetPresentationCaption(false);
    ScreenAttachWindow(window);
    BroadcastRunState(RunStateEvent::kShown);
    if ((openFlags & kDontRunResumeIcon) == 0) RunResumeIcon();
    OleLoadLibraries();
    OleCreateDocument();
    KickIdleTimer();  // a window out of sight gets no message that would set the walk going
}

}  // namespace

void InitPieceHost() {
    PieceHost host;
    host.waitCursor = ShowWaitCursor;
    host.showOpenFailure = [](const std::string& file, const std::string& reason) {
        ShowMessage(kCannotOpen, kBecauseOfError, file, reason);
    };
    host.showRecordsFailure = ShowRecordsFailure;
    host.recordsFile = LocateRecordsFile;
    host.openRecordSession = OpenRecordSession;
    host.newRecordSession = NewRecordSession;
    host.pieceMarkOf = PieceMarkOf;
    host.closeRecordSession = CloseRecordSession;
    // The flag is ignored: pictures, the OLE document, external movies and user code libraries go
    // after every closing.
    host.afterClosing = [](bool) {
        ForgetPiecePictures();
        OleCloseDocument();
        CloseAllExtMovies();
        UnloadUserCodeLibraries();
    };
    host.beforeClosing = [](bool keepScriptObjects) {
        if (!keepScriptObjects) ScriptModletForgetAll(true);
    };
    host.present = Present;
    host.searchPath = GetSearchPath;
    host.askForPiece = AskForPiece;
    host.askForLibrary = AskForLibrary;
    host.closePlayer = [] { RequestPlayerClose(); };
    SetPieceHost(std::move(host));
    // The lambda asks for the piece's folder at each call, so the answer follows whichever piece
    // is open then.
    SetLessonFolder([] { return PieceFile().GetFolder(); });
    // OpenFileSpec hands this request on with each file that it opens, so it belongs before the
    // first of them.
    SetDiskRequest(AskForDisk);
    SetSoundStopper(StopSound);
    SetMessagePump(PumpAllMessages);
    SetErrorLogFiles([] {
        // The records file is asked about only while a piece is open. Without a handle its path
        // stays empty in the log.
        bool hasRecords = PieceIsOpen() && !RecordsFileHasNoHandle();
        return OpenFileNames{PieceFile().Path(), hasRecords ? GetRecordsFile().Path() : std::string()};
    });
}

// Works without an open piece too: then only the window is left to go.
void ClosePresentation() {
    if (PieceIsOpen()) {
        LeaveEnteredArea();
        // A session that cannot be saved must not keep the learner from leaving.
        static_cast<void>(SaveRecordSession(false));
        FinishTrackingOnClose();
        // The run hears of the closing while the piece is still there to respond.
        BroadcastRunState(RunStateEvent::kWindowClosing);
        ClosePiece();
    }
    // Destroying a window sends it messages before the call returns, so the piece and the screen
    // let go of it first.
    ScreenDetachWindow();
    platform::DestroyWindow(platform::GetMainWindow());
}

}  // namespace player
