// The executor of frameworks (see pages.h).
#pragma once

#include "player/engine/walk/executors.h"

namespace player {

uint16_t ExecFrameworkIcon(const IconExecMessage& message);

}  // namespace player
