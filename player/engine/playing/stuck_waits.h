// Frees a learner whose records were saved while the lesson waited for something that cannot come any more: because an
// earlier version of the player had lost track of it, or because the medium has vanished between the two sessions.
#pragma once

namespace player {

void FreeStuckWaits();  // to be called when a run has been restored, before it goes on

}  // namespace player
