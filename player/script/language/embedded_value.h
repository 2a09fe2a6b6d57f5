// Expressions inside display text. The text marks each one as a span that names an item of the icon's data, which
// holds the expression's code; the text itself, with its spans, belongs to whoever lays it out.
#pragma once

#include <cstdint>
#include <string>

#include "player/script/values/value.h"
#include "player/store/records/record_id.h"

namespace player {

// The present value of an icon's embedded expression; that of an icon linked to a library has its code there, but
// names the variables of the icon that shows it. Empty when it fails or has no code.
ScriptValue EmbedEvaluate(NodeId icon, uint16_t id);

// What the text shows for a value: numbers by the format of the style there, lists with the list separator of the
// settings between their elements.
std::string EmbedValueText(const ScriptValue& value, uint32_t numberFormat);

}  // namespace player
