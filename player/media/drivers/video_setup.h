// The dialog in which the learner chooses the video devices and the port, among those that the drivers in the player's
// folder and the machine offer. Where there is nothing to choose from, it says so and video is switched off.
#pragma once

namespace player {

bool RunVideoSetup();  // false: cancelled

}  // namespace player
