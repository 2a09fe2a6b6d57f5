// The interfaces by which plug-ins make, read and release values and work on lists (zel/values.h). They only
// bring zel_values.h and modlet_lists.h into the order of the contract.
#pragma once

#include "player/host/services/modlet_lists.h"
#include "player/host/services/player_services.h"
#include "player/host/services/zel_values.h"
#include "zel/implement.h"

namespace player {

// --- The operations that take more than a line ---
ZelError HostSymbolFromString(const char* name, int32_t& symbol);
ZelError HostSymbolGetString(int32_t symbol, char* buffer, int32_t size);
ZelError HostValueGetInteger(const ZelMMValue& value, int32_t& number);
ZelError HostValueGetFloat(const ZelMMValue& value, double& number);
ZelError HostValueGetString(const ZelMMValue& value, char* buffer, int32_t maxLength);
ZelError HostValueGetPoint(const ZelMMValue& value, ZelPoint& point);
ZelError HostValueGetRect(const ZelMMValue& value, ZelRect& rect);
ZelError HostPointToValue(const ZelPoint& point, ZelMMValue& value);
ZelError HostRectToValue(const ZelRect& rect, ZelMMValue& value);
ZelError HostHandleToValue(MemoryHandles& handles, int32_t handle, ZelMMValue& value);
ZelError HostConvertValue(const ZelMMValue& value, ZelValueType type, int32_t flags, ZelMMValue& out);

// For both interfaces that have ZelValueOperations.
template <typename Base>
class ValueOperations : public Base {
 public:
    using Base::Base;

    ZelError SymbolFromString(const char* name, int32_t* symbol) final {
        return HostSymbolFromString(name, *symbol);
    }
    ZelError SymbolGetString(int32_t symbol, char* buffer, int32_t size) final {
        return HostSymbolGetString(symbol, buffer, size);
    }
    ZelError ValueGetType(const ZelMMValue* value, ZelValueType* type) final {
        *type = ZelValueGetType(*value);
        return ZelError::kOk;
    }
    ZelError ValueDuplicate(ZelMMValue* value) final { return ZelValueDuplicate(*value); }
    ZelError ValueRelease(ZelMMValue* value) final {
        ZelValueClear(*value);
        return ZelError::kOk;
    }

    ZelError ValueGetInteger(const ZelMMValue* value, int32_t* number) final {
        return HostValueGetInteger(*value, *number);
    }
    ZelError ValueGetSymbol(const ZelMMValue* value, int32_t* symbol) final {
        const bool isSymbol = value->type == ZelMMValue::kSymbol;
        *symbol = isSymbol ? static_cast<int32_t>(value->data) : 0;
        return isSymbol ? ZelError::kOk : ZelError::kBadArgument;
    }
    ZelError ValueGetFloat(const ZelMMValue* value, double* number) final {
        return HostValueGetFloat(*value, *number);
    }
    ZelError ValueGetStringLength(const ZelMMValue* value, int32_t* length) final {
        *length = static_cast<int32_t>(ZelValueText(*value).size());
        return CheckString(*value);
    }
    ZelError ValueGetString(const ZelMMValue* value, char* buffer, int32_t maxLength) final {
        return HostValueGetString(*value, buffer, maxLength);
    }
    ZelError ValueLockText(const ZelMMValue* value, char** text) final {
        *text = ZelValueIsText(*value) ? reinterpret_cast<char*>(value->data) : nullptr;
        return CheckString(*value);
    }
    ZelError ValueUnlockText(const ZelMMValue* value) final { return CheckString(*value); }
    ZelError ValueGetPoint(const ZelMMValue* value, ZelPoint* point) final {
        return HostValueGetPoint(*value, *point);
    }
    ZelError ValueGetRect(const ZelMMValue* value, ZelRect* rect) final {
        return HostValueGetRect(*value, *rect);
    }

    ZelError IntegerToValue(int32_t number, ZelMMValue* value) final {
        return ZelValueFromVar(number, *value);
    }
    ZelError SymbolToValue(int32_t symbol, ZelMMValue* value) final {
        return ZelValueFromVar(Symbol{static_cast<uint32_t>(symbol)}, *value);
    }
    ZelError FloatToValue(double number, ZelMMValue* value) final { return ZelValueFromVar(number, *value); }
    ZelError StringToValue(const char* text, ZelMMValue* value) final {
        return ZelValueFromText(text == nullptr ? "" : text, *value);
    }
    ZelError HandleToValue(int32_t handle, ZelMMValue* value) final {
        return HostHandleToValue(this->data().handles, handle, *value);
    }
    ZelError PointToValue(const ZelPoint* point, ZelMMValue* value) final {
        return HostPointToValue(*point, *value);
    }
    ZelError RectToValue(const ZelRect* rect, ZelMMValue* value) final {
        return HostRectToValue(*rect, *value);
    }

 protected:
    ~ValueOperations() = default;

 private:
    static ZelError CheckString(const ZelMMValue& value) {
        return ZelValueIsText(value) ? ZelError::kOk : ZelError::kNotAString;
    }
};

class HostValue final : public ValueOperations<ZelInterface<HostValue, IZelHostValue, PlayerServices>> {
 public:
    using ValueOperations::ValueOperations;
};

class HostValueConvert final : public ZelInterface<HostValueConvert, IZelHostValueConvert, ZelNoData> {
 public:
    using ZelInterface::ZelInterface;
    ZelError ConvertValue(const ZelMMValue* value, ZelValueType type, int32_t flags,
                          ZelMMValue* out) override {
        return HostConvertValue(*value, type, flags, *out);
    }
};

// The three list interfaces are three choices of these operations: each overrides what its interface declares.
template <typename Interface>
class HostLists final : public ZelInterface<HostLists<Interface>, Interface, ZelNoData> {
    using Cell = ZelMMValue;

 public:
    using ZelInterface<HostLists, Interface, ZelNoData>::ZelInterface;

    int32_t ListCount(Cell* list) { return ModletListCount(*list); }
    ZelError ListDeleteAt(Cell* list, int32_t position) { return ModletListDeleteAt(*list, position); }
    ZelError ListFindValue(Cell* list, const Cell* value, int32_t* position) {
        *position = ModletListFindValue(*list, *value);
        return *position > 0 ? ZelError::kOk : ZelError::kBadArgument;
    }

    ZelError ListNewLinear(Cell* out) { return ModletListNew(Cell::kLinearList, *out); }
    ZelError ListAppendValue(Cell* list, const Cell* value) { return ModletListAppend(*list, *value); }
    ZelError ListGetValueAt(Cell* list, int32_t position, Cell* out) {
        return ModletListGetAt(*list, position, *out);
    }
    ZelError ListSetValueAt(Cell* list, int32_t position, const Cell* value) {
        return ModletListSetAt(*list, position, *value);
    }
    ZelError ListInsertValueAt(Cell* list, int32_t position, const Cell* value) {
        return ModletListAddAt(*list, position, *value);
    }

    ZelError ListNewProp(Cell* out) { return ModletListNew(Cell::kPropertyList, *out); }
    ZelError ListAddProp(Cell* list, const Cell* property, const Cell* value) {
        return ModletListAddProp(*list, *property, *value);
    }
    ZelError ListGetProp(Cell* list, const Cell* property, Cell* out) {
        return ModletListGetProp(*list, *property, *out);
    }
    ZelError ListSetProp(Cell* list, const Cell* property, const Cell* value) {
        return ModletListSetProp(*list, *property, *value);
    }
    ZelError ListGetPropAt(Cell* list, int32_t position, Cell* out) {
        return ModletListGetPropAt(*list, position, *out);
    }
    ZelError ListGetPairAt(Cell* list, int32_t position, Cell* property, Cell* value) {
        return ModletListGetPropAt(*list, position, *property, value);
    }
    ZelError ListSetPairAt(Cell* list, int32_t position, const Cell* property, const Cell* value) {
        return ModletListSetPairAt(*list, position, *property, *value);
    }
    ZelError ListInsertPairAt(Cell* list, int32_t position, const Cell* property, const Cell* value) {
        return ModletListAddPropAt(*list, position, *property, *value);
    }
    ZelError ListDeleteProp(Cell* list, const Cell* property) {
        const int32_t position = ModletListFindProp(*list, *property);
        return position > 0 ? ModletListDeleteAt(*list, position) : ZelError::kBadArgument;
    }
};

}  // namespace player
