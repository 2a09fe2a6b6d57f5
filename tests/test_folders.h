// Where tests find the built programs and their data. Both are found from the running program, so that no test's code
// depends on where it was built.
#pragma once

#include <filesystem>
#include <string>

inline std::string BinariesFolder() { return std::filesystem::read_symlink("/proc/self/exe").parent_path(); }

// tests/data, through a link that the build makes.
inline std::string TestDataFolder() { return BinariesFolder() + "/../test_data"; }
