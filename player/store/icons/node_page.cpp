/*
 * Converts pages of icons between their stored bytes and records or item lists. Reading finds each
 * part with PartAt, and writing lays the parts out with EncodeParts, so the two must agree on the
 * offset table. Decoded nodes keep pointing into the page, whereas the item lists get bytes of
 * their own.
 */
#include "player/store/icons/node_page.h"

#include <algorithm>
#include <functional>

namespace player {
namespace {

// The part of one index; empty for offsets that make no sense.
template <class Byte>
std::span<Byte> PartAt(std::span<Byte> page, size_t offsetSize, size_t index) {
    auto offset = [&](size_t n) -> size_t {
        return offsetSize == 2 ? LoadU16(&page[2 * n]) : LoadU32(&page[4 * n]);
    };
    if (page.size() < offsetSize) return {};
    // The first offset is the table's length and so tells the number of entries: 514 bytes of
    // 16-bit offsets are 257 entries for 256 parts. The last entry only ends the last part. The
    // limit to the page's size keeps the table reads inside a short page.
    size_t places = std::min(offset(0), page.size()) / offsetSize;
    if (index + 1 >= places) return {};
    size_t start = offset(index);
    size_t end = std::min(offset(index + 1), page.size());
    return start < end ? page.subspan(start, end - start) : std::span<Byte>();
}

NodeRecord DecodeNode(std::span<uint8_t> bytes) {
    ByteReader reader(bytes);
    NodeRecord node;
    uint32_t head = reader.U32();
    // The title's offset has 22 bits, split around the two flags. A head of 0x14C00010 gives 0x10
    // from the low bits and 3 << 20 from bits 22 and 23, together 0x300010, with kind 4 and type
    // 1.
    node.titleAt = (head & 0xFFFFF) | (head >> 22 & 3) << 20;
    node.runsScript = head >> 20 & 1;
    node.neverErased = head >> 21 & 1;
    node.kind = head >> 24 & 15;
    node.type = static_cast<uint8_t>(head >> 28);
    node.parent = reader.U16();
    node.nextSibling = reader.U16();
    node.firstChild = reader.U16();
    // An empty part ends here too, and the record returned has type kNoIcon.
    if (!reader.ok()) return {};
    size_t kindSize = std::min<size_t>(kKindAreaSizes[node.kind], reader.left());
    node.kindArea = bytes.subspan(kNodeHeadSize, kindSize);
    node.typeArea = bytes.subspan(kNodeHeadSize + kindSize);
    return node;
}

void EncodeNode(const NodeRecord& node, ByteWriter& writer) {
    writer.U32((node.titleAt & 0xFFFFF) | (node.titleAt >> 20 & 3) << 22 | uint32_t{node.runsScript} << 20 |
               uint32_t{node.neverErased} << 21 | uint32_t{node.kind} << 24 | uint32_t{node.type} << 28);
    writer.U16(node.parent);
    writer.U16(node.nextSibling);
    writer.U16(node.firstChild);
    // No length is stored, so the kind area must have the size that kKindAreaSizes gives for the
    // kind; otherwise reading splits the two areas elsewhere.
    writer.Raw(node.kindArea);
    writer.Raw(node.typeArea);
    // Keeps each node at an even offset. The added byte counts as type area when the page is read
    // again.
    writer.Zeros(writer.size() & 1);
}

// The offset table and the parts behind it; each call writes the part of one index.
Bytes EncodeParts(size_t count, size_t offsetSize, const std::function<void(size_t, ByteWriter&)>& part) {
    ByteWriter writer;
    writer.Zeros((count + 1) * offsetSize);
    // Runs before a part is written. A part without bytes thus gets the same offset as its
    // successor, which PartAt reads as empty. With 16-bit offsets the page must stay below 65536
    // bytes.
    auto patchOffset = [&](size_t index) {
        if (offsetSize == 2) {
            writer.PatchU16(index * 2, static_cast<uint16_t>(writer.size()));
        } else {
            writer.PatchU32(index * 4, static_cast<uint32_t>(writer.size()));
        }
    };
    for (size_t i = 0; i < count; ++i) {
        patchOffset(i);
        part(i, writer);
    }
    patchOffset(count);
    return writer.Take();
}

// The part of an index in such a record of 32-bit offsets; empty when there is none.
std::span<const uint8_t> ReadTableSlice(std::span<const uint8_t> record, size_t index) {
    return PartAt(record, 4, index);
}

}  // namespace

std::vector<NodeRecord> DecodeNodePage(std::span<uint8_t> page) {
    std::vector<NodeRecord> nodes(kNodesOnPage);
    for (size_t i = 0; i < kNodesOnPage; ++i) nodes[i] = DecodeNode(PartAt(page, 2, i));
    return nodes;
}

Bytes EncodeNodePage(const std::vector<NodeRecord>& nodes) {
    return EncodeParts(nodes.size(), 2, [&](size_t i, ByteWriter& writer) {
        if (nodes[i].type != kNoIcon) EncodeNode(nodes[i], writer);
    });
}

std::vector<TaggedItemList> DecodeDataPage(std::span<const uint8_t> page) {
    std::vector<TaggedItemList> lists(kNodesOnPage);
    for (size_t i = 0; i < kNodesOnPage; ++i) {
        std::span<const uint8_t> part = ReadTableSlice(page, i);
        if (!part.empty()) lists[i] = TaggedItemList(Bytes(part.begin(), part.end()));
    }
    return lists;
}

Bytes EncodeDataPage(const std::vector<TaggedItemList>& lists) {
    return EncodeParts(lists.size(), 4, [&](size_t i, ByteWriter& writer) {
        if (!lists[i].empty()) writer.Raw(lists[i].bytes());
    });
}

}  // namespace player
