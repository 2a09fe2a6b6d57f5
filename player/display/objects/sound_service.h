// Screen passes, transitions and a held scroll bar may go on for long without any task being run. They keep a playing
// sound fed through the routine that its owner hands in at start-up.
#pragma once

namespace player {

void SetSoundService(void (*service)());
void ServiceSound();

}  // namespace player
