/*
 * Translates between player paths and host paths by one shared table of 26 drives. FullPath works
 * on text alone: it completes a path from the current drive and that drive's current folder.
 * HostPath builds on it, tries the names as given, and only when that fails searches folder by
 * folder for another letter case or a short form. PlayerPath goes the other way, from the drive
 * whose folder lies nearest. StartDrives has to run first, since no drive leads anywhere before
 * it.
 */
#include "platform/system/paths.h"

#include <sys/stat.h>

#include <array>
#include <filesystem>
#include <vector>

#include "platform/system/codepage.h"
#include "platform/system/files.h"
#include "platform/system/paths_listing.h"

namespace platform {
namespace {

// The folder starts with a backslash and, unless it is the root, ends without one.
struct DriveState {
    std::optional<Drive> drive;
    std::string folder = "\\";  // the current one, without the drive letter
};

struct Drives {
    std::array<DriveState, 26> table;
    char current = 'Z';
};

Drives& TheDrives() {
    static Drives drives;
    return drives;
}

bool IsLetter(char c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'); }
char Capital(char letter) { return static_cast<char>(AnsiUpper(static_cast<uint8_t>(letter))); }

DriveState* StateOf(char letter) {
    return IsLetter(letter) ? &TheDrives().table[static_cast<size_t>(Capital(letter) - 'A')] : nullptr;
}

bool HasDriveLetter(std::string_view path) { return path.size() >= 2 && path[1] == ':' && IsLetter(path[0]); }

// Adds the parts of a path; "." and ".." are worked off, never above the start.
void AddParts(std::vector<std::string>& parts, std::string_view text, char separator) {
    // From "\A\.\..\B" only B is left: the empty part and "." add nothing, and ".." takes A away.
    while (!text.empty()) {
        size_t end = std::min(AnsiFind(text, {&separator, 1}), text.size());
        std::string_view part = text.substr(0, end);
        text.remove_prefix(std::min(end + 1, text.size()));
        if (part == "..") {
            if (!parts.empty()) parts.pop_back();
        } else if (!part.empty() && part != ".") {
            parts.emplace_back(part);
        }
    }
}

std::string Joined(const std::vector<std::string>& parts, char separator) {
    std::string text;
    for (const std::string& part : parts) (text += separator) += part;
    return text;
}

bool Exists(const std::string& hostPath) {
    struct stat status;
    return stat(hostPath.c_str(), &status) == 0;
}

bool IsHostFolder(const std::string& hostPath) {
    struct stat status;
    return stat(hostPath.c_str(), &status) == 0 && S_ISDIR(status.st_mode);
}

// The folder's entry of this name, in whatever letter case it is there, else the one that it is the short form of, else
// the name as given.
std::string EntryPath(const std::string& hostFolder, const std::string& name, const std::string& hostName,
                      bool mayBeShort) {
    // An exact hit saves reading the folder. The short form is tried last, so that it never hides
    // a file that really has this name.
    std::string exact = hostFolder + '/' + hostName;
    if (Exists(exact)) return exact;
    std::shared_ptr<const FolderListing> listing = ListHostFolder(hostFolder.empty() ? "/" : hostFolder);
    const FolderEntry* entry = listing ? listing->Find(name) : nullptr;
    if (listing && !entry && mayBeShort) entry = listing->FindShortForm(name);
    return entry ? hostFolder + '/' + entry->hostName : exact;
}

// "/" becomes an empty text. Drives keep their host folders in this form, so that a slash and a
// name can be appended to any of them; where the folder itself is needed, an empty one is turned
// back into "/".
std::string WithoutLastSlash(std::string folder) {
    while (!folder.empty() && folder.back() == '/') folder.pop_back();
    return folder;
}

std::string AbsoluteHostPath(const std::string& path) {
    std::error_code ignored;
    return std::filesystem::absolute(path, ignored).lexically_normal().string();
}

// The player's path, without drive letter, of a host path below the drive's folder.
std::string PathOnDrive(const Drive& drive, std::string_view absoluteHostPath) {
    // The path must begin with the drive's folder. It is walked part by part because PlayerNameOf
    // needs the host folder in which each name stands.
    std::vector<std::string> hostParts;
    AddParts(hostParts, absoluteHostPath.substr(drive.hostFolder.size()), '/');
    std::string hostFolder = drive.hostFolder;
    std::string path;
    for (const std::string& part : hostParts) {
        (path += '\\') += PlayerNameOf(hostFolder.empty() ? "/" : hostFolder, part);
        (hostFolder += '/') += part;
    }
    return path.empty() ? "\\" : path;
}

std::string userFolderFailure;

}  // namespace

void StartDrives(const std::string& userFolder) {
    TheDrives() = Drives();
    std::string folder = AbsoluteHostPath(userFolder);
    std::error_code error;  // without the folder, each use of the drive reports its own failure
    // True just when a folder was made, so the permissions of one that was there already are left
    // alone.
    if (std::filesystem::create_directories(folder, error)) {
        std::error_code ignored;
        std::filesystem::permissions(folder, std::filesystem::perms::owner_all, ignored);
    }
    userFolderFailure =
        error ? AnsiFromUtf8("the folder " + folder + " cannot be made (" + error.message() + ")") : "";
    SetDrive('C', {.hostFolder = folder});
    SetDrive('Z', {.hostFolder = "/"});
    // These paths go through the drive table, so C: has to be set before. WINDOWS comes first, as
    // the other two lie in it.
    for (const std::string& made : {WindowsFolder(), SystemFolder(), TemporaryFolder()}) {
        if (GetFileInfo(made)) continue;
        static_cast<void>(MakeFolder(made));
    }
    StartInHostFolder();
}

// Writes the folder straight into the table, without the checks of SetCurrentFolder. Its names
// come from PlayerNameOf and so depend on the code page.
void StartInHostFolder() {
    if (const Drive* host = FindDrive('Z')) StateOf('Z')->folder = PathOnDrive(*host, AbsoluteHostPath("."));
}

std::string UserFolderFailure() { return userFolderFailure; }

void SetDrive(char letter, const Drive& drive) {
    DriveState* state = StateOf(letter);
    if (!state) return;
    // Built aside, as `drive` may refer to the very entry that is replaced. Setting a drive again
    // with the same host folder, say to change its write protection, keeps its current folder;
    // with another one it starts at the root.
    DriveState changed;
    if (drive.kind != DriveKind::kNone) {
        changed.drive = drive;
        changed.drive->hostFolder = WithoutLastSlash(AbsoluteHostPath(drive.hostFolder));
        bool sameFolder = state->drive && state->drive->hostFolder == changed.drive->hostFolder;
        if (sameFolder) changed.folder = state->folder;
    }
    *state = std::move(changed);
}

// The result points into the table, so it must not be kept across SetDrive or StartDrives.
const Drive* FindDrive(char letter) {
    const DriveState* state = StateOf(letter);
    return state && state->drive ? &*state->drive : nullptr;
}

char CurrentDrive() { return TheDrives().current; }

bool SetCurrentDrive(char letter) {
    if (!FindDrive(letter)) return false;
    TheDrives().current = Capital(letter);
    return true;
}

std::string CurrentFolder(char letter) {
    if (!FindDrive(letter)) return "";
    return std::string{Capital(letter), ':'} + StateOf(letter)->folder;
}

bool SetCurrentFolder(std::string_view path) {
    std::string full = FullPath(path);
    std::optional<std::string> host = HostPath(full);
    if (!host || !FindDrive(full[0])->ready || !IsHostFolder(*host)) return false;
    std::string folder = full.substr(2);
    // "\LESSONS\" loses its last backslash; the root's only one stays.
    if (folder.size() > 1 && AnsiEndsWith(folder, "\\")) folder.pop_back();
    StateOf(full[0])->folder = folder;
    return true;
}

std::string FullPath(std::string_view path) {
    std::string text(path);
    for (char& c : text) {
        if (c == '/') c = '\\';
    }
    std::string start;
    std::vector<std::string> parts;
    if (text.starts_with("\\\\")) {
        // "\\SERVER\A" keeps both backslashes, one from here and one from Joined. Having no drive
        // letter, it gets nothing from HostPath.
        start = "\\";  // a network name; no drive stands for it
    } else {
        char letter = CurrentDrive();
        if (HasDriveLetter(text)) {
            letter = text[0];
            text.erase(0, 2);
        }
        start = {letter, ':'};
        // With "\LESSONS" as the current folder of C:, "C:A.TXT" gives "C:\LESSONS\A.TXT", while
        // "C:\A.TXT" stays as it is.
        if (!text.starts_with('\\')) AddParts(parts, StateOf(letter)->folder, '\\');
    }
    AddParts(parts, text, '\\');
    std::string full = start + Joined(parts, '\\');
    if (parts.empty() || AnsiEndsWith(text, "\\")) full += '\\';
    return full;
}

std::optional<std::string> HostPath(std::string_view path, Purpose purpose) {
    std::string full = FullPath(path);
    const Drive* drive = HasDriveLetter(full) ? FindDrive(full[0]) : nullptr;
    if (!drive) return std::nullopt;
    std::vector<std::string> parts;
    AddParts(parts, std::string_view(full).substr(2), '\\');

    std::vector<std::string> asGiven;
    for (const std::string& part : parts) {
        std::optional<std::string> hostName = HostNameOf(part);
        if (!hostName) return std::nullopt;
        asGiven.push_back(*std::move(hostName));
    }
    std::string host = drive->hostFolder + Joined(asGiven, '/');
    if (host.empty()) return "/";
    if (Exists(host)) return host;  // nearly always

    // Goes name by name, since a folder too may be written in another letter case; the entry found
    // is where the next name is sought.
    host = drive->hostFolder;
    for (size_t i = 0; i < parts.size(); ++i) {
        // Only the last name is what gets changed. If it were taken for a short form, writing a
        // new STEAME~1.BMP would hit an existing STEAMENGINE.BMP.
        const bool isChanged = purpose == Purpose::kChange && i + 1 == parts.size();
        host = EntryPath(host, parts[i], asGiven[i], !isChanged);
    }
    return host;
}

std::string PlayerPath(std::string_view hostPath) {
    std::string absolute = AbsoluteHostPath(std::string(hostPath));
    char letter = 0;
    const Drive* nearest = nullptr;
    for (char candidate = 'A'; candidate <= 'Z'; ++candidate) {
        const Drive* drive = FindDrive(candidate);
        if (!drive || !absolute.starts_with(drive->hostFolder)) continue;
        // Keeps "/home/user2" off a drive whose folder is "/home/user".
        if (absolute.size() > drive->hostFolder.size() && absolute[drive->hostFolder.size()] != '/') continue;
        // The longest folder wins, so a path inside C:'s folder is not given as one on Z:, whose
        // empty folder fits every absolute path. Among equals the first letter wins.
        if (nearest && nearest->hostFolder.size() >= drive->hostFolder.size()) continue;
        nearest = drive;
        letter = candidate;
    }
    return nearest ? std::string{letter, ':'} + PathOnDrive(*nearest, absolute) : "";
}

std::string PathFromUtf8(std::string_view text) {
    if (text.starts_with('/')) return PlayerPath(text);
    std::string path = AnsiFromUtf8(text);
    if (Utf8FromAnsi(path) == text) return path;
    path.clear();
    while (!text.empty()) {
        const size_t end = std::min(text.find_first_of("\\/"), text.size());
        const std::string hostName(text.substr(0, end));
        const std::string name = AnsiFromUtf8(hostName);
        // An empty path yields the current folder, which is where a relative text begins.
        const std::optional<std::string> folder = HostPath(path);
        path += folder && Utf8FromAnsi(name) != hostName ? PlayerNameOf(*folder, hostName) : name;
        if (end < text.size()) path += '\\';
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return path;
}

std::string WindowsFolder() { return "C:\\WINDOWS"; }
std::string SystemFolder() { return "C:\\WINDOWS\\SYSTEM"; }
std::string TemporaryFolder() { return "C:\\WINDOWS\\TEMP"; }

}  // namespace platform
