// Values in files. A stored value is a cell of 16 bytes:
//
//     0  u8 0
//     1  u8 type; also 19, a list kept as its text, and 20, a symbol kept as its name
//     2  i32 integer, f64 real, u32 symbol, or u32 number of an object
//     2  of a text: u8 storage, u8 character set (2: as the authoring platform wrote it), i32 length with the
//        ending zero; then, at 8, the text itself (storage 0, up to 7 characters) or the number of a record with
//        the text (2 in the piece, 3 in the learner's records)
//
// Cells come from outside: whatever is not of this kind reads as the cleared value.
#pragma once

#include <functional>
#include <map>
#include <span>
#include <vector>

#include "player/core/bytes.h"
#include "player/script/values/symbols.h"
#include "player/script/values/value.h"
#include "player/store/records/record_id.h"

namespace player {

constexpr size_t kCellSize = 16;
using StoredCell = std::span<const uint8_t, kCellSize>;

// The value that a variable of a piece starts with. Lists kept as text are worked out for the icon; they may name
// no variable and call no function.
ScriptValue DecodeInitialValue(uint16_t slot, NodeId icon, StoredCell cell);

// Of an event: the number under which its sender is held. It does not outlast the session, and is restored as 0.
constexpr std::string_view kEventSenderProperty = "__Sender";

// --- The values of a run, which a learner's records file keeps ---
//
// Objects are written once each, however many values share them, and numbered from 1 as cells name them. Symbols go
// by the numbers of a dictionary that is saved with them.

class ValueWriter {
 public:
    using StoreText = std::function<uint16_t(std::string_view text)>;  // a record's number; 0 when it fails
    ValueWriter(SymbolDict& symbols, StoreText storeText)
        : symbols_(symbols), storeText_(std::move(storeText)) {}

    void Write(ByteWriter& cells, const ScriptValue& value);

    // All objects that cells have named so far, and those inside them. For each one
    //     u32 size of what follows, u8 kind, u32 0, u32 element count, u32 size of the elements,
    //     the elements: u32 coordinates, or cells; of property lists the names, then the values
    Bytes WriteObjects();

 private:
    uint32_t NumberOf(const ScriptObject& object);

    SymbolDict& symbols_;
    StoreText storeText_;
    std::map<const ScriptObject*, uint32_t> numbers_;
    std::vector<ScriptValue> objects_;  // by number
};

class ValueReader {
 public:
    using LoadText = std::function<std::string(uint16_t record)>;
    // Makes the objects. Damaged ones stay empty.
    ValueReader(const SymbolDict& symbols, LoadText loadText, std::span<const uint8_t> objects);

    ScriptValue Read(StoredCell cell) const;

 private:
    void Fill(ScriptValue& object, std::span<const uint8_t> elements) const;

    const SymbolDict& symbols_;
    LoadText loadText_;
    std::vector<ScriptValue> objects_;
};

}  // namespace player
