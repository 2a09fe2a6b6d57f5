// The saved form of the variables store. A run's state names records of the learner's file in 32 bytes:
//
//      0  u16 places: { u32 owner, u16 variable, 16 bytes value, 10 bytes free } ...
//      2  u16, 4 u16  the dictionary of the symbols in all values
//      6  u16 plug-in handlers    8  u16 plug-in events
//     10  u16 objects in all values (value_codec.h)    12  u16 0
//     14  u16 run-time variables, a list of items: { u32 owners, name, 0 } by number
//     16  u16 texts typed, 18  u16 matched events, 20  u16 prerolls, 24  u16 tracked answers: by icon
//     22  u16 the script array, by index + 1
//     26  u16 the next run-time variable's number    28  u32 how many places
//
// Texts of 8 characters and more have a record each. The live values are not touched by a save.
#include <algorithm>

#include "player/core/item_list.h"
#include "player/script/language/variable_table.h"
#include "player/script/variables/value_codec.h"
#include "player/script/variables/variables_store.h"
#include "player/store/records/record_store.h"

namespace player {

namespace {

// Types of records, by which a damaged state is kept from taking those of others.
constexpr int16_t kPartType = 201;
constexpr int16_t kTextType = 202;

// A place is 4 bytes of owner, 2 of variable and 16 of value, which makes the 22 of kPlaceContent.
// Save fills the other 10 with zeros and Load skips them, so both have to agree on these sizes.
constexpr size_t kPlaceSize = 32;
constexpr size_t kPlaceContent = 22;
constexpr size_t kNextNumberAt = 26;
constexpr size_t kPlaceCountAt = 28;

// The state and the store keep bare 16-bit numbers; the learner's slot is put back here before a
// record is touched.
RecordId LearnerRecord(uint16_t number) { return MakeId(kLearnerSlot, number); }

// Writing a cell can add symbols, texts and objects to the writer, so cells have to be added
// before Save takes the objects and the dictionary.
bool AddCell(TaggedItemList& list, uint16_t item, const ScriptValue& value, ValueWriter& writer) {
    ByteWriter cell;
    writer.Write(cell, value);
    return ItemSet(list, item, cell.bytes(), true);
}

}  // namespace

// Values for single icons that have lists of their own: as texts, or as cells.
struct VariablesStore::IconList {
    uint16_t id;
    StateRecord record;
    bool isText;
};
// A row's position here is also its index in Save's array of lists. The id decides which values go
// to a list instead of the places.
const VariablesStore::IconList VariablesStore::kIconLists[] = {
    {VariableId("EntryText"), kEntryTexts, true},
    {VariableId("EventLastMatched"), kMatchedEvents, false},
    {VariableId("Preroll"), kPrerolls, false},
    {kTrackedAnswer, kTrackedAnswers, true},
};

// Makes the records that are still 0, so repeated calls cost nothing and a call after a failure
// goes on where the last one stopped. The reserved part keeps no record.
bool VariablesStore::MakeRecords() {
    for (int part = 0; part < kStateRecords; ++part) {
        if (part == kReserved || records_[part] != 0) continue;
        records_[part] = NumberOf(NewRecord(kLearnerSlot, kPartType));
        if (records_[part] == 0) return false;
    }
    return true;
}

ErrorCode VariablesStore::StartNew() { return MakeRecords() ? ErrorCode::kOk : RecordStoreLastError(); }

ErrorCode VariablesStore::StorePart(StateRecord part, Bytes bytes) {
    return StoreRecord(LearnerRecord(records_[part]), kPartType, std::move(bytes));
}

// A part without a record comes back as empty bytes, which the callers take as a part with nothing
// in it.
Bytes VariablesStore::LoadPart(StateRecord part) const {
    if (records_[part] == 0) return {};
    RecordPtr record = LoadRecord(LearnerRecord(records_[part]));
    return record ? record->bytes : Bytes();
}

// The values are first gathered into parts in memory, then each part is stored and its record
// number written to the state. Texts are the exception: their records are stored as the values are
// met.
ErrorCode VariablesStore::Save(std::span<uint8_t> state) {
    if (state.size() < kStateSize) return ErrorCode::kNothingToResolve;
    if (!MakeRecords()) return RecordStoreLastError();
    Bytes parts[kStateRecords];
    // The plug-ins are asked before the text records change hands, so a refusal here leaves
    // textRecords_ as it was. One without a save function gets an empty part.
    for (int i = 0; i < kPluginStates; ++i) {
        if (plugins_[i].save != nullptr && !plugins_[i].save(parts[kHandlers + i]))
            return ErrorCode::kMemoryFull;
    }

    // Records of earlier texts serve again.
    ErrorCode error = ErrorCode::kOk;
    std::vector<uint16_t> freeRecords = std::move(textRecords_);
    textRecords_.clear();
    // Gives the number of the record that holds the text, or 0 when none can be had. With 3
    // earlier records and 4 texts, three serve again and one is made. After an error numbers are
    // still handed out, but nothing more is stored.
    auto storeText = [&](std::string_view text) {
        if (freeRecords.empty()) {
            if (uint16_t made = NumberOf(NewRecord(kLearnerSlot, kTextType))) freeRecords.push_back(made);
        }
        if (freeRecords.empty()) {
            error = ErrorCode::kTooManyRecords;
            return uint16_t{0};
        }
        textRecords_.push_back(freeRecords.back());
        freeRecords.pop_back();
        ByteWriter bytes;
        bytes.ZeroEnded(text);
        if (error == ErrorCode::kOk)
            error = StoreRecord(LearnerRecord(textRecords_.back()), kTextType, bytes.Take());
        return textRecords_.back();
    };

    SymbolDict symbols;
    ValueWriter writer(symbols, storeText);
    TaggedItemList lists[std::size(kIconLists)];
    ByteWriter places;
    bool fits = true;
    for (const auto& [key, place] : places_) {
        // Items of a list are numbered by icon, so a value whose owner has number 0 goes to the
        // places even if its variable has a list.
        const IconList* list = std::ranges::find(kIconLists, key.id, &IconList::id);
        if (list == std::end(kIconLists) || NumberOf(key.owner) == 0) {
            places.U32(key.owner);
            places.U16(key.id);
            writer.Write(places, place.value);
            places.Zeros(kPlaceSize - kPlaceContent);
        } else if (list->isText) {
            // These texts go into the list itself, not through the writer, so even long ones take
            // no text record.
            fits &=
                ItemSetString(lists[list - kIconLists], NumberOf(key.owner), ValueText(place.value), true);
        } else {
            fits &= AddCell(lists[list - kIconLists], NumberOf(key.owner), place.value, writer);
        }
    }
    for (const IconList& list : kIconLists) parts[list.record] = lists[&list - kIconLists].bytes();
    parts[kPlaces] = places.Take();

    TaggedItemList array;
    // Items count from 1, so element 0 is item 1. Cleared elements are left out, and Load fills
    // the gaps when it resizes the array.
    for (size_t i = 0; i < scriptArray().size(); ++i) {
        if (scriptArray()[i].IsCleared()) continue;
        fits &= AddCell(array, static_cast<uint16_t>(i + 1), scriptArray()[i], writer);
    }
    parts[kArray] = array.bytes();

    TaggedItemList names;
    for (const auto& [id, name] : runtimeNames_) {
        ByteWriter item;
        item.U32(name.owners);
        item.ZeroEnded(name.name);
        fits &= ItemSet(names, id, item.bytes(), true);
    }
    parts[kRuntimeNames] = names.bytes();

    parts[kObjects] = writer.WriteObjects();  // may meet further symbols and texts
    // Detaching has to follow the last write of a value, or cells could name symbols that the
    // stored dictionary lacks.
    SymbolDict::Stored dictionary = symbols.Detach();
    parts[kSymbols] = std::move(dictionary.image);
    parts[kSymbolNames] = std::move(dictionary.names);
    if (!fits && error == ErrorCode::kOk) error = ErrorCode::kMemoryFull;

    // Counted before the loop below moves the bytes away: 5 places make 160 bytes, and 160 / 32
    // gives 5.
    size_t placeCount = parts[kPlaces].size() / kPlaceSize;
    // Part p has its number at offset 2 * p, so the order of StateRecord is the layout of the
    // state: the array at offset 22 is part 11. The first error ends the loop.
    for (int part = 0; part < kStateRecords && error == ErrorCode::kOk; ++part) {
        if (part != kReserved) error = StorePart(static_cast<StateRecord>(part), std::move(parts[part]));
        StoreU16(&state[static_cast<size_t>(part) * 2], records_[part]);
    }
    // The names are sorted by id, so the last one has the highest number and the next is one more.
    // Load does not read this field.
    StoreU16(&state[kNextNumberAt], runtimeNames_.empty()
                                        ? kFirstRuntimeVariable
                                        : static_cast<uint16_t>(runtimeNames_.rbegin()->first + 1));
    StoreU32(&state[kPlaceCountAt], static_cast<uint32_t>(placeCount));
    // Records that no text took this time: if 5 were in use and 3 are needed now, 2 are deleted.
    for (uint16_t record : freeRecords) (void)DeleteRecord(LearnerRecord(record));
    return error;
}

// The old values are gone even if loading fails, and a failed load is released again, so the store
// ends up either loaded or empty. The size has to match exactly, whereas Save accepts a larger
// buffer.
ErrorCode VariablesStore::Restore(std::span<const uint8_t> state) {
    Release();
    ErrorCode error = state.size() == kStateSize ? Load(state) : ErrorCode::kWrongSize;
    if (error != ErrorCode::kOk) Release();
    return error;
}

// Which records the state names. Those of another type are not ours.
ErrorCode VariablesStore::TakeRecords(std::span<const uint8_t> state) {
    std::vector<uint16_t> taken;
    for (size_t part = 0; part < kStateRecords; ++part) {
        uint16_t number = LoadU16(&state[part * 2]);
        if (number == 0 || GetRecordType(LearnerRecord(number)) != kPartType) continue;
        if (std::ranges::find(taken, number) != taken.end()) return ErrorCode::kWrongSize;
        taken.push_back(number);
        records_[part] = number;
    }
    return records_[kPlaces] != 0 ? ErrorCode::kOk : ErrorCode::kWrongSize;
}

ErrorCode VariablesStore::Load(std::span<const uint8_t> state) {
    if (ErrorCode error = TakeRecords(state); error != ErrorCode::kOk) return error;
    Bytes places = LoadPart(kPlaces);
    uint64_t placeCount = LoadU32(&state[kPlaceCountAt]);
    // The count is widened to 64 bits because the product can pass 32: 0x08000000 places times 32
    // would wrap to 0 and pass this test.
    if (placeCount * kPlaceSize > places.size()) return ErrorCode::kWrongSize;

    SymbolDict symbols;
    SymbolDict::Stored dictionary{LoadPart(kSymbols), LoadPart(kSymbolNames)};
    if (!dictionary.image.empty() && !symbols.Attach(std::move(dictionary))) return ErrorCode::kWrongSize;
    // Each record read here joins textRecords_, so the next save can use it again or delete it. A
    // record that is missing or of another type gives an empty text and is not taken over.
    auto loadText = [this](uint16_t number) {
        RecordPtr record = LoadRecord(LearnerRecord(number));
        if (!record || GetRecordType(LearnerRecord(number)) != kTextType) return std::string();
        textRecords_.push_back(number);
        return ByteReader(record->bytes).ZeroEnded();
    };
    Bytes objects = LoadPart(kObjects);
    ValueReader reader(symbols, loadText, objects);
    // A cell of the wrong size reads as a cleared value instead of failing the load.
    auto readCell = [&reader](std::span<const uint8_t> cell) {
        return cell.size() == kCellSize ? reader.Read(cell.first<kCellSize>()) : ScriptValue();
    };

    // The names have to be in before the places, which look them up and count their owners.
    ItemListForEach(TaggedItemList(LoadPart(kRuntimeNames)),
                    [this](uint16_t id, std::span<const uint8_t> data) {
                        ByteReader item(data);
                        item.Skip(sizeof(uint32_t));  // owners, which are counted anew
                        std::string name = item.ZeroEnded();
                        if (ClassifyVariableId(id) == VariableClass::kRuntime && !name.empty())
                            runtimeNames_[id].name = std::move(name);
                        return true;
                    });

    ByteReader entries(places);
    for (; placeCount > 0; --placeCount) {
        Key key;
        key.owner = entries.U32();
        key.id = entries.U16();
        // The whole 32 bytes are consumed before any test, so that a skipped place does not shift
        // those after it.
        ScriptValue value = readCell(entries.Span(kCellSize));
        entries.Skip(kPlaceSize - kPlaceContent);
        VariableClass kind = ClassifyVariableId(key.id);
        if (kind == VariableClass::kNone || !IsSlot(SlotOf(key.owner))) continue;
        if (kind == VariableClass::kRuntime) {
            // A run-time variable without a stored name is dropped; otherwise each place kept adds
            // one owner.
            auto name = runtimeNames_.find(key.id);
            if (name == runtimeNames_.end()) continue;
            ++name->second.owners;
        }
        // Only system variables may stay cleared; for the others a cleared value becomes the
        // number 0.
        if (value.IsCleared() && kind != VariableClass::kSystem) value = 0;
        places_[key].value = std::move(value);
    }
    // Names that no place used are forgotten here, so they are not written by the next save.
    std::erase_if(runtimeNames_, [](const auto& each) { return each.second.owners == 0; });

    for (const IconList& list : kIconLists) {
        ItemListForEach(TaggedItemList(LoadPart(list.record)),
                        [&](uint16_t icon, std::span<const uint8_t> data) {
                            // The list holds just the icon's number; the slot of the piece is
                            // added to make the full key again.
                            places_[{MakeId(kPieceSlot, icon), list.id}].value =
                                list.isText ? ScriptValue(ByteReader(data).ZeroEnded()) : readCell(data);
                            return true;
                        });
    }
    ItemListForEach(TaggedItemList(LoadPart(kArray)), [&](uint16_t item, std::span<const uint8_t> data) {
        // Items beyond the limit are passed over, and returning true lets the walk go on. An item
        // 3 met by an array of one element resizes it to 3 and fills element 2.
        if (item > kScriptArraySize) return true;
        if (scriptArray().size() < item) scriptArray().resize(item);
        scriptArray()[item - 1u] = readCell(data);
        return true;
    });
    // Damaged values may share a text; the next save gives each its own record.
    std::ranges::sort(textRecords_);
    // Sorting comes first because unique drops equal neighbours only: 7, 5, 7 becomes 5, 7, 7 and
    // then 5, 7.
    textRecords_.erase(std::unique(textRecords_.begin(), textRecords_.end()), textRecords_.end());
    // Plug-ins come last, when the variables and the array are already in place. One whose part
    // has no record is still called, with empty bytes.
    for (int i = 0; i < kPluginStates; ++i) {
        if (plugins_[i].restore != nullptr)
            plugins_[i].restore(LoadPart(static_cast<StateRecord>(kHandlers + i)));
    }
    return ErrorCode::kOk;
}

// Forgets the record numbers without deleting the records, so a state saved earlier can still name
// them.
void VariablesStore::Release() {
    RunChanged();
    ForgetValues();
    ChangedVariables::Take();
    context_ = 0;
    std::ranges::fill(records_, uint16_t{0});
    textRecords_.clear();
}

// Deletes the records as well. This has to come before Release, which clears the numbers they are
// found by.
void VariablesStore::Reset() {
    for (uint16_t record : records_) {
        if (record != 0) (void)DeleteRecord(LearnerRecord(record));
    }
    for (uint16_t record : textRecords_) (void)DeleteRecord(LearnerRecord(record));
    Release();
}

}  // namespace player
