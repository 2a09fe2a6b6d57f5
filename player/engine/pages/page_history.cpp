// Its part of the run state:
//
//     block   u32 0, u32 size of the record, u16 count, u16 most entries, u16 position, u16 record
//     record  u32 page for each place, the oldest first
#include "player/engine/pages/page_history.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "player/engine/state/records_file.h"
#include "player/engine/state/run_state.h"
#include "player/store/icons/node_record.h"

namespace player {

namespace {

constexpr uint16_t kMostEntries = 100;
constexpr uint32_t kRecordSize = kMostEntries * sizeof(NodeId);
constexpr uint16_t kBeyondOldest = 0xFFFF;

struct PageHistory {
    std::vector<NodeId> pages;
    uint16_t position = 0;
    uint16_t record = 0;
} history;

NodeId PageAtPosition() {
    return history.position < history.pages.size() ? history.pages[history.position] : 0;
}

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
    history.position = reader.U16();
    history.record = reader.U16();
    if (history.record == 0) return StartNew(false);
    std::optional<Bytes> stored = LoadRecordsRecord(history.record);
    if (!stored || count > kMostEntries || stored->size() < count * sizeof(NodeId))
        return ErrorCode::kWrongSize;
    for (ByteReader pages(*stored); count > 0; --count) history.pages.push_back(pages.U32());
    return ErrorCode::kOk;
}

ErrorCode Save(std::span<uint8_t> block) {
    ByteWriter head, pages;
    head.U32(0);
    head.U32(kRecordSize);
    for (uint16_t word :
         {static_cast<uint16_t>(history.pages.size()), kMostEntries, history.position, history.record})
        head.U16(word);
    std::ranges::copy(head.bytes(), block.begin());
    for (NodeId page : history.pages) pages.U32(page);
    pages.Zeros(kRecordSize - pages.size());
    return WriteRecord(history.record, pages.Take());
}

}  // namespace

bool HistoryAdd(NodeId page) {
    std::vector<NodeId>& pages = history.pages;
    bool isNew = pages.empty() || pages.back() != page;
    if (isNew) pages.push_back(page);
    if (pages.size() > kMostEntries) pages.erase(pages.begin());
    history.position = static_cast<uint16_t>(pages.size() - 1);
    return isNew;
}

bool HistoryForgetNewestIn(NodeId icon) {
    std::vector<NodeId>& pages = history.pages;
    const size_t before = pages.size();
    while (!pages.empty() && NodeIsAncestor(pages.back(), icon)) pages.pop_back();
    if (pages.size() == before) return false;
    if (history.position != kBeyondOldest && history.position >= pages.size())
        history.position = static_cast<uint16_t>(pages.empty() ? 0 : pages.size() - 1);
    return true;
}

int HistoryCount() { return static_cast<int>(history.pages.size()); }

NodeId HistoryGetEntry(int32_t n) { return n >= 1 && n <= HistoryCount() ? *(history.pages.end() - n) : 0; }

// A page that is a framework has led on to a page of its own, and would lead there again.
NodeId HistoryBack() {
    NodeId left = 0, page = 0;
    do {
        left = PageAtPosition();
        if (history.position != kBeyondOldest) --history.position;
        page = PageAtPosition();
    } while (page != 0 && NodeIsAncestor(left, page));
    return page;
}

void ClearPageHistory() {
    history.pages.clear();
    history.position = 0;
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
