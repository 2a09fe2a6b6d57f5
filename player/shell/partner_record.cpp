/*
 * Turns script values into one block of bytes for the partner and back. A record is a head of 20
 * bytes, a slot of 16 for each value, then the texts, each ended by a zero, which the slots reach
 * by offsets from the start of the record. Encoding fills slots and texts side by side and joins
 * them at the end; decoding checks the head and the slot count before it reads a slot.
 */
#include "player/shell/partner_record.h"

#include <algorithm>

#include "outside/partner.h"
#include "player/core/intl.h"
#include "player/script/language/compiler.h"
#include "player/script/values/script_object.h"
#include "player/script/values/symbols.h"

namespace player {

namespace {

constexpr size_t kHeadSize = sizeof(Q6CallHead), kSlotSize = sizeof(Q6Slot), kLargestRecord = 0xFFFF;
// The fields are written one by one, so their sum must fit the structure: 2 + 4 + 2 + 3 * 4 = 20.
static_assert(kHeadSize == 20 && kSlotSize == 16);

// `textsAt` is where the texts will begin in the record.
bool EncodeSlot(const ScriptValue& value, ByteWriter& out, ByteWriter& texts, size_t textsAt) {
    auto text = [&](uint8_t type, std::string_view characters) {
        out.U8(type);
        out.U8(kQ6TextInRecord);
        out.U8(0);
        out.U32(static_cast<uint32_t>(characters.size() + 1));
        // With two values the texts begin at 20 + 2 * 16 = 52: "abc" lies at 52 and takes 4 bytes
        // with its zero, so the next starts at 56.
        out.U32(static_cast<uint32_t>(textsAt + texts.size()));
        texts.ZeroEnded(characters);
    };
    const size_t end = out.size() + kSlotSize;
    out.U8(0);
    if (value.IsInteger()) {
        out.U8(kQ6SlotInteger);
        out.I32(value.integer());
    } else if (value.IsReal()) {
        out.U8(kQ6SlotReal);
        out.F64(value.real());
    } else if (value.IsString()) {
        text(kQ6SlotText, value.text());
    } else if (value.type() == ValueType::kSymbol) {
        text(kQ6SlotSymbol, SymbolToString(value.symbol()));
    } else if (value.IsObject()) {
        text(kQ6SlotList, ObjectValueToText(value, {.escape = true, .separator = GetIntlSeparators().list}));
    } else {
        return false;
    }
    // An integer has used 6 of the 16 bytes, so 10 zeros follow and the next slot starts in its
    // place.
    out.Zeros(end - out.size());
    return true;
}

std::optional<std::string> DecodeText(ByteReader& slot, std::span<const uint8_t> record) {
    const uint8_t storage = slot.U8();
    if (storage == 0) return "";
    slot.Seek(offsetof(Q6Slot, as.text.offset));
    // 16 bits are enough for the records made here, which end at 0xFFFF bytes. The length is not
    // read: the text runs to the first zero, which must lie within the record.
    const size_t offset = slot.U16();
    if (storage != kQ6TextInRecord || offset >= record.size()) return std::nullopt;
    std::span<const uint8_t> rest = record.subspan(offset);
    auto end = std::ranges::find(rest, 0);
    return end == rest.end() ? std::nullopt : std::optional(std::string(rest.begin(), end));
}

platform::Result<ScriptValue, ScriptError> DecodeSlot(ByteReader slot, std::span<const uint8_t> record,
                                                      NodeId icon) {
    slot.Skip(1);
    const uint8_t type = slot.U8();
    if (type == kQ6SlotInteger || type == kQ6SlotLogical) return ScriptValue(slot.I32());
    if (type == kQ6SlotReal) return ScriptValue(slot.F64());
    std::optional<std::string> text = DecodeText(slot, record);
    if (text && type == kQ6SlotText) return ScriptValue(*text);
    if (text && type == kQ6SlotSymbol) return ScriptValue(SymbolId(*text));
    if (text && type == kQ6SlotList) {
        // A list travels as text and is evaluated as a constant. Two errors go back as they are;
        // other failures become kInternal.
        ConstantValue list = EvalConstantText(icon, *text, ConstantReferences::kShapes, {});
        if (list.value.IsObject()) return list.value;
        if (list.error == ScriptError::kUnknownFunction || list.error == ScriptError::kUnknownVariable)
            return list.error;
    }
    return ScriptError::kInternal;
}

}  // namespace

platform::Result<Bytes, ScriptError> EncodePartnerRecord(const PartnerRecordHead& head,
                                                         std::span<const ScriptValue> values) {
    // Without values there is still room for one slot, 36 bytes in all, which the zeros below
    // fill.
    const size_t textsAt = kHeadSize + kSlotSize * std::max<size_t>(values.size(), 1);
    ByteWriter out, texts;
    out.U16(head.functionOrStatus);
    out.U32(0);
    out.U16(static_cast<uint16_t>(values.size()));
    for (uint32_t part : head.token) out.U32(part);
    for (const ScriptValue& value : values) {
        if (!EncodeSlot(value, out, texts, textsAt)) return ScriptError::kBadParameter;
    }
    out.Zeros(textsAt - out.size());
    out.Raw(texts.bytes());
    // This also bounds the count: at most 4094 values fit, so its 16 bits suffice.
    if (out.size() > kLargestRecord) return ScriptError::kOutOfMemory;
    out.PatchU32(offsetof(Q6CallHead, size), static_cast<uint32_t>(out.size()));
    return out.Take();
}

std::optional<PartnerRecordHead> DecodePartnerHead(std::span<const uint8_t> record) {
    ByteReader in(record);
    PartnerRecordHead head;
    head.functionOrStatus = in.U16();
    in.U32();  // the size that counts is the message's
    head.slots = in.U16();
    for (uint32_t& part : head.token) part = in.U32();
    return in.ok() && in.left() >= head.slots * kSlotSize ? std::optional(head) : std::nullopt;
}

ScriptError DecodePartnerValues(std::span<const uint8_t> record, NodeId icon,
                                std::vector<ScriptValue>& values) {
    std::optional<PartnerRecordHead> head = DecodePartnerHead(record);
    if (!head) return ScriptError::kInternal;
    // Stops at the first slot that fails, with the earlier values already in `values`. Each slot
    // is given the whole record as well, because text offsets count from its start.
    for (size_t n = 0; n < head->slots; ++n) {
        auto value =
            DecodeSlot(ByteReader(record.subspan(kHeadSize + n * kSlotSize, kSlotSize)), record, icon);
        if (!value) return value.error();
        values.push_back(std::move(*value));
    }
    return ScriptError::kNone;
}

}  // namespace player
