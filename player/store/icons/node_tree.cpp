// The icon tree. Its links come from the file and may form rings, so no walk takes more steps than the file
// has icons.
#include <vector>

#include "player/store/icons/icon_settings.h"

namespace player {
namespace {

// Node records hold bare numbers, so a link cannot leave its file and takes the slot of the icon
// it starts from. A 0 must stay 0 and not become an id with a slot in it, because the walks end on
// 0.
NodeId Linked(NodeId icon, uint16_t number) { return number == 0 ? 0 : MakeId(SlotOf(icon), number); }

// Follows a chain of icons until the callback answers false; that icon, or 0 at the end.
template <class Next, class Callback>
NodeId Follow(NodeId icon, Next next, Callback callback) {
    // In a ring the callback sees the same icons again until the steps run out, and the answer is
    // then 0 as at a normal end. A closed slot has a node count of 0, so nothing is visited.
    for (unsigned steps = WorldNodeCount(SlotOf(icon)); icon != 0 && steps > 0; --steps, icon = next(icon)) {
        if (!callback(icon)) return icon;
    }
    return 0;
}

// The list of the icon's parent that the icon stands in, and its place there from 1.
struct BranchPlace {
    int list = kChildrenList;
    int position = 0;
    NodeId previous = 0;
};

// In a list A, B, C a search for B gives position 2 and previous A. An icon that isn't in the list
// leaves position at 0, which is how callers tell; previous is 0 then too, as it is for the first
// of a list.
BranchPlace FindInList(NodeId head, int list, NodeId icon) {
    BranchPlace place{list, 0, 0};
    int position = 0;
    NodeId before = 0;
    Follow(head, NodeNextSibling, [&](NodeId each) {
        ++position;
        if (each == icon) {
            place.position = position;
            place.previous = before;
            return false;
        }
        before = each;
        return true;
    });
    return place;
}

BranchPlace FindBranchPlace(NodeId parent, NodeId icon) {
    for (int list = kChildrenList; list <= kExitPaneList; ++list) {
        // A list that the parent's type doesn't have gets the head 0 from NodeListHead and so
        // counts as empty.
        BranchPlace place = FindInList(NodeListHead(parent, list), list, icon);
        if (place.position > 0) return place;
    }
    return {};
}

// Everything below an icon, each icon before or after what hangs on it.
NodeId WalkBelow(NodeId top, bool upwards, bool withSelf, const std::function<bool(NodeId)>& callback) {
    // Upwards, an icon passes over the stack twice: first to put its children above it, then,
    // marked expanded, to be reported. If T holds A and B, and A holds C, the order is A, C, B
    // downwards and C, A, B upwards; T itself comes first or last if asked for.
    struct Step {
        NodeId icon;
        bool expanded;
    };
    std::vector<Step> stack;
    std::vector<NodeId> children;
    // One allowance for the whole walk, not for each list. Each child put on the stack uses one,
    // so a ring through parents and children also comes to an end.
    unsigned left = WorldNodeCount(SlotOf(top));
    auto expand = [&](NodeId icon) {
        children.clear();
        for (int list = kChildrenList; list <= kExitPaneList; ++list) {
            Follow(NodeListHead(icon, list), NodeNextSibling, [&](NodeId child) {
                if (left == 0) return false;
                --left;
                children.push_back(child);
                return true;
            });
        }
        // Pushed from last to first, so that the first child is popped first.
        for (size_t i = children.size(); i > 0; --i) stack.push_back({children[i - 1], false});
    };
    if (withSelf) {
        stack.push_back({top, false});
    } else {
        expand(top);
    }
    while (!stack.empty()) {
        Step step = stack.back();
        stack.pop_back();
        // Downwards the callback runs before the icon's children are read, upwards after all below
        // it has been reported.
        if (step.expanded || !upwards) {
            if (!callback(step.icon)) return step.icon;
        }
        if (step.expanded) continue;
        if (upwards) stack.push_back({step.icon, true});
        expand(step.icon);
    }
    return 0;
}

}  // namespace

NodeId NodeGetParent(NodeId icon) { return Linked(icon, NodeRecordPtr(icon).parent); }
NodeId NodeFirstChild(NodeId icon) { return Linked(icon, NodeRecordPtr(icon).firstChild); }
NodeId NodeNextSibling(NodeId icon) { return Linked(icon, NodeRecordPtr(icon).nextSibling); }

// Takes the whole chain of siblings, since no record points to the last one.
NodeId NodeLastChild(NodeId icon) {
    NodeId last = 0;
    Follow(NodeFirstChild(icon), NodeNextSibling, [&](NodeId child) {
        last = child;
        return true;
    });
    return last;
}

// Siblings are linked forwards only, so this searches the parent's lists from their heads. The
// answer is 0 both for the first of a list and for an icon not found.
NodeId NodePrevSibling(NodeId icon) { return FindBranchPlace(NodeGetParent(icon), icon).previous; }

NodeId NodeListHead(NodeId icon, int list) {
    if (list == kChildrenList) return NodeFirstChild(icon);
    if (NodeGetType(icon) != kFrameworkIcon || (list != kEntryPaneList && list != kExitPaneList)) return 0;
    return Linked(icon, Setting(icon, list == kEntryPaneList ? kFrameworkEntryHead : kFrameworkExitHead));
}

// The children are the answer by default: an icon found in neither pane gets kChildrenList, even
// if it doesn't hang on this parent at all.
int NodeBranchSlot(NodeId parent, NodeId icon) {
    for (int list : {kEntryPaneList, kExitPaneList}) {  // they are short; pages may be thousands
        if (FindInList(NodeListHead(parent, list), list, icon).position > 0) return list;
    }
    return kChildrenList;
}

// Counts n down to 0. With n = 2 the first icon brings it to 1 and the walk goes on, the second
// brings it to 0 and is returned. An n of 0 or less, or beyond the end of the list, gives 0.
NodeId NodeNthChild(int n, NodeId icon, int list) {
    return Follow(NodeListHead(icon, list), NodeNextSibling, [&n](NodeId) { return --n != 0; });
}

int NodeBranchPosition(NodeId icon) { return FindBranchPlace(NodeGetParent(icon), icon).position; }

// The callback's answer is always true, so the walk runs to the end of the list. A ring gives the
// file's node count.
int NodeCountChildren(NodeId icon, int list) {
    int count = 0;
    Follow(NodeListHead(icon, list), NodeNextSibling, [&count](NodeId) { return ++count > 0; });
    return count;
}

int NodeCountBranch2(NodeId icon) { return NodeCountChildren(icon, kChildrenList); }

// The walk starts at the icon itself, so an icon counts as its own ancestor. An ancestor of 0 is
// never found.
bool NodeIsAncestor(NodeId icon, NodeId ancestor) {
    return Follow(icon, NodeGetParent, [ancestor](NodeId each) { return each != ancestor; }) != 0;
}

// The nearest one above the icon, which is not tested itself; 0 if there is none.
NodeId NodeContainerAncestor(NodeId icon) {
    return Follow(NodeGetParent(icon), NodeGetParent,
                  [](NodeId each) { return !NodeIsContainerType(NodeGetType(each)); });
}

// Map icons are not among them, so NodeContainerAncestor climbs on through a map.
bool NodeIsContainerType(uint8_t type) {
    return type == kInteractionIcon || type == kDecisionIcon || type == kMovieIcon || type == kSoundIcon ||
           type == kFrameworkIcon;
}

bool NodeTypeHasDisplay(uint8_t type) {
    return type == kDisplayIcon || type == kInteractionIcon || type == kMovieIcon || type == kSpriteIcon;
}

// SwapNode relies on this as well: it decides whether a node has a library link number to convert.
// A change to the set also changes which bytes are swapped in files of the other byte order.
bool NodeTypeCanLink(uint8_t type) {
    return type == kDisplayIcon || type == kInteractionIcon || type == kCalculationIcon ||
           type == kMovieIcon || type == kSoundIcon;
}

bool NodeIsType6or15(NodeId icon) {
    return NodeGetType(icon) == kMapIcon || NodeGetType(icon) == kMentorixIcon;
}

// Under a framework only its pages count, not the icons in its entry and exit panes.
bool NodeHangsInContainer(NodeId icon) {
    NodeId parent = NodeGetParent(icon);
    uint8_t type = NodeGetType(parent);
    return type == kFrameworkIcon ? NodeBranchSlot(parent, icon) == kChildrenList : NodeIsContainerType(type);
}

bool NodeParentIsType4(NodeId icon) { return NodeGetType(NodeGetParent(icon)) == kInteractionIcon; }
bool NodeParentIsType5(NodeId icon) { return NodeGetType(NodeGetParent(icon)) == kDecisionIcon; }

bool NodeIsInBranch(NodeId icon) {
    return NodeGetType(NodeGetParent(icon)) == kFrameworkIcon && NodeHangsInContainer(icon);
}

NodeId NodeForEachChild(NodeId icon, NodeWalk walk, const std::function<bool(NodeId)>& callback) {
    switch (walk) {
        case NodeWalk::kChildren: return Follow(NodeFirstChild(icon), NodeNextSibling, callback);
        case NodeWalk::kLibraryRoot:
            return Follow(NodeFirstChild(MakeId(SlotOf(icon), kLibraryRootNumber)), NodeNextSibling,
                          callback);
        case NodeWalk::kNextSiblings: return Follow(NodeNextSibling(icon), NodeNextSibling, callback);
        case NodeWalk::kAncestors: return Follow(NodeGetParent(icon), NodeGetParent, callback);
        case NodeWalk::kAll:
            // Goes by number and not by links, so it also meets icons that no list leads to.
            // Numbers without an icon are passed over.
            for (unsigned number = 1; number < WorldNodeCount(SlotOf(icon)); ++number) {
                NodeId each = MakeId(SlotOf(icon), number);
                if (NodeGetType(each) != kNoIcon && !callback(each)) return each;
            }
            return 0;
        case NodeWalk::kBelow: return WalkBelow(icon, false, false, callback);
        case NodeWalk::kSelfAndBelow: return WalkBelow(icon, false, true, callback);
        case NodeWalk::kBelowUpwards: return WalkBelow(icon, true, false, callback);
        case NodeWalk::kBelowUpwardsAndSelf: return WalkBelow(icon, true, true, callback);
    }
    return 0;
}

}  // namespace player
