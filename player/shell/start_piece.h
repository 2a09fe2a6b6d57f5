// Which piece the player begins with: one that is bound to its own program file, else the one that the command line
// names, else the one that the learner chooses.
#pragma once

#include <string>

namespace player {

void OpenStartPiece(const std::string& commandLine);

}  // namespace player
