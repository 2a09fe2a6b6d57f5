// What scripts and outside code draw for an icon: the members of one group, the icon's function picture. So it has a
// layer, and is erased with the icon.
#pragma once

#include "player/display/objects/group_object.h"

namespace player {

// Adds the member on top of the others; it is drawn with the next flush, without a transition. False only for icon 0.
bool AddToFunctionPicture(NodeId icon, const DisplayObjectPtr& member, DrawPass pass, int32_t layer);

void StartFunctionPictures();  // start-up: hands in their maker

}  // namespace player
