#include "player/core/dm_list.h"

#include <algorithm>

#include "player/core/bytes.h"

namespace player {

namespace {

uint32_t nextId = 1;

// A stored list is a start word 0, then the records, each followed by its size once more (so that it can be
// walked backwards), then a terminating word 0. What a record leaves free at the end of a segment is a gap:
// its first and last word hold its length as a negative number.
constexpr size_t kWordSize = 2;
constexpr size_t kSegmentSize = 65536;
constexpr size_t kSmallestRecord = 6;      // size and id
constexpr size_t kLongestRecord = 0x7FFE;  // longer ones would read as gaps

}  // namespace

uint32_t DmListNextId() { return nextId++; }
void DmListSetNextId(uint32_t id) { nextId = id; }

std::vector<std::span<const uint8_t>> ReadDmList(std::span<const uint8_t> stored) {
    std::vector<std::span<const uint8_t>> records;
    ByteReader reader(stored);
    reader.Skip(kWordSize);
    while (int word = reader.I16()) {
        if (word < 0) {
            size_t rest = static_cast<size_t>(-word);
            if (rest < kWordSize) break;
            reader.Skip(rest - kWordSize);
            continue;
        }
        size_t size = static_cast<size_t>(word);
        if (size < kSmallestRecord) break;
        reader.Seek(reader.position() - kWordSize);
        std::span<const uint8_t> record = reader.Span(size);
        if (reader.U16() != size || !reader.ok()) break;
        records.push_back(record);
    }
    return records;
}

std::optional<std::vector<uint8_t>> WriteDmList(std::span<const std::vector<uint8_t>> records) {
    ByteWriter writer;
    writer.U16(0);
    for (const Bytes& record : records) {
        size_t size = record.size() + record.size() % 2;
        if (size < kSmallestRecord || size > kLongestRecord) return std::nullopt;
        // The word after the record, the next size or the terminator, has to lie in the same segment.
        size_t left = kSegmentSize - writer.size() % kSegmentSize;
        if (size + kWordSize >= left) {
            int16_t mark = static_cast<int16_t>(-static_cast<int>(left));
            writer.I16(mark);
            if (left > kWordSize) {
                writer.Zeros(left - 2 * kWordSize);
                writer.I16(mark);
            }
        }
        size_t start = writer.size();
        writer.Raw(record);
        writer.Zeros(size - record.size());
        writer.PatchU16(start, static_cast<uint16_t>(size));
        writer.U16(static_cast<uint16_t>(size));
    }
    writer.U16(0);
    return writer.Take();
}

}  // namespace player
