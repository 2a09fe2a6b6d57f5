// The kernel's part of the run state, and the settings and lists that are saved with it. Its block:
//
//      0  u32 0, request { u16 kind, u32 icon, u32 0, u32 0 }
//     18  icon log: u16 depth, u16 position, u16 wrapped, u16 record with 101 icons
//     26  u32 0, u16 record of the calls: one item of 34 bytes for each, by depth; with four more, its caller jumps to
//         that icon when the call returns. One item, which older records lack, has { i32 newest, i32 position } of the
//         page history before each call, counted from its newest page
//     32  u16 automatic save, u16 repeat key armed, u16 repeat key taken, u16 resume icon
//     40  navigation: u32 from, u32 to, u16 navigating
//     50  u16 all interactions tracked
//     52  place { u32 icon, u16 type, u16 state, u16 calls, u32 decision, u32 interaction, u32 framework }
#include <algorithm>

#include "player/core/item_list.h"
#include "player/engine/pages/page_history.h"
#include "player/engine/responses/keys.h"
#include "player/engine/state/records_file.h"
#include "player/engine/state/run_state.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/executors.h"
#include "player/engine/walk/jumps.h"
#include "player/engine/walk/kernel_data.h"
#include "player/script/language/function_table.h"
#include "player/script/language/property_value.h"

namespace player {

namespace {

// The fixed fields before the place take 52 bytes and the place takes 22. Save compares what
// WriteBlock has written with this sum, so a field added there must be added here and in ReadBlock
// as well.
constexpr size_t kBlockSize = 74;
constexpr size_t kRequestSize = 14;
// The least that an item may have: a place of 22 bytes and three icons of 4 bytes each. An item
// that also names a jump has 38.
constexpr size_t kCallSize = 34;
// Calls are numbered by depth from 1, so this number at the top of the range stays apart from
// theirs.
constexpr uint16_t kHistoryItem = 0xFFFF;

// --- Codec ---

void WritePlace(ByteWriter& writer, const KernelPlace& place, size_t callDepth) {
    writer.U32(place.icon);
    writer.U16(place.type);
    writer.U16(place.state);
    writer.U16(static_cast<uint16_t>(callDepth));
    writer.U32(place.lastDecision);
    writer.U32(place.lastInteraction);
    writer.U32(place.lastFramework);
}

// Takes the fields in the order of WritePlace. The state is cast without a look at its range;
// Restore checks that of the current place afterwards.
KernelPlace ReadPlace(ByteReader& reader) {
    KernelPlace place;
    place.icon = reader.U32();
    place.type = reader.U16();
    place.state = static_cast<EngineState>(reader.U16());
    reader.Skip(sizeof(uint16_t));  // the depth of calls, which their list tells
    place.lastDecision = reader.U32();
    place.lastInteraction = reader.U32();
    place.lastFramework = reader.U32();
    return place;
}

// Writes the list of calls from the oldest to the newest, and the history marks side by side in
// one item of their own. The marks are stored as distances from the newest page: with 12 as the
// newest, a call that began at newest 10 and position 8 gives -2 and -4.
ErrorCode StoreCalls() {
    TaggedItemList list;
    ByteWriter history;
    const int32_t newest = GetHistoryMark().newest;
    uint16_t depth = 0;
    for (const CallListEntry& call : kernel.calls) {
        ByteWriter item;
        KernelPlace caller = call.caller;
        const ExecRequestKind kind = call.request.kind;
        // No jump to another piece can be written down. The script that asks for it runs once more.
        const bool asksAgain = kind != ExecRequestKind::kNone && kind != ExecRequestKind::kJump;
        // Entering the icon anew is what makes its script run again. Only the copy is changed,
        // since the run may go on after it was saved.
        if (asksAgain && caller.state == kStateSyncWait) caller.state = kStateEnter;
        WritePlace(item, caller, depth);
        item.U32(call.interaction);
        item.U32(call.interactionValue);
        item.U32(call.called);
        if (call.request.kind == ExecRequestKind::kJump) item.U32(call.request.icon);
        // The number goes up only here, so the first call has item 1 while the place inside it
        // says depth 0.
        if (!ItemSet(list, ++depth, item.bytes(), true)) return ErrorCode::kMemoryFull;
        history.I32(call.history.newest - newest);
        history.I32(call.history.position - newest);
    }
    ItemSet(list, kHistoryItem, history.bytes(), true);
    return WriteRecord(kernel.callRecord, list.bytes());
}

// Rebuilds the calls from their items, then hands out the history marks in the same order. A mark
// belongs to its call by position alone, so both lists must keep the order in which StoreCalls
// wrote them.
std::vector<CallListEntry> ReadCallList(Bytes bytes) {
    std::vector<CallListEntry> calls;
    TaggedItemList list(std::move(bytes));
    ItemListForEach(std::as_const(list), [&calls](uint16_t id, std::span<const uint8_t> data) {
        if (id == kHistoryItem || data.size() < kCallSize) return false;
        ByteReader item(data);
        CallListEntry call;
        call.caller = ReadPlace(item);
        call.interaction = item.U32();
        call.interactionValue = item.U32();
        call.called = item.U32();
        // An item of 34 bytes ends before this field, and the read is relied on to give 0 then,
        // which means that no jump is pending.
        if (const NodeId target = item.U32(); target != 0)
            call.request = {ExecRequestKind::kJump, target, {}};
        calls.push_back(call);
        return true;
    });
    ByteReader history(std::as_const(list).Find(kHistoryItem));
    // Marks are distances back from the newest page, so nothing above 0 is accepted, nor anything
    // below kNoPage.
    auto number = [&history] { return std::clamp(history.I32(), kNoPage, 0); };
    // The values in braces are evaluated from left to right, so newest is read before position, as
    // they were written.
    for (CallListEntry& call : calls) call.history = {number(), number()};
    return calls;
}

// Writes the fields in the fixed order that ReadBlock expects. Neither side stores names or
// lengths, so a change of order or width in one must be made in the other.
void WriteBlock(ByteWriter& writer) {
    writer.U32(0);
    writer.U16(static_cast<uint16_t>(kernel.request.kind));
    writer.U32(kernel.request.icon);
    writer.Zeros(8);
    writer.U16(static_cast<uint16_t>(kernel.log.depth));
    writer.U16(static_cast<uint16_t>(kernel.log.position));
    writer.U16(kernel.log.wrapped);
    writer.U16(kernel.log.record);

    writer.U32(0);
    writer.U16(kernel.callRecord);
    writer.U16(kernel.autoSave);
    writer.U16(kernel.repeatKeyArmed);
    writer.U16(kernel.repeatKeyTaken);
    writer.U16(kernel.resumeIcon);
    writer.U32(kernel.navigation.from);
    writer.U32(kernel.navigation.to);
    writer.U16(kernel.navigation.navigating);
    writer.U16(kernel.trackAll);

    // A copy, so that the running kernel keeps its own state when the piece goes on after saving.
    KernelPlace place = kernel.place;
    // What would end these two is not saved.
    if (place.state == kStateSyncWait || place.state == kStatePaused) place.state = kStateRun;
    WritePlace(writer, place, kernel.calls.size());
}

// The request is not taken back.
void ReadBlock(ByteReader reader) {
    // Steps over the first 18 bytes. Restore has cleared the kernel before, so its request stays
    // kNone.
    reader.Skip(sizeof(uint32_t) + kRequestSize);
    // Depth and position are limited to 100 because both lead to indexes into the ring of 101
    // icons.
    kernel.log.depth = std::min<int>(reader.U16(), IconLog::kDeepest);
    kernel.log.position = std::min<int>(reader.U16(), IconLog::kDeepest);
    kernel.log.wrapped = reader.U16() != 0;
    kernel.log.record = reader.U16();

    reader.Skip(4);
    kernel.callRecord = reader.U16();
    kernel.autoSave = reader.U16() != 0;
    kernel.repeatKeyArmed = reader.U16() != 0;
    kernel.repeatKeyTaken = reader.U16() != 0;
    kernel.resumeIcon = reader.U16();
    kernel.navigation.from = reader.U32();
    kernel.navigation.to = reader.U32();
    kernel.navigation.navigating = reader.U16();
    kernel.trackAll = reader.U16() != 0;
    kernel.place = ReadPlace(reader);
}

// --- The run ---

void Clear() {
    // Takes back the pause and the stop too, along with the place, the calls and the log. The
    // records themselves stay; only their numbers are forgotten here.
    kernel = {};
    FlushKeys();
    SetPendingReturn(0);
}

// Clearing comes first, since it would wipe what the next lines set. The empty list of calls is
// stored at once, because Restore fails when it cannot load that record.
ErrorCode StartNew(bool) {
    Clear();
    KernelSetCurrent(kRootIcon, kStateEnter);
    kernel.autoSave = Setting(kRootIcon, kPieceResumes);
    kernel.trackAll = Setting(kRootIcon, kPieceTracksInteractions);
    kernel.callRecord = NewRecord();
    return kernel.callRecord != 0 ? StoreCalls() : ErrorCode::kMemoryFull;
}

// Fills the ring from its record. A record that is absent or too short does not stop the
// restoring: the whole log is emptied instead, its depth included, so logging is then off.
void LoadIconLog() {
    if (kernel.log.record == 0) return;
    std::optional<Bytes> bytes = LoadRecordsRecord(kernel.log.record);
    ByteReader reader(bytes ? std::span<const uint8_t>(*bytes) : std::span<const uint8_t>());
    kernel.log.ring.resize(IconLog::kDeepest + 1);
    for (NodeId& icon : kernel.log.ring) icon = reader.U32();
    if (!reader.ok()) kernel.log = {};
}

// Clears the kernel, reads the block, and checks the place before anything is built on it. The
// calls are required, the icon log is not. An error can leave the kernel partly filled.
ErrorCode Restore(std::span<const uint8_t> block) {
    Clear();
    ReadBlock(ByteReader(block));
    if (!NodeIsValid(kernel.place.icon) || kernel.place.state > kStatePreloadWait)
        return ErrorCode::kWrongSize;
    std::optional<Bytes> calls = LoadRecordsRecord(kernel.callRecord);
    if (!calls) return ErrorCode::kWrongSize;
    kernel.calls = ReadCallList(std::move(*calls));
    LoadIconLog();
    kernel.lastCurrent = kernel.place.icon;
    // The type is taken from the icon itself and replaces the one in the block.
    kernel.place.type = NodeGetType(kernel.place.icon);
    // The piece stands still after restoring until the kResume event arrives.
    kernel.paused = true;
    return ErrorCode::kOk;
}

// Stores the ring slot by slot, not by age. Which slot is the newest is known only from the
// position in the block.
ErrorCode StoreIconLog() {
    ByteWriter writer;
    for (NodeId icon : kernel.log.ring) writer.U32(icon);
    return WriteRecord(kernel.log.record, writer.Take());
}

// The two records are written before the block. The block is put together in a writer of its own
// and copied only when both sizes are 74, so a failure leaves the caller's bytes as they were.
ErrorCode Save(std::span<uint8_t> block) {
    ErrorCode error = StoreCalls();
    if (error == ErrorCode::kOk && !kernel.log.ring.empty()) error = StoreIconLog();
    if (error != ErrorCode::kOk) return error;
    ByteWriter writer;
    WriteBlock(writer);
    if (writer.size() != kBlockSize || block.size() != kBlockSize) return ErrorCode::kWrongSize;
    std::ranges::copy(writer.bytes(), block.begin());
    return ErrorCode::kOk;
}

// The records must be dropped before Clear, which forgets their numbers.
void Reset() {
    DropRecord(kernel.callRecord);
    DropRecord(kernel.log.record);
    Clear();
}

void HandleEvent(RunStateEvent event) {
    if (event == RunStateEvent::kPause) kernel.paused = true;
    if (event == RunStateEvent::kResume) kernel.paused = false;
}

void RaiseLogChanged() {
    RaiseEvent(EngineEvent::kFunctionValue, FunctionId("IconLogTitle"));
    RaiseEvent(EngineEvent::kFunctionValue, FunctionId("IconLogID"));
}

}  // namespace

void StartKernel() {
    // Release and reset differ: release clears only what is in memory, while reset drops the
    // records as well.
    SetRunStateHandler(RunStateModule::kKernel, {.startNew = StartNew,
                                                 .restore = Restore,
                                                 .save = Save,
                                                 .release = Clear,
                                                 .reset = Reset,
                                                 .event = HandleEvent});
}

// --- The icon log ---

void IconLog::Add(NodeId icon) {
    // Needs a ring that was already sized, as SetIconLogDepth does. After slot 100 the next icon
    // goes to slot 0, and from then on the slots above the position hold older icons.
    if (++position > kDeepest) {
        position = 0;
        wrapped = true;
    }
    ring[static_cast<size_t>(position)] = icon;
    RaiseLogChanged();
}

void SetIconLogDepth(int depth) {
    depth = std::clamp(depth, 0, IconLog::kDeepest);
    IconLog& log = kernel.log;
    // An unchanged depth raises no events.
    if (depth == log.depth) return;
    if (depth == 0) {
        DropRecord(log.record);
        log = {};
    } else if (log.depth == 0) {
        // Starts with the current icon in slot 0 as the newest, so the first Add writes slot 1.
        // Going from one depth above 0 to another skips this and keeps the ring, so a greater
        // depth at once reaches icons logged earlier.
        log = {};
        log.ring.resize(IconLog::kDeepest + 1);
        log.ring[0] = kernel.lastCurrent;
        log.record = NewRecord();
    }
    log.depth = depth;
    RaiseLogChanged();
}

int GetIconLogDepth() { return kernel.log.depth; }

NodeId GetIconLogEntry(int back) {
    const IconLog& log = kernel.log;
    // Back 0 is the newest icon and back equal to the depth is still allowed, which is why 100
    // steps back need 101 slots.
    if (log.ring.empty() || back < 0 || back > log.depth) return 0;
    int position = log.position - back;
    // With position 3 and back 5 the result is -2, which becomes slot 99 once the ring has
    // wrapped. Before that no such icon was logged, and the answer is 0.
    if (position < 0 && log.wrapped) position += IconLog::kDeepest + 1;
    return position < 0 ? 0 : log.ring[static_cast<size_t>(position)];
}

// --- Resuming ---

void SetResumeIcon(NodeId icon) {
    NodeId libraryRoot = MakeId(SlotOf(icon), kLibraryRootNumber);
    // Validity is tested first, so the type and the ancestry are asked only of a valid icon. An
    // icon that does not fit is ignored and the earlier choice stays.
    bool fits =
        NodeIsValid(icon) && NodeGetType(icon) == kCalculationIcon && !NodeIsAncestor(icon, libraryRoot);
    if (fits) kernel.resumeIcon = NumberOf(icon);
}

NodeId GetResumeIcon() { return kernel.resumeIcon == 0 ? 0 : MakeId(kPieceSlot, kernel.resumeIcon); }

void RunResumeIcon() {
    NodeId icon = GetResumeIcon();
    // Tested again here, since the number may have come from a saved block and not through
    // SetResumeIcon.
    if (!NodeIsValid(icon) || NodeGetType(icon) != kCalculationIcon) return;
    if (IconRunOnEnter(icon)) RunPendingTriggers();
}

// The setting of the root icon overrules the stored value: a piece that does not resume answers
// false whatever was saved.
bool GetAutoSave() { return kernel.autoSave && Setting(kRootIcon, kPieceResumes); }

void SetAutoSave(bool save) {
    if (!Setting(kRootIcon, kPieceResumes) || save == kernel.autoSave) return;
    kernel.autoSave = save;
    if (!save) PostSaveRequest();  // here the next start goes on
}

// --- Calls ---

NodeId GetCalledFrom(NodeId icon) {
    // Looks at the newest call only. If A called B and B called C, asking for C gives B, and
    // asking for B gives 0 until C has returned.
    return !kernel.calls.empty() && kernel.calls.back().called == icon ? kernel.calls.back().caller.icon : 0;
}

std::string CallStackText() {
    auto name = [](NodeId icon) { return NameOfType(NodeGetType(icon)) + " \"" + GetIconTitle(icon) + "\""; };
    std::string text;
    // The newest call comes first, and each line ends with a carriage return. Without calls the
    // text is empty.
    for (auto call = kernel.calls.rbegin(); call != kernel.calls.rend(); ++call) {
        text += name(call->called) + " called from " + name(call->caller.icon) + "\r";
    }
    return text;
}

}  // namespace player
