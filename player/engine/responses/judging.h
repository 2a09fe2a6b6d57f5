// Judging finds the response that an input of the learner takes: first among the perpetual ones, then among those of the
// waiting interaction, in their order. A true condition or a reached limit of tries is not taken by itself, but in the
// place of a later response that matches.
//
// For the run it keeps the input of each interaction whose response continues, and the words that text responses have
// gathered over several tries.
#pragma once

#include <optional>

#include "player/engine/responses/judge_record.h"
#include "player/engine/responses/typed_answers.h"

namespace player {

struct JudgeResult {
    NodeId taken = 0;  // for LeaveInteractionIcon
    NodeId track = 0;  // the hot spot or hot object that matched, when it shows its being pressed
};
std::optional<JudgeResult> JudgeFindResponse(const JudgeRecord& input);

// --- Texts; these take the response that they find ---
bool JudgeEnteredText();                    // that of the current interaction's field
bool JudgeJudgeString(NodeId interaction);  // what a script has put into JudgeString

// --- After a response has run; 0 for none ---
NodeId JudgeFindNextResponse(NodeId interaction, NodeId response);  // the next that matches the same input
NodeId JudgeTriesLimits(NodeId interaction);                        // a later limit that is reached

// --- What is kept ---
void JudgeForgetRecord(NodeId interaction);
MatchedWords& JudgeWordSet(NodeId response);  // valid until the next call here
void JudgeDeleteWordSets(NodeId interaction);

void StartJudging();  // start-up: hands in its part of the run state

}  // namespace player
