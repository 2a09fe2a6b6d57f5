// An icon of a piece or library: its type, its place in the icon tree and its settings. Settings are read by
// name (icon_settings.h); a name stands for a property id and a selector:
//
//   id 0x0xx  computed; the selector chooses which (kind, marks of the icon's type, ...)
//   id 0x1xx  bits of byte xx of the kind area; the selector's low byte is the mask, its bits 8 to 12 the shift
//   id 0x2xx  the same in the type area
//   id 0x3xx  a byte (selector 1) or a word (selector 2) at xx of the kind area
//   id 0x4xx  the same in the type area
//
// Whatever an icon doesn't have reads 0. Links stay within one file; icons of libraries are reached through
// library_links.h.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>

#include "platform/system/types.h"
#include "player/store/icons/node_world.h"

namespace player {

enum IconType : uint8_t {
    kNoIcon,
    kDisplayIcon,
    kMotionIcon,
    kEraseIcon,
    kInteractionIcon,
    kDecisionIcon,
    kMapIcon,
    kWaitIcon,
    kCalculationIcon,
    kMovieIcon,
    kSoundIcon,
    kVideoIcon,
    kFrameworkIcon,
    kNavigateIcon,
    kSpriteIcon,
    kMentorixIcon,
};

struct NodeRecord {
    uint32_t titleAt = 0;  // offset of the title in the title store, 0 without one
    uint8_t type = kNoIcon;
    uint8_t kind = 0;  // 0 to 15: what the icon is to its parent, a ResponseKind for instance
    bool runsScript = false;
    bool neverErased = false;  // of an icon that shows no picture of its own
    uint16_t parent = 0;
    uint16_t nextSibling = 0;
    uint16_t firstChild = 0;
    std::span<uint8_t> kindArea;
    std::span<uint8_t> typeArea;
};

NodeRecord& NodeRecordPtr(NodeId icon);  // valid until the file closes; an empty record when there is none
bool NodeIsValid(NodeId icon);
inline uint8_t NodeGetType(NodeId icon) { return NodeRecordPtr(icon).type; }
inline uint8_t NodeGetKind(NodeId icon) { return NodeRecordPtr(icon).kind; }

uint16_t NodeGetProperty(NodeId icon, uint16_t id, uint16_t selector);
void NodeSetProperty(NodeId icon, uint16_t id, uint16_t selector, uint16_t value);
// The same for a record that stands in no file yet.
void NodeSetProperty(NodeRecord& node, uint8_t parentType, uint16_t id, uint16_t selector, uint16_t value);
// Raw bytes of the kind area (ids 0x3xx) or the type area (0x4xx); false when they don't all exist.
bool NodeWriteData(NodeId icon, uint16_t id, std::span<const uint8_t> data);

platform::Rect NodeGetKindRect(NodeId icon);  // of a response that has one, limited to -1000 ... 2000
bool NodeGetKindFlag(NodeId icon);            // whether expressions give a response its rectangle
NodeId NodeGetLinkedNode(NodeId icon);        // within the same file, 0 when none
uint16_t NodeGetLibraryLink(NodeId icon);     // the link's number, 0 when none

// --- The tree. The lists are kChildrenList and, of a framework, kEntryPaneList and kExitPaneList. ---
NodeId NodeGetParent(NodeId icon);
NodeId NodeFirstChild(NodeId icon);
NodeId NodeLastChild(NodeId icon);
NodeId NodeNextSibling(NodeId icon);
NodeId NodePrevSibling(NodeId icon);  // in whichever list holds the icon; 0 for its head
NodeId NodeListHead(NodeId icon, int list);
int NodeBranchSlot(NodeId parent, NodeId icon);  // the list of the parent that holds the icon
NodeId NodeNthChild(int n, NodeId icon, int list);
int NodeBranchPosition(NodeId icon);  // from 1, in its list
int NodeCountChildren(NodeId icon, int list);
int NodeCountBranch2(NodeId icon);                  // its children
bool NodeIsAncestor(NodeId icon, NodeId ancestor);  // an icon is its own ancestor
NodeId NodeContainerAncestor(NodeId icon);

bool NodeIsContainerType(uint8_t type);  // interaction, decision, movie, sound, framework
bool NodeTypeHasDisplay(uint8_t type);   // display, interaction, movie, sprite
bool NodeTypeCanLink(uint8_t type);      // to a library: display, interaction, calculation, movie, sound
bool NodeIsType6or15(NodeId icon);       // a map or a Mentorix icon
bool NodeHangsInContainer(NodeId icon);
bool NodeParentIsType4(NodeId icon);  // a response
bool NodeParentIsType5(NodeId icon);  // a path of a decision
bool NodeIsInBranch(NodeId icon);     // a page of a framework

enum class NodeWalk {
    kChildren = 0,
    kBelow = 1,  // everything below, each icon before what hangs on it
    kNextSiblings = 2,
    kAncestors = 3,    // nearest first
    kAll = 5,          // every icon of the file by number
    kLibraryRoot = 6,  // the children of node 2
    kSelfAndBelow = 7,
    kBelowUpwards = 8,  // each icon after what hangs on it
    kBelowUpwardsAndSelf = 9,
};
// Calls back until an answer of false; that icon, or 0 after the last one. Links that form a ring end the
// walk.
NodeId NodeForEachChild(NodeId icon, NodeWalk walk, const std::function<bool(NodeId)>& callback);

// --- Titles ---
std::string NodeGetName(NodeId icon);
// As shown to people: the file's name for the root, a condition's text.
std::string GetIconTitle(NodeId icon);
// Nothing in the player uses this.
bool IsPlaceholderTitle(std::string_view title);
uint16_t TitleHash(std::string_view title);

struct FoundNode {
    NodeId icon = 0;  // the lowest-numbered icon of that title, 0 when none
    bool unique = false;
};
FoundNode NodeFindByName(uint16_t slot, std::string_view title, NodeId exclude = 0);

// What titles need of higher rooms.
struct NodeTitleHooks {
    std::function<std::string(NodeId)> linkText;       // of a navigate icon without a title
    std::function<std::string(NodeId)> conditionText;  // source text of a response's condition
    std::function<std::string()> rootTitle;            // the piece file's name
};
extern NodeTitleHooks nodeTitleHooks;

}  // namespace player
