// Where tests find the built programs and their data. Both are found from the running program, so that no test's code
// depends on where it was built.
#pragma once

#include <filesystem>
#include <string>

inline std::string BinariesFolder() { return std::filesystem::read_symlink("/proc/self/exe").parent_path(); }

// tests/data, through a link that the build makes.
inline std::string TestDataFolder() { return BinariesFolder() + "/../test_data"; }

// A path as one word for the shell; the project may lie in a folder such as "Anna's lessons".
inline std::string ShellWord(const std::string& path) {
    std::string word = "'";
    for (char c : path) word += c == '\'' ? "'\\''" : std::string(1, c);
    return word + "'";
}
