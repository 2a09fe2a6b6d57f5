// The one sound channel: the sound of a sound icon or of a button, which stops the one before it. The viewer plug-in
// starts the sound on the viewer services; from then on a task feeds it and looks for its end. Where no task runs for
// long, the machine has it fed. Nothing of it is saved: pausing the run stops it.
#pragma once

#include <cstdint>

#include "player/store/records/record_id.h"

namespace player {

// As the walk does it: by the icon's settings it may wait for its begin condition, or hold the current icon.
void StartSoundIcon(NodeId icon);
void StopSound();
NodeId CurrentSoundIcon();              // 0 while none plays
void SetSoundPreloadIcon(NodeId icon);  // it waits in kStatePreloadWait for the end of the one that plays

void InitSoundChannel();  // start-up: the executor, the triggers, the rows of scripts

}  // namespace player
