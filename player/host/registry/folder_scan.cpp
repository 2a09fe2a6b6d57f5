#include "player/host/registry/folder_scan.h"

#include <algorithm>
#include <ctime>

#include "platform/system/files.h"

namespace player {
namespace {

void Scan(const std::string& folder, int depth, std::vector<ScannedFile>& found) {
    const auto entries = platform::ListFolder(folder, "*.*");
    if (!entries) return;
    for (const platform::FileInfo& entry : *entries) {
        if ((entry.attributes & platform::kAttributeFolder) == 0) {
            found.push_back({folder + entry.name, PackFileDate(entry.modified)});
        } else if (depth > 0 && entry.name != "." && entry.name != "..") {
            Scan(folder + entry.name + '\\', depth - 1, found);
        }
    }
}

}  // namespace

std::vector<ScannedFile> ZelScanFolder(std::string_view folder, int depth) {
    std::vector<ScannedFile> found;
    if (folder.ends_with('\\')) {
        Scan(std::string(folder), depth, found);
    } else if (const auto file = platform::GetFileInfo(folder);
               file && (file->attributes & platform::kAttributeFolder) == 0) {
        found.push_back({std::string(folder), PackFileDate(file->modified)});
    }
    return found;
}

ZelFileDate PackFileDate(int64_t modified) {
    const std::time_t seconds = modified;
    std::tm local{};
    localtime_r(&seconds, &local);
    const int year = std::clamp(local.tm_year - 80, 0, 127);
    return {static_cast<uint32_t>(local.tm_hour << 11 | local.tm_min << 5 | local.tm_sec / 2),
            static_cast<uint32_t>(year << 9 | (local.tm_mon + 1) << 5 | local.tm_mday)};
}

}  // namespace player
