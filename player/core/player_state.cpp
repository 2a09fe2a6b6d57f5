/*
 * Keeps a quit flag that is only ever raised; RequestPlayerClose posts its message without
 * touching that flag.
 */
#include "player/core/player_state.h"

#include "platform/windows/messages.h"
#include "platform/windows/windows.h"

namespace player {

namespace {

bool isQuitting = false;

}  // namespace

void PlayerSetQuitting() { isQuitting = true; }

bool PlayerIsQuitting() { return isQuitting; }

bool RequestPlayerClose() {
    return platform::PostMessage(platform::GetMainWindow(), platform::kWmClose, 0, 0);
}

}  // namespace player
