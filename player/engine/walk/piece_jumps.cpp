// The stack and the resume file are one list of items: 1 u16 depth, 101 and so on the jumps, the last one on top.
// Each jump is a list as well: 1 piece, 2 records file (both as FileSpecList), 3 names of variables to carry back.
#include "player/engine/walk/piece_jumps.h"

#include <utility>
#include <vector>

#include "platform/system/files.h"
#include "player/core/item_list.h"
#include "player/core/net_profile.h"
#include "player/core/player_state.h"
#include "player/display/transitions/transitions.h"
#include "player/engine/plugins/tracking.h"
#include "player/engine/presentation/presentation.h"
#include "player/engine/state/records_file.h"
#include "player/engine/state/run_state.h"
#include "player/engine/walk/kernel.h"
#include "player/script/functions/functions.h"
#include "player/script/language/interpreter.h"
#include "player/script/language/names.h"
#include "player/script/language/variable_table.h"
#include "player/script/values/text_pattern.h"
#include "player/script/variables/piece_variables.h"
#include "player/store/files/file_layer.h"
#include "player/store/files/file_spec_list.h"
#include "player/store/icons/node_record.h"
#include "player/store/pieces/piece_file.h"
#include "player/store/records/record_format.h"
#include "player/ui/file_dialog.h"
#include "player/ui/show_message.h"

namespace player {

namespace {

// --- The jump stack ---

struct Jump {
    FileSpec piece;
    FileSpec records;
    std::string variables;
};
using JumpStack = std::vector<Jump>;
// The last element is the piece that the next return goes to. The running piece isn't in here;
// SaveResumeState adds it to a copy.
JumpStack jumps;

enum StackItem : uint16_t { kDepth = 1, kBelowFirst = 100 };
enum JumpItem : uint16_t { kPiece = 1, kRecords = 2, kVariables = 3 };

// A list of one file, so that NameFrom can load it and resolve it again.
Bytes StoredName(const FileSpec& file) {
    FileSpecList names;
    names.SetFromSpec(file);
    return names.Store();
}

std::optional<FileSpec> NameFrom(std::span<const uint8_t> stored) {
    auto names = FileSpecList::Load(stored);
    return names ? names->Resolve() : std::nullopt;
}

// Nothing when it is too long.
std::optional<Bytes> Store(const JumpStack& stack) {
    TaggedItemList list;
    uint8_t depth[2];
    // The depth is stored apart from the jumps, since Load counts up to it and doesn't search for
    // the last item.
    StoreU16(depth, static_cast<uint16_t>(stack.size()));
    ItemSet(list, kDepth, depth);
    uint16_t item = kBelowFirst;
    for (const Jump& jump : stack) {
        TaggedItemList stored;
        ItemSet(stored, kPiece, StoredName(jump.piece));
        ItemSet(stored, kRecords, StoredName(jump.records));
        if (!jump.variables.empty()) ItemSetString(stored, kVariables, jump.variables);
        // The number goes up before it is used, so two jumps get the items 101 and 102.
        if (!ItemSet(list, ++item, stored.bytes())) return std::nullopt;
    }
    return list.bytes();
}

// Gives the whole stack or nothing: a file that can't be read, an unsound list or one name that
// can't be resolved rejects all of it. A stored depth of 0 gives an empty stack, which the callers
// have to test for themselves.
std::optional<JumpStack> Load(const FileSpec& file) {
    auto bytes = platform::ReadWholeFile(GetFileSpecFullPath(file));
    if (!bytes || !TaggedItemList::IsSound(*bytes)) return std::nullopt;
    const TaggedItemList list(std::move(*bytes));
    JumpStack stack;
    // The number of jumps read so far also picks the next item. With a depth of 2 the loop reads
    // 101 at size 0, 102 at size 1, and ends at size 2.
    for (size_t depth = ByteReader(list.Find(kDepth)).U16(); stack.size() < depth;) {
        std::span<const uint8_t> stored = list.Find(static_cast<uint16_t>(kBelowFirst + stack.size() + 1));
        const TaggedItemList jump(Bytes(stored.begin(), stored.end()));
        auto piece = NameFrom(jump.Find(kPiece)), records = NameFrom(jump.Find(kRecords));
        if (!piece || !records) return std::nullopt;
        stack.push_back({*piece, *records, ItemGetString(jump, kVariables, kItemLengthLimit)});
    }
    return stack;
}

// --- Variables that are carried along ---

struct Carried {
    std::string name;
    ScriptValue value;
};

// Tries the patterns from left to right until one fits the whole name, without regard to case. In
// "score, best*" the first pattern is "score"; " best*" is left, loses its leading space and fits
// "BestTime". Spaces behind a pattern remain part of it.
bool IsListed(const std::string& name, std::string_view list) {
    while (!list.empty()) {
        std::string_view pattern = list.substr(0, list.find(','));
        // The last pattern has no comma behind it, so its size plus 1 would reach past the end of
        // the list; min stops at the end.
        list.remove_prefix(std::min(pattern.size() + 1, list.size()));
        // For a pattern of nothing but spaces the search gives npos; min turns that into an empty
        // pattern, which is skipped below.
        pattern.remove_prefix(std::min(pattern.find_first_not_of(' '), pattern.size()));
        TextFindOptions wholeName{.ignoreCase = true, .skipPunct = false, .longest = true};
        if (!pattern.empty() && TextFind(name, pattern, wholeName) == name.size()) return true;
    }
    return false;
}

// Reads from the open piece, so it has to run before that piece is closed or its run state
// restarted. The learner's names come last and in this order: AssignVariables keeps the order, so
// the first name is set after the whole name has changed it.
std::vector<Carried> CollectVariables(const std::string& list) {
    std::vector<Carried> carried;
    ForEachVariable(kPieceSlot, 0, [&](uint16_t id, const std::string& name) {
        if (!IsListed(name, list)) return true;
        // Two variables that share a list arrive with one each.
        const ScriptValue value = GetVariable(kRootIcon, 0, id), copy = CopyOfObject(value);
        // Where CopyOfObject gives no object, the value itself is carried.
        carried.push_back({name, copy.IsObject() ? copy : value});
        return true;
    });
    // The learner stays the same; assigning the whole name sets the first one as well. A piece that knows no name
    // leaves the one that the next has kept.
    for (uint16_t id : {VariableId("UserName"), VariableId("FirstName")}) {
        const ScriptValue name = GetVariable(kRootIcon, 0, id);
        if (!name.IsEmpty()) carried.push_back({std::string(GetSysVarName(id)), name});
    }
    return carried;
}

void AssignVariables(const std::vector<Carried>& carried) {
    for (const auto& [name, value] : carried) {
        // Looked up again by name, since the new piece has its own variables. A name that it
        // doesn't know is skipped.
        if (uint16_t id = FindVariableOrSysVar(kRootIcon, name); id != 0)
            SetVariable(kRootIcon, 0, id, value);
    }
}

// --- Finding the piece ---

bool CarriesPiece(const FileSpec& program) {
    // The extension alone isn't enough: the program must open and have a header offset other than
    // 0.
    OpenedFile file = OpenFileSpec(program, FileMode::kReadShared);
    return file && GetExeHeaderOffset(**file) != 0;
}

// Without exactName, "lesson" is tried as it stands, then with q6r, then with EXE. The target is a
// copy, so the extensions tried here don't show up in the question that SwitchPiece asks
// afterwards.
std::optional<FileSpec> LocatePiece(FileSpec target, bool exactName) {
    if (exactName) return FileIsReadable(target) ? std::optional(target) : std::nullopt;
    if (auto found = FindReadableFile(target)) return found;
    if (target.SetExtension("q6r") == ErrorCode::kOk) {
        if (auto found = FindReadableFile(target)) return found;
    }
    if (target.SetExtension("EXE") == ErrorCode::kOk && CarriesPiece(target)) return target;
    return std::nullopt;
}

// Nothing when the dialog gives no path; both callers then give up the new piece. The chosen file
// isn't checked here, that is left to the opening.
std::optional<FileSpec> AskForPiece(const FileSpec& wanted) {
    constexpr size_t kShownName = 40;
    FileQuestion question;
    question.title = FileDialogTitle(FileTitle::kWhereIs, wanted.InfoText(0, kShownName));
    question.filters = FileDialogFilters(FileFilter::kPackagedFiles);
    question.folder = FolderSetting::kPackages;
    std::optional<std::string> path = ShowFileDialog(question);
    return path ? std::optional<FileSpec>(*path) : std::nullopt;
}

// --- Switching ---

void SaveBeforeJump(const SwitchRequest& request) {
    if (request.forceSave && RecordsFileHasNoHandle()) SetRecordsSaveTarget(&request.records);
    // A failure has been told, and must not keep the learner here.
    static_cast<void>(SaveRecordSession(request.forceSave));
    // The other target is meant for this one save, and it points into the caller's request, so it
    // is taken back whatever the save gave.
    SetRecordsSaveTarget(nullptr);
}

// The folder comes from the request or, if that names none, from the records of the piece that was
// left. The file name is made from the new piece, so this has to be worked out again for each
// piece that the learner picks.
FileSpec RecordsFor(const FileSpec& piece, const SwitchRequest& request) {
    FileSpec records = request.records.GetFolder().empty() ? request.leftRecords : request.records;
    static_cast<void>(NameRecordsFile(records, piece));  // else it keeps the old one's
    return records;
}

// A damaged piece may have a sound copy elsewhere: the learner is asked until one opens.
bool OpenTarget(SwitchRequest& request) {
    // The resume icon is held back here because SwitchPiece runs it later, once the carried
    // variables are set.
    unsigned flags = kKeepWindowPlace | kDontRunResumeIcon | (request.resumeAnyway ? kResumeAnyway : 0u);
    for (;;) {
        FileSpec records = RecordsFor(request.target, request);
        ErrorCode error = OpenPieceFile(request.target, &records, flags, true);
        // Only damage leads to the question. Success and the other errors end the loop.
        if (error != ErrorCode::kRecordDamaged) return error == ErrorCode::kOk;
        std::optional<FileSpec> other = AskForPiece(request.target);
        if (!other) return false;
        // Goes into the request, so that the caller also sees which piece was opened in the end.
        request.target = *other;
    }
}

// Needed once the old piece has been closed and no new one has opened. It resumes whatever its
// settings say, since the learner was in the middle of it. If it fails too, no piece is left to go
// on with, and the learner is prompted for one.
void ReopenOldPiece(const SwitchRequest& request) {
    BringRecordsBack();
    ErrorCode error =
        OpenPieceFile(request.leftPiece, &request.leftRecords, kKeepWindowPlace | kResumeAnyway, true);
    if (error == ErrorCode::kOk) return;
    CloseRecordsFile();
    PromptForPieceLoop();
}

}  // namespace

// Falls into two halves. Up to the point where a file is found the old piece is still open, and a
// false simply lets it go on. After ClosePiece a failure has to open it again through
// ReopenOldPiece. The variables are collected first, so that a restart doesn't wipe the values to
// be carried.
bool SwitchPiece(SwitchRequest& request) {
    std::vector<Carried> carried = CollectVariables(request.variables);
    if (request.restart) RestartRunState();
    FlushDisplay();
    // Noted while both are still open; ReopenOldPiece and RecordsFor rely on them later.
    request.leftPiece = PieceFile();
    request.leftRecords = GetRecordsFile();
    SaveBeforeJump(request);

    // A bare file name means the folder of the piece being left. This has to come before the full
    // path is made.
    if (request.target.GetFolder().empty()) request.target.SetFolder(PieceFile().GetFolder());
    request.target = FileSpec(GetFileSpecFullPath(request.target));
    std::optional<FileSpec> found = LocatePiece(request.target, request.exactName);
    if (!found) found = AskForPiece(request.target);
    if (!found) return false;
    request.target = *found;

    LeaveRecordSession();
    ClosePiece();
    if (!OpenTarget(request)) {
        ReopenOldPiece(request);
        return false;
    }
    DropLaidByRecords();
    // Before the resume icon runs, so that its scripts find the carried values.
    AssignVariables(carried);
    InvalidatePresentationRect();
    RunResumeIcon();
    return true;
}

void PushJump(const FileSpec& piece, const FileSpec& records, const std::string& variables) {
    constexpr int kNoJump = 28, kStackIsFull = 5;
    // Stored as a trial only, and the bytes are dropped. A stack that has grown too long for the
    // file loses the new jump again, and the learner is told.
    jumps.push_back({piece, records, variables});
    if (Store(jumps)) return;
    jumps.pop_back();
    ShowMessage(kNoJump, kStackIsFull);
}

namespace {

// Switches to the piece on top. One that is returned to goes on where it was left, even if it keeps no records.
bool SwitchToTop(bool restart, bool returns) {
    // The stack must not be empty; both callers test that. The jump is taken off first, so that
    // the new piece finds only what lies below it, and is put back if the switch fails.
    Jump jump = std::move(jumps.back());
    jumps.pop_back();
    SwitchRequest request;
    request.target = jump.piece;
    request.records = jump.records;
    request.variables = jump.variables;
    request.restart = restart;
    request.resumeAnyway = returns;
    request.exactName = true;
    if (SwitchPiece(request)) return true;
    jumps.push_back(std::move(jump));
    return false;
}

// False: there is no piece to return to.
bool ReturnFromJump(bool restart) {
    if (jumps.empty()) return false;
    // Worked out before the switch, because it depends on the folder of the current records, which
    // may be another one afterwards.
    FileSpec resumeFile = ResumeFileSpec({});
    int transition = KeepJumpTransition(kRootIcon);
    if (SwitchToTop(restart, true)) {
        ForgetDisplayTransition(transition);
        static_cast<void>(DeleteFileSpec(resumeFile));
    }
    // Also true when the switch failed: the piece that wanted to end then goes on, and EndPiece
    // must not close the player.
    return true;
}

}  // namespace

// --- The resume file ---

FileSpec ResumeFileSpec(const std::string& folder) {
    FileSpec file = FileSpec::OfFolder(folder.empty() ? GetRecordsFile().GetFolder() : folder);
    static_cast<void>(file.SetName("RESUME.QP0"));
    return file;
}

void SaveResumeState() {
    if (!PieceIsOpen()) return;
    FileSpec file = ResumeFileSpec({});
    bool resumes = Setting(kRootIcon, kPieceResumes);
    // With nothing to return to and nothing to resume, a file left by an earlier session would
    // lead to the wrong place.
    if (jumps.empty() && !resumes) {
        static_cast<void>(DeleteFileSpec(file));
        return;
    }
    JumpStack stack = jumps;
    // The running piece goes on top of the copy. If A jumped to B, the file holds A as 101 and B
    // as 102; resuming opens B and leaves A to return to.
    stack.push_back({PieceFile(), GetRecordsFile(), {}});
    std::optional<Bytes> bytes = Store(stack);
    if (!bytes || MakeFolderPath(file) != ErrorCode::kOk) return;
    // On a full disk the last good file stays.
    static_cast<void>(platform::ReplaceFile(GetFileSpecFullPath(file), *bytes));
}

std::optional<FileSpec> PeekJumpFile(const FileSpec& resumeFile) {
    std::optional<JumpStack> stack = Load(resumeFile);
    return stack && !stack->empty() ? std::optional(stack->back().piece) : std::nullopt;
}

bool ResumeJumpFile(const FileSpec& resumeFile) {
    std::optional<JumpStack> stack = Load(resumeFile);
    if (!stack || stack->empty()) return false;
    // SwitchToTop works on the shared stack, so the loaded one takes its place and the old one
    // waits in the local. The second swap restores it after a failure, and the resume file then
    // stays as well.
    std::swap(jumps, *stack);
    if (SwitchToTop(false, false)) {
        static_cast<void>(DeleteFileSpec(resumeFile));
        return true;
    }
    std::swap(jumps, *stack);
    return false;
}

void FreeJumpStack() { jumps.clear(); }

// --- The piece's end ---

void RequestQuit() {
    PostExecRequest({ExecRequestKind::kCall, 0, [] { EndPiece(QuitMode::kReturn, false); }});
}

// Only kReturn looks for a piece to go back to; with none it closes the player without touching
// the resume file. The other modes write the stack there, so that a later session can go on. That
// comes before the restart of the run state.
void EndPiece(QuitMode mode, bool restart) {
    NetProfLogAll();
    FlushDisplay();
    if (mode == QuitMode::kReturn) {
        if (ReturnFromJump(restart)) return;
    } else {
        SaveResumeState();
    }
    FinishTracking();
    if (restart) RestartRunState();
    KernelStopUntilClosed();
    RequestPlayerClose();
}

}  // namespace player
