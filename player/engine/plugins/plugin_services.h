// What the plug-in host needs of a running piece: its sound, its run-time variables, a place in the learner's records.
#pragma once

namespace player {

void StartPluginServices();  // start-up: everything of this folder

}  // namespace player
