// Rehearsals name keys as pieces do.
#pragma once

namespace player {

void StartRehearsalKeys();

}  // namespace player
