/*
 * Gives access to the icons of open files and to the settings inside them. NodeRecordPtr finds the
 * record and loads its page on first use; the property functions then split the id into a class
 * and a place, and the selector into a mask and shift, a size or the name of a computed property.
 * Reads and writes share AreaOf, DataAt and ComputedField, so both agree on where a setting lies.
 * Writes change the loaded page in place, except for the link mark, which lives in the slot's link
 * name index.
 */
#include "player/store/icons/node_record.h"

#include <algorithm>

#include "player/store/icons/icon_items.h"
#include "player/store/icons/node_slot.h"
#include "player/store/records/record_store.h"

namespace player {
namespace {

// What the high byte of a property's id says; its low byte is the place in the area.
enum class PropertyClass { kComputed, kKindBits, kTypeBits, kKindBytes, kTypeBytes };
PropertyClass ClassOf(uint16_t id) { return static_cast<PropertyClass>(id >> 8); }
bool IsComputed(uint16_t id) { return ClassOf(id) == PropertyClass::kComputed; }
// Relies on the two byte classes standing last in PropertyClass. Ids from 0x500 on pass as well,
// but AreaOf has no area for them.
bool IsWholeBytes(uint16_t id) { return ClassOf(id) >= PropertyClass::kKindBytes; }

// An icon that isn't there. Cleared whenever it is handed out, so that nothing written to it lasts.
NodeRecord& MissingNode() {
    static NodeRecord missing;
    missing = {};
    return missing;
}

// A place beyond the area reads 0, so short areas and the empty BitField need no check by the
// caller.
uint8_t Bits(std::span<const uint8_t> area, size_t at, uint8_t mask, int shift) {
    return at < area.size() ? static_cast<uint8_t>((area[at] & mask) >> shift) : uint8_t{0};
}

// Where a computed property stands that is bits of an area.
struct BitField {
    std::span<uint8_t> area;
    size_t at = 0;
    uint8_t mask = 0;
    int shift = 0;
};

// Finds the bits by the icon's own type, or by its parent's where the setting belongs to the
// branch. An empty field means that this icon has no such property: Bits then reads 0 and SetBits
// changes nothing.
BitField ComputedField(const NodeRecord& node, uint8_t parentType, uint8_t selector) {
    bool display = node.type == kDisplayIcon || node.type == kSpriteIcon;
    switch (selector) {
        case kIconPausesAfter.selector:
            if (node.type == kInteractionIcon) return {node.typeArea, 8, 0x40, 6};
            if (parentType == kDecisionIcon) return {node.kindArea, 0, 0x20, 5};
            return {};
        case kIconPositioning.selector:
            if (display) return {node.typeArea, 6, 0xF0, 4};
            if (node.type == kMotionIcon) return {node.typeArea, 0, 0xF0, 4};
            if (node.type == kInteractionIcon) return {node.typeArea, 7, 0xF0, 4};
            if (node.type == kMovieIcon) return {node.typeArea, 4, 0xF0, 4};
            return {};
        case kIconEraseTime.selector:
            // Comes before the test of the kind, because an interaction can itself hang on a
            // parent and have a kind; its own type area counts then.
            if (node.type == kInteractionIcon) return {node.typeArea, 8, 0x30, 4};
            if (node.kind != 0) return {node.kindArea, 0, 0xC0, 6};
            return {};
        case kIconNeverErased.selector:
            if (NodeTypeHasDisplay(node.type)) return {node.typeArea, 3, 0x10, 4};
            return {};
        case kIconDrawsDirect.selector:
            if (display) return {node.typeArea, 6, 0x04, 2};
            if (node.type == kInteractionIcon) return {node.typeArea, 8, 0x02, 1};
            if (node.type == kMovieIcon) return {node.typeArea, 5, 0x04, 2};
            return {};
        default: return {};
    }
}

// The index has four bytes for each icon number, so icon 3 has bytes 12 to 15. Null while the
// index isn't loaded or is too short for the icon.
uint8_t* LinkNameEntry(NodeId icon) {
    WorldSlot& world = WorldSlotOf(icon);
    size_t at = size_t{NumberOf(icon)} * 4;
    return world.linkNameIndex && at + 4 <= world.linkNameIndex->size() ? &(*world.linkNameIndex)[at]
                                                                        : nullptr;
}

uint16_t GetComputed(NodeId icon, const NodeRecord& node, uint8_t selector) {
    switch (selector) {
        case kIconKind.selector: return node.kind;
        case kIconRunsScript.selector: return node.runsScript;
        case kIconAuthoringState.selector: return 1;
        case kIconLinkMark.selector: {
            const uint8_t* entry = LinkNameEntry(icon);
            return entry ? *entry & 1 : 0;
        }
        // Icons without a display keep this flag in the node's head; the others leave the switch
        // and read it from their type area.
        case kIconNeverErased.selector:
            if (!NodeTypeHasDisplay(node.type)) return node.neverErased;
            break;
        default: break;
    }
    BitField field = ComputedField(node, NodeGetType(NodeGetParent(icon)), selector);
    return Bits(field.area, field.at, field.mask, field.shift);
}

void SetBits(const BitField& field, uint16_t value) {
    if (field.at >= field.area.size()) return;
    uint8_t& byte = field.area[field.at];
    // Bits of the value that don't fit the mask are lost: with mask 0x30 and shift 4, a 5 is
    // stored as 1. The byte's other bits stay as they were.
    byte = static_cast<uint8_t>((byte & ~field.mask) | ((value << field.shift) & field.mask));
}

void SetComputed(NodeRecord& node, uint8_t parentType, uint8_t selector, uint16_t value) {
    if (selector == kIconRunsScript.selector) {
        node.runsScript = value & 1;
    } else if (selector == kIconNeverErased.selector && !NodeTypeHasDisplay(node.type)) {
        node.neverErased = value & 1;
    } else {
        // ComputedField has no case for the kind or the authoring state, so setting those changes
        // nothing.
        SetBits(ComputedField(node, parentType, selector), value);
    }
}

void SetLinkMark(NodeId icon, uint16_t value) {
    // Without the loaded names there is no place for the mark, so setting it loads them first.
    // Clearing it doesn't, and then does nothing when they aren't loaded.
    if (value != 0 && WorldSlotIsOpen(SlotOf(icon))) LoadLinkNames(SlotOf(icon));
    if (uint8_t* entry = LinkNameEntry(icon)) *entry = static_cast<uint8_t>((*entry & ~1) | (value & 1));
}

// Empty for an icon without that area.
std::span<uint8_t> AreaOf(const NodeRecord& node, uint16_t id) {
    using enum PropertyClass;
    if (ClassOf(id) == kKindBits || ClassOf(id) == kKindBytes)
        return node.kind != 0 ? node.kindArea : std::span<uint8_t>();
    if (ClassOf(id) == kTypeBits || ClassOf(id) == kTypeBytes)
        return node.type != 0 ? node.typeArea : std::span<uint8_t>();
    return {};
}

// Gives all the bytes or none: two bytes at place 11 of a 12-byte area yield an empty span, never
// a half.
std::span<uint8_t> DataAt(const NodeRecord& node, uint16_t id, size_t count) {
    std::span<uint8_t> area = IsWholeBytes(id) ? AreaOf(node, id) : std::span<uint8_t>();
    size_t at = id & 0xFF;
    return at + count <= area.size() ? area.subspan(at, count) : std::span<uint8_t>();
}

// Apart from NodeRecordPtr, which runs some thirty times for each icon that a piece walks through.
[[gnu::noinline]] bool LoadPage(NodeId icon, std::unique_ptr<NodePage>& page) {
    RecordPtr record = LoadRecord(WorldPageRecord(icon, kNodePageRecord));
    if (!record) return false;
    page = std::make_unique<NodePage>(NodePage{record->bytes, {}});
    // Decodes the page's own bytes and not the record's, because the nodes' areas point into what
    // they were decoded from and settings are written through them.
    page->nodes = DecodeNodePage(page->bytes);
    return true;
}

bool NodeReadData(NodeId icon, uint16_t id, std::span<uint8_t> out) {
    // When the bytes don't all exist, the span is empty and the output stays untouched.
    std::span<const uint8_t> data = DataAt(NodeRecordPtr(icon), id, out.size());
    std::ranges::copy(data, out.begin());
    return data.size() == out.size();
}

}  // namespace

NodeRecord& NodeRecordPtr(NodeId icon) {
    // The high byte of the number picks the page and the low byte the node on it: icon 0x0305 is
    // node 5 of page 3.
    size_t number = NumberOf(icon) >> 8;
    WorldSlot& world = WorldSlotOf(icon);
    if (NumberOf(icon) == 0 || !world.open || number >= kPageCount) return MissingNode();
    std::unique_ptr<NodePage>& page = world.nodePages[number];
    // A page that fails to load stays null, so the next call tries again.
    if (!page && !LoadPage(icon, page)) return MissingNode();
    return page->nodes[NumberOf(icon) & 0xFF];
}

bool NodeIsValid(NodeId icon) {
    // A number within the count may still be a gap in its page, hence the look at the type.
    return NumberOf(icon) != 0 && NumberOf(icon) < WorldNodeCount(SlotOf(icon)) &&
           NodeGetType(icon) != kNoIcon;
}

uint16_t NodeGetProperty(NodeId icon, uint16_t id, uint16_t selector) {
    const NodeRecord& node = NodeRecordPtr(icon);
    if (IsComputed(id))
        return node.type == kNoIcon ? uint16_t{0} : GetComputed(icon, node, static_cast<uint8_t>(selector));
    std::span<const uint8_t> area = AreaOf(node, id);
    size_t at = id & 0xFF;
    // A selector of 0x0430 means mask 0x30 and shift 4, so a byte of 0x2A reads as 2.
    if (!IsWholeBytes(id)) return Bits(area, at, static_cast<uint8_t>(selector), selector >> 8 & 31);
    if (selector == 2) return at + 2 <= area.size() ? LoadU16(&area[at]) : uint16_t{0};
    return at < area.size() ? area[at] : uint16_t{0};
}

void NodeSetProperty(NodeId icon, uint16_t id, uint16_t selector, uint16_t value) {
    // Handled here because the mark is found by the icon's id, which the overload for bare records
    // doesn't get.
    if (IsComputed(id) && (selector & 0xFF) == kIconLinkMark.selector && NodeGetType(icon) != kNoIcon)
        SetLinkMark(icon, value);
    uint8_t parentType = NodeGetType(NodeGetParent(icon));
    NodeSetProperty(NodeRecordPtr(icon), parentType, id, selector, value);
}

void NodeSetProperty(NodeRecord& node, uint8_t parentType, uint16_t id, uint16_t selector, uint16_t value) {
    if (IsComputed(id)) {
        if (node.type != kNoIcon) SetComputed(node, parentType, static_cast<uint8_t>(selector), value);
    } else if (!IsWholeBytes(id)) {
        SetBits({AreaOf(node, id), id & size_t{0xFF}, static_cast<uint8_t>(selector), selector >> 8 & 31},
                value);
    } else if (std::span<uint8_t> place = DataAt(node, id, selector == 2 ? 2 : 1); !place.empty()) {
        // The low byte goes first. For a selector other than 2 the high byte is dropped, so 0x1234
        // leaves 0x34. A word that doesn't fit completely isn't written at all.
        place[0] = static_cast<uint8_t>(value);
        if (selector == 2) place[1] = static_cast<uint8_t>(value >> 8);
    }
}

bool NodeWriteData(NodeId icon, uint16_t id, std::span<const uint8_t> data) {
    std::span<uint8_t> place = DataAt(NodeRecordPtr(icon), id, data.size());
    // Compared before copying, so that a failed call leaves the area unchanged.
    if (place.size() != data.size()) return false;
    std::ranges::copy(data, place.begin());
    return true;
}

platform::Rect NodeGetKindRect(NodeId icon) {
    uint8_t kind = NodeGetKind(icon);
    uint8_t bytes[8] = {};
    // The rectangle takes bytes 1 to 8 of the kind area, which fit into the 10 to 14 bytes that
    // the four kinds with an area have.
    if (!ResponseHasArea(kind) || !NodeReadData(icon, kResponseAreaData, bytes)) return {};
    ByteReader reader(bytes);
    // Each call reads the next word, so the calls must keep the stored order: left, top, right,
    // bottom.
    auto limited = [&reader] { return std::clamp<int>(reader.I16(), -1000, 2000); };
    int left = limited();
    int top = limited();
    // An edge that lies before its opposite is moved onto it: left 300 and right 100 give right
    // 300, a width of 0.
    int right = std::max(limited(), left);
    int bottom = std::max(limited(), top);
    return {left, top, right, bottom};
}

// A hot object has a rectangle too but no case here, so the answer for it is false.
bool NodeGetKindFlag(NodeId icon) {
    switch (NodeGetKind(icon)) {
        case kHotSpotResponse: return Setting(icon, kHotAreaIsComputed);
        case kTargetAreaResponse: return Setting(icon, kTargetAreaIsComputed);
        case kButtonResponse: return Setting(icon, kButtonAreaIsComputed);
        default: return false;
    }
}

NodeId NodeGetLinkedNode(NodeId icon) {
    uint8_t type = NodeGetType(icon);
    // Setting doesn't check the type and would give other types whatever lies at that place, so
    // they are turned away first.
    if (type != kDisplayIcon && type != kInteractionIcon && type != kSpriteIcon) return 0;
    uint16_t number = Setting(icon, kSameFileLink);
    // The link is only a number; the slot comes from the icon itself, which keeps the result in
    // the same file.
    return number == 0 ? 0 : MakeId(SlotOf(icon), number);
}

uint16_t NodeGetLibraryLink(NodeId icon) {
    return NodeTypeCanLink(NodeGetType(icon)) ? Setting(icon, kLibraryLinkNumber) : uint16_t{0};
}

}  // namespace player
