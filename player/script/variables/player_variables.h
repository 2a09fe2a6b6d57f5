// The player's own variables that need no running engine, and what other rooms set or ask of them.
#pragma once

#include <string>

namespace player {

// Folders divided by ";": what a script has assigned to SearchPath, else the piece's own, those of the settings, and
// those of the settings beside the piece. To find a file along them, call LocateFileOnSearchPath.
std::string GetSearchPath();

// Where the learner's records lie; bare names of some file functions mean files there.
void SetRecordsFolder(std::string folder);
const std::string& RecordsFolder();

void StartPlainVariables();  // constants, date and time
void StartFileVariables();   // files, folders, the learner's name
void StartIconVariables();

}  // namespace player
