// What the text in a file dialog's name field means.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace platform {

struct TypedName {
    enum Kind { kNothing, kPattern, kFolder, kFile };
    Kind kind = kNothing;
    std::string folder;   // full path: of a pattern or file the folder around it
    std::string pattern;  // kPattern: what to list there
    std::string path;     // kFile: the full path, extension added
};

// Relative names count from the current folder. A name without extension gets the default one, except when
// an existing file is looked for and only the name as typed exists.
TypedName ReadTypedName(std::string_view typed, std::string_view defaultExtension, bool mustExist);

std::vector<std::string> SplitPatterns(std::string_view patterns);  // at semicolons
std::string JoinPath(std::string_view folder, std::string_view name);
bool FolderExists(std::string_view path);

}  // namespace platform
