// The data files of the folder resources/, compiled into the program. They hold what the player shows or
// draws with: message texts, the string table, dialog templates, pictures and cursors. This room only finds
// a file by name; each reader knows its own file's form.
#pragma once

#include <string_view>

namespace resources {

// The bytes of a file, by its name relative to resources/ ("strings.txt"); an empty view when there is none.
std::string_view File(std::string_view name);

}  // namespace resources
