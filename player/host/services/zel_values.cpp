#include "player/host/services/zel_values.h"

#include <cstdlib>
#include <memory>
#include <unordered_map>
#include <utility>

#include "player/core/format.h"
#include "player/script/values/number_format.h"
#include "player/script/values/script_object.h"
#include "player/script/values/symbols.h"

namespace player {
namespace {

struct FreeBlock {
    void operator()(void* block) const { std::free(block); }
};
struct OwnedBlock {
    int32_t cellType;
    std::unique_ptr<void, FreeBlock> block;
};
std::unordered_map<intptr_t, OwnedBlock> owned;  // by the data of the one cell

// A cell without a block is an empty text, or 0.
bool HasItsBlock(const ZelMMValue& cell) {
    if (cell.data == 0) return true;
    const auto found = owned.find(cell.data);
    return found != owned.end() && found->second.cellType == cell.type;
}

struct LentObject {
    ScriptValue value;
    size_t cells = 0;
};
std::unordered_map<intptr_t, LentObject> lent;  // by the data of its cells

bool OwnsBlock(const ZelMMValue& cell) {
    return cell.type == ZelMMValue::kFloat || cell.type == ZelMMValue::kString;
}

bool IsObjectCell(const ZelMMValue& cell) {
    return cell.type >= ZelMMValue::kPoint && cell.type <= ZelMMValue::kPropertyList;
}

ZelMMValue::Type CellTypeOfObject(ValueType type) {
    switch (type) {
        case ValueType::kRect: return ZelMMValue::kRect;
        case ValueType::kPoint: return ZelMMValue::kPoint;
        case ValueType::kLinearList: return ZelMMValue::kLinearList;
        default: return ZelMMValue::kPropertyList;  // events too
    }
}

LentObject* FindLent(const ZelMMValue& cell) {
    const auto found = lent.find(cell.data);
    return found != lent.end() && CellTypeOfObject(found->second.value.type()) == cell.type ? &found->second
                                                                                            : nullptr;
}

double RealOf(const ZelMMValue& cell) {
    return cell.data != 0 && HasItsBlock(cell) ? *reinterpret_cast<const double*>(cell.data) : 0;
}

void Own(int32_t type, void* block, ZelMMValue& cell) {
    cell = {type, reinterpret_cast<intptr_t>(block)};
    if (block != nullptr) owned.insert_or_assign(cell.data, OwnedBlock{type, {block, {}}});
}

ZelError FromReal(double number, ZelMMValue& cell) {
    auto* const block = static_cast<double*>(std::malloc(sizeof(double)));
    cell = {};
    if (block == nullptr) return ZelError::kNoMemory;
    *block = number;
    Own(ZelMMValue::kFloat, block, cell);
    return ZelError::kOk;
}

std::string ZelValueFormat(const ZelMMValue& cell) {
    ScriptValue value;
    if (cell.type == ZelMMValue::kNone || ZelValueToVar(cell, value) != ZelError::kOk)
        return FormatString("<%ld, %lx>", cell.type, cell.data);
    switch (value.type()) {
        case ValueType::kInteger: return std::to_string(value.integer());
        case ValueType::kReal: return FormatNumber(value.real(), kRealFormat);
        case ValueType::kString: return FormatString("\"%s\"", value.text());
        case ValueType::kSymbol: return FormatString("#%s", SymbolToString(value.symbol()));
        default: return ObjectValueToText(value);
    }
}

}  // namespace

ZelError ZelValueToVar(const ZelMMValue& cell, ScriptValue& value) {
    if (OwnsBlock(cell) && !HasItsBlock(cell)) {
        value = "";
        return ZelError::kBadArgument;
    }
    switch (cell.type) {
        case ZelMMValue::kNone: value = ""; break;
        case ZelMMValue::kInteger: value.SetInteger(static_cast<int32_t>(cell.data)); break;
        case ZelMMValue::kFloat: value.SetReal(RealOf(cell)); break;
        case ZelMMValue::kString: value = ZelValueText(cell); break;
        case ZelMMValue::kSymbol: value = Symbol{static_cast<uint32_t>(cell.data)}; break;
        default:
            value = ZelValueObject(cell);
            if (value.IsObject()) break;
            value = "";
            return ZelError::kBadArgument;
    }
    return ZelError::kOk;
}

ZelError ZelValueFromVar(const ScriptValue& value, ZelMMValue& cell) {
    cell = {};
    switch (value.type()) {
        case ValueType::kString: return ZelValueFromText(value.text(), cell);
        case ValueType::kReal: return FromReal(value.real(), cell);
        case ValueType::kInteger: cell = {ZelMMValue::kInteger, value.integer()}; break;
        case ValueType::kSymbol: cell = {ZelMMValue::kSymbol, value.symbol().id}; break;
        default:
            if (!value.IsObject()) return ZelError::kBadArgument;
            cell = {CellTypeOfObject(value.type()), reinterpret_cast<intptr_t>(value.object())};
            ++lent.try_emplace(cell.data, LentObject{value}).first->second.cells;
    }
    return ZelError::kOk;
}

ScriptValue ZelValueTake(ZelMMValue& cell) {
    ScriptValue value;
    (void)ZelValueToVar(cell, value);
    ZelValueClear(cell);
    return value;
}

void ZelValueClear(ZelMMValue& cell) {
    const ZelMMValue old = std::exchange(cell, {});
    if (OwnsBlock(old)) {
        if (HasItsBlock(old)) owned.erase(old.data);
    } else if (LentObject* const object = IsObjectCell(old) ? FindLent(old) : nullptr) {
        if (--object->cells == 0) lent.erase(old.data);
    }
}

ZelError ZelValueDuplicate(ZelMMValue& cell) {
    if (OwnsBlock(cell) && !HasItsBlock(cell)) return ZelError::kBadArgument;
    if (cell.type == ZelMMValue::kFloat) return FromReal(RealOf(cell), cell);
    if (cell.type == ZelMMValue::kString && cell.data != 0) return ZelValueFromText(ZelValueText(cell), cell);
    if (!IsObjectCell(cell)) return ZelError::kOk;
    LentObject* const object = FindLent(cell);
    if (object == nullptr) return ZelError::kBadArgument;
    ++object->cells;
    return ZelError::kOk;
}

ZelValueType ZelValueGetType(const ZelMMValue& cell) {
    using enum ZelValueType;
    constexpr ZelValueType kTypes[] = {kNone,  kInteger, kFloat,      kString,      kSymbol,
                                       kPoint, kRect,    kLinearList, kPropertyList};
    return static_cast<uint32_t>(cell.type) < std::size(kTypes) ? kTypes[cell.type] : kNone;
}

ZelError ZelValueFromText(std::string_view text, ZelMMValue& cell) {
    char* const block = static_cast<char*>(std::malloc(text.size() + 1));
    cell = {};
    if (block == nullptr) return ZelError::kNoMemory;
    block[text.copy(block, text.size())] = '\0';
    Own(ZelMMValue::kString, block, cell);
    return ZelError::kOk;
}

void ZelValueTakeText(void* block, ZelMMValue& cell) { Own(ZelMMValue::kString, block, cell); }

bool ZelValueIsText(const ZelMMValue& cell) { return cell.type == ZelMMValue::kString && HasItsBlock(cell); }

std::string_view ZelValueText(const ZelMMValue& cell) {
    return cell.data != 0 && ZelValueIsText(cell) ? reinterpret_cast<const char*>(cell.data) : "";
}

ScriptValue ZelValueObject(const ZelMMValue& cell) {
    const LentObject* const object = FindLent(cell);
    return object == nullptr ? ScriptValue() : object->value;
}

void StartZelValues() {
    SetFormatValueWriter([](const void* cell, size_t room) {
        return ZelValueFormat(*static_cast<const ZelMMValue*>(cell)).substr(0, room);
    });
}

void StopZelValues() {
    lent.clear();
    owned.clear();
}

}  // namespace player
