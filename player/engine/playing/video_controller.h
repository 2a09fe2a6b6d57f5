// The controller: a small window whose nine buttons let the learner wind, step and play the current video icon's
// frames. The icon plays on until the learner closes it.
#pragma once

#include "player/store/records/record_id.h"

namespace player {

void CreateVideoControlWindow(NodeId icon);  // nothing while one is open
void DestroyVideoControlWindow();
bool VideoControlWindowIsOpen();

}  // namespace player
