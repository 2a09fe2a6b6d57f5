// Packing of stored records: one zlib stream, kept only when it is smaller than the record.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "player/core/bytes.h"
#include "player/core/error_code.h"

namespace player {

// The packed record, or none when it is better stored as it is: a type that isn't packed, or no gain. Untyped
// records and pages of icon data, which are rewritten often, are never packed.
std::optional<Bytes> PackRecord(int16_t type, std::span<const uint8_t> record);

// The record of exactly `size` bytes. A broken stream gives kMemoryFull, as it always did; one of another
// length kRecordDamaged.
ErrorCode InflateRecord(std::span<const uint8_t> packed, uint32_t size, Bytes& record);

}  // namespace player
