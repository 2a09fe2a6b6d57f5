// The judging counters: how many interactions and answers were judged, how many were right, and at the first try.
// Scripts read and assign them as JudgedInteractions to FirstTryWrong; PercentCorrect, PercentWrong and TotalScore
// follow from them.
#pragma once

#include "player/store/records/record_id.h"

namespace player {

void CountJudgedInteraction(NodeId interaction);  // when one is entered that has judged responses
void CountJudgedResponse(NodeId interaction, NodeId response);  // when one has matched
void ResetScore();                                              // the counters, not the total score

void StartScore();

}  // namespace player
