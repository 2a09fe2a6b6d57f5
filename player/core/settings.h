// The player's few lasting settings, in a file of its own: Q6W.INI beside the program, else in the Windows
// folder. A missing file is no error: every read gives its default, and the first write makes the file.
//
//   [Directory]    RecordsLocation, SearchPath, ZELCacheFiles; Courses, Packages, Libraries, Movies: the last
//                  folders of the file dialogs. A section named after a piece may hold the first two as well.
//                  All are folders, by paths of the player or of this system.
//   [Preferences]  CloseFiles
//   [Options]      QuickTime
//   [Video]        Port, Player, PlayerDriver, Overlay, OverlayDriver
//   [Debug]        ShowErrors: y, t or 1 keeps the error log
//   [Screen]       Size, Depth
//   [System]       CodePage: a number that platform/system/codepage_tables.cpp knows
#pragma once

#include <string>
#include <string_view>

namespace player {

// Start-up; `wizard` chooses Q6WIZARD.INI, for a player that an authoring partner drives.
void InitSettingsFile(bool wizard);

std::string ReadSetting(std::string_view section, std::string_view key, std::string_view defaultValue = {});
std::string ReadFolderSetting(std::string_view key);  // from the section [Directory]
// A folder from the section named after a piece: its base name, or the short form that old settings know it by.
std::string ReadPieceFolderSetting(std::string_view piece, std::string_view key);
// From the settings that a lesson has brought along in the folder where it lies. The player itself reads only what it
// needs to find the lesson's files; nothing when these are the player's own settings.
std::string ReadLessonFolderSetting(std::string_view folder, std::string_view section, std::string_view key);
int ReadSettingInt(std::string_view section, std::string_view key, int defaultValue);
bool WriteSetting(std::string_view section, std::string_view key, std::string_view value);

}  // namespace player
