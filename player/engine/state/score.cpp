// The stored form: six u16 counters and the total score as a real.
#include "player/engine/state/score.h"

#include <algorithm>
#include <array>
#include <utility>

#include "player/core/bytes.h"
#include "player/engine/state/branch_data.h"
#include "player/engine/state/run_state.h"
#include "player/engine/state/triggers.h"
#include "player/script/language/property_value.h"
#include "player/script/language/variable_table.h"
#include "player/store/icons/icon_items.h"

namespace player {

namespace {

// The order is that of the stored form; a counter moved or put in between would make older records
// read wrongly.
enum Counter {
    kJudgedInteractions,
    kJudgedResponses,
    kTotalCorrect,
    kTotalWrong,
    kFirstTryCorrect,
    kFirstTryWrong,
    kCounters
};
std::array<uint16_t, kCounters> counters;
double totalScore = 0;

// It stops at what its stored form can hold.
void Count(Counter counter) {
    // At 65535 the counter stays, where a u16 would otherwise go back to 0.
    if (counters[counter] < UINT16_MAX) ++counters[counter];
}

bool HasJudgedResponses(NodeId interaction) {
    // The callback lets the walk go on while children aren't judged, so a result other than 0
    // means that it stopped at a judged one.
    return NodeForEachChild(interaction, NodeWalk::kChildren, [](NodeId response) {
               return Setting(response, kResponseJudgement) == Judgement::kNotJudged;
           }) != 0;
}

ErrorCode StartNewScore(bool) {
    ResetScore();
    // ResetScore leaves the total alone, so a new start clears it here.
    totalScore = 0;
    return ErrorCode::kOk;
}

ErrorCode RestoreScore(std::span<const uint8_t> block) {
    ByteReader reader(block);
    for (uint16_t& counter : counters) counter = reader.U16();
    totalScore = reader.F64();
    return ErrorCode::kOk;
}

ErrorCode SaveScore(std::span<uint8_t> block) {
    ByteWriter writer;
    for (uint16_t counter : counters) writer.U16(counter);
    // Twelve bytes of counters and eight of the real fill the 20 bytes that this module's block
    // has. RestoreScore reads them in the same order.
    writer.F64(totalScore);
    std::ranges::copy(writer.bytes(), block.begin());
    return ErrorCode::kOk;
}

int32_t Percent(Counter counter) {
    int32_t sum = counters[kTotalCorrect] + counters[kTotalWrong];
    // Whole numbers, the rest is dropped: 2 correct and 1 wrong give 66 and 33. With nothing
    // judged both are 0, which avoids a division by zero.
    return sum == 0 ? 0 : counters[counter] * 100 / sum;
}

template <Counter counter>
ScriptValue GetCounter(const VariableCall&) {
    return int32_t{counters[counter]};
}
template <Counter counter>
void SetCounter(const VariableCall&, const ScriptValue& value) {
    // An assigned -5 becomes 0, and 70000 becomes 65535.
    counters[counter] = static_cast<uint16_t>(std::clamp(ValueToInteger(value), 0, int32_t{UINT16_MAX}));
    RaiseEvent(EngineEvent::kInteraction);
}

// The last three have no setter. The percentages are worked out at each reading, so assigning
// TotalCorrect changes them as well.
constexpr VariableHandler kVariables[] = {
    {VariableId("JudgedInteractions"), GetCounter<kJudgedInteractions>, SetCounter<kJudgedInteractions>},
    {VariableId("JudgedResponses"), GetCounter<kJudgedResponses>, SetCounter<kJudgedResponses>},
    {VariableId("TotalCorrect"), GetCounter<kTotalCorrect>, SetCounter<kTotalCorrect>},
    {VariableId("TotalWrong"), GetCounter<kTotalWrong>, SetCounter<kTotalWrong>},
    {VariableId("FirstTryCorrect"), GetCounter<kFirstTryCorrect>, SetCounter<kFirstTryCorrect>},
    {VariableId("FirstTryWrong"), GetCounter<kFirstTryWrong>, SetCounter<kFirstTryWrong>},
    {VariableId("PercentCorrect"), [](const VariableCall&) -> ScriptValue { return Percent(kTotalCorrect); }},
    {VariableId("PercentWrong"), [](const VariableCall&) -> ScriptValue { return Percent(kTotalWrong); }},
    {VariableId("TotalScore"), [](const VariableCall&) -> ScriptValue { return totalScore; }},
};

}  // namespace

void CountJudgedInteraction(NodeId interaction) {
    if (HasJudgedResponses(interaction)) Count(kJudgedInteractions);
}

void CountJudgedResponse(NodeId interaction, NodeId response) {
    if (HasJudgedResponses(interaction)) {
        // The count must already include this answer, so that 1 means the first try.
        bool isFirstTry = BranchDataOf(interaction).count == 1;
        // Counts an answer without a judgement of its own, too, if a sibling has one. A right
        // answer at the second try raises JudgedResponses and TotalCorrect, but not
        // FirstTryCorrect.
        Count(kJudgedResponses);
        if (Judgement judging = Setting(response, kResponseJudgement);
            judging == Judgement::kCorrect || judging == Judgement::kWrong) {
            Count(judging == Judgement::kCorrect ? kTotalCorrect : kTotalWrong);
            if (isFirstTry) Count(judging == Judgement::kCorrect ? kFirstTryCorrect : kFirstTryWrong);
        }
    }
    // Stands outside the test, so an answer adds to the total even where no response is judged. An
    // expression that reads the counters sees this answer in them.
    totalScore += IconPropReal(response, kScoreExpression, 0);
}

void ResetScore() {
    counters.fill(0);
    RaiseEvent(EngineEvent::kInteraction);
}

void StartScore() {
    SetVariableHandlers(kVariables);
    SetRunStateHandler(RunStateModule::kScore,
                       {.startNew = StartNewScore, .restore = RestoreScore, .save = SaveScore});
}

}  // namespace player
