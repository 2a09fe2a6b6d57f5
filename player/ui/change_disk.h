// Asks for the disk that a file is on, when it has been taken out of its drive. Closing the dialog gives the
// file up; its button means that the disk is there now.
#pragma once

#include <string>

namespace player {

bool AskForDisk(const std::string& fileName, char drive);

}  // namespace player
