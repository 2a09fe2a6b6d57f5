// The stored form: u16 counter, u16 record, u32 0, u32 length of the record, which holds { u16 first, u16 last }, the
// ranges of free numbers.
#include "player/engine/presentation/sequences.h"

#include <algorithm>
#include <map>
#include <set>
#include <vector>

#include "player/engine/presentation/icon_objects.h"
#include "player/engine/state/branch_data.h"
#include "player/engine/state/records_file.h"
#include "player/engine/state/run_state.h"
#include "player/engine/walk/kernel.h"
#include "player/store/icons/node_record.h"
#include "player/ui/show_message.h"

namespace player {

namespace {

constexpr unsigned kLast = kLastSequence;  // the counter may stand here, but no icon gets it
constexpr size_t kMostBoundaries = 506;

unsigned counter = 1;
SequenceSet freeNumbers;
uint16_t record = 0;
bool hasWarned = false;
std::map<NodeId, std::set<NodeId>> enteredPages;  // by framework; not saved, but found when first asked for

void Clear() {
    enteredPages.clear();
    counter = 1;
    freeNumbers.reset();
    hasWarned = false;
}

// --- Renumbering ---

// An entry of a container's erase list: its level in the low two bits, then the number.
constexpr unsigned NumberIn(uint16_t entry) { return entry >> 2; }

struct LiveNumbers {
    SequenceSet any, containers;

    void Add(unsigned number, bool isContainer) {
        any.set(number);
        if (isContainer) containers.set(number);
    }
};

// Forgets the numbers of icons that no longer show anything, and gives those that remain.
LiveNumbers CollectLiveNumbers() {
    LiveNumbers live;
    NodeForEachChild(kRootIcon, NodeWalk::kSelfAndBelow, [&live](NodeId icon) {
        bool isContainer = NodeIsContainerType(NodeGetType(icon));
        if (unsigned number = GetIconSequence(icon); number != 0) {
            live.Add(number, isContainer);
        } else {
            IconRunStateSet(icon, IconField::kSequence, 0);
        }
        if (isContainer && BranchDataOf(icon).eraseList.Count() != 0) {
            IdSet kept;
            for (uint16_t entry : BranchDataOf(icon).eraseList.values()) {
                if (SequenceIsFree(NumberIn(entry))) continue;
                live.Add(NumberIn(entry), false);
                kept.Add(entry);
            }
            ChangeBranchData(icon).eraseList = kept;
        }
        return true;
    });
    return live;
}

// Numbers behind which nothing is displayed are only of use to the icons that the walk is in.
void ForgetIdleNumbers(const LiveNumbers& live) {
    SequenceSet entered;
    auto keep = [&entered](NodeId icon) {
        entered.set(IconRunStateGet(icon, IconField::kSequence));
        return true;
    };
    auto keepAround = [&keep](NodeId icon) {
        keep(icon);
        NodeForEachChild(icon, NodeWalk::kAncestors, keep);
    };
    keepAround(KernelCurrentIcon());
    for (const CallListEntry& call : KernelCallList()) keepAround(call.caller.icon);

    const SequenceSet shown = ShownSequences();
    bool isShown = false;  // something from here up to the next live number
    for (unsigned number = kLast; number > 0; --number) {
        isShown |= shown[number];
        if (!live.any[number]) continue;
        if (!entered[number] && !isShown) freeNumbers.set(number);
        isShown = false;
    }
}

// Numbers between two boundaries become one. A container always keeps its own, and so do the displays behind it. A page
// that is shown shares none with what is no longer: an entry that stays would keep it.
std::vector<unsigned> FindBoundaries(const LiveNumbers& live) {
    constexpr size_t kFew = 256;
    std::vector<unsigned> boundaries;
    auto add = [&boundaries](unsigned number) {
        if (boundaries.empty() || boundaries.back() != number) boundaries.push_back(number);
    };
    bool keepsAll = live.any.count() < kFew;
    const SequenceSet shown = ShownSequences();
    bool isShown = false;  // something since the last boundary
    for (unsigned number = 1; number <= kLast; ++number) {
        bool isContainer = live.containers[number];
        if (live.any[number] && (boundaries.empty() || keepsAll || isContainer || isShown || shown[number])) {
            add(number);
            isShown = false;
        }
        if (isContainer) {
            add(number + 1);
        } else {
            isShown |= shown[number];
        }
    }
    return boundaries;
}

void Renumber(const std::vector<unsigned>& boundaries) {
    auto renumber = [&boundaries](unsigned number) {
        return static_cast<unsigned>(std::ranges::upper_bound(boundaries, number) - boundaries.begin());
    };
    NodeForEachChild(kRootIcon, NodeWalk::kSelfAndBelow, [&renumber](NodeId icon) {
        if (unsigned number = IconRunStateGet(icon, IconField::kSequence); number != 0)
            IconRunStateSet(icon, IconField::kSequence, renumber(number));
        if (NodeIsContainerType(NodeGetType(icon)) && BranchDataOf(icon).eraseList.Count() != 0) {
            IdSet changed;
            for (uint16_t entry : BranchDataOf(icon).eraseList.values()) {
                if (unsigned number = renumber(NumberIn(entry)); number != 0)
                    changed.Add(static_cast<uint16_t>((entry & 3u) | number << 2));
            }
            ChangeBranchData(icon).eraseList = changed;
        }
        return true;
    });
    RenumberIconObjects(renumber);
    counter = static_cast<unsigned>(boundaries.size()) + 1;
    freeNumbers.reset();
}

void RenumberSequences() {
    LiveNumbers live = CollectLiveNumbers();
    std::vector<unsigned> boundaries = FindBoundaries(live);
    if (boundaries.size() >= kMostBoundaries) {
        ForgetIdleNumbers(live);
        boundaries = FindBoundaries(CollectLiveNumbers());
    }
    if (boundaries.size() < kMostBoundaries) return Renumber(boundaries);
    constexpr int kTooManyObjects = 58, kAboutSoMany = 500;
    if (!hasWarned) ShowMessage(kTooManyObjects, kAboutSoMany);
    hasWarned = true;
}

// --- The run state ---

ErrorCode StartNew(bool) {
    Clear();
    record = NewRecord();
    return record != 0 ? ErrorCode::kOk : ErrorCode::kTooManyRecords;
}

ErrorCode Restore(std::span<const uint8_t> block) {
    Clear();
    ByteReader reader(block);
    counter = reader.U16();
    record = reader.U16();
    reader.Skip(sizeof(uint32_t));
    uint32_t size = reader.U32();
    std::optional<Bytes> ranges = LoadRecordsRecord(record);
    if (!ranges || ranges->size() != size || counter == 0 || counter > kLast) return ErrorCode::kWrongSize;
    for (ByteReader range(*ranges); range.left() >= 4;) {
        unsigned first = range.U16(), last = range.U16();
        if (first != 0) FreeSequenceRange(first, last);
    }
    return ErrorCode::kOk;
}

ErrorCode Save(std::span<uint8_t> block) {
    ByteWriter ranges;
    for (unsigned first = 1; first <= kLast; ++first) {
        if (!freeNumbers[first]) continue;
        unsigned last = first;
        while (last < kLast && freeNumbers[last + 1]) ++last;
        ranges.U16(static_cast<uint16_t>(first));
        ranges.U16(static_cast<uint16_t>(last));
        first = last;
    }
    StoreU16(&block[0], static_cast<uint16_t>(counter));
    StoreU16(&block[2], record);
    StoreU32(&block[8], static_cast<uint32_t>(ranges.size()));
    return WriteRecord(record, ranges.Take());
}

void Release() {
    Clear();
    record = 0;
}

void Reset() {
    DropRecord(record);
    Release();
}

}  // namespace

unsigned CurrentSequenceNumber() { return counter; }

unsigned ComingSequenceNumber() {
    if (counter >= kLast) RenumberSequences();
    return counter;
}

unsigned NextSequenceNumber() {
    if (ComingSequenceNumber() >= kLast) return kLast;  // as many as there are stay in use
    return counter++;
}

void FreeSequenceRange(unsigned first, unsigned last) {
    if (last == 0 || last >= counter) last = counter - 1;
    for (unsigned number = first; number <= last; ++number) freeNumbers.set(number);
}

void ForgetUnusedSequence(NodeId icon) {
    // That of a pane's first icon tells where the displays of the pane begin.
    const bool isInPane = NodeGetType(NodeGetParent(icon)) == kFrameworkIcon && !NodeIsInBranch(icon);
    if (!isInPane && IconRunStateGet(icon, IconField::kSequence) >= counter)
        IconRunStateSet(icon, IconField::kSequence, 0);
}

bool SequenceIsFree(unsigned number) { return number == 0 || number > kLast || freeNumbers[number]; }

unsigned GetIconSequence(NodeId icon) {
    unsigned number = IconRunStateGet(icon, IconField::kSequence);
    return SequenceIsFree(number) ? 0 : number;
}

void NotePageEntered(NodeId page) {
    if (auto known = enteredPages.find(NodeGetParent(page)); known != enteredPages.end())
        known->second.insert(page);
}

std::vector<NodeId> PagesWithSequence(NodeId framework) {
    auto [known, isNew] = enteredPages.try_emplace(framework);
    std::set<NodeId>& pages = known->second;
    if (isNew) {
        NodeForEachChild(framework, NodeWalk::kChildren,
                         [&pages](NodeId page) { return pages.insert(page).second; });
    }
    NodeId current = BranchDataOf(framework).value;  // may be about to get its number
    std::erase_if(pages, [current](NodeId page) { return page != current && GetIconSequence(page) == 0; });
    return {pages.begin(), pages.end()};
}

void StartSequences() {
    SetRunStateHandler(
        RunStateModule::kSequences,
        {.startNew = StartNew, .restore = Restore, .save = Save, .release = Release, .reset = Reset});
}

}  // namespace player
