/*
 * Keeps the learner's records in a record store in kLearnerSlot and gives the parts of the run
 * state numbered records in it, where 0 stands for no record. A flush writes the open file, and
 * puts the records back if that file is no longer in its place. A store without a file is written
 * as a whole to the file named by SetRecordsFile, but only while a save target is set. The store
 * can also be moved to kWaitingSlot and back, which frees the learner's slot in between.
 */
#include "player/engine/state/records_file.h"

#include <algorithm>
#include <utility>

#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "player/core/resources.h"
#include "player/core/settings.h"
#include "player/core/str.h"
#include "player/engine/state/run_state.h"
#include "player/engine/state/timing.h"
#include "player/script/functions/functions.h"
#include "player/store/files/file_layer.h"
#include "player/store/pieces/piece_file.h"
#include "player/store/records/record_file.h"
#include "player/store/records/record_store.h"

namespace player {

namespace {

constexpr int16_t kPlainRecord = 2;

FileSpec recordsFile;
std::optional<FileSpec> saveTarget;

ErrorCode CheckRoom(const FileSpec& records) {
    constexpr int32_t kLeastFree = 10240;
    if (FileInUseByOtherInstance(records, true) != ErrorCode::kOk) return ErrorCode::kPermissionDenied;
    if (GetFreeDiskSpace(records) >= kLeastFree) return ErrorCode::kOk;
    // Whether the drive is ready is asked only when too little room was found, to tell a full disk
    // from a missing one.
    return DriveIsReady(records) ? ErrorCode::kDiskFull : ErrorCode::kDiskNotReady;
}

// The folder for the records of one piece.
std::string FolderSetting(const std::string& piece) {
    constexpr int kKey = 9952;
    std::string key = LoadResString(kKey);
    // The piece's own setting comes first, then the general one, then a folder below that of
    // Windows.
    std::string folder = ReadPieceFolderSetting(piece, key);
    if (folder.empty()) folder = ReadFolderSetting(key);
    return folder.empty() ? platform::WindowsFolder() + "\\Q6W_DATA" : folder;
}

void SetRecordsFileExtension(FileSpec& file) {
    constexpr int kExtension = 1474;
    // A name that has no room for it stays as it is.
    static_cast<void>(file.SetExtension(LoadResString(kExtension)));
}

// Older records of that name give way only to a whole new file.
ErrorCode SaveCopyAs(const FileSpec& file) {
    if (ErrorCode error = FileInUseByOtherInstance(file, true); error != ErrorCode::kOk) return error;
    if (ErrorCode error = MakeFolderPath(file); error != ErrorCode::kOk) return error;
    // The store is written to memory first, so a failure there leaves the old file untouched. The
    // pointer is shared because the bytes are still needed after the store has written them.
    const auto copy = std::make_shared<MemoryFile>();
    const ErrorCode error = SaveRecordStoreAsFile(kLearnerSlot, copy, false);
    if (error != ErrorCode::kOk) return error;
    return CodeOf(platform::ReplaceFile(GetFileSpecFullPath(file), copy->bytes()));
}

ErrorCode OpenInSlot(const FileSpec& file) {
    RecordStoreOpenParams params;
    params.slot = kLearnerSlot;
    params.type = kLearnerFile;
    params.writable = params.allowNew = true;
    params.file = file;
    return OpenRecordStore(std::move(params));
}

// A copy, so that the records are in their place at any moment.
ErrorCode CopyRecords(const FileSpec& from, const FileSpec& to) {
    const std::string path = GetFileSpecFullPath(from);
    const auto there = platform::GetFileInfo(path);
    // A missing or empty file leaves nothing to copy, which is no error.
    if (!there || there->size == 0) return ErrorCode::kOk;
    const auto bytes = platform::ReadWholeFile(path);
    return CodeOf(bytes ? platform::ReplaceFile(GetFileSpecFullPath(to), *bytes) : bytes.error());
}

// Whether the records there are from another machine, where the learner has gone on since.
bool AreNewer(const FileSpec& records) {
    const PerfState& own = GetPerfState();
    const auto file = platform::GetFileInfo(GetFileSpecFullPath(records));
    if (!file) return false;
    const StoredProgress there = ProgressIn(records);
    const int64_t actedAt = std::min(there.actedAt, file->arrived);  // the other machine's clock may be ahead
    // The time decides, and the number of sessions only when times are equal. Against own records
    // of (100, 2), (100, 3) is newer and (90, 9) is not; a full tie counts as newer, so the
    // records there are kept.
    return std::pair(actedAt, there.sessions) >= std::pair(own.actedAt, own.sessions);
}

// Somebody has tidied up or put a copy there: the records are written where the next session looks for them, unless newer
// ones are there.
ErrorCode PutInPlaceAgain() {
    FileSpec aside = recordsFile;
    ErrorCode error = aside.SetExtension("bak");
    if (error != ErrorCode::kOk) return error;
    // Newer records stay where they are, and the own ones go beside them as a copy with the
    // extension "bak".
    if (AreNewer(recordsFile)) return SaveCopyAs(aside);
    error = PutOthersRecordsAside(recordsFile);
    // What is still in place is copied aside before SaveCopyAs replaces it. Each step runs only if
    // the one before succeeded.
    if (error == ErrorCode::kOk) error = CopyRecords(recordsFile, aside);
    if (error == ErrorCode::kOk) error = SaveCopyAs(recordsFile);
    if (error != ErrorCode::kOk) return error;
    // The old store waits in the other slot until the new file is open, and comes back if opening
    // fails, so the records in memory aren't lost.
    MoveRecordStore(kLearnerSlot, kWaitingSlot);
    error = OpenInSlot(recordsFile);
    if (error != ErrorCode::kOk) MoveRecordStore(kWaitingSlot, kLearnerSlot);
    CloseRecordStore(kWaitingSlot);
    return error;
}

}  // namespace

ErrorCode OpenRecordFile(const FileSpec* records) {
    // Without a name there is no file whose room could be checked.
    if (records == nullptr) return OpenInSlot({});
    const ErrorCode error = CheckRoom(*records);
    return error == ErrorCode::kOk ? OpenInSlot(*records) : error;
}

void CloseRecordsFile() { CloseRecordStore(kLearnerSlot); }

bool RecordsFileIsOpen() { return GetRecordFile(kLearnerSlot) != nullptr; }

void LayRecordsBy() {
    // A store that has a file is first saved to memory. If that fails it stays in the learner's
    // slot and nothing is laid by.
    if (!RecordsFileHasNoHandle() &&
        SaveRecordStoreAsFile(kLearnerSlot, std::make_unique<MemoryFile>(), true) != ErrorCode::kOk)
        return;
    MoveRecordStore(kLearnerSlot, kWaitingSlot);
}

void BringRecordsBack() { MoveRecordStore(kWaitingSlot, kLearnerSlot); }

void DropLaidByRecords() { CloseRecordStore(kWaitingSlot); }

ErrorCode FlushRecordsFile() {
    if (!RecordsFileHasNoHandle()) {
        const ErrorCode error = FlushRecordStore(kLearnerSlot);
        const RecordFile* records = GetRecordFile(kLearnerSlot);
        // With the file in its place, or with no store open, the result of the flush is the
        // answer.
        if (records == nullptr || records->file()->IsInPlace()) return error;
        // The connection to the file may have broken, and be there again. While it is not, a new file would only hide below
        // the place of the share.
        const bool isThere{platform::GetFileInfo(GetFileSpecFullPath(recordsFile))};
        // The records are put back if the flush succeeded or something is found at their path;
        // otherwise the error of the flush is returned.
        return error == ErrorCode::kOk || isThere ? PutInPlaceAgain() : error;
    }
    // Without a target nothing is written, and that counts as success.
    if (!saveTarget) return ErrorCode::kOk;
    FileSpec file = recordsFile;
    // The target lends only its folder, and only when the records file has none.
    if (file.GetFolder().empty()) file.SetFolder(saveTarget->GetFolder());
    const ErrorCode error = PutOthersRecordsAside(file);
    return error == ErrorCode::kOk ? SaveCopyAs(file) : error;
}

void SetRecordsSaveTarget(const FileSpec* target) {
    saveTarget = target == nullptr ? std::nullopt : std::optional(*target);
}

bool RecordsFileHasNoHandle() {
    const RecordFile* records = GetRecordFile(kLearnerSlot);
    // False also when no store is open, so callers can't take it to mean that a file is.
    return records != nullptr && records->file() == nullptr;
}

uint16_t NewRecord() {
    uint16_t number = NumberOf(NewRecord(kLearnerSlot, kPlainRecord));
    // The number 0 is the sign of failure that callers test; the cause is reported here.
    if (number == 0) ReportRecordsError(RecordStoreLastError());
    return number;
}

std::optional<Bytes> LoadRecordsRecord(uint16_t number) {
    // Number 0 means that nothing was stored and isn't reported, unlike a record that fails to
    // load.
    if (number == 0) return std::nullopt;
    std::optional<Bytes> bytes = LoadRecordCopy(MakeId(kLearnerSlot, number));
    if (!bytes) ReportRecordsError(RecordStoreLastError());
    return bytes;
}

ErrorCode WriteRecord(uint16_t number, Bytes bytes) {
    // Lets a caller pass on the 0 of a failed NewRecord without checking it first.
    if (number == 0) return ErrorCode::kTooManyRecords;
    ErrorCode error = StoreRecord(MakeId(kLearnerSlot, number), kAnyRecordType, std::move(bytes));
    ReportRecordsError(error);
    return error;
}

void DropRecord(uint16_t number) {
    // Where the deletion fails the record stays, unused.
    if (number != 0) static_cast<void>(DeleteRecord(MakeId(kLearnerSlot, number)));
}

FileSpec LocateRecordsFile(const FileSpec& piece) {
    FileSpec records = FileSpec::OfFolder(FolderSetting(piece.GetBaseName()));
    // An empty FileSpec tells the caller that the piece's name can't be used for the records.
    return NameRecordsFile(records, piece) ? records : FileSpec();
}

bool NameRecordsFile(FileSpec& records, const FileSpec& piece) {
    if (records.SetName(piece.GetName()) != ErrorCode::kOk) return false;
    SetRecordsFileExtension(records);
    const auto there = platform::GetFileInfo(GetFileSpecFullPath(records));
    // Where the file exists under another form of the name, the name reported by the system is
    // taken.
    if (there && !records.SameName(FileSpec(there->name))) static_cast<void>(records.SetName(there->name));
    // With no records under the piece's name, records begun under the name of a namesake of the
    // piece are looked for in the same folder and carried on.
    if (!there) {
        const std::string begun =
            platform::FindNamesake(GetFileSpecFullPath(piece), records.GetFolder(), records.GetExtension());
        if (!begun.empty()) static_cast<void>(records.SetName(begun));
    }
    return true;
}

void SetRecordsFile(const FileSpec& records) {
    recordsFile = records;
    // The folder is passed on along with the file, so both must be changed through this function
    // to stay in step.
    SetRecordsFolder(records.GetFolder());
}

const FileSpec& GetRecordsFile() { return recordsFile; }

}  // namespace player
