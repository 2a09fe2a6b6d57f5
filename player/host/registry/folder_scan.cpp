#include "player/host/registry/folder_scan.h"

#include "modlets/common/file_class.h"
#include "platform/system/codepage.h"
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
    if (platform::AnsiEndsWith(folder, "\\")) {
        Scan(std::string(folder), depth, found);
    } else if (const auto file = platform::GetFileInfo(folder);
               file && (file->attributes & platform::kAttributeFolder) == 0) {
        found.push_back({std::string(folder), PackFileDate(file->modified)});
    }
    return found;
}

}  // namespace player
