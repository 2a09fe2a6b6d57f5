/*
 * Puts the values of expressions into the runs that stand for them in a text. When a refresh
 * evaluates, it runs the code that each embedded span names and hands the result to InsertTextRun,
 * which swaps the characters and moves the marks behind them. The lines are left outdated.
 */
#include "player/text/editing/embedded_text.h"

#include <algorithm>

#include "player/script/language/embedded_value.h"

namespace player {

namespace {

void EmbedShowValue(TextEditState& state, const ScriptValue& value, TextSpan span) {
    InsertTextRun(state, EmbedValueText(value, TextEdStyleAt(state, span.start).numberFormat),
                  {span.start, span.end});
}

}  // namespace

void EmbedRefreshAll(TextEditState& state, NodeId icon, EmbedMode mode) {
    // By index: an expression may run scripts that refresh this very text.
    for (size_t i = 0; i < state.spans.size(); ++i) {
        // A copy, since the evaluation below may change or reallocate the list of spans.
        TextSpan span = state.spans[i];
        if (span.kind != SpanKind::kEmbedded) continue;
        if (span.value == 0 || mode == EmbedMode::kBlank) {
            InsertTextRun(state, mode == EmbedMode::kMarkMissing ? "\\" : "", {span.start, span.end});
        } else if (mode == EmbedMode::kEvaluate) {
            ScriptValue value = EmbedEvaluate(icon, static_cast<uint16_t>(span.value));
            // The span is read again by its index, as its bounds may have moved meanwhile. If the
            // list no longer reaches that far, the value is dropped.
            if (i < state.spans.size()) EmbedShowValue(state, value, state.spans[i]);
        }
    }
}

void EmbedEvalAt(TextEditState& state, uint16_t id, const ScriptValue& value) {
    auto found = std::ranges::find_if(state.spans, [id](const TextSpan& span) {
        return span.kind == SpanKind::kEmbedded && span.value == id;
    });
    if (found != state.spans.end()) EmbedShowValue(state, value, *found);
}

int EmbedCount(const TextEditState& state) {
    return static_cast<int>(std::ranges::count(state.spans, SpanKind::kEmbedded, &TextSpan::kind));
}

// Ids 7, 3 and 9 give 3 and 9, and an id of 0 counts too. Without such spans there is no range.
std::optional<std::pair<uint16_t, uint16_t>> EmbedRange(const TextEditState& state) {
    std::optional<std::pair<uint16_t, uint16_t>> range;
    for (const TextSpan& span : state.spans) {
        if (span.kind != SpanKind::kEmbedded && span.kind != SpanKind::kLinkExpression) continue;
        auto id = static_cast<uint16_t>(span.value);
        range =
            range ? std::pair(std::min(range->first, id), std::max(range->second, id)) : std::pair(id, id);
    }
    return range;
}

}  // namespace player
