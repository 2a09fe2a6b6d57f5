// The handlers of this folder, for the table in response_kinds.cpp.
#pragma once

#include "player/engine/responses/response_kinds.h"

namespace player {

// hot_spots.cpp
bool HandleHotResponse(NodeId response, const ResponseMessage& message);  // a hot spot or hot object
void UpdateHotSpotMarks(NodeId interaction);                              // when it shows some
void ShowHotSpotMarks(NodeId interaction);                                // when a response wants one
void StartHotSpotMarks();

// target_areas.cpp
bool HandleTargetArea(NodeId response, const ResponseMessage& message);

// limits_and_conditions.cpp
bool HandleConditional(NodeId response, const ResponseMessage& message);
bool HandleTimeLimit(NodeId response, const ResponseMessage& message);
bool HandleTriesLimit(NodeId response, const ResponseMessage& message);
bool PollCondition(uint32_t, NodeId response);  // the task of one that is taken while it is true
// Triggers come back from the learner's records without their values: what is true already has not become so.
void RecallCondition(NodeId response);

// interaction_rows.cpp
void StartInteractionRows();

}  // namespace player
