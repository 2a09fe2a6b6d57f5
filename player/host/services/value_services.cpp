#include "player/host/services/value_services.h"

#include <algorithm>
#include <cmath>

#include "player/core/str.h"
#include "player/script/values/list_object.h"
#include "player/script/values/symbols.h"
#include "zel/text.h"

namespace player {
namespace {

ZelError FromNewObject(const ScriptValue& object, ZelMMValue& value) {
    return object.IsObject() ? ZelValueFromVar(object, value) : ZelError::kNoMemory;
}

}  // namespace

ZelError HostSymbolFromString(const char* name, int32_t& symbol) {
    symbol = name == nullptr ? 0 : static_cast<int32_t>(SymbolId(name, true).id);
    return symbol != 0 ? ZelError::kOk : ZelError::kNoMemory;
}

ZelError HostSymbolGetString(int32_t symbol, char* buffer, int32_t size) {
    const std::string_view name = SymbolToString({static_cast<uint32_t>(symbol)});
    return name.empty() ? ZelError::kBadArgument : ZelCopyText(name, buffer, size, ZelError::kOk);
}

ZelError HostValueGetFloat(const ZelMMValue& value, double& number) {
    ScriptValue read;
    const bool isNumber = ZelValueToVar(value, read) == ZelError::kOk && read.IsNumber();
    number = isNumber ? ValueToReal(read) : 0;
    return isNumber ? ZelError::kOk : ZelError::kBadArgument;
}

ZelError HostValueGetInteger(const ZelMMValue& value, int32_t& number) {
    double real = 0;
    const ZelError error = HostValueGetFloat(value, real);
    number = std::isnan(real) ? 0 : static_cast<int32_t>(std::clamp<double>(real, INT32_MIN, INT32_MAX));
    return error == ZelError::kOk ? error : ZelError::kNotANumber;
}

ZelError HostValueGetString(const ZelMMValue& value, char* buffer, int32_t maxLength) {
    if (!ZelValueIsText(value)) return ZelError::kNotAString;
    if (buffer == nullptr || maxLength < 0) return ZelError::kBadArgument;
    const std::string_view text = ZelValueText(value);
    buffer[text.copy(buffer, StrFitLength(text, static_cast<size_t>(maxLength) + 1))] = '\0';
    return ZelError::kOk;
}

ZelError HostValueGetPoint(const ZelMMValue& value, ZelPoint& point) {
    const CoordObject* const object = PointOf(ZelValueObject(value));
    point = {};
    if (object == nullptr) return ZelError::kNotAPoint;
    point = {.y = object->coordinates()[1], .x = object->coordinates()[0]};
    return ZelError::kOk;
}

ZelError HostValueGetRect(const ZelMMValue& value, ZelRect& rect) {
    const CoordObject* const object = RectOf(ZelValueObject(value));
    rect = {};
    if (object == nullptr) return ZelError::kNotARect;
    const auto [left, top, right, bottom] = object->coordinates();
    rect = {top, left, bottom, right};
    return ZelError::kOk;
}

ZelError HostPointToValue(const ZelPoint& point, ZelMMValue& value) {
    return FromNewObject(NewPointValue(point.x, point.y), value);
}

ZelError HostRectToValue(const ZelRect& rect, ZelMMValue& value) {
    return FromNewObject(NewRectValue(rect.left, rect.top, rect.right, rect.bottom), value);
}

ZelError HostHandleToValue(MemoryHandles& handles, int32_t handle, ZelMMValue& value) {
    // The text ends within its block, whatever the plug-in wrote there.
    if (const ZelHandleEntry* const entry = handles.Find(handle)) {
        const int32_t size = entry->size;
        if (size == INT32_MAX || !handles.Resize(handle, size + 1)) return ZelError::kNoMemory;
        static_cast<char*>(entry->block)[size] = '\0';
    }
    ZelValueTakeText(handles.Detach(handle), value);
    return ZelError::kOk;
}

ZelError HostConvertValue(const ZelMMValue& value, ZelValueType type, int32_t flags, ZelMMValue& out) {
    const ValueType target = type == ZelValueType::kInteger  ? ValueType::kInteger
                             : type == ZelValueType::kString ? ValueType::kString
                             : type == ZelValueType::kFloat  ? ValueType::kReal
                                                             : ValueType::kNone;
    if (flags != 0 || target == ValueType::kNone) return ZelError::kBadArgument;
    ScriptValue converted;
    (void)ZelValueToVar(value, converted);
    ValueConvert(converted, target);
    return ZelValueFromVar(converted, out);
}

}  // namespace player
