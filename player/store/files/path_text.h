// Path texts as pieces hold them, some written on a machine that divides folders by colons.
#pragma once

#include <string>
#include <string_view>

namespace player {

constexpr std::string_view kPathSeparators = "\\/";
// Of a character that takes one byte.
constexpr bool IsPathSeparator(char c) { return c == '\\' || c == '/'; }

// A file name from a script or an icon as a path of this player. Colons that divide folders become backslashes;
// ":Media:Song.wav" is ".\Media\Song.wav", and each further colon in front leads one folder up.
std::string NormalizePathText(std::string_view text);

// "Disk:Lessons:Unit 1" to "C:\Disk\Lessons\Unit_1", and a path to folders divided by colons.
std::string PathFromColonText(std::string_view text);
// Nothing in the player uses this.
std::string ColonTextFromPath(std::string_view path);

// Fits a path into less than `size` characters by leaving out folders in its middle, where `mark` then
// stands.
std::string ShortenPathText(std::string_view path, size_t size, std::string_view mark = "...");

}  // namespace player
