/*
 * Translates single-byte text between the Windows and Mac character sets through two tables, one
 * for each direction. Load starts from the identity tables and lays a piece's upper halves over
 * them, SetPair changes single entries, and the mapping methods get their table from Lookup,
 * leaving text alone when it gives null.
 */
#include "player/core/char_map.h"

#include <algorithm>
#include <numeric>

#include "player/core/str.h"

namespace player {

namespace {

constexpr size_t kFirstMapped = 128;
constexpr uint32_t kAllKinds = 0xE8;
constexpr uint32_t kUnusedOptions = 7;

void LoadTable(std::span<const uint8_t> stored, CharMap::Table& table) {
    // A missing table has size 0 and fails this test too, so the identity from Reset stays.
    if (stored.size() == table.size())
        std::copy(stored.begin() + kFirstMapped, stored.end(), table.begin() + kFirstMapped);
}

}  // namespace

void CharMap::Reset() {
    std::iota(toWin_.begin(), toWin_.end(), uint8_t{0});
    toMac_ = toWin_;
    options_ = 0;
}

void CharMap::Load(std::optional<uint32_t> options, std::span<const uint8_t> toWin,
                   std::span<const uint8_t> toMac) {
    Reset();
    // Stored options lose their low three bits, so 0xEF becomes 0xE8. Without stored options all
    // kinds are mapped, or none under double-byte settings.
    options_ = options ? *options & ~kUnusedOptions : GetStrSettings().doubleByte ? 0 : kAllKinds;
    LoadTable(toWin, toWin_);
    LoadTable(toMac, toMac_);
}

const CharMap::Table* CharMap::Lookup(int fromPlatform, int toPlatform) const {
    if (fromPlatform == kPlatformMac && toPlatform == kPlatformWin) return &toWin_;
    if (fromPlatform == kPlatformWin && toPlatform == kPlatformMac) return &toMac_;
    return nullptr;
}

void CharMap::SetPair(int fromPlatform, int toPlatform, uint8_t source, uint8_t target) {
    // Lookup gives a read-only table, so its address only serves to pick the member to write.
    const Table* table = Lookup(fromPlatform, toPlatform);
    if (table == nullptr || source < kFirstMapped) return;
    (table == &toWin_ ? toWin_ : toMac_)[source] = target;
}

void CharMap::MapCharactersInPlace(std::span<char> text, int fromPlatform, int toPlatform) const {
    const Table* table = Lookup(fromPlatform, toPlatform);
    if (table == nullptr) return;
    std::string_view view(text.data(), text.size());
    // Steps by whole characters, so neither byte of a double-byte character is taken for a single
    // one and replaced.
    for (size_t at = 0; size_t length = StrCharLength(view, at); at += length) {
        // Below 128 every table holds the character itself.
        if (length == 1) text[at] = static_cast<char>((*table)[static_cast<uint8_t>(text[at])]);
    }
}

void CharMap::MapTextBlock(GrowBuf& store, uint32_t offset, int fromPlatform, int toPlatform) const {
    size_t length = store.ReadString(offset).size();
    if (length == 0) return;
    // Offsets count the store's header, data() does not. Mapping is byte for byte, so the length
    // stays.
    std::span<uint8_t> text = store.data().subspan(offset - GrowBuf::kHeaderSize, length);
    MapCharactersInPlace({reinterpret_cast<char*>(text.data()), text.size()}, fromPlatform, toPlatform);
}

CharMap& GetCharMap() {
    static CharMap map;
    return map;
}

bool HasHighCharacters(std::string_view text) {
    for (size_t at = 0; size_t length = StrCharLength(text, at); at += length) {
        if (length == 1 && static_cast<uint8_t>(text[at]) >= kFirstMapped) return true;
    }
    return false;
}

}  // namespace player
