// The files of a folder and its subfolders, as the registry compares them with what it knows.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "zel/registry.h"

namespace player {

struct ScannedFile {
    std::string path;
    ZelFileDate date;
};

// In the order of their names, each subfolder at its place; hidden files are left out. `depth` is the number
// of levels below the folder. A path without a backslash at its end is one file.
std::vector<ScannedFile> ZelScanFolder(std::string_view folder, int depth);

}  // namespace player
