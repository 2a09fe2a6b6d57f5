// Sessions and what is saved of them. Record 1 of the records file is a list of items:
//
//         1 to 23  the modules' blocks, of the sizes below; one byte where a module has none
//           10000  the stamp: u32 used length of the piece's file, u32 sum of item 1, u32 0, u16 671
//           10001  u32 mark of the piece, which older records lack
//           10002  u32 the SystemSeconds, which older records lack
//           10003  u32 when the learner last clicked or typed, in seconds since 1970; absent while she has not
#include "player/engine/state/run_state.h"

#include <array>
#include <utility>

#include "platform/system/clock.h"
#include "player/core/checksum.h"
#include "player/core/internal_error.h"
#include "player/core/item_list.h"
#include "player/core/net_profile.h"
#include "player/core/player_state.h"
#include "player/engine/playing/stuck_waits.h"
#include "player/engine/presentation/presentation.h"
#include "player/engine/state/records_file.h"
#include "player/engine/state/timing.h"
#include "player/engine/walk/kernel.h"
#include "player/engine/walk/piece_jumps.h"
#include "player/script/values/random.h"
#include "player/store/files/file_layer.h"
#include "player/store/icons/node_record.h"
#include "player/store/pieces/piece_file.h"
#include "player/store/records/record_file.h"
#include "player/store/records/record_store.h"
#include "player/text/editing/scroll_bar.h"
#include "player/ui/input_polling.h"
#include "player/ui/show_message.h"

namespace player {

namespace {

// Record 1 is written by SaveModules and read back by OpenRecordSession; LookInto and StateIn read
// the same record from a file that isn't the running session's.
constexpr RecordId kStateRecord = MakeId(kLearnerSlot, 1);
constexpr int16_t kStateRecordType = 2;
constexpr uint16_t kStampItem = 10000, kMarkItem = 10001, kSecondsItem = 10002, kActedItem = 10003;
constexpr uint16_t kFormat = 671;

// Indexed by module number, so entry 0 stands for nothing. The score, module 17, has 20 bytes: six
// u16 counters and a real, 6 * 2 + 8.
constexpr size_t kBlockSizes[kRunStateModules + 1] = {0, 74, 36, 2, 14, 6,  6,  10, 52, 32, 12, 12,
                                                      4, 20, 6,  0, 0,  20, 20, 16, 18, 16, 42, 50};

std::array<RunStateHandler, kRunStateModules + 1> handlers;

struct Session {
    bool active = false;
    bool saving = false;  // alerts wait
    bool iconAlertShown = false;
    bool runtimeAlertShown = false;  // nothing is saved any more
    bool failureShown = false;       // a save failed, and the learner knows
} session;

// CheckStamp and its like take an empty span for a missing item, so a module without a block still
// gets one byte: 0 is stored as 1, 74 as 74.
constexpr size_t StoredSize(size_t module) { return std::max<size_t>(kBlockSizes[module], 1); }

// --- Blocks ---

Bytes MakeStamp(const TaggedItemList& state) {
    // These are 14 bytes, 4 + 4 + 4 + 2. The sum is taken from item 1, which must be in the list
    // already. Saving and checking both build the stamp here, so the two can be compared byte by
    // byte.
    ByteWriter writer;
    writer.U32(GetRecordStoreEnd(kPieceSlot));
    writer.U32(SumLongs(state.Find(static_cast<uint16_t>(RunStateModule::kKernel))));
    writer.U32(0);
    writer.U16(kFormat);
    return writer.Take();
}

// Tells whether the running piece can go on from these records. A missing stamp, another mark or
// other contents give kFileTooOld, a stamp that isn't 14 bytes long kRecordDamaged. Without a mark
// the stamp alone decides.
ErrorCode CheckStamp(const TaggedItemList& state) {
    std::span<const uint8_t> stored = state.Find(kStampItem);
    Bytes stamp = MakeStamp(state);
    if (stored.empty()) return ErrorCode::kFileTooOld;
    if (stored.size() != stamp.size()) return ErrorCode::kRecordDamaged;
    std::span<const uint8_t> mark = state.Find(kMarkItem);
    const bool isOfPiece = mark.empty() || ByteReader(mark).U32() == PieceMark();
    return isOfPiece && std::ranges::equal(stored, stamp) ? ErrorCode::kOk : ErrorCode::kFileTooOld;
}

// Builds the list in memory and stores record 1 last. When a module fails, that record keeps what
// it held, but the modules before it have already run their `save`.
ErrorCode SaveModules() {
    TaggedItemList state;
    for (size_t module = 1; module <= kRunStateModules; ++module) {
        Bytes block(StoredSize(module));
        if (handlers[module].save != nullptr) {
            ErrorCode error = handlers[module].save(std::span(block).first(kBlockSizes[module]));
            if (error != ErrorCode::kOk) return error;
        }
        ItemSet(state, static_cast<uint16_t>(module), block);
    }
    // Must follow the loop, since the stamp sums the kernel's block; one made earlier would not
    // match in CheckStamp.
    ItemSet(state, kStampItem, MakeStamp(state));
    auto setNumber = [&state](uint16_t item, uint32_t number) {
        uint8_t bytes[4];
        StoreU32(bytes, number);
        // A zero is left out, not stored. Records of a piece whose mark is 0 therefore look to
        // CheckStamp like older ones.
        if (number != 0) ItemSet(state, item, bytes);
    };
    setNumber(kMarkItem, PieceMark());
    setNumber(kSecondsItem, platform::MachineSecondsToKeep());
    setNumber(kActedItem, static_cast<uint32_t>(GetPerfState().actedAt));
    return StoreRecord(kStateRecord, kStateRecordType, state.bytes());
}

// Goes backwards, against the order of starting and restoring. After an error in module 5, modules
// 5, 4, 3, 2 and 1 are released, so `release` must cope with a part that was only half set up.
void ReleaseModules(size_t last) {
    for (size_t module = last; module > 0; --module) {
        if (handlers[module].release != nullptr) handlers[module].release();
    }
}

ErrorCode RestoreModules(const TaggedItemList& state) {
    for (size_t module = 1; module <= kRunStateModules; ++module) {
        std::span<const uint8_t> block = state.Find(static_cast<uint16_t>(module));
        // The size is checked before a module sees its block, so `restore` can count on all of its
        // bytes. Modules without a block need their one byte here, too.
        ErrorCode error = block.size() == StoredSize(module) ? ErrorCode::kOk : ErrorCode::kWrongSize;
        if (error == ErrorCode::kOk && handlers[module].restore != nullptr)
            error = handlers[module].restore(block.first(kBlockSizes[module]));
        if (error == ErrorCode::kOk) continue;
        ReleaseModules(module);
        return error;
    }
    return ErrorCode::kOk;
}

// After an error the modules up to the failed one are released already, as in RestoreModules, also
// those that have no startNew. The callers that open a session only have the file left to close.
ErrorCode StartModules(bool fresh) {
    for (size_t module = 1; module <= kRunStateModules; ++module) {
        if (handlers[module].startNew == nullptr) continue;
        ErrorCode error = handlers[module].startNew(fresh);
        if (error == ErrorCode::kOk) continue;
        ReleaseModules(module);
        return error;
    }
    return ErrorCode::kOk;
}

// --- Sessions ---

void EndSession() {
    CloseRecordsFile();
    session = {};
}

// A learner who begins again each time still has a count of sessions and a total time.
ErrorCode RestartWithTiming(const FileSpec& records, const TaggedItemList& state) {
    constexpr auto kTiming = RunStateModule::kTiming;
    std::span<const uint8_t> timing = state.Find(static_cast<uint16_t>(kTiming));
    // The file has to be closed before NewRecordSession deletes it. `timing` stays readable, since
    // it points into the caller's list and not into the file.
    CloseRecordsFile();
    ErrorCode error = NewRecordSession(&records);
    const RunStateHandler& handler = handlers[static_cast<size_t>(kTiming)];
    bool fits = timing.size() == kBlockSizes[static_cast<size_t>(kTiming)];
    // Comes after the new session has started, so that the saved block replaces what the timing
    // module set up for a fresh start. All other modules begin anew.
    if (error == ErrorCode::kOk && fits && handler.restore != nullptr) {
        static_cast<void>(handler.restore(timing));  // a damaged one is as good as none
    }
    return error;
}

// An empty file is what a run leaves that ended before its first save.
bool HasRecords(const FileSpec& records) {
    // A size that can't be read for another reason, such as a refused access, counts as records:
    // OpenRecords then tries to open the file instead of deleting it.
    auto size = GetFileSizeBySpec(records);
    return size ? *size != 0
                : size.error() != ErrorCode::kNoSuchFile && size.error() != ErrorCode::kNoSuchPath;
}

ErrorCode DeleteRecords(const FileSpec& records) {
    if (FileInUseByOtherInstance(records, true) != ErrorCode::kOk) return ErrorCode::kPermissionDenied;
    return DeleteFileSpec(records);
}

// Records that lie in a file, whoever else has it open. Null: there are none, or damaged ones.
std::unique_ptr<RecordFile> LookInto(const FileSpec& records) {
    OpenedFile file = OpenFileSpec(records, FileMode::kReadShared);
    if (!file) return nullptr;
    auto opened = RecordFile::Open(std::move(*file), {.type = kLearnerFile});
    return opened ? std::move(*opened) : nullptr;
}

TaggedItemList StateIn(RecordFile& records) {
    ErrorCode error = ErrorCode::kOk;
    return TaggedItemList(records.LoadCopy(NumberOf(kStateRecord), error).value_or(Bytes()));
}

// Those of a piece that comes back are open already.
ErrorCode OpenRecords(const FileSpec& records) {
    if (RecordsFileIsOpen()) return ErrorCode::kOk;
    if (HasRecords(records)) return OpenRecordFile(&records);
    // Only a missing or an empty file gets here. kRecordMissing tells the caller that there is
    // nothing to go on from; a file that can't be removed gives its own error.
    const ErrorCode deleted = DeleteRecords(records);
    return deleted == ErrorCode::kOk ? ErrorCode::kRecordMissing : deleted;
}

}  // namespace

void SetRunStateHandler(RunStateModule module, const RunStateHandler& handler) {
    handlers[static_cast<size_t>(module)] = handler;
}

void BroadcastRunState(RunStateEvent event) {
    for (const RunStateHandler& each : handlers) {
        if (each.event != nullptr) each.event(event);
    }
}

void StartRunState() {
    SeedRandom(static_cast<uint32_t>(platform::LocalWallClock()) + platform::ClockMs());
    for (size_t module = 1; module <= kRunStateModules; ++module) {
        const RunStateHandler& each = handlers[module];
        const bool hasBlock = kBlockSizes[module] != 0;
        // Size, save and restore must agree: module 17 with 20 bytes needs both functions, module
        // 15 with 0 neither. A module with `restore` alone would get back the zeros that
        // SaveModules stores for it.
        if ((each.save != nullptr) != hasBlock || (each.restore != nullptr) != hasBlock)
            ReportInternalError("run state", static_cast<int>(module));
        if (each.start != nullptr) each.start();
    }
}

ErrorCode NewRecordSession(const FileSpec* records) {
    ErrorCode error = records == nullptr ? ErrorCode::kOk : DeleteRecords(*records);
    if (error == ErrorCode::kOk) error = OpenRecordFile(records);
    if (error != ErrorCode::kOk) return error;
    error = StartModules(true);
    if (error != ErrorCode::kOk) {
        EndSession();
        return error;
    }
    session.active = true;
    return error;
}

ErrorCode OpenRecordSession(const FileSpec& records, bool resumeAnyway) {
    SetRecordsFile(records);
    ErrorCode error = OpenRecords(records);
    if (error != ErrorCode::kOk) return error;

    std::optional<Bytes> stored = LoadRecordCopy(kStateRecord);
    TaggedItemList state(stored ? std::move(*stored) : Bytes());
    error = state.empty() ? ErrorCode::kRecordMissing : CheckStamp(state);
    // Decided after the stamp check, so that records of another piece don't hand over their
    // timing.
    if (error == ErrorCode::kOk && !Setting(kRootIcon, kPieceResumes) && !resumeAnyway)
        return RestartWithTiming(records, state);
    if (error == ErrorCode::kOk) {
        platform::GoOnWithMachineSeconds(ByteReader(state.Find(kSecondsItem)).U32());
        error = RestoreModules(state);
    }
    if (error != ErrorCode::kOk) {
        EndSession();
        return error;
    }
    session.active = true;
    GoOnFromLearnerAct(ByteReader(state.Find(kActedItem)).U32());
    FreeStuckWaits();
    // True means resume. Saving pauses the run first, so what was restored comes from a paused
    // run. session.active must be set by now, or the call does nothing.
    PauseRunState(true);
    return error;
}

// kOk also stands for a save that was left out: no session, a save under way, an earlier runtime
// alert, or a piece that doesn't want it and no force.
ErrorCode SaveRecordSession(bool force) {
    if (!session.active || session.saving || session.runtimeAlertShown) return ErrorCode::kOk;
    if (!force && !GetAutoSave()) return ErrorCode::kOk;
    bool wasPaused = RunIsPaused();
    PauseRunState(false);
    // While this is set, ShowRuntimeAlert neither shows nor notes an alert, and a save called from
    // within a module's `save` returns at once. The error is told below instead.
    session.saving = true;
    ErrorCode error = SaveModules();
    if (error == ErrorCode::kOk) error = FlushRecordsFile();
    session.saving = false;
    // The exchange is reached only on an error. The first failure shows the message; later ones
    // only return their error until the session ends.
    if (error != ErrorCode::kOk && !std::exchange(session.failureShown, true)) {
        constexpr int kNotSaved = 57;
        ShowMessage(kNotSaved, FileErrorText(error));
    }
    // Resumes only a run that this call has paused.
    if (!wasPaused) PauseRunState(true);
    return error;
}

void CloseRecordSession() {
    if (!session.active) return;
    ReleaseModules(kRunStateModules);
    EndSession();
}

void LeaveRecordSession() {
    // After an alert a file keeps what was saved before it. Where there is none, nothing else is left to go on from.
    if (session.active && (!session.runtimeAlertShown || RecordsFileHasNoHandle())) {
        PauseRunState(false);
        // Holds alerts back until CloseRecordSession clears the whole session.
        session.saving = true;
        if (SaveModules() == ErrorCode::kOk) LayRecordsBy();
    }
    CloseRecordSession();
}

bool RecordSessionIsActive() { return session.active; }

// For records without a mark the answer is the first field of the stamp, the used length of the
// piece's file.
uint32_t PieceMarkOf(const FileSpec& records) {
    const std::unique_ptr<RecordFile> file = LookInto(records);
    if (!file) return 0;
    const TaggedItemList state = StateIn(*file);
    const std::span<const uint8_t> mark = state.Find(kMarkItem);
    return ByteReader(mark.empty() ? state.Find(kStampItem) : mark).U32();
}

StoredProgress ProgressIn(const FileSpec& records) {
    const std::unique_ptr<RecordFile> file = LookInto(records);
    if (!file) return {};
    // A copy that was cut short may lack any of them.
    for (uint16_t number : file->numbers()) {
        ErrorCode error = ErrorCode::kOk;
        if (!file->LoadCopy(number, error)) return {};
    }
    const TaggedItemList state = StateIn(*file);
    if (CheckStamp(state) != ErrorCode::kOk) return {};
    ByteReader timing(state.Find(static_cast<uint16_t>(RunStateModule::kTiming)));
    const uint16_t sessions = timing.U16();
    timing.Skip(2 * sizeof(TimeStamp));
    const PerfState& own = GetPerfState();
    // Count and start must both match for the records to be this session's own. With 5 sessions
    // here and 5 in the file, but another start, the file comes from another run and its 5 is
    // returned.
    if (sessions == own.sessions && timing.U32() == own.thisStart) return {};
    return {sessions, ByteReader(state.Find(kActedItem)).U32()};
}

void RestartRunState() {
    FlushDisplay();
    // Clearing runtimeAlertShown also lets saving go on. It must come before ReportRecordsError
    // below, whose alert would otherwise be swallowed.
    session.iconAlertShown = session.runtimeAlertShown = false;
    if (session.active) {
        for (const RunStateHandler& each : handlers) {
            if (each.reset != nullptr) each.reset();
        }
    }
    ReportRecordsError(StartModules(!session.active));
    InvalidatePresentationRect();
    NetProfClear();
    SetScrollBarStyle(ScrollBarStyle::kNew);
}

void PauseRunState(bool resume) {
    // Does nothing when the run is already in the wanted state. Calls don't nest, so a caller that
    // must put the state back asks RunIsPaused first, as SaveRecordSession does.
    if (!session.active || RunIsPaused() != resume) return;
    BroadcastRunState(resume ? RunStateEvent::kResume : RunStateEvent::kPause);
}

// --- Alerts ---

namespace {

constexpr int kQuitButton = 1;

int Answer(int button) {
    if (button == kQuitButton) RequestQuit();
    return button - 1;
}

// Why an icon can't be shown, as sub-texts of its message.
int ReasonOf(ErrorCode error) {
    // This error leaves the cause open, so the record store's last error tells a lack of memory
    // from bad data. Too many open files count as a lack of memory.
    constexpr auto kNotRead = static_cast<ErrorCode>(15);
    enum { kMemory = 1, kBadData = 2, kUnknown = 3 };
    if (error == ErrorCode::kMemoryFull || error == ErrorCode::kTooManyFiles) return kMemory;
    if (error != kNotRead) return kUnknown;
    return RecordStoreLastError() == ErrorCode::kMemoryFull ? kMemory : kBadData;
}

int ShowRuntimeAlert(int message, const std::string& first = {}, const std::string& second = {}) {
    // `saving` is tested first, so an alert held back by a save isn't marked as shown and a later
    // one can still appear. Once marked, SaveRecordSession writes nothing until RestartRunState or
    // the next session.
    if (session.saving || std::exchange(session.runtimeAlertShown, true)) return 0;
    return Answer(ShowMessage(message, first, second));
}

}  // namespace

void ReportRecordsError(ErrorCode error) {
    constexpr int kSystemProblem = 55;
    if (error != ErrorCode::kOk && session.active) ShowRuntimeAlert(kSystemProblem, FileErrorText(error));
}

void ShowIconAlert(NodeId icon, ErrorCode error) {
    constexpr int kCannotDisplay = 56;
    constexpr size_t kShownTitle = 30;
    // Has a flag of its own and leaves runtimeAlertShown alone, so saving goes on after this
    // alert.
    if (session.runtimeAlertShown || std::exchange(session.iconAlertShown, true)) return;
    Answer(ShowMessage(kCannotDisplay, ReasonOf(error), GetIconTitle(icon).substr(0, kShownTitle)));
}

void ShowIconAlertByType(NodeId icon, ErrorCode error) {
    constexpr int kCannotDisplay = 45;
    // Closing gives up a download, which must not cost the learner the records of the session.
    if (IsClosingAskedFor()) return;
    // Unlike ShowIconAlert, this counts as a runtime alert and stops the saving.
    ShowRuntimeAlert(kCannotDisplay, GetIconTitle(icon), FileErrorText(error));
}

}  // namespace player
