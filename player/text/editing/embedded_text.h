// Values of expressions inside a text. Each stands in a run of its own under a span that names the item of the icon's
// data with its code. The text is to be laid out afterwards.
#pragma once

#include <optional>
#include <utility>

#include "player/script/values/value.h"
#include "player/store/records/record_id.h"
#include "player/text/editing/text_edit.h"

namespace player {

enum class EmbedMode {
    kEvaluate = 0,     // those without code show nothing
    kMarkMissing = 1,  // those without code show a backslash, the others stay
    kBlank = 2,
};
void EmbedRefreshAll(TextEditState& state, NodeId icon, EmbedMode mode = EmbedMode::kEvaluate);
// Shows the value in the first span with that id.
void EmbedEvalAt(TextEditState& state, uint16_t id, const ScriptValue& value);

int EmbedCount(const TextEditState& state);
// The lowest and the highest id, those of links' expressions included.
std::optional<std::pair<uint16_t, uint16_t>> EmbedRange(const TextEditState& state);

}  // namespace player
