// The judging counters: how many interactions and answers were judged, how many were right, and at the first try.
// Scripts read and assign them as JudgedInteractions to FirstTryWrong; PercentCorrect, PercentWrong and TotalScore
// follow from them.
#pragma once

#include <cstdint>
#include <span>

#include "player/store/records/record_id.h"

namespace player {

void CountJudgedInteraction(NodeId interaction);  // when one is entered that has judged responses
void CountJudgedResponse(NodeId interaction, NodeId response);  // when one has matched
void ResetScore();                                              // the counters, not the total score

// Whether no script has assigned a variable since a response matched.
void ExecMiscSetFlag(bool matched);
bool ExecMiscGetFlag();

// The script drawing functions keep their pen and colours in 48 bytes of the run state.
constexpr size_t kDrawingStateSize = 48;
struct DrawingStateHooks {
    void (*reset)() = [] {};
    void (*restore)(std::span<const uint8_t, kDrawingStateSize> state) = [](auto) {};
    void (*save)(std::span<uint8_t, kDrawingStateSize> state) = [](auto) {};
};
void SetDrawingStateHooks(DrawingStateHooks hooks);

void StartScore();

}  // namespace player
