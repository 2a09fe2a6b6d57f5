// Asking the learner for a file: the piece to open, a library or movie that is not where it was, a program to run.
// The dialog opens in the folder that was last chosen for the same kind of file, which the settings remember; while
// there is none, in that of the running piece, else in the current one.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "player/core/format.h"

namespace player {

enum class FileTitle : int {
    kSelect = 1,
    kWhereIs = 2,
    kWhereIsProgram = 3,
    kWhereIsMovie = 4,
    kFindLibrary = 5
};

enum class FileFilter : int {
    kPackagedFiles = 1,
    kPrograms = 3,
    kRunnable = 4,
    kPackagedLibraries = 5,
    kAnything = 7,
    kAllFiles = 8,
};

enum class FolderSetting : int {
    kNone = 0,  // nothing is remembered
    kCourses = 1,
    kPackages = 2,
    kLibraries = 3,
    kMovies = 4,
    kPlayer = 11
};

struct FileQuestion {
    std::string title;
    std::string filters;    // descriptions and patterns, each followed by "|"
    std::string name;       // proposed
    std::string prompt;     // a line above the lists, or none
    std::string extension;  // added to a name typed without one; empty: the filter's
    FolderSetting folder = FolderSetting::kNone;
    bool save = false;
    size_t longestPath = 4096;
};

std::string FileDialogTitle(FileTitle title, const FormatArgument& name = "");
const std::string& FileDialogFilters(FileFilter filter);
std::string FindLibraryPrompt(std::string_view library);

// The running piece's folder, empty while none runs: handed in by whoever knows it.
void SetLessonFolder(std::function<std::string()> folder);

// The chosen file's full path; nothing when the learner cancels.
std::optional<std::string> ShowFileDialog(const FileQuestion& question);

}  // namespace player
