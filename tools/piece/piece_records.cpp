/*
 * Lays out a record file in memory: outer header, record file header, the records' bytes one after
 * another, then the table that tells where each one lies. Records are swapped and packed one by
 * one while the table is gathered, and the header is filled in last, from the sizes that result.
 */
#include "tools/piece/piece_records.h"

#include "player/display/pictures/picture_swap.h"
#include "player/script/language/code.h"
#include "player/store/icons/node_swap.h"
#include "player/store/records/packing.h"
#include "player/store/records/record_swap.h"
#include "player/text/text.h"

namespace piece {

using namespace player;

void StartConversions() {
    StartNodeConversion();
    StartCodeConversion();
    StartPictureConversion();
    StartTextConversion();
}

// Works on a copy of each record and assigns `file` only at the end, so after an error both the
// records and `file` are as they were.
ErrorCode EncodeRecordFile(const FileRecords& records, const FileForm& form, Bytes& file) {
    constexpr uint32_t kDataStart = kHeaderOffset + kHeaderSize;
    ByteWriter data;
    std::vector<NumberedEntry> table;
    for (const auto& [number, record] : records) {
        Bytes stored = record.bytes;
        if (form.order == ByteOrder::kBig && record.type != -1) {  // untyped ones are texts
            ErrorCode error = SwapRecord(record.type, stored, SwapDirection::kToFile);
            if (error != ErrorCode::kOk) return error;
        }
        NumberedEntry numbered{number, {}};
        // Positions count from the start of the file, not of the data. memorySize is taken after
        // swapping but before packing and storedSize after it, so the two differ just for packed
        // records.
        numbered.entry.position = kDataStart + static_cast<uint32_t>(data.size());
        numbered.entry.memorySize = static_cast<uint32_t>(stored.size());
        numbered.entry.type = record.type;
        numbered.entry.order = form.order;
        if (std::optional<Bytes> packed = form.packed ? PackRecord(record.type, stored) : std::nullopt) {
            stored = std::move(*packed);
            numbered.entry.packMethod = kZlibStream;
        }
        numbered.entry.storedSize = static_cast<uint32_t>(stored.size());
        data.Raw(stored);
        table.push_back(numbered);
    }
    Bytes tableBytes = form.writable ? EncodeRecordTable(table) : EncodePackagedTable(table, form.order);

    RecordFileHeader header;
    header.order = form.writable ? ByteOrder::kLittle : form.order;
    header.packagedTable = !form.writable;
    // A packaged table is counted by its highest number, a writable one by its entries: records 1,
    // 2 and 9 give 9 or 3. The test for no records keeps rbegin() from being read on an empty map.
    header.count =
        form.writable || records.empty() ? static_cast<uint32_t>(table.size()) : records.rbegin()->first;
    header.dataSize = header.liveBytes = static_cast<uint32_t>(data.size());
    header.tablePosition = kDataStart + header.dataSize;
    header.tableSize = static_cast<uint32_t>(tableBytes.size());
    header.end = header.tablePosition + header.tableSize;

    file = EncodeOuterHeader(form.type, header.order);
    // Brings the outer header to exactly kHeaderOffset bytes. The parts must follow in this order,
    // as kDataStart and tablePosition were computed for it.
    file.resize(kHeaderOffset);
    for (const Bytes& part : {EncodeRecordFileHeader(header), data.bytes(), tableBytes}) {
        file.insert(file.end(), part.begin(), part.end());
    }
    return ErrorCode::kOk;
}

}  // namespace piece
