#include "player/media/drivers/driver_calls.h"

#include "platform/system/modules.h"
#include "player/store/files/file_layer.h"

namespace player {

FileSpec InPlayerFolder(std::string_view name) {
    return FileSpec(platform::ProgramFolder() + std::string(name));
}

std::vector<FileSpec> FindDriverFiles(std::string_view pattern) {
    std::vector<FileSpec> files;
    if (const auto matches = FindInFolder(GetProgramFolderSpec(), pattern)) {
        for (const FolderMatch& match : *matches) {
            if (!match.isFolder) files.push_back(InPlayerFolder(match.name));
        }
    }
    return files;
}

}  // namespace player
