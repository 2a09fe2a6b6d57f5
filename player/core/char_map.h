// Pieces may be written on another platform, whose characters from 0x80 on stand in other places. The
// character map holds one table for each direction; a piece brings its own tables and says which kinds of
// text go through them.
//
// Stored: two items of 256 bytes (200 and 201), of which the upper halves count, and 32 option bits.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

#include "player/core/grow_buf.h"

namespace player {

constexpr int kPlatformWin = 1;
constexpr int kPlatformMac = 2;

class CharMap {
 public:
    using Table = std::array<uint8_t, 256>;

    CharMap() { Reset(); }

    // Every character stays itself and no text is mapped; what holds while no piece is open.
    void Reset();
    // A piece's options and tables: from Mac to Win, from Win to Mac. What the piece lacks, or a table of
    // another size, is the default.
    void Load(std::optional<uint32_t> options, std::span<const uint8_t> toWin,
              std::span<const uint8_t> toMac);
    // One pair of a font map's line; codes below 128 stay.
    void SetPair(int fromPlatform, int toPlatform, uint8_t source, uint8_t target);

    bool MapsTitles() const { return (options_ & 0x08) != 0; }
    bool MapsScriptText() const { return (options_ & 0x20) != 0; }
    bool MapsStringValues() const { return (options_ & 0x40) != 0; }
    bool MapsIndexText() const { return (options_ & 0x80) != 0; }

    // Null for any other pair of platforms.
    const Table* Lookup(int fromPlatform, int toPlatform) const;
    void MapCharactersInPlace(std::span<char> text, int fromPlatform, int toPlatform) const;
    // The text at an offset of a text store.
    void MapTextBlock(GrowBuf& store, uint32_t offset, int fromPlatform, int toPlatform) const;

 private:
    Table toWin_;
    Table toMac_;
    uint32_t options_ = 0;
};

CharMap& GetCharMap();  // the running piece's

// Whether a text holds a single-byte character from 0x80 on.
bool HasHighCharacters(std::string_view text);

}  // namespace player
