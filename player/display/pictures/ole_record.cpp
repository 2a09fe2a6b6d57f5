/*
 * Turns the stored bytes of an embedded object into a record and back, and changes the byte order
 * of the stored form in place. Loading reads the fixed header in file order and copies the two
 * parts it points to; saving puts data and picture right behind the header. Damage is judged by
 * part: data that lie outside refuse the whole record, while such a picture is merely dropped.
 */
#include "player/display/pictures/ole_record.h"

#include "player/display/drawing/dib_tools.h"
#include "player/display/objects/object_codec.h"

namespace player {

namespace {

constexpr size_t kHeaderSize = 42;
constexpr size_t kRectAt = 10;

std::optional<Bytes> ReadPart(ByteReader& header, std::span<const uint8_t> stored) {
    // Held in 64 bits, so that a place near the top of the 32-bit range cannot wrap when the size
    // is added and pass the check below.
    const uint64_t at = header.U32(), size = header.U32();
    if (size == 0) return Bytes();
    if (at + size > stored.size()) return std::nullopt;
    return Bytes(stored.data() + at, stored.data() + at + size);
}

}  // namespace

std::optional<OleObjectRecord> LoadOleObjectRecord(std::span<const uint8_t> stored) {
    ByteReader in(stored);
    in.Seek(kRectAt);
    OleObjectRecord record;
    record.rect = RestoreRect(in);
    record.trigger = in.U16();
    record.triggerVerb = in.I16();
    record.keptWord = in.U16();
    record.iconic = in.U16();
    record.picture = ReadPart(in, stored).value_or(Bytes());
    std::optional<Bytes> data = ReadPart(in, stored);
    if (!data || !in.ok()) return std::nullopt;
    record.data = std::move(*data);
    return record;
}

Bytes SaveOleObjectRecord(const OleObjectRecord& record) {
    // With 100 bytes of data and a picture of 60 this is 142, and the total in the first field
    // becomes 202.
    const size_t pictureAt = kHeaderSize + record.data.size();
    ByteWriter out;
    out.U32(static_cast<uint32_t>(pictureAt + record.picture.size()));
    out.Zeros(kRectAt - out.size());
    SaveRect(record.rect, out);
    out.U16(record.trigger);
    out.I16(static_cast<int16_t>(record.triggerVerb));
    out.U16(record.keptWord);
    out.U16(record.iconic);
    for (size_t field : {pictureAt, record.picture.size(), kHeaderSize, record.data.size()})
        out.U32(static_cast<uint32_t>(field));
    out.Raw(record.data);
    out.Raw(record.picture);
    return out.Take();
}

// What is damaged stays as it is and is left out when it is loaded: the rest of the picture still shows.
void SwapOleObjectRecord(ByteSwapper& stored) {
    if (stored.size() < kHeaderSize) return;
    const size_t places = stored.Struct(0, "l s l 4s 4s");
    const uint64_t pictureAt = stored.Long(places), pictureSize = stored.Long(places + 4);
    stored.Longs(places + 8, 2);
    // A place below 42 would swap fields of the header a second time.
    if (pictureSize >= kDibHeaderSize && pictureAt >= kHeaderSize && pictureAt + pictureSize <= stored.size())
        stored.Struct(pictureAt, "3l 2s 6l");
}

}  // namespace player
