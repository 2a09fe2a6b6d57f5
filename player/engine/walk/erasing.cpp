#include "player/engine/walk/erasing.h"

#include <algorithm>
#include <vector>

#include "player/engine/playing/sound_channel.h"
#include "player/engine/playing/video_icon.h"
#include "player/engine/presentation/presentation.h"
#include "player/engine/presentation/sequences.h"
#include "player/engine/state/branch_data.h"
#include "player/engine/walk/kernel.h"
#include "player/store/icons/icon_items.h"

namespace player {

namespace {

// One entry of a container's list.
constexpr uint16_t Entry(int level, unsigned number) {
    return static_cast<uint16_t>(level | int(number) << 2);
}
constexpr int LevelOf(uint16_t entry) { return entry & 3; }
constexpr unsigned NumberIn(uint16_t entry) { return entry >> 2; }

constexpr uint8_t BitOf(int level) { return static_cast<uint8_t>(1 << level); }

int EraseLevelWithin(NodeId container, NodeId icon) {
    const NodeId child = ChildOnPath(container, icon);
    return child == 0 ? EraseLevel(icon) : std::min(EraseLevel(icon), EraseLevel(child));
}

bool PlaysInside(NodeId media, NodeId container, int level) {
    return media != 0 && media != container && NodeIsAncestor(media, container) &&
           EraseLevel(ChildOnPath(container, media)) <= level;
}

// Whether all goes that the container itself has displayed inside, and not only some of it.
bool GoesWhole(NodeId container, int level) {
    const BranchData& data = BranchDataOf(container);
    unsigned number = GetIconSequence(container);
    if (data.eraseMask == 0 || data.eraseMask >> (level + 1) != 0 || data.childIsCalled || number == 0)
        return false;
    // Such as that of a button that has led here.
    auto isBefore = [number](uint16_t entry) { return NumberIn(entry) < number; };
    return std::ranges::none_of(data.eraseList.values(), isBefore);
}

// It has the numbers behind the container's own.
void EraseAllInside(NodeId container) {
    ClearDisplayTransition();
    EraseSequenceRange(GetIconSequence(container) + 1, CurrentSequenceNumber());
    ChangeBranchData(container).eraseMask = 0;
}

// A called icon that has itself been left by a call: the walk will come back to it.
bool AwaitsReturn(NodeId icon) {
    const std::vector<CallListEntry>& calls = KernelCallList();
    return !calls.empty() &&
           std::ranges::find(calls.begin(), calls.end() - 1, icon, &CallListEntry::called) != calls.end() - 1;
}

// Each display has the numbers from its own up to the next one that stays. Where the container goes whole, only what calls
// have left there stays.
void EraseSingly(NodeId container, int level, bool isWhole) {
    std::vector<uint16_t> erase, keep;
    const unsigned own = GetIconSequence(container);
    auto sort = [&](uint16_t entry) { (LevelOf(entry) > level ? keep : erase).push_back(entry); };
    auto sortChild = [&](NodeId child) {
        const unsigned number = GetIconSequence(child);
        // What stays from an earlier visit has a lower number than the container, and is none of what goes whole.
        if (number == 0 || (isWhole && number < own)) return true;
        sort(Entry(isWhole ? level : AwaitsReturn(child) ? kLevelNever : EraseLevel(child), number));
        return true;
    };
    const bool isFramework = NodeGetType(container) == kFrameworkIcon;
    if (isFramework) {
        std::ranges::for_each(PagesWithSequence(container), sortChild);
    } else {
        NodeForEachChild(container, NodeWalk::kChildren, sortChild);
    }
    BranchData& data = ChangeBranchData(container);
    for (uint16_t entry : data.eraseList.values()) {
        if (SequenceIsFree(NumberIn(entry))) continue;
        // Behind what a call has left begins what is the container's again.
        const bool isEnd = isWhole && LevelOf(entry) == kLevelNever;
        isEnd ? erase.push_back(entry) : sort(entry);
    }
    if (isWhole) {
        erase.push_back(Entry(level, own + 1));
    } else if (own != 0 && level < kLevelLeave) {
        // A display from before the container was entered ends where that begins, which needs its number until it is left.
        keep.push_back(Entry(kLevelNever, own));
    }

    int transition = isFramework ? Setting(container, kFrameworkTransition) : 0;
    for (uint16_t entry : erase) {
        unsigned first = NumberIn(entry);
        if (!isWhole && SequenceIsFree(first)) continue;
        unsigned end = CurrentSequenceNumber() + 1;
        for (uint16_t kept : keep) {
            if (NumberIn(kept) >= first) end = std::min(end, NumberIn(kept));
        }
        SetDisplayTransition(transition, container, kTransitionTitleItem);
        if (end > first) EraseSequenceRange(first, end - 1);
    }
    for (uint16_t entry : erase) {
        data.eraseList.Remove(entry);
        data.eraseMask &= static_cast<uint8_t>(~BitOf(LevelOf(entry)));
    }
    if (!isWhole) return;
    data.eraseMask = 0;
    // What a call has left, and stays, ends here: what comes now is the container's again.
    if (!isFramework && level != kLevelLeave) data.eraseList.Add(Entry(kLevelNever, NextSequenceNumber()));
}

}  // namespace

void EraseSequenceRange(unsigned first, unsigned last) {
    EraseObjectsInSequenceRange(first, last);
    FreeSequenceRange(first, last);
}

int EraseLevel(NodeId icon) {
    if (NodeIsInBranch(icon)) return kLevelJump;
    if (NodeGetType(NodeGetParent(icon)) == kFrameworkIcon) return kLevelLeave;
    return static_cast<int>(Setting(icon, kIconEraseTime)) & 3;
}

int EraseLevelOfShown(NodeId icon) {
    return (ShownSequences() >> GetIconSequence(icon)).any() ? EraseLevel(icon) : kLevelBranch;
}

NodeId ChildOnPath(NodeId container, NodeId icon) {
    if (NodeGetParent(icon) == container) return icon;
    return NodeForEachChild(icon, NodeWalk::kAncestors,
                            [container](NodeId each) { return NodeGetParent(each) != container; });
}

WalkedContainer CurrentContainer() {
    const std::vector<CallListEntry>& calls = KernelCallList();
    size_t call = calls.size();
    uint64_t left = uint64_t{WorldNodeCount(kPieceSlot)} * (calls.size() + 1);
    NodeId child = 0;
    for (NodeId icon = KernelCurrentIcon(); icon != 0 && left > 0; --left) {
        if (NodeIsContainerType(NodeGetType(icon))) return {icon, child};
        child = icon;
        icon = call > 0 && calls[call - 1].called == icon ? calls[--call].caller.icon : NodeGetParent(icon);
    }
    return {};
}

void MarkContainerErase(NodeId container, NodeId icon) {
    ForgetUnusedSequence(icon);
    if (GetIconSequence(icon) != 0) ChangeBranchData(container).eraseMask |= BitOf(EraseLevel(icon));
}

void RecordDisplayInContainer(NodeId container, NodeId icon) {
    if (const unsigned number = GetIconSequence(icon); number != 0)
        AddContainerEraseEntry(container, number, EraseLevelWithin(container, icon));
}

void RecordReturnedDisplay(NodeId container, NodeId icon, unsigned next, int levelOfNext) {
    const int level = EraseLevelWithin(container, icon);
    BranchData& data = ChangeBranchData(container);
    data.eraseList.Add(Entry(level, GetIconSequence(icon)));
    data.eraseList.Add(Entry(levelOfNext, next));
    if (level == kLevelNever) data.eraseMask |= BitOf(level);
}

void AddContainerEraseEntry(NodeId container, unsigned sequence, int level) {
    BranchData& data = ChangeBranchData(container);
    data.eraseList.Add(Entry(level, sequence));
    data.eraseMask |= BitOf(level);
}

void MarkPaneErase(NodeId framework, int list, int level) {
    const unsigned number = GetIconSequence(NodeListHead(framework, list));
    if (number != 0 && number < CurrentSequenceNumber()) AddContainerEraseEntry(framework, number, level);
}

namespace {

// A map has the same number as the first container in it, and needs it until it is left itself.
bool SharesNumberWithIconAround(NodeId icon) {
    const unsigned number = GetIconSequence(icon);
    auto isOther = [number](NodeId each) { return GetIconSequence(each) != number; };
    return NodeForEachChild(icon, NodeWalk::kAncestors, isOther) != 0;
}

void ClearContainerErase(NodeId container) {
    const BranchData& data = BranchDataOf(container);
    if (data.eraseMask == 0 && data.eraseList.Count() == 0) return;
    BranchData& change = ChangeBranchData(container);
    if (data.childIsCalled) {  // it is not left itself, and must not take for its own again what it has handed over
        change.eraseMask &= BitOf(kLevelNever);
        return;
    }
    change.eraseMask = 0;
    change.eraseList.Clear();
}

}  // namespace

void EraseIconAndMedia(NodeId icon) {
    if (unsigned number = GetIconSequence(icon); number != 0) {
        EraseObjectsInSequenceRange(number, number);
        if (SharesNumberWithIconAround(icon)) {
            IconRunStateSet(icon, IconField::kSequence, 0);
        } else {
            FreeSequenceRange(number, number);
        }
    }
    if (NodeIsAncestor(CurrentSoundIcon(), icon)) StopSound();
    if (NodeIsAncestor(GetVideoIcon(), icon)) VideoClose();
}

void EraseContainerLevel(NodeId container, int level) {
    if (PlaysInside(CurrentSoundIcon(), container, level)) StopSound();
    if (PlaysInside(GetVideoIcon(), container, level)) VideoClose();
    const BranchData& data = BranchDataOf(container);
    const bool isWhole = GoesWhole(container, level);
    bool goes = (data.eraseMask & (BitOf(level + 1) - 1)) != 0, stays = false;
    for (uint16_t entry : data.eraseList.values()) {
        if (LevelOf(entry) == kLevelNever || SequenceIsFree(NumberIn(entry))) continue;
        (LevelOf(entry) > level ? stays : goes) = true;
    }
    if (isWhole && !stays) {
        EraseAllInside(container);
    } else if (goes) {
        EraseSingly(container, level, isWhole);
    }
    if (level == kLevelLeave) ClearContainerErase(container);
}

void EraseLastBranchDisplay(NodeId interaction) {
    ClearDisplayTransition();
    const NodeId container = CurrentContainer().icon;
    if (container == 0 || NodeGetType(container) == kFrameworkIcon) return;
    unsigned last = 0;
    NodeForEachChild(interaction, NodeWalk::kChildren, [&](NodeId child) {
        last = std::max(last, GetIconSequence(child));
        return true;
    });
    if (last == 0 || !BranchDataOf(container).eraseList.Contains(Entry(kLevelJump, last))) return;
    EraseSequenceRange(last, last);
    ChangeBranchData(container).eraseList.Remove(Entry(kLevelJump, last));
}

}  // namespace player
