/*
 * Holds one reference to the library in a file-wide pointer: start-up fills it if the setting
 * allows it and the file is found and loads, the end drops it, and a failure passes in silence.
 */
#include "player/media/drivers/quick_time.h"

#include "player/core/resources.h"
#include "player/core/settings.h"
#include "player/core/str.h"
#include "player/media/drivers/native_library.h"
#include "player/store/files/file_layer.h"

namespace player {

namespace {

NativeLibraryPtr binding;

}  // namespace

void InitQuickTimeFromSettings() {
    constexpr int kNoString = 56;
    if (StrCompareNoCase(ReadSetting("Options", "QuickTime"), LoadResString(kNoString)) == 0) return;
    const std::optional<FileSpec> file = FindInstalledFile(FileSpec("QTIM.DLL"));
    if (!file) return;
    if (const LoadedLibrary library = LoadLibraryOnPath(*file)) binding = *library;
}

void TermQuickTimeFromSettings() { binding.reset(); }

}  // namespace player
