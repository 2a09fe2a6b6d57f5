/*
 * Rebuilds a record table by trying to unpack a zlib stream at each place in the data where one
 * may begin. Streams that unpack to their end become packed records, and the bytes between them
 * become plain ones. The table goes behind the old data and both headers are overwritten in place,
 * so the positions found by the scan stay right.
 */
#include "tools/piece/lost_table.h"

#include <zlib.h>

#include <algorithm>
#include <array>

#include "player/store/records/record_format.h"

namespace piece {
namespace {

using namespace player;

constexpr uint32_t kDataStart = kHeaderOffset + kHeaderSize;
constexpr uLong kLargestRecord = 1 << 30;

struct Stream {
    uint32_t packed = 0;  // 0: there is none
    uint32_t unpacked = 0;
};

Stream StreamAt(std::span<const uint8_t> bytes) {
    // A cheap test that spares most places the trial: a zlib header read as a big-endian number is
    // a multiple of 31, as 0x789C = 30876 = 31 * 996 is.
    bool mayBegin = bytes.size() > 2 && bytes[0] == 0x78 && (bytes[0] * 256 + bytes[1]) % 31 == 0;
    z_stream stream = {};
    if (!mayBegin || inflateInit(&stream) != Z_OK) return {};
    std::array<uint8_t, 1 << 16> unpacked;
    stream.next_in = const_cast<uint8_t*>(bytes.data());  // zlib only reads there
    stream.avail_in = static_cast<uInt>(bytes.size());
    int result = Z_OK;
    // Each round overwrites the buffer, since only the totals matter. Input that breaks off makes
    // inflate report an error, which ends the loop.
    while (result == Z_OK && stream.total_out < kLargestRecord) {
        stream.next_out = unpacked.data();
        stream.avail_out = static_cast<uInt>(unpacked.size());
        result = inflate(&stream, Z_NO_FLUSH);
    }
    Stream found{static_cast<uint32_t>(stream.total_in), static_cast<uint32_t>(stream.total_out)};
    inflateEnd(&stream);
    // Bytes that merely look like a header fail before the end or at the checksum, and then count
    // as plain data.
    return result == Z_STREAM_END ? found : Stream();
}

std::vector<NumberedEntry> FindRecords(std::span<const uint8_t> file) {
    std::vector<NumberedEntry> records;
    auto add = [&records](size_t position, uint32_t stored, uint32_t memory, uint16_t packMethod) {
        // Two streams that touch leave an empty gap, which gets no record. Numbers are 16 bits
        // wide and start at 1, so nothing is added after 65535.
        if (stored == 0 || records.size() == 0xFFFF) return;
        RecordEntry entry;
        entry.position = static_cast<uint32_t>(position);
        entry.storedSize = stored;
        entry.memorySize = memory;
        entry.packMethod = packMethod;
        records.push_back({static_cast<uint16_t>(records.size() + 1), entry});
    };
    size_t plain = kDataStart;  // where the bytes begin that belong to no packed record
    auto endPlain = [&](size_t end) {
        auto size = static_cast<uint32_t>(end - plain);
        add(plain, size, size, kStoredAsIs);
    };
    for (size_t at = kDataStart; at < file.size();) {
        Stream stream = StreamAt(file.subspan(at));
        if (stream.packed == 0) {
            ++at;
            continue;
        }
        endPlain(at);
        add(at, stream.packed, stream.unpacked, kZlibStream);
        // With a 50-byte stream 10 bytes into the data, record 1 is the 10 plain bytes, record 2
        // the stream, and both positions go on at 60.
        plain = at += stream.packed;
    }
    endPlain(file.size());
    return records;
}

}  // namespace

Bytes WithFoundRecords(Bytes file) {
    // A file shorter than its headers is filled up with zeros, so that they can be written; it
    // then has no records.
    file.resize(std::max<size_t>(file.size(), kDataStart));
    std::vector<NumberedEntry> records = FindRecords(file);
    Bytes table = EncodeRecordTable(records);

    RecordFileHeader header;
    header.count = static_cast<uint32_t>(records.size());
    header.tablePosition = static_cast<uint32_t>(file.size());
    header.tableSize = static_cast<uint32_t>(table.size());
    header.end = header.tablePosition + header.tableSize;
    std::ranges::copy(EncodeOuterHeader(kPieceFile), file.begin());
    std::ranges::copy(EncodeRecordFileHeader(header), file.begin() + kHeaderOffset);
    file.insert(file.end(), table.begin(), table.end());
    return file;
}

}  // namespace piece
