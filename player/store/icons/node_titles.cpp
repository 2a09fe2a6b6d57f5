// Titles of icons. They stand in one text store of the file, and a hash of each beside it, so that an icon is
// found by its title without reading all of them.
#include <algorithm>

#include "platform/system/codepage.h"
#include "player/core/char_map.h"
#include "player/core/resources.h"
#include "player/core/str.h"
#include "player/core/str_width.h"
#include "player/store/icons/icon_settings.h"
#include "player/store/icons/node_slot.h"
#include "player/store/records/record_store.h"

namespace player {

NodeTitleHooks nodeTitleHooks;

namespace {

constexpr unsigned kFirstTitled = 7;  // the numbers below belong to roots, which have the file's name
constexpr size_t kTitleLimit = 410;
constexpr int kPlaceholderTitles = 1232;
constexpr int kPlaceholderCount = 5;

// Titles as they are compared: full-width letters, digits and symbols in their single-byte forms.
std::string Normalized(std::string_view title) {
    return StrCopyHalfWidth(title, kWidthLetters | kWidthDigits | kWidthSymbols, kTitleLimit);
}

std::optional<GrowBuf> LoadTextStore(RecordId id) {
    RecordPtr record = LoadRecord(id);
    if (!record || record->bytes.size() < GrowBuf::kHeaderSize) return std::nullopt;
    Bytes stored = record->bytes;
    if (LoadU32(&stored[4]) > stored.size()) StoreU32(&stored[4], static_cast<uint32_t>(stored.size()));
    return GrowBuf::Attach(std::move(stored));
}

void SetTitleHash(WorldSlot& world, uint16_t number, uint16_t hash) {
    size_t at = size_t{number} * 2;
    if (at + 2 <= world.titleHashes.size()) StoreU16(&world.titleHashes[at], hash);
}

// Titles written on the other platform pass through the character map, all of them when the first is asked
// for.
void ConvertTitles(uint16_t slot, WorldSlot& world) {
    if (world.unconvertedTitles.Count() == 0 || !GetCharMap().MapsTitles()) return;
    IdSet icons = std::move(world.unconvertedTitles);
    world.unconvertedTitles = {};
    for (uint16_t number : icons.values()) {
        uint32_t at = NodeRecordPtr(MakeId(slot, number)).titleAt;
        if (at == 0) continue;
        GetCharMap().MapTextBlock(*world.titles, at, kPlatformMac, kPlatformWin);
        SetTitleHash(world, number, TitleHash(world.titles->ReadString(at)));
    }
}

std::string StoredTitle(NodeId icon) {
    WorldSlot& world = WorldSlotOf(icon);
    uint32_t at = NodeRecordPtr(icon).titleAt;
    if (at == 0 || NumberOf(icon) < kFirstTitled || !world.titles) return {};
    ConvertTitles(SlotOf(icon), world);
    return std::string(world.titles->ReadString(at));
}

}  // namespace

void LoadTitles(uint16_t slot) {
    WorldSlot& world = WorldSlotOf(MakeId(slot, 0));
    world.titles = LoadTextStore(WorldRecordOfType(slot, kTitlesRecord));
    if (RecordPtr hashes = LoadRecord(WorldRecordOfType(slot, kTitleHashesRecord)))
        world.titleHashes = hashes->bytes;
    if (RecordPtr icons = LoadRecord(WorldRecordOfType(slot, kUnconvertedTitlesRecord)))
        world.unconvertedTitles = IdSet(icons->bytes);
}

std::string NodeGetName(NodeId icon) {
    if (NodeRecordPtr(icon).titleAt != 0 && NumberOf(icon) >= kFirstTitled) return StoredTitle(icon);
    bool untitledLink = NodeGetType(icon) == kNavigateIcon && !Setting(icon, kNavigateHasOwnTitle);
    return untitledLink && nodeTitleHooks.linkText ? nodeTitleHooks.linkText(icon) : std::string();
}

std::string GetIconTitle(NodeId icon) {
    if (NodeGetKind(icon) == kConditionalResponse && NodeParentIsType4(icon) &&
        nodeTitleHooks.conditionText) {
        return nodeTitleHooks.conditionText(icon);
    }
    uint16_t root = WorldSlotIsLibrary(SlotOf(icon)) ? kLibraryRootNumber : kPieceRootNumber;
    if (NumberOf(icon) == root && nodeTitleHooks.rootTitle) return nodeTitleHooks.rootTitle();
    return NodeGetName(icon);
}

bool IsPlaceholderTitle(std::string_view title) {
    for (int i = 0; i < kPlaceholderCount; ++i) {
        if (StrCompareNoCase(title, LoadResString(i, kPlaceholderTitles)) == 0) return true;
    }
    return false;
}

// Characters count as signed bytes and the sum wraps at 16 bits: files hold hashes that were made that way. A
// double-byte character counts by its first byte.
uint16_t TitleHash(std::string_view title) {
    std::string text = platform::AnsiLower(Normalized(title));
    int16_t hash = 0;
    for (size_t at = 0; at < text.size(); at += StrCharLength(text, at)) {
        hash = static_cast<int16_t>(static_cast<int8_t>(text[at]) + (hash >> 14) + 4 * hash);
    }
    return hash == 0 ? uint16_t{1} : static_cast<uint16_t>(hash);
}

FoundNode NodeFindByName(uint16_t slot, std::string_view title, NodeId exclude) {
    FoundNode found;
    if (!WorldSlotIsOpen(slot)) return found;
    WorldSlot& world = WorldSlotOf(MakeId(slot, 0));
    if (!world.titles) return found;
    ConvertTitles(slot, world);
    std::string wanted = Normalized(title);

    // False ends the search: a second icon of that title.
    auto compare = [&](NodeId icon) {
        if (icon == exclude || NodeRecordPtr(icon).titleAt == 0) return true;
        if (StrCompareNoCase(Normalized(StoredTitle(icon)), wanted) != 0) return true;
        found.unique = found.icon == 0;
        if (found.icon == 0) found.icon = icon;
        return found.unique;
    };
    if (world.titleHashes.empty()) {
        NodeForEachChild(MakeId(slot, world.library ? kLibraryRootNumber : kPieceRootNumber),
                         NodeWalk::kBelow, compare);
        return found;
    }
    uint16_t hash = TitleHash(title);
    size_t count = std::min<size_t>(WorldNodeCount(slot), world.titleHashes.size() / 2);
    for (size_t number = kFirstTitled; number < count; ++number) {
        if (LoadU16(&world.titleHashes[number * 2]) != hash) continue;
        if (!compare(MakeId(slot, static_cast<unsigned>(number)))) break;
    }
    return found;
}

}  // namespace player
