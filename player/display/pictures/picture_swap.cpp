/*
 * Turns the numbers in a picture's records from one byte order to the other, in place, and remakes
 * palette index maps for this machine's palette. SwapPigStream steps from record to record by size
 * and converts each opcode and length; SwapFields then does the rest of the head from its layout
 * string, and after it the bitmap headers, polygon points or a body with a registered converter.
 * The first failure ends the walk.
 */
#include "player/display/pictures/picture_swap.h"

#include <algorithm>
#include <map>
#include <optional>
#include <string_view>

#include "player/display/drawing/dib_tools.h"
#include "player/display/drawing/piece_palette.h"
#include "player/display/pictures/ole_record.h"
#include "player/display/pictures/picture_bitmap.h"
#include "player/store/records/record_swap.h"

namespace player {

namespace {

// Shared by all streams. SetPictureItemConverter fills it, and a second converter for an opcode
// replaces the first.
std::map<uint16_t, void (*)(ByteSwapper&)> bodyConverters;

// The heads that hold nothing but plain fields, from behind the opcode and the length.
constexpr std::pair<PigOpcode, std::string_view> kLayouts[] = {
    {kPigHeader, "12. 2l 4. 4l"},
    {kPigHook, "s"},
    {kPigPenSize, "2s"},
    {kPigPaletteIndexMap, "2l"},
    {kPigColorTable, "l"},
    {kPigDibRef, "8l 2s 2l"},
    {kPigDibInline, "5l 2s"},
    {kPigRect, "2l"},
    {kPigLine, "2l"},
    {kPigEllipse, "2l"},
    {kPigRoundRect, "2l 2s"},
    {kPigPie, "4l"},
    {kPigArc, "4l"},
    {kPigPolygon, "2l"},
    {kPigText, "2l"},
    {kPigOle, "2l"},
    {kPigMedia, "2l s 2l"},
};

// The field holds the distance from its own end to a bitmap's header. One that lies outside is left to the drawing,
// which refuses it.
void SwapBitmapHeader(ByteSwapper& record, size_t field, bool zeroIsNone) {
    // With the field at 40 and a distance of 20, the header starts at 64. The sum is made in 64
    // bits so that a huge distance cannot wrap past the size test; a negative one is refused
    // before the sum is used.
    const auto distance = static_cast<int32_t>(record.Long(field));
    const uint64_t at = field + 4 + static_cast<uint64_t>(distance);
    if (distance < 0 || (distance == 0 && zeroIsNone) || at + kDibHeaderSize > record.size()) return;
    record.Struct(at, "3l 2s 6l");
}

// Indexes that another machine made for its palette are made anew for ours.
class IndexMaps {
 public:
    // Takes in colour tables alone. Applying an index map too would overwrite the stored colours
    // with palette colours, and Remake has to match the stored ones.
    void Note(const PigRecord& native) {
        if (native.opcode == kPigColorTable) state_.Apply(native);
    }
    void Remake(std::span<uint8_t> native) {
        if (!palette_) palette_ = CreatePiecePalette();
        const std::span<uint8_t> indexes = native.subspan(PigHeadOf(kPigPaletteIndexMap).size);
        const size_t count = std::min({size_t{LoadU32(&native[6])}, indexes.size(), state_.colors.size()});
        for (size_t i = 0; i < count; ++i)
            indexes[i] = static_cast<uint8_t>(palette_->NearestIndex(state_.colors[i]));
        // Has to change together with the indexes, since PigState::Apply finds the palette by this
        // checksum.
        StoreU32(&native[10], PaletteChecksum(*palette_));
    }

 private:
    PigState state_;
    std::optional<Palette> palette_;
};

bool SwapFields(uint16_t opcode, ByteSwapper record, IndexMaps& maps) {
    const PigHead head = PigHeadOf(opcode);
    auto whileNative = [&] {
        maps.Note({opcode, record.bytes()});
        if (opcode == kPigPaletteIndexMap) maps.Remake(record.bytes());
    };
    // Note and Remake load counts in native order, so towards the file they must run before the
    // layout turns those fields, and from the file after it.
    if (record.direction() == SwapDirection::kToFile) whileNative();
    for (auto [owner, layout] : kLayouts) {
        // Starts behind the opcode and length because SwapPigStream has turned them already; a
        // second turn would undo the first.
        if (owner == opcode) record.Struct(head.tellsLength ? 6 : 2, layout);
    }
    if (record.direction() == SwapDirection::kToNative) whileNative();

    if (opcode == kPigDibRef) {
        SwapBitmapHeader(record, kRefHitMaskDistanceAt, true);
    } else if (opcode == kPigDibInline) {
        SwapBitmapHeader(record, kInlineMaskDistanceAt, true);
        SwapBitmapHeader(record, kInlineImageDistanceAt, false);
    } else if (opcode == kPigPolygon) {
        // Turns the points actually held: a count of 9 in a record of 24 bytes turns (24 - 16) / 4
        // = 2. Reversing four bytes at once also exchanges x and y.
        record.Longs(head.size, std::min<size_t>(record.Short(14), (record.size() - head.size) / 4));
    } else if (auto converter = bodyConverters.find(opcode); converter != bodyConverters.end()) {
        ByteSwapper body(record.bytes().subspan(head.size), record.direction());
        converter->second(body);
        return body.ok();
    }
    return record.ok();
}

}  // namespace

void SwapPigStream(ByteSwapper& stream) {
    // Reads count and length without converting them. The header is also the loop's first record
    // and is turned there.
    ByteReader header(stream.bytes(),
                      stream.direction() == SwapDirection::kToNative ? ByteOrder::kBig : ByteOrder::kLittle);
    header.Seek(kPigCountAt);
    const int32_t count = header.I32();
    const size_t length = std::min(static_cast<size_t>(std::max(header.I32(), 0)), stream.size());
    if (stream.size() < kPigHeaderSize) return stream.Fail();

    IndexMaps maps;
    size_t at = 0;
    for (int32_t done = 0; done < count; ++done) {
        const uint16_t opcode = stream.Short(at);
        const PigHead head = PigHeadOf(opcode);
        // `at` never passes `length`, because each size is held to what is left, so the unsigned
        // subtraction cannot wrap.
        const size_t size = head.tellsLength ? stream.Long(at + 2) : head.size;
        if (!stream.ok() || size < head.size || size > length - at ||
            !SwapFields(opcode, {stream.bytes().subspan(at, size), stream.direction()}, maps)) {
            return stream.Fail();
        }
        at += size;
    }
}

void StartPictureConversion() {
    SetPictureItemConverter(kPigOle, SwapOleObjectRecord);
    SetSwapConverter(SwapPart::kPicture, [](uint16_t, ByteSwapper& stream) { SwapPigStream(stream); });
}

void SetPictureItemConverter(PigOpcode opcode, void (*convert)(ByteSwapper& body)) {
    bodyConverters[opcode] = convert;
}

}  // namespace player
