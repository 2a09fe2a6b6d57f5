// GrowBuf: a growing store of texts that are referred to by their offset: names of symbols and fonts, titles
// of icons. Offsets count from the start of the stored block, whose header takes 8 bytes, so the first text
// lies at offset 8 and an offset below 8 means none.
//
//     { u32 0, u32 used length including this header } data
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

#include "player/core/bytes.h"

namespace player {

class GrowBuf {
 public:
    static constexpr uint32_t kHeaderSize = 8;

    GrowBuf();                                          // no data
    explicit GrowBuf(std::span<const uint8_t> source);  // data without a header
    // Takes over a stored block; nothing when its used length is shorter than the header or longer than the
    // block.
    static std::optional<GrowBuf> Attach(Bytes stored);
    Bytes Detach();  // the stored block; no data is left

    uint32_t Length() const { return static_cast<uint32_t>(bytes_.size()); }  // header included
    std::span<uint8_t> data() { return std::span(bytes_).subspan(kHeaderSize); }
    std::span<const uint8_t> data() const { return std::span(bytes_).subspan(kHeaderSize); }

    // The offset of the copy.
    uint32_t AppendString(std::string_view text);
    // The text at an offset, up to its zero; empty for an offset outside the data. Valid until the next
    // change.
    std::string_view ReadString(uint32_t offset) const;
    // Makes a range another length; new bytes are zero. An offset below 8 is the end of the data. The offset,
    // or 0 when the range does not lie inside the data.
    // Nothing in the player uses this.
    uint32_t Replace(uint32_t offset, uint32_t oldLength, uint32_t newLength);

 private:
    Bytes bytes_;  // the header's place is kept; it is filled when the block is handed out
};

}  // namespace player
