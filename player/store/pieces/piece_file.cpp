/*
 * Opens and closes the running piece in a fixed order: record store and node world, then the
 * libraries it links to, then the learner's records, and last its presentation through the host.
 * Closing ends the record session first and closes the libraries before the piece's own slot. The
 * piece file's name, its mark and the open flag are shared state: library searches need the name,
 * and the handling of records needs the mark, so both are set before those steps run. Libraries
 * pass through the same OpenPiece as the piece itself.
 */
#include "player/store/pieces/piece_file.h"

#include <zlib.h>

#include <algorithm>

#include "player/core/internal_error.h"
#include "player/core/resources.h"
#include "player/core/str.h"
#include "player/store/files/file_layer.h"
#include "player/store/icons/icon_items.h"
#include "player/store/pieces/library_links.h"
#include "player/store/records/record_file.h"
#include "player/store/records/record_store.h"

namespace player {
namespace {

constexpr NodeId kPieceRoot = MakeId(kPieceSlot, kPieceRootNumber);
constexpr size_t kFileTitleLimit = 40;

PieceHost host;
// True from just before the record session is started until EndRecords, so it also covers a start
// that fails.
bool pieceIsOpen = false;
// Set on each successful opening of a piece file and kept after closing.
uint32_t pieceMark = 0;

// Every host callback called in this file goes through here, so that an unset one is reported as
// an internal error before std::function would throw.
template <class Result, class... Parameters, class... Arguments>
Result Ask(const std::function<Result(Parameters...)>& callback, Arguments&&... arguments) {
    if (!callback) ReportInternalError("piece host", 1);
    return callback(std::forward<Arguments>(arguments)...);
}

// May be called twice: ClosePiece ends the session early, and CloseFileSlot comes here again for
// the piece's slot. The flag makes the second call do nothing.
void EndRecords() {
    if (pieceIsOpen) Ask(host.closeRecordSession);
    pieceIsOpen = false;
}

// The session ends while the piece's world is still open. For a library's slot only the links and
// the world go.
void CloseFileSlot(uint16_t slot) {
    if (slot == kPieceSlot) EndRecords();
    UnloadFileLibraryLinks(slot);
    WorldClose(slot);
}

// The ask callback is handed over as it is, not through Ask, because library linking checks for an
// empty one and then simply doesn't ask.
LibraryHost LibraryHostOfPiece() {
    return {.locate = LocateFileOnSearchPath,
            .open = [](uint16_t slot, const FileSpec& file) { return OpenPiece(slot, file, true, true); },
            .close = CloseFileSlot,
            .ask = host.askForLibrary};
}

// Records that can't be read any more, not even partly; they are put aside, not deleted. Those of a newer player
// stay in their place for it.
bool AreUnusable(ErrorCode error) {
    switch (error) {
        case ErrorCode::kRecordDamaged:
        case ErrorCode::kFileTooOld:
        case ErrorCode::kRecordMissing:
        case ErrorCode::kWrongFileType:
        case ErrorCode::kOldCrossPlatformFile: return true;
        default: return false;
    }
}

// What a kill left of a first save holds nothing, and must not take the place of records put aside earlier.
bool HoldsNoSave(const FileSpec& records) {
    OpenedFile file = OpenFileSpec(records, FileMode::kRead);
    return file && WasNeverSaved(**file);
}

// The length alone would do but for pieces of one length.
uint32_t MarkOf(const RecordFile& piece) {
    constexpr size_t kStart = 65536;
    Bytes start(kStart);
    const auto size = piece.file()->ReadAt(piece.base(), start);
    return static_cast<uint32_t>(
        crc32(piece.header().end, start.data(), size ? static_cast<uInt>(*size) : 0));
}

// Where the records of the piece with that mark lie while another of its file name runs. Nowhere when the name has no
// room for the mark.
FileSpec AsideFor(const FileSpec& records, uint32_t mark) {
    FileSpec aside = records;
    return aside.SetExtension(std::to_string(mark) + ".bak") == ErrorCode::kOk ? aside : FileSpec();
}

// The check for use by another instance comes first: if it fails, the older file under the aside
// name is still there.
ErrorCode MoveOver(const FileSpec& records, const FileSpec& aside) {
    ErrorCode error = FileInUseByOtherInstance(records, true);
    if (error == ErrorCode::kOk) error = DeleteFileSpec(aside);
    return error == ErrorCode::kOk ? MoveFileSpec(records, aside) : error;
}

ErrorCode PutAside(const FileSpec& records) {
    if (!FileIsReadable(records)) return ErrorCode::kOk;  // the learner's first run
    if (HoldsNoSave(records)) return DeleteFileSpec(records);
    // Success alone doesn't prove a move, since it is also returned when the mark is unknown or
    // the piece's own. Only when the file is gone is the work done; otherwise it goes to the plain
    // .bak name.
    if (PutOthersRecordsAside(records) == ErrorCode::kOk && !FileIsReadable(records)) return ErrorCode::kOk;
    FileSpec aside = records;
    ErrorCode error = aside.SetExtension("bak");
    return error == ErrorCode::kOk ? MoveOver(records, aside) : error;
}

// The piece's own records, from where another piece has put them. Older ones know only its length.
bool TakeBack(const FileSpec& records) {
    // The name with the present mark is tried first, then the one with the length. The first
    // readable file decides, even if moving it fails.
    for (uint32_t mark : {pieceMark, GetRecordStoreEnd(kPieceSlot)}) {
        const FileSpec own = AsideFor(records, mark);
        if (FileIsReadable(own))
            return PutAside(records) == ErrorCode::kOk && MoveFileSpec(own, records) == ErrorCode::kOk;
    }
    return false;
}

// Tries the existing records, then once more if the piece's own could be taken back. After that, a
// piece that doesn't resume gets a session without a file whatever the error was. A piece that
// resumes starts new records only when the old ones are unusable and could be put aside; any other
// error is returned and the opening fails.
ErrorCode StartRecords(const FileSpec& records, bool resumeAnyway) {
    ErrorCode error = Ask(host.openRecordSession, records, resumeAnyway);
    if (AreUnusable(error) && TakeBack(records)) error = Ask(host.openRecordSession, records, resumeAnyway);
    if (error == ErrorCode::kOk) return error;
    if (!Setting(kPieceRoot, kPieceResumes)) return Ask(host.newRecordSession, nullptr);
    if (!AreUnusable(error)) return error;
    error = PutAside(records);
    return error == ErrorCode::kOk ? Ask(host.newRecordSession, &records) : error;
}

}  // namespace

void SetPieceHost(PieceHost newHost) {
    host = std::move(newHost);
    nodeTitleHooks.rootTitle = [] { return GetPieceFileTitle(true).substr(0, kFileTitleLimit); };
}

ErrorCode OpenPieceFile(const FileSpec& piece, const FileSpec* records, unsigned flags, bool showErrors) {
    FileSpec file(GetFileSpecFullPath(piece));
    Ask(host.waitCursor, true);
    // Must precede the linking of libraries, whose search looks in the piece file's folder. A
    // failure below clears it again.
    SetPieceFile(file);
    ErrorCode error = OpenPiece(kPieceSlot, file, false, showErrors);
    if (error == ErrorCode::kOk) {
        // StartRecords compares this mark with that of the records it finds, so it has to be known
        // by then.
        pieceMark = MarkOf(*GetRecordFile(kPieceSlot));
        // The result is ignored: a piece opens even if a library stayed closed.
        LinkPieceLibraries(kPieceSlot, LibraryHostOfPiece());
        // Set before the session starts, so that CloseFileSlot in the failure branch closes the
        // session too.
        pieceIsOpen = true;
        const FileSpec recordsFile = records ? *records : Ask(host.recordsFile, file);
        error = StartRecords(recordsFile, (flags & kResumeAnyway) != 0);
        if (error == ErrorCode::kOk) {
            Ask(host.present, flags);
        } else {
            Ask(host.showRecordsFailure, recordsFile, error);
            CloseAllLibraries(LibraryHostOfPiece());
            CloseFileSlot(kPieceSlot);
        }
    }
    if (error != ErrorCode::kOk) SetPieceFile({});
    Ask(host.waitCursor, false);
    return error;
}

bool TryOpenPiece(const FileSpec& piece) { return OpenPieceFile(piece, nullptr, 0, true) == ErrorCode::kOk; }

void PromptForPieceLoop() {
    for (;;) {
        std::optional<FileSpec> piece = Ask(host.askForPiece);
        if (!piece) return Ask(host.closePlayer);
        if (TryOpenPiece(*piece)) return;
    }
}

bool PieceIsOpen() { return pieceIsOpen; }

uint32_t PieceMark() { return pieceMark; }

// Returns success without moving anything when the file can't tell its piece or belongs to this
// one; callers that need the place free must check for themselves.
ErrorCode PutOthersRecordsAside(const FileSpec& records) {
    const uint32_t mark = Ask(host.pieceMarkOf, records);
    if (mark == 0 || mark == pieceMark) return ErrorCode::kOk;
    return MoveOver(records, AsideFor(records, mark));
}

void ClosePiece(bool keepScriptObjects) {
    if (PieceFile().empty()) return;
    // Read before the slot closes, for afterClosing.
    bool wasLibrary = WorldSlotIsLibrary(kPieceSlot);
    EndRecords();
    Ask(host.beforeClosing, keepScriptObjects);
    CloseAllLibraries(LibraryHostOfPiece());
    CloseFileSlot(kPieceSlot);
    SetPieceFile({});
    Ask(host.afterClosing, wasLibrary);
}

// Each step runs only if the one before succeeded, and a store whose world fails to open is closed
// again. Links are loaded last, from the records of the open store.
ErrorCode OpenPiece(uint16_t slot, const FileSpec& file, bool library, bool showErrors) {
    ErrorCode error = FileIsReadable(file) ? FileInUseByOtherInstance(file, false) : ErrorCode::kNoSuchFile;
    if (error == ErrorCode::kOk) {
        RecordStoreOpenParams params;
        params.slot = slot;
        params.type = library ? kLibraryFile : kPieceFile;
        params.file = file;
        error = OpenRecordStore(std::move(params));
        if (error == ErrorCode::kOk) {
            error = WorldOpen(slot);
            if (error != ErrorCode::kOk) CloseFileSlot(slot);
        }
    }
    if (error == ErrorCode::kOk) LoadFileLibraryLinks(slot);
    // A library that isn't found is no message here, because the linking code can still ask the
    // person for it.
    bool missingLibrary = library && (error == ErrorCode::kNoSuchFile || error == ErrorCode::kNoSuchPath);
    if (error != ErrorCode::kOk && showErrors && !missingLibrary) {
        Ask(host.showOpenFailure, file.GetName(), FileErrorText(error));
    }
    return error;
}

ErrorCode SaveRecordStoreAs(uint16_t slot, const FileSpec& target, bool switchTo) {
    ErrorCode error = FileInUseByOtherInstance(target, true);
    if (error == ErrorCode::kOk) error = CreateEmptyFile(target);
    if (error != ErrorCode::kOk) return error;
    OpenedFile file = OpenFileSpec(target, FileMode::kReadWrite);
    error = file ? SaveRecordStoreAsFile(slot, std::move(*file), switchTo) : file.error();
    // The deletion's own result is dropped so that the caller learns why the copy failed.
    if (error != ErrorCode::kOk) static_cast<void>(DeleteFileSpec(target));
    return error;
}

std::string GetPieceFileTitle(bool keepExtension) {
    constexpr int kUntitled = 1508;
    constexpr int kPieceExtensions[] = {1472, 1473, 1481};
    if (PieceFile().GetName().empty()) return LoadResString(kUntitled);
    std::string extension = PieceFile().GetExtension();
    // Compared without regard to case. A file with another extension keeps it even when
    // keepExtension is false.
    bool isPiece = std::ranges::any_of(kPieceExtensions, [&extension](int text) {
        return StrCompareNoCase(extension, LoadResString(text)) == 0;
    });
    return isPiece && !keepExtension ? PieceFile().GetBaseName() : PieceFile().GetName();
}

std::string GetPieceTitle() {
    std::string title = ItemGetString(WorldNodeDataPtr(kPieceRoot), kPieceNameItem, kItemLengthLimit);
    return title.empty() ? GetPieceFileTitle() : title;
}

// The whole round of places is made with the full name before the short one is tried, so a full
// name found last still wins over a short name found first.
std::optional<FileSpec> LocateFileOnSearchPath(const FileSpec& wanted) {
    FolderVisit visit(PieceFile());
    for (const FileSpec& file : {wanted, wanted.ShortNamed()}) {
        if (auto found = FindFileOnPathList(Ask(host.searchPath), file)) return found;
        // A file already in the piece's folder would give the same path here; it is left to the
        // last test of the round.
        if (!file.SameFolder(PieceFile())) {
            FileSpec beside = file;
            beside.SetFolder(PieceFile().GetFolder());
            if (FileIsReadable(beside)) return beside;
        }
        if (auto found = FindFileInStandardFolders(file)) return found;
        if (FileIsReadable(file)) return file;
    }
    return std::nullopt;
}

}  // namespace player
