/*
 * Turns script values into cells of 16 bytes and back. A piece's first values pass through
 * DecodeInitialValue; the values of a run are written by ValueWriter and read by ValueReader.
 * Numbers and short texts lie in the cell itself, while long texts, symbols and objects are named
 * there by number. WriteObjects has to follow the last outside call of Write, since it stores the
 * objects that cells have named, and it may add symbols and text records of its own. When reading,
 * the constructor makes all objects first, and Read then finds them by number.
 */
#include "player/script/variables/value_codec.h"

#include "player/core/char_map.h"
#include "player/script/language/compiler.h"
#include "player/script/values/list_object.h"
#include "player/store/records/record_store.h"

namespace player {

namespace {

// These two occur in a piece's first values. Write uses neither: it stores a list as an object and
// a symbol by its number in the dictionary.
constexpr uint8_t kListAsText = 19;
constexpr uint8_t kSymbolAsText = 20;

enum Storage : uint8_t { kInline = 0, kPieceRecord = 2, kLearnerRecord = 3 };
// The text begins at byte 8 of 16, which leaves room for 7 characters and an ending zero.
constexpr size_t kInlineLimit = 7;
constexpr uint8_t kForeignCharacters = 2;

// The part of an object's header that its size field counts: 1 byte of kind and three numbers of 4
// bytes. The size field itself is not included.
constexpr size_t kObjectHeader = 13;

// Without a zero the whole span is the text, so a full field needs no ending.
std::string UpToZero(std::span<const uint8_t> bytes) {
    std::string text(bytes.begin(), bytes.end());
    return text.substr(0, text.find('\0'));
}

// The number or short text that a cell holds by itself.
ScriptValue ReadPlain(StoredCell cell) {
    ByteReader payload(cell.subspan(2));
    switch (static_cast<ValueType>(cell[1])) {
        case ValueType::kInteger: return payload.I32();
        case ValueType::kReal: return payload.F64();
        case ValueType::kString: {
            // The length counts the ending zero, so an empty text has length 1, and 0 is left to
            // mean the cleared value.
            if (cell[2] != kInline || LoadU32(&cell[4]) == 0) return {};
            // The eight bytes may hold no zero at all; the limit then cuts the text to 7
            // characters.
            return UpToZero(cell.subspan(8)).substr(0, kInlineLimit);
        }
        default: return {};
    }
}

std::string LoadPieceText(uint16_t slot, StoredCell cell) {
    // Bytes 8 and 9 hold the record's number within the piece or library file; the slot completes
    // it. A record that cannot be loaded gives an empty text.
    RecordPtr record = LoadRecord(MakeId(slot, LoadU16(&cell[8])));
    return record ? UpToZero(record->bytes) : std::string();
}

}  // namespace

ScriptValue DecodeInitialValue(uint16_t slot, NodeId icon, StoredCell cell) {
    uint8_t type = cell[1];
    bool isText =
        type == static_cast<uint8_t>(ValueType::kString) || type == kListAsText || type == kSymbolAsText;
    if (!isText) return ReadPlain(cell);
    // Texts, lists and symbols share this storage. The learner's records play no part in a piece's
    // first values, so their storage number gives an empty text here.
    std::string text = cell[2] == kPieceRecord ? LoadPieceText(slot, cell)
                       : cell[2] == kInline    ? UpToZero(cell.subspan(8))
                                               : std::string();
    // This has to come before the list is worked out or the symbol is made, since both are built
    // from the converted characters.
    if (cell[3] == kForeignCharacters && GetCharMap().MapsStringValues()) {
        GetCharMap().MapCharactersInPlace(text, kPlatformMac, kPlatformWin);
    }
    // The separators are fixed and not taken from the machine's settings, so a stored list reads
    // the same everywhere.
    if (type == kListAsText) return EvalConstantText(icon, text, ConstantReferences::kNone, {'.', ','}).value;
    ScriptValue value = text;
    if (type == kSymbolAsText) ValueConvert(value, ValueType::kSymbol);
    return value;
}

// --- Writing ---

uint32_t ValueWriter::NumberOf(const ScriptObject& object) {
    // Objects are told apart by address, not by content: the first gets 1, the next 2, and the
    // first again 1. Holding them also keeps an address from passing to a new object, which would
    // then be taken for the old one.
    auto [found, isNew] = numbers_.try_emplace(&object, static_cast<uint32_t>(objects_.size()) + 1);
    if (isNew) objects_.emplace_back(const_cast<ScriptObject*>(&object));  // keeps it until all is written
    return found->second;
}

void ValueWriter::Write(ByteWriter& cells, const ScriptValue& value) {
    size_t start = cells.size();
    cells.U8(0);
    cells.U8(static_cast<uint8_t>(value.type()));
    switch (value.type()) {
        case ValueType::kInteger: cells.I32(value.integer()); break;
        case ValueType::kReal: cells.F64(value.real()); break;
        case ValueType::kSymbol: cells.U32(symbols_.Intern(SymbolToString(value.symbol()))); break;
        case ValueType::kString: {
            std::string_view text = value.text();
            bool isShort = text.size() <= kInlineLimit;
            cells.U8(isShort ? kInline : kLearnerRecord);
            cells.U8(0);
            // "abc" is stored with length 4 and an empty text with 1; only the cleared value gets
            // 0, by which ReadPlain tells it from an empty text.
            cells.U32(value.IsCleared() ? 0 : static_cast<uint32_t>(text.size()) + 1);
            if (isShort) {
                cells.Text(text);
            } else {
                cells.U16(storeText_(text));
            }
            break;
        }
        case ValueType::kReference: break;  // never stored
        default: cells.U32(NumberOf(*value.object()));
    }
    // Fills up to 16 bytes whatever was written. The longest case is a text of 7 characters, 15
    // bytes in all, so at least one zero ends it.
    cells.Zeros(kCellSize - (cells.size() - start));
}

Bytes ValueWriter::WriteObjects() {
    ByteWriter all;
    for (size_t i = 0; i < objects_.size(); ++i) {  // grows while nested objects are met
        // This refers to the object itself and not to the vector's entry, so it stays good when
        // Write adds objects and the vector moves.
        const ScriptObject& object = *objects_[i].object();
        ByteWriter elements;
        ScriptValue element;
        bool hasCells = object.kind() != ValueType::kRect && object.kind() != ValueType::kPoint;
        for (int32_t at = 1; at <= object.ElementCount(); ++at) {
            (void)object.GetAt(at, element);
            if (hasCells) {
                Write(elements, element);
            } else {
                elements.I32(element.integer());
            }
        }
        // Taken before the values are added, so it covers the names alone. A property list of 3
        // pairs has 48 here, 96 bytes of elements, and 109 in its size field.
        size_t size = elements.size();
        if (object.IsPropertyKind()) {
            for (const ScriptValue& value : static_cast<const PropListObject&>(object).values())
                Write(elements, value);
        }
        all.U32(static_cast<uint32_t>(kObjectHeader + elements.size()));
        all.U8(static_cast<uint8_t>(object.kind()));
        all.U32(0);  // records of holders, which this player does not need
        all.U32(static_cast<uint32_t>(object.ElementCount()));
        all.U32(static_cast<uint32_t>(size));
        all.Raw(elements.bytes());
    }
    return all.Take();
}

// --- Reading ---

ValueReader::ValueReader(const SymbolDict& symbols, LoadText loadText, std::span<const uint8_t> objects)
    : symbols_(symbols), loadText_(std::move(loadText)) {
    // All objects exist before any is filled, since they name each other.
    std::vector<std::span<const uint8_t>> contents;
    ByteReader reader(objects);
    while (reader.left() != 0) {
        ByteReader object(reader.Span(reader.U32()));
        uint8_t kind = object.U8();
        uint32_t holders = object.U32();
        uint32_t count = object.U32();
        uint32_t size = object.U32();
        object.Skip(holders);
        // A block that ends too early stops the reading. Objects before that point keep their
        // numbers; cells that name later ones read as cleared.
        if (!reader.ok() || !object.ok()) break;
        bool isCoordinates =
            kind == static_cast<uint8_t>(ValueType::kRect) || kind == static_cast<uint8_t>(ValueType::kPoint);
        // Worked out in 64 bits, since a damaged count could wrap in 32: 268435456 cells of 16
        // bytes would come out as 0.
        uint64_t expected = uint64_t{count} * (isCoordinates ? sizeof(uint32_t) : kCellSize);
        size_t parts = kind >= static_cast<uint8_t>(ValueType::kPropertyList) ? 2 : 1;
        bool fits = count <= kElementLimit && size == expected && object.left() == size * parts;
        // Made even when its sizes do not fit, only without contents. Leaving it out would shift
        // the numbers of all later objects.
        objects_.push_back(NewObjectValue(static_cast<ValueType>(kind)));
        contents.push_back(fits ? object.Span(object.left()) : std::span<const uint8_t>());
    }
    for (size_t i = 0; i < objects_.size(); ++i) Fill(objects_[i], contents[i]);
}

void ValueReader::Fill(ScriptValue& value, std::span<const uint8_t> elements) const {
    ScriptObject* object = value.object();
    if (object == nullptr || elements.empty()) return;
    ByteReader reader(elements);
    auto readCell = [&] { return Read(reader.Span(kCellSize).first<kCellSize>()); };
    if (object->IsPropertyKind()) {
        std::vector<ScriptValue> names;
        // All names come before all values: 96 bytes are 6 cells, thus 3 names and then 3 values,
        // paired in the same order.
        for (size_t i = elements.size() / kCellSize / 2; i > 0; --i) names.push_back(readCell());
        for (const ScriptValue& name : names)
            (void)static_cast<PropListObject*>(object)->AppendPair(name, readCell());
        if (value.type() == ValueType::kEvent) {
            ScriptValue sender = SymbolId(kEventSenderProperty), number;
            // Asking first makes sure that an event without a sender does not gain one.
            if (ObjectGetProperty(*object, sender, number) == ErrorCode::kOk)
                (void)ObjectPutProperty(*object, sender, 0);
        }
    } else if (value.type() == ValueType::kLinearList) {
        while (reader.left() != 0) (void)object->Append(readCell());
    } else {
        for (int32_t at = 1; reader.left() != 0; ++at) (void)object->SetAt(at, reader.I32());
    }
}

ScriptValue ValueReader::Read(StoredCell cell) const {
    ValueType type = static_cast<ValueType>(cell[1]);
    uint32_t number = LoadU32(&cell[2]);
    if (type == ValueType::kSymbol) return SymbolId(symbols_.GetName(number));
    if (type == ValueType::kString && cell[2] == kLearnerRecord) return loadText_(LoadU16(&cell[8]));
    if (!IsObjectType(type)) return ReadPlain(cell);
    // Number 0 wraps to the largest 32-bit number and so fails the comparison with the size. The
    // type has to match too, so a cell cannot pass off one kind of object as another.
    bool exists = number - 1 < objects_.size() && objects_[number - 1].type() == type;
    return exists ? objects_[number - 1] : ScriptValue();
}

}  // namespace player
