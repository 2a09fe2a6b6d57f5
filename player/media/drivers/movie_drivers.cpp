/*
 * Finds the drivers that can play movies and opens movies through them. The first search loads
 * each candidate library, asks its entry function for the types it offers, and keeps just the file
 * and the description. Opening a movie matches its file name against those descriptions, loads the
 * driver again and sends it the open and load commands. Movies opened ahead of time wait in a
 * table by icon, where a later opening of the same file picks them up.
 */
#include "player/media/drivers/movie_drivers.h"

#include <map>
#include <vector>

#include "platform/windows/windows.h"
#include "player/core/resources.h"
#include "player/core/str.h"
#include "player/media/import/media_import.h"
#include "player/store/pieces/piece_file.h"
#include "player/ui/file_dialog.h"

namespace player {

namespace {

constexpr std::string_view kEntry = "xmo_entry";
constexpr int kOwnFolderString = 8240, kOwnDriverString = 8241, kAllFilesString = 6766;

struct ExtMovieDriver {
    FileSpec file;
    std::string description;
};
std::optional<std::vector<ExtMovieDriver>> drivers;
std::map<NodeId, ExtMoviePtr> preloaded;
ExtMovieListener* notify = nullptr;

NativeLibraryPtr AcquireExtMovieDriver(const FileSpec& file) {
    const LoadedLibrary library = LoadLibraryOnPath(file);
    return library && (*library)->Find(kEntry) != nullptr ? *library : nullptr;
}

void AddTypesOf(const FileSpec& file) {
    const NativeLibraryPtr library = AcquireExtMovieDriver(file);
    if (!library) return;
    const auto ask = [entry = library->Entry<decltype(xmo_entry)>(kEntry)](XmoCommand command,
                                                                           DriverArgument record) {
        entry(nullptr, command, record.value);
    };
    XmoInfo info = {};
    ask(XMO_INFO, &info);
    // Types are asked for from the last down to 1, so a typeCount of 3 gives 3, 2, 1. The
    // description record carries no index, so its request follows the type request of the same
    // round.
    for (int16_t index = info.kind == XMO_KIND ? info.typeCount : 0; index > 0; --index) {
        XmoType type = {index, {}, 0};
        XmoDescription description = {};
        ask(XMO_TYPE, &type);
        ask(XMO_DESCRIBE, &description);
        if (type.name[0] != 0) drivers->push_back({file, DriverText(description.text)});
    }
}

const std::vector<ExtMovieDriver>& DiscoverExtMovieDrivers() {
    if (!drivers) {
        // The list must exist before the search, since AddTypesOf appends to it. An empty list
        // also counts as searched.
        drivers.emplace();
        for (const FileSpec& file : FindDriverFiles("*.xmo")) AddTypesOf(file);
        // The player's own driver goes last, so one found before it wins when both match a movie.
        AddTypesOf(InPlayerFolder(LoadResString(kOwnFolderString) + '\\' + LoadResString(kOwnDriverString)));
    }
    return *drivers;
}

NativeLibraryPtr ChooseExtMovieDriver(const FileSpec& movie) {
    if (movie.GetExtension().empty()) return nullptr;
    for (const ExtMovieDriver& driver : DiscoverExtMovieDrivers()) {
        // The first match decides: if its library cannot be loaded now, the result is null and
        // later drivers are not tried.
        if (!ExtensionNotInPatternList(movie, driver.description)) return AcquireExtMovieDriver(driver.file);
    }
    return nullptr;
}

std::string GetExtMovieFilter() {
    std::string filter;
    for (const ExtMovieDriver& driver : DiscoverExtMovieDrivers()) {
        // The pieces are joined without a separator, so "A|*.a" before "B|*.b|" would run together
        // as "A|*.aB|*.b|".
        if (driver.description.ends_with('|')) filter += driver.description;
    }
    return filter;
}

}  // namespace

ExtMovie::ExtMovie(NativeLibraryPtr library, std::string path)
    : library_(std::move(library)),
      entry_(library_->Entry<decltype(xmo_entry)>(kEntry)),
      path_(std::move(path)) {}

// A movie that opened but failed to load is closed here too. The library is released after this
// body, so the entry is still there for both commands.
ExtMovie::~ExtMovie() {
    if (!isOpen_) return;
    Send(XMO_CLOSE);
    Send(XMO_FREE);
}

ExtMoviePtr ExtMovie::Open(NodeId icon, const FileSpec& file, bool withNotice) {
    const std::string path = GetFileSpecFullPath(file);
    if (ExtMoviePtr kept = PreloadedExtMovie(icon); kept && StrCompareNoCase(kept->path_, path) == 0)
        return kept;
    CloseExtMovie(icon);

    NativeLibraryPtr library = ChooseExtMovieDriver(file);
    if (!library) return nullptr;
    const auto movie = std::make_shared<ExtMovie>(std::move(library), path);
    const XmoOpen open = {platform::GetMainWindow(), icon, notify};
    movie->isOpen_ = movie->Does(XMO_OPEN, &open);
    if (!movie->isOpen_) return nullptr;
    if (withNotice) movie->Send(XMO_NOTICE);
    // The driver gets the address of a pointer. The characters belong to path_ and last as long as
    // the movie.
    const char* const text = movie->path_.c_str();
    return movie->Does(XMO_LOAD, &text) ? movie : nullptr;
}

std::optional<FileSpec> LocateMovieFile(const FileSpec& file) {
    if (std::optional<FileSpec> found = LocateFileOnSearchPath(file)) return found;
    FileQuestion question;
    question.title = FileDialogTitle(FileTitle::kWhereIsMovie, file.GetName());
    question.filters = GetExtMovieFilter() + LoadResString(kAllFilesString);
    question.name = file.GetName();
    question.folder = FolderSetting::kMovies;
    const std::optional<std::string> chosen = ShowFileDialog(question);
    return chosen ? std::optional(FileSpec(*chosen)) : std::nullopt;
}

// An icon that already has a movie keeps it, since emplace replaces nothing; call CloseExtMovie
// first to change it.
void KeepExtMovie(NodeId icon, ExtMoviePtr movie) { preloaded.emplace(icon, std::move(movie)); }

ExtMoviePtr PreloadedExtMovie(NodeId icon) {
    const auto found = preloaded.find(icon);
    return found == preloaded.end() ? nullptr : found->second;
}

// The entry leaves the table before the movie is destroyed, so a driver that calls back while
// closing no longer finds it there.
void CloseExtMovie(NodeId icon) { (void)preloaded.extract(icon); }

void CloseAllExtMovies() {
    while (!preloaded.empty()) CloseExtMovie(preloaded.rbegin()->first);
}

// The listener is handed over when a movie opens, so movies that are already open keep the earlier
// one.
void SetExtMovieListener(ExtMovieListener* listener) { notify = listener; }

void FreeExtMovieDrivers() {
    CloseAllExtMovies();
    drivers.reset();
}

}  // namespace player
