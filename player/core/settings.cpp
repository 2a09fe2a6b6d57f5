/*
 * Reads and writes settings through the platform's profile functions, using one path kept for the
 * whole module. InitSettingsFile has to run first, since the other functions use that path or
 * compare with it.
 */
#include "player/core/settings.h"

#include "platform/system/modules.h"
#include "platform/system/paths.h"
#include "platform/system/profile.h"
#include "player/core/resources.h"
#include "player/core/str.h"

namespace player {

namespace {

// Numbers in the string table, where the actual names stand.
constexpr int kSettingsName = 1504;
constexpr int kWizardSettingsName = 1518;
constexpr int kFolders = 6796;  // section

std::string settingsPath;

}  // namespace

void InitSettingsFile(bool wizard) {
    const std::string& name = LoadResString(wizard ? kWizardSettingsName : kSettingsName);
    settingsPath = platform::ProgramFolder() + name;
    // The fallback path is not checked, so it may name a file that does not exist yet.
    if (!platform::GetFileInfo(settingsPath)) settingsPath = platform::WindowsFolder() + "\\" + name;
}

std::string ReadSetting(std::string_view section, std::string_view key, std::string_view defaultValue) {
    return platform::ReadProfile(settingsPath, section, key, defaultValue);
}

std::string ReadFolderSetting(std::string_view key) {
    return platform::ReadProfilePaths(settingsPath, LoadResString(kFolders), key);
}

std::string ReadPieceFolderSetting(std::string_view piece, std::string_view key) {
    constexpr size_t kShortName = 13;
    auto read = [key](std::string_view section) {
        return platform::ReadProfilePaths(settingsPath, section, key);
    };
    std::string value = piece.empty() ? std::string() : read(piece);
    // Only names longer than 13 characters get a second try: "IntroductionToMath" is then looked
    // up as "IntroductionT".
    return value.empty() && piece.size() > kShortName ? read(piece.substr(0, kShortName)) : value;
}

std::string ReadLessonFolderSetting(std::string_view folder, std::string_view section, std::string_view key) {
    const std::string path = std::string(folder) + LoadResString(kSettingsName);
    // The comparison ignores case, so the player's own file is recognised however the folder is
    // spelled in capitals or small letters. The folder must end with its separator, since the name
    // is simply appended.
    const bool isOwnFile = !folder.empty() && StrCompareNoCase(path, settingsPath) != 0;
    return isOwnFile ? platform::ReadProfilePaths(path, section, key) : std::string();
}

int ReadSettingInt(std::string_view section, std::string_view key, int defaultValue) {
    return platform::ReadProfileInt(settingsPath, section, key, defaultValue);
}

bool WriteSetting(std::string_view section, std::string_view key, std::string_view value) {
    return platform::WriteProfile(settingsPath, section, key, value) == platform::FileError::kNone;
}

}  // namespace player
