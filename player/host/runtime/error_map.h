// Results of plug-ins and error codes of the player, each turned into the other.
#pragma once

#include "player/core/error_code.h"
#include "zel/result.h"

namespace player {

ErrorCode ZelErrorToPlayer(ZelError error);
ZelError ZelErrorFromPlayer(ErrorCode code);
ZelError ZelErrorFromScriptError(int code);  // of an expression that does not compile or run

}  // namespace player
