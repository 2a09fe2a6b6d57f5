/*
 * Converts two sorts of page between the file's byte order and ours. StartNodeConversion registers
 * one converter for each sort; they split a page by its offsets, and from there a node goes to
 * SwapNode and an item list, entry by entry, to SwapIconItem. A node is converted field by field,
 * since its kind and type decide what lies where. An item goes by its id: to the converter of
 * another owner, to a nested list, or to a row of kIconItems.
 */
#include "player/store/icons/node_swap.h"

#include <string_view>

#include "player/store/icons/icon_items.h"
#include "player/store/icons/node_page.h"
#include "player/store/records/record_swap.h"

namespace player {
namespace {

// The areas behind an icon's links are bytes and bit fields, but for a few words. Which ones follows from its
// kind and type.
void SwapNode(ByteSwapper& node) {
    // The widths run from the lowest bit: 20 + 1 + 1 + 2 = 24 puts the kind at bits 24 to 27 and
    // the type at bits 28 to 31. A head of 0x61000000 gives kind 1 and type 6. Both must be known
    // before an area can be placed.
    uint32_t head = node.Fields32(0, {20, 1, 1, 2, 4, 4});
    bool isRoot = node.Short(4) == 0;  // it has no parent
    node.Shorts(6, 2);
    unsigned kind = head >> 24 & 15;
    auto type = static_cast<uint8_t>(head >> 28);
    size_t kindArea = kNodeHeadSize;
    size_t typeArea = kindArea + kKindAreaSizes[kind];
    // The low byte of a setting's id is its offset in the area. A word that would reach past the
    // end of the node is left out, so a short node is converted only as far as it goes.
    auto swapWord = [&node](size_t area, IconSetting<uint16_t> setting) {
        const size_t at = area + (setting.id & 0xFF);
        if (at + 2 <= node.size()) node.Short(at);
    };
    if (ResponseHasArea(kind)) {
        const size_t rectangle = kindArea + (kResponseAreaData & 0xFF);
        if (rectangle + 8 <= node.size()) node.Longs(rectangle, 2);
        if (kind != kTargetAreaResponse) swapWord(kindArea, kResponseCursor);
    }
    if (kind == kButtonResponse) swapWord(kindArea, kButtonDefinitionNumber);
    if (NodeTypeCanLink(type)) swapWord(typeArea, kLibraryLinkNumber);
    if (type == kNavigateIcon) swapWord(typeArea, kNavigateTarget);
    if (type == kFrameworkIcon) {
        swapWord(typeArea, kFrameworkEntryHead);
        swapWord(typeArea, kFrameworkExitHead);
    }
    if (isRoot && (type == kMapIcon || type == kMentorixIcon)) swapWord(typeArea, kPieceRecentPages);
    if (type == kDisplayIcon || type == kInteractionIcon || type == kSpriteIcon)
        swapWord(typeArea, kSameFileLink);
}

// In a layout "l" is 4 bytes and "s" is 2, with a count in front. A repeatSize has to equal the
// sum of its layout: for kPathItem 4 + 4 + 12 + 2 + 8 + 2 = 32.
struct ItemRow {
    uint16_t id;
    std::string_view layout;
    size_t repeatSize;  // 0: one structure; else as many as the item holds
};
// Items that stand as numbers serve authoring alone.
constexpr ItemRow kIconItems[] = {
    {kPositionItem, "l", 4},
    {kContinueButtonItem, "l", 4},
    {kClockPositionItem, "l", 4},
    {8, "l", 4},
    {9, "l", 4},
    {kEraseListItem, "2s", 4},
    {kPlacedObjectItem, "2s l", 0},
    {kFieldRectItem, "2l", 0},
    {14, "2s", 4},
    {kRangeRectItem, "2l", 0},
    {kPieceWindowItem, "2l", 0},
    {kBackgroundColorItem, "l", 0},
    {kFrameMovieItem, "s l s 2l 7s l s", 0},
    {kHotObjectsItem, "2s", 4},
    {kTransparentColorItem, "l", 0},
    {32, "s l 2s", 0},
    {kExternalMovieItem, "s l 4s", 0},
    {kPaletteItem, "2s", 0},
    {kDropObjectItem, "2s", 4},
    {40, "s", 0},
    {kFindPlaceItem, "l", 4},
    {kFindInContextPlaceItem, "l", 4},
    {kRecentPagesPlaceItem, "l", 4},
    {53, "s 2l", 0},
    {kDefaultButtonItem, "2s", 0},
    {kFoundColorItem, "l", 0},
    {61, "l", 4},
    {kCharMapOptionsItem, "l", 0},
    {kShownSizeItem, "2s", 0},
    {kSpriteForeColorItem, "l", 0},
    {kSpriteBackColorItem, "l", 0},
    {84, "2l s", 0},
    {kPathItem, "l 2s 3l s 2l s", 32},
};

// A list of the source, by its name or the number of its icon, and the names of events. Writers that converted
// only the list of all sources have left this one in our order.
template <bool kIsIcon>
void SwapEventSource(uint16_t, ByteSwapper& entry) {
    constexpr uint16_t kSourceItem = 1;
    const bool isRead = entry.direction() == SwapDirection::kToNative;
    // An id of 1 still in the other order would read as 256 here, so a 1 means that this list is
    // in our order already. Only the icon number at byte 4 is turned then. When writing, the test
    // is skipped and the whole list is converted.
    if (isRead && entry.size() >= 2 && LoadU16(entry.bytes().data()) == kSourceItem) {
        if (kIsIcon && entry.size() >= 6) entry.Short(4);
        return;
    }
    entry.ItemList(0, [](uint16_t id, ByteSwapper& data) {
        if (kIsIcon && id == kSourceItem) SwapItemFields(data, "s");
    });
}

void SwapIconItem(uint16_t id, ByteSwapper& data) {
    if (id >= kFirstCodeItem && id < kFirstDependencyItem)
        return SwapOwnedPart(SwapPart::kCompiledCode, id, data);
    if (id >= kFirstDependencyItem && id <= kLastDependencyItem)
        return SwapOwnedPart(SwapPart::kEngineItem, id, data);
    switch (id) {
        case kFieldTextItem: return SwapOwnedPart(SwapPart::kStyledText, id, data);
        case kRecordListItem:
            SwapItemFields(data, "2s");
            // Two shorts, then as many whole longs as fit: 14 bytes give 14 / 4 - 1 = 2 longs, and
            // the last 2 bytes stay as they are.
            if (data.size() > 4) data.Longs(4, data.size() / 4 - 1);
            return;
        case kEventsByNameItem: return data.ItemList(0, SwapEventSource<false>);
        case kEventsByIconItem: return data.ItemList(0, SwapEventSource<true>);
        case kIconVariableNamesItem: return data.ItemList(0, [](uint16_t, ByteSwapper&) {});
        case kIconVariableValuesItem:
            return data.ItemList(0, [](uint16_t, ByteSwapper& cell) { SwapValueCell(cell); });
        case 88: return data.ItemList(0, [](uint16_t, ByteSwapper& pairs) { pairs.Structs("2s", 4); });
        default: break;
    }
    // An id without a row here keeps its bytes unchanged.
    for (const ItemRow& row : kIconItems) {
        if (row.id != id) continue;
        if (row.repeatSize == 0) {
            SwapItemFields(data, row.layout);
        } else {
            data.Structs(row.layout, row.repeatSize);
        }
    }
}

}  // namespace

void StartNodeConversion() {
    SetSwapConverter(SwapPart::kNodePage, [](uint16_t, ByteSwapper& page) { page.ShortOffsets(SwapNode); });
    SetSwapConverter(SwapPart::kDataPage, [](uint16_t, ByteSwapper& page) {
        page.LongOffsets([](ByteSwapper& list) { list.ItemList(0, SwapIconItem); });
    });
}

}  // namespace player
