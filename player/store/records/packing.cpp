#include "player/store/records/packing.h"

#include <zlib.h>

#include <algorithm>

#include "player/store/records/record_swap.h"
#include "player/store/records/record_types.h"

namespace player {
namespace {

// zlib packs no better than this; a record that claims more is damaged and gets no memory.
constexpr uint64_t kBestRatio = 1040;
constexpr uint64_t kRatioAllowance = 64;
constexpr size_t kStep = 1 << 20;  // a record grows as it is unpacked; each step costs zlib a copy of 32 KB

}  // namespace

std::optional<Bytes> PackRecord(int16_t type, std::span<const uint8_t> record) {
    if (!IsSystemRecordType(type) || type == kDataPageRecord || record.size() < 2) return std::nullopt;
    Bytes packed(record.size() - 1);  // no room for a stream that would gain nothing
    uLongf size = packed.size();
    int result = compress2(packed.data(), &size, record.data(), record.size(), Z_DEFAULT_COMPRESSION);
    if (result != Z_OK) return std::nullopt;
    packed.resize(size);
    return packed;
}

ErrorCode InflateRecord(std::span<const uint8_t> packed, uint32_t size, Bytes& record) {
    if (size > kBestRatio * packed.size() + kRatioAllowance) return ErrorCode::kRecordDamaged;
    z_stream stream = {};
    stream.next_in = const_cast<uint8_t*>(packed.data());  // zlib only reads there
    stream.avail_in = static_cast<uInt>(packed.size());
    if (inflateInit(&stream) != Z_OK) return ErrorCode::kMemoryFull;
    record.clear();
    record.reserve(size);
    int result = Z_OK;
    while (result == Z_OK && record.size() < size) {
        size_t before = record.size();
        record.resize(std::min<size_t>(before + kStep, size));
        stream.next_out = &record[before];
        stream.avail_out = static_cast<uInt>(record.size() - before);
        result = inflate(&stream, Z_NO_FLUSH);
        record.resize(record.size() - stream.avail_out);
    }
    if (result == Z_OK) {  // all bytes are there; the stream has to end now
        uint8_t excess = 0;
        stream.next_out = &excess;
        stream.avail_out = 1;
        result = inflate(&stream, Z_FINISH);
        if (stream.avail_out == 0) {
            result = Z_STREAM_END;
            record.push_back(excess);
        }
    }
    inflateEnd(&stream);
    if (result == Z_MEM_ERROR) return ErrorCode::kMemoryFull;
    return result == Z_STREAM_END && record.size() == size ? ErrorCode::kOk : ErrorCode::kRecordDamaged;
}

}  // namespace player
