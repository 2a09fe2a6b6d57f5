/*
 * Decides whether typed text names a pattern, a folder or a file, and turns it into full paths.
 * ReadTypedName drops outer spaces and quotes, looks for wildcards behind the last separator, then
 * asks whether the whole is a folder, and takes what is left as a file name. The order matters,
 * since each test relies on the earlier ones having failed. The functions share no state; relative
 * text is resolved through FullPath.
 */
#include "platform/controls/file_dialog_name.h"

#include "platform/system/codepage.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"

namespace platform {

namespace {

std::string_view Trimmed(std::string_view text) {
    while (text.starts_with(' ') || text.starts_with('"')) text.remove_prefix(1);
    while (text.ends_with(' ') || text.ends_with('"')) text.remove_suffix(1);
    return text;
}

// Index of the name behind the last separator: 5 for C:\A\B.TXT, 2 for D:X, and 0 where there is
// no separator.
size_t StartOfName(std::string_view path) {
    size_t separator = AnsiFindLast(path, "\\/:");
    return separator == std::string_view::npos ? 0 : separator + 1;
}

bool FileExists(std::string_view path) {
    Result<FileInfo, FileError> info = GetFileInfo(path);
    return info && (info->attributes & kAttributeFolder) == 0;
}

// FullPath of an empty text or of "D:" is the current folder there.
std::string FolderPart(std::string_view path) {
    std::string_view folder = path.substr(0, StartOfName(path));
    return FullPath(folder.empty() ? std::string_view(".") : folder);
}

}  // namespace

TypedName ReadTypedName(std::string_view typed, std::string_view defaultExtension, bool mustExist) {
    TypedName result;
    typed = Trimmed(typed);
    if (typed.empty()) return result;

    std::string_view name = typed.substr(StartOfName(typed));
    if (name.find_first_of("*?") != std::string_view::npos) {
        result.kind = TypedName::kPattern;
        result.folder = FolderPart(typed);
        result.pattern = name;
        return result;
    }
    std::string path = FullPath(typed);
    if (name.empty() || FolderExists(path)) {
        result.kind = TypedName::kFolder;
        result.folder = path;
        return result;
    }
    result.kind = TypedName::kFile;
    result.folder = FolderPart(typed);
    result.path = path;
    bool hasExtension = name.find('.') != std::string_view::npos;
    if (!hasExtension && !defaultExtension.empty()) {
        std::string extended = path + "." + std::string(defaultExtension);
        // With mustExist, typing A gives A.TXT if that file exists or if neither does; the bare
        // name stays only when it alone is a file.
        if (!mustExist || FileExists(extended) || !FileExists(path)) result.path = extended;
    }
    return result;
}

std::vector<std::string> SplitPatterns(std::string_view patterns) {
    std::vector<std::string> parts;
    while (!patterns.empty()) {
        size_t end = patterns.find(';');
        std::string_view part = Trimmed(patterns.substr(0, end));
        if (!part.empty()) parts.emplace_back(part);
        // The last part has no semicolon behind it, so the whole rest is removed and the loop
        // ends.
        patterns.remove_prefix(end == std::string_view::npos ? patterns.size() : end + 1);
    }
    return parts;
}

std::string JoinPath(std::string_view folder, std::string_view name) {
    std::string path(folder);
    if (!AnsiEndsWith(path, "\\")) path += '\\';
    return path += name;
}

bool FolderExists(std::string_view path) {
    // The root of a drive is a folder even where no entry describes it.
    if (path.size() == 3 && path.ends_with(":\\")) return FindDrive(path[0]) != nullptr;
    Result<FileInfo, FileError> info = GetFileInfo(path);
    return info && (info->attributes & kAttributeFolder) != 0;
}

}  // namespace platform
