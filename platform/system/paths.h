// File names. Inside the player a path is a text with a drive letter and backslashes; forward slashes are
// read as backslashes. This room alone turns such paths into host paths: by a table of drives,
// finding each name in any letter case. The current drive and each drive's current folder are the player's
// own state; the process's working folder is never changed.
//
// C: is a folder of the user's own that holds the WINDOWS folder (settings, log, learners' records). Z: is
// the host's root. The current drive at start is Z:, its current folder the one the player was started in.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace platform {

enum class DriveKind { kNone = 0, kRemovable = 2, kFixed = 3, kRemote = 4 };

struct Drive {
    std::string hostFolder;
    DriveKind kind = DriveKind::kFixed;
    bool writeProtected = false;
    bool ready = true;
    // Free bytes are never reported, nor written, above this.
    std::optional<uint64_t> freeSpaceLimit = std::nullopt;
};

// Makes the table: C: and its WINDOWS folder (created when missing), Z:, and the current folder.
void StartDrives(const std::string& userFolder);
// Makes the folder that the program was started in Z:'s current one: anew when the code page has changed.
void StartInHostFolder();
std::string UserFolderFailure();  // for people: why C: could not be made; empty when it is there
void SetDrive(char letter, const Drive& drive);  // kind kNone removes it
const Drive* FindDrive(char letter);

char CurrentDrive();
bool SetCurrentDrive(char letter);
std::string CurrentFolder(char letter);        // "C:\LESSONS", a root with its backslash
bool SetCurrentFolder(std::string_view path);  // also makes a named drive's folder; not the drive current

// With drive letter, without "." and ".." parts, in the given letter case.
std::string FullPath(std::string_view path);

// Names as the host has them where they exist, else as given. Nothing without such a drive, and for names
// that files can't have (with ':', '*' or '?'). A name such as STEAME~1.BMP that nothing has stands for the long one
// that it was the short form of; but what is to be made, changed or deleted has the very name that is given.
enum class Purpose { kLook, kChange };
std::optional<std::string> HostPath(std::string_view path, Purpose purpose = Purpose::kLook);
// The other way round, on the drive whose folder is nearest. Names that the code page can't hold get
// stand-ins that lead back to the same file. Empty when no drive holds the path.
std::string PlayerPath(std::string_view hostPath);
// The file in the folder whose name was made from the other one's by this extension, also when another code page held then
// and had only a stand-in for it. Empty when there is none.
std::string FindNamesake(std::string_view path, std::string_view folder, std::string_view extension);
// A path as people write it today: one of this system, which begins with a slash, or one of the player's own. Stand-ins
// as above.
std::string PathFromUtf8(std::string_view text);

std::string WindowsFolder();    // "C:\WINDOWS"
std::string SystemFolder();     // "C:\WINDOWS\SYSTEM"
std::string TemporaryFolder();  // "C:\WINDOWS\TEMP"

}  // namespace platform
