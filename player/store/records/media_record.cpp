/*
 * Reads and writes the stored form of one media item: a fixed head, then an import block and a
 * trailer that the head locates by size and offset. Loading fills a local record and hands it over
 * only when head, parts and block are all in order. Saving builds the block first, since the head
 * needs its size.
 */
#include "player/store/records/media_record.h"

namespace player {

namespace {

constexpr size_t kHeadSize = 56, kNameSize = 32, kFormatSize = 256;
constexpr uint32_t kNamedByProperty = 2;

// The last byte of a field never counts as text, and c_str() ends the text at its first zero.
std::string ReadField(ByteReader& in, size_t size) { return in.Text(size).substr(0, size - 1).c_str(); }

// Cuts the text so that at least one zero follows: of 40 characters, a field of 32 keeps 31.
void WriteField(ByteWriter& out, std::string_view text, size_t size) {
    text = text.substr(0, size - 1);
    out.Text(text);
    out.Zeros(size - text.size());
}

// A part of the record behind its head.
std::span<const uint8_t> ReadPart(ByteReader& head, std::span<const uint8_t> stored) {
    // In 64 bits the sum of two 32-bit numbers can't wrap. An empty part is accepted whatever its
    // offset.
    const uint64_t size = head.U32(), offset = head.U32();
    if (size == 0) return {};
    if (offset >= kHeadSize && offset + size <= stored.size()) return stored.subspan(offset, size);
    head.Fail();
    return {};
}

// Kinds come straight from the file, so numbers without a name, such as 5, get here and are
// refused.
ErrorCode LoadSource(ByteReader in, MediaSource& source) {
    using enum MediaKind;
    if (source.kind == kNone) return ErrorCode::kOk;
    if (source.kind == kCallback) return ErrorCode::kNoSuchFile;
    if (source.kind > kCallback && source.kind != kEmbedded) return ErrorCode::kRecordDamaged;

    // Takes the u16 2 and the u16 0 behind it as one little-endian number.
    if (in.U32() != kNamedByProperty) in.Fail();
    source.property = in.U16();
    if (source.kind == kEmbedded) in.Skip(4);
    if (source.kind != kFile) source.format = ReadField(in, kFormatSize);
    if (source.kind == kChunks && source.format == "VOX") source.format = "kZelCfFormat_VOX";
    if (source.kind == kRecord) source.record = static_cast<uint16_t>(in.U32());  // without its old slot
    if (source.kind == kEmbedded) {
        const std::span<const uint8_t> data = in.Span(in.U32());
        source.data = std::make_shared<Bytes>(data.begin(), data.end());
    }
    // Bytes left over mean that the block doesn't fit its kind.
    return in.ok() && in.left() == 0 ? ErrorCode::kOk : ErrorCode::kRecordDamaged;
}

// A kEmbedded source must have its data set.
Bytes SaveSource(const MediaSource& source) {
    using enum MediaKind;
    if (source.kind == kNone || source.kind == kCallback) return {};
    ByteWriter out;
    out.U32(kNamedByProperty);
    out.U16(source.property);
    if (source.kind == kEmbedded) out.U32(0);
    if (source.kind != kFile) WriteField(out, source.format, kFormatSize);
    if (source.kind == kRecord) out.U32(source.record);
    if (source.kind == kEmbedded) {
        out.U32(static_cast<uint32_t>(source.data->size()));
        out.Raw(*source.data);
    }
    return out.Take();
}

}  // namespace

ErrorCode LoadMediaRecord(std::span<const uint8_t> stored, MediaRecord& out) {
    ByteReader in(stored);
    MediaRecord record;
    record.header = in.U32();
    record.name = ReadField(in, kNameSize);
    record.source.kind = static_cast<MediaKind>(in.U16());
    // The order matters: both calls advance the same reader, and the block's numbers come first.
    const std::span<const uint8_t> block = ReadPart(in, stored), trailer = ReadPart(in, stored);
    record.trailer.assign(trailer.begin(), trailer.end());
    record.placement = static_cast<MediaPlacement>(in.U8());
    record.alignment = in.U8();
    const ErrorCode error =
        in.ok() ? LoadSource(ByteReader(block), record.source) : ErrorCode::kRecordDamaged;
    if (error == ErrorCode::kOk) out = std::move(record);
    return error;
}

Bytes SaveMediaRecord(const MediaRecord& record) {
    const Bytes block = SaveSource(record.source);
    ByteWriter out;
    out.U32(MediaRecord::kHeader);
    WriteField(out, record.name, kNameSize);
    out.U16(static_cast<uint16_t>(record.source.kind));
    // For a kRecord block of 6 + 256 + 4 bytes and a trailer of 10, these are 266, 56, 10 and 322.
    for (const size_t number : {block.size(), kHeadSize, record.trailer.size(), kHeadSize + block.size()})
        out.U32(static_cast<uint32_t>(number));
    out.U8(static_cast<uint8_t>(record.placement));
    out.U8(record.alignment);
    out.Raw(block);
    out.Raw(record.trailer);
    out.Zeros(out.size() % 2);
    return out.Take();
}

}  // namespace player
