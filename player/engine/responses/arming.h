// Messages to all responses of an interaction, with what its field, menu and hot keys do then; and the perpetual
// responses, which stay armed until a jump or a framework leaves the icons around them. Their list is part of the run
// state.
#pragma once

#include <vector>

#include "player/engine/responses/response_kinds.h"

namespace player {

// In the order of the flowline. Perpetual responses get only kArm.
void SendToResponses(NodeId interaction, ResponseMsg code);

std::vector<NodeId> PerpetualResponses();  // in the order in which they are judged
bool IsInPerpetualList(NodeId response);
void DisarmPerpetualResponsesUnder(NodeId icon);

// What is to be seen of responses after all display objects have gone: nothing, the field, or what the icon's responses
// show (icon 0: those of the current one), which get kRestore. With kActive only the active ones do, and the perpetual
// ones as well.
enum class ResponseContext { kNone, kActive, kField, kAll };
void SetResponseDisplayContext(ResponseContext kind, NodeId icon);

void StartArming();  // start-up: hands in the responses' part of the run state

}  // namespace player
