// Where a response lies on the presentation. An area that comes from expressions is worked out when the response is
// armed and when one of them changes, and is kept meanwhile: asking for it evaluates nothing.
#pragma once

#include <map>
#include <optional>

#include "player/engine/presentation/icon_objects.h"

namespace player {

std::optional<Rect> IconGetRect(NodeId response);  // nothing for an icon that is no response

// --- Areas from expressions; these leave a response with a stored area alone ---
void WatchResponseArea(NodeId response);    // for ResponseMsg::kAreaChanged
void ComputeResponseArea(NodeId response);  // anew; its object and its mark follow
void RemoveComputedArea(NodeId response);
std::map<NodeId, Rect>& ComputedAreas();  // saved with the cursor's part of the run state

// --- The objects that a response names ---
IconObjectRef DropObjectOf(NodeId response);                   // of a target area
IconObjectRef HotObjectAtPoint(NodeId response, Point point);  // the first of its objects that is hit

// A hot spot or hot object that is taken when the pointer enters it.
bool IsPointerEntryResponse(NodeId icon);

}  // namespace player
