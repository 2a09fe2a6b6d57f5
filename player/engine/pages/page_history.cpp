// Its part of the run state:
//
//     block   u32 0, u32 size of the record, u16 count, u16 most entries, u16 place of the position, u16 record
//     record  u32 page for each place, the oldest first
//
// In the next session the newest page has the number 0.
#include "player/engine/pages/page_history.h"

#include <algorithm>
#include <utility>

#include "player/engine/state/records_file.h"
#include "player/engine/state/run_state.h"
#include "player/store/icons/node_record.h"

namespace player {

namespace {

constexpr int kMostEntries = 100;
constexpr uint32_t kRecordSize = kMostEntries * sizeof(NodeId);
// Older players marked the first page of a call above these bits. Their calls do not know where the history stood, so
// that what they had shown is forgotten.
constexpr NodeId kLargestPage = 0xFFFFFF;

struct PageHistory {
    std::vector<NodeId> pages;
    int32_t newest = 0;    // the number of the last one
    int32_t position = 0;  // the number of the one that shows
    uint16_t record = 0;
} history;

NodeId PageOf(int32_t number) { return HistoryGetEntry(history.newest - number + 1); }

ErrorCode StartNew(bool) {
    history = {};
    history.record = NewRecord();
    return history.record != 0 ? ErrorCode::kOk : ErrorCode::kMemoryFull;
}

ErrorCode Restore(std::span<const uint8_t> block) {
    history = {};
    ByteReader reader(block);
    reader.Skip(2 * sizeof(uint32_t));
    size_t count = reader.U16();
    reader.Skip(sizeof(uint16_t));
    const int place = reader.I16();
    history.record = reader.U16();
    if (history.record == 0) return StartNew(false);
    std::optional<Bytes> stored = LoadRecordsRecord(history.record);
    if (!stored || count > kMostEntries || stored->size() < count * sizeof(NodeId))
        return ErrorCode::kWrongSize;
    for (ByteReader pages(*stored); count > 0; --count) {
        const NodeId page = pages.U32();
        if (page > kLargestPage) break;
        history.pages.push_back(page);
    }
    history.position = std::min(place + 1 - HistoryCount(), 0);
    return ErrorCode::kOk;
}

ErrorCode Save(std::span<uint8_t> block) {
    ByteWriter head, pages;
    head.U32(0);
    head.U32(kRecordSize);
    for (int word : {HistoryCount(), kMostEntries, history.position - history.newest + HistoryCount() - 1,
                     int{history.record}})
        head.U16(static_cast<uint16_t>(word));
    std::ranges::copy(head.bytes(), block.begin());
    for (NodeId page : history.pages) pages.U32(page);
    pages.Zeros(kRecordSize - pages.size());
    return WriteRecord(history.record, pages.Take());
}

}  // namespace

HistoryMark GetHistoryMark() { return {history.newest, history.position}; }

bool HistoryAdd(NodeId page, const HistoryMark& call) {
    const bool isNew = history.newest == call.newest || HistoryGetEntry(1) != page;
    if (isNew) {
        history.pages.push_back(page);
        ++history.newest;
    }
    if (HistoryCount() > kMostEntries) history.pages.erase(history.pages.begin());
    history.position = history.newest;
    return isNew;
}

// A page that is a framework has led on to a page of its own, and would lead there again.
NodeId HistoryBack(const HistoryMark& call) {
    int32_t number = history.position - 1;
    while (number > call.newest && NodeIsAncestor(PageOf(number + 1), PageOf(number))) --number;
    if (number <= call.newest) number = call.position;
    const NodeId page = PageOf(number);
    if (page != 0) history.position = number;
    return page;
}

bool HistoryCutBack(const HistoryMark& call) {
    const int32_t added = history.newest - call.newest;
    if (added <= 0) return false;
    history.pages.resize(static_cast<size_t>(std::max(HistoryCount() - added, 0)));
    history.newest = call.newest;
    history.position = call.position;
    return true;
}

int HistoryCount() { return static_cast<int>(history.pages.size()); }

NodeId HistoryGetEntry(int32_t n) { return n >= 1 && n <= HistoryCount() ? *(history.pages.end() - n) : 0; }

void ClearPageHistory() {
    history.pages.clear();
    history.position = history.newest;
}

void StartPageHistory() {
    SetRunStateHandler(RunStateModule::kPageHistory,
                       {.startNew = StartNew,
                        .restore = Restore,
                        .save = Save,
                        .release = [] { history = {}; },
                        .reset = [] { DropRecord(std::exchange(history, {}).record); }});
}

}  // namespace player
