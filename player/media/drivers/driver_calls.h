// What the calls of movie and video drivers have in common.
#pragma once

#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>
#include <vector>

#include "player/store/files/file_spec.h"

namespace player {

// The one argument of a command: a number or an address.
struct DriverArgument {
    DriverArgument(int32_t number = 0) : value(number) {}
    DriverArgument(const void* record) : value(reinterpret_cast<intptr_t>(record)) {}
    intptr_t value;
};

// A text that a driver has filled in, whether or not it ended it.
template <size_t size>
std::string DriverText(const char (&text)[size]) {
    return {text, strnlen(text, size - 1)};
}

FileSpec InPlayerFolder(std::string_view name);
std::vector<FileSpec> FindDriverFiles(std::string_view pattern);  // in the player's own folder

}  // namespace player
