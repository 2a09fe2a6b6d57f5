// A stop for whoever is debugging the player.
#pragma once

namespace platform {

void BreakIntoDebugger();  // nothing without an attached debugger

}  // namespace platform
