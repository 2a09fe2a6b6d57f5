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
// The task of a response that is taken as long as its condition holds.
bool PollCondition(uint32_t, NodeId response);
// For a resumed run, whose triggers have lost their values: a condition that was true before must not count as having
// become true.
void RecallCondition(NodeId response);

// interaction_rows.cpp
void StartInteractionRows();

}  // namespace player
