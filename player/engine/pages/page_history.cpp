// Its part of the run state:
//
//     block   u32 0, u32 size of the record, u16 count, u16 most entries, u16 position, u16 record
//     record  u32 for each place, the oldest first: the page, and in the high byte what is known of a call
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

struct Visit {
    NodeId page = 0;
    std::optional<uint16_t> before = {};  // of the first page of a call: where the position stood
};

struct PageHistory {
    std::vector<Visit> visits;
    uint16_t position = 0;
    uint16_t record = 0;
} history;

Visit VisitAtPosition() {
    return history.position < history.visits.size() ? history.visits[history.position] : Visit{};
}

// The last call that has shown a page.
auto LastCall() {
    return std::ranges::find_if(history.visits.rbegin(), history.visits.rend(),
                                [](const Visit& visit) { return visit.before.has_value(); });
}

bool HasCall(NodeId container) {
    const auto call = LastCall();
    return call != history.visits.rend() && NodeIsAncestor(call->page, container);
}

// --- The run state ---

constexpr unsigned kBeforeShift = 24, kStoredBeyond = 0xFF;  // a position is stored as one more, 0 is none

uint32_t Stored(const Visit& visit) {
    const unsigned before = visit.before ? std::min(*visit.before + 1u, kStoredBeyond) : 0;
    return visit.page | before << kBeforeShift;
}

Visit VisitOf(uint32_t stored) {
    Visit visit{stored & ((1u << kBeforeShift) - 1)};
    const unsigned before = stored >> kBeforeShift;
    if (before != 0)
        visit.before = before == kStoredBeyond ? kBeyondOldest : static_cast<uint16_t>(before - 1);
    return visit;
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
    for (ByteReader visits(*stored); count > 0; --count) history.visits.push_back(VisitOf(visits.U32()));
    return ErrorCode::kOk;
}

ErrorCode Save(std::span<uint8_t> block) {
    ByteWriter head, visits;
    head.U32(0);
    head.U32(kRecordSize);
    for (uint16_t word :
         {static_cast<uint16_t>(history.visits.size()), kMostEntries, history.position, history.record})
        head.U16(word);
    std::ranges::copy(head.bytes(), block.begin());
    for (const Visit& visit : history.visits) visits.U32(Stored(visit));
    visits.Zeros(kRecordSize - visits.size());
    return WriteRecord(history.record, visits.Take());
}

// What is behind it moves down. A call goes on to begin with the oldest page that is left of it.
void DropOldest() {
    std::vector<Visit>& visits = history.visits;
    if (visits[0].before && !visits[1].before) visits[1].before = kBeyondOldest;
    visits.erase(visits.begin());
    for (Visit& visit : visits) {
        if (visit.before && *visit.before != kBeyondOldest) --*visit.before;
    }
}

}  // namespace

bool HistoryStaysInCall(NodeId container) {
    const auto second = LastCall().base();
    return HasCall(container) && history.position != kBeyondOldest &&
           history.position >= second - history.visits.begin();
}

bool HistoryAdd(NodeId page, NodeId container) {
    std::vector<Visit>& visits = history.visits;
    Visit visit{page};
    if (container != 0 && !HasCall(container)) visit.before = history.position;
    const bool isNew = visits.empty() || visits.back().page != page || visit.before;
    if (isNew) visits.push_back(visit);
    if (visits.size() > kMostEntries) DropOldest();
    history.position = static_cast<uint16_t>(visits.size() - 1);
    return isNew;
}

bool HistoryForgetCall(NodeId container) {
    if (!HasCall(container)) return false;
    const auto first = std::prev(LastCall().base());
    history.position = *first->before;
    history.visits.erase(first, history.visits.end());
    return true;
}

int HistoryCount() { return static_cast<int>(history.visits.size()); }

NodeId HistoryGetEntry(int32_t n) {
    return n >= 1 && n <= HistoryCount() ? (history.visits.end() - n)->page : 0;
}

// A page that is a framework has led on to a page of its own, and would lead there again.
NodeId HistoryBack() {
    Visit left;
    NodeId page = 0;
    do {
        left = VisitAtPosition();
        if (left.before) {
            history.position = *left.before;
        } else if (history.position != kBeyondOldest) {
            --history.position;
        }
        page = VisitAtPosition().page;
    } while (page != 0 && NodeIsAncestor(left.page, page));
    return page;
}

void ClearPageHistory() {
    history.visits.clear();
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
