/*
 * Runs the code behind an expression in display text and turns its value into the text to show.
 */
#include "player/script/language/embedded_value.h"

#include "player/core/intl.h"
#include "player/script/language/host.h"
#include "player/script/language/property_value.h"
#include "player/store/pieces/library_links.h"

namespace player {

ScriptValue EmbedEvaluate(NodeId icon, uint16_t id) {
    NodeId holder = ResolveIconLink(icon);
    if (id == 0 || holder == 0) return {};
    ScriptHost& host = GetScriptHost();
    NodeId outerContext = host.VariableContext();
    // The code comes from the holder, but its variables are those of the icon shown. The outer
    // context is put back afterwards, even when the code fails, because the evaluation may be
    // nested in another.
    host.SetVariableContext(icon);
    std::optional<ScriptValue> value = RunIconCode(holder, holder, id, true);
    host.SetVariableContext(outerContext);
    return value.value_or(ScriptValue());
}

std::string EmbedValueText(const ScriptValue& value, uint32_t numberFormat) {
    if (value.IsString()) return std::string(value.text());
    ScriptValue text = value;
    ValueConvertFormatted(text, ValueType::kString, numberFormat, GetIntlSeparators().list);
    return std::string(text.text());
}

}  // namespace player
