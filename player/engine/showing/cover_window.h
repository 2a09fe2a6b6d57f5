// A window that cannot be seen or activated, laid over another one to keep it from being drawn on or clicked.
// Nothing in the player uses this.
#pragma once

#include "platform/system/types.h"

namespace player {

platform::WindowId CreateCoverWindow(platform::WindowId window);  // the caller destroys it

}  // namespace player
