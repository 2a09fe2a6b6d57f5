// The movie system that sprite plug-ins of the type "QuickTimeMedia" stand on. The player calls nothing of it: it only
// keeps its library loaded, unless the setting [Options] QuickTime is "no". None is known to exist for this machine.
#pragma once

namespace player {

void InitQuickTimeFromSettings();
void TermQuickTimeFromSettings();

}  // namespace player
