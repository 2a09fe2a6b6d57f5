// Movies that drivers play (outside/movie_driver.h). The types that the drivers offer are found once, at the first
// need. An `ExtMovie` is one open movie; it is closed when its last holder lets go, and keeps its driver loaded until
// then. Holders are the icon's display object and the list of preloaded movies.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "outside/movie_driver.h"
#include "player/media/drivers/driver_calls.h"
#include "player/media/drivers/native_library.h"
#include "player/store/records/record_id.h"

namespace player {

class ExtMovie;
using ExtMoviePtr = std::shared_ptr<ExtMovie>;

class ExtMovie {
 public:
    // The icon's preloaded movie when it is of that file, else a new one. Null when no driver takes it.
    static ExtMoviePtr Open(NodeId icon, const FileSpec& file, bool withNotice);

    ExtMovie(NativeLibraryPtr library, std::string path);
    ~ExtMovie();
    ExtMovie(const ExtMovie&) = delete;
    ExtMovie& operator=(const ExtMovie&) = delete;

    int16_t Send(XmoCommand command, DriverArgument argument = {}) {
        return entry_(&data_, command, argument.value);
    }
    bool Does(XmoCommand command, DriverArgument argument = {}) { return Send(command, argument) == 0; }

 private:
    NativeLibraryPtr library_;
    decltype(xmo_entry)* entry_;
    std::string path_;
    uint64_t data_ = 0;  // the driver's
    bool isOpen_ = false;
};

// Along the search path; else the learner is asked where it is. Nothing when that is cancelled.
std::optional<FileSpec> LocateMovieFile(const FileSpec& file);

// --- Preloaded movies stay open until they are closed here ---
void KeepExtMovie(NodeId icon, ExtMoviePtr movie);
ExtMoviePtr PreloadedExtMovie(NodeId icon);  // null when there is none
void CloseExtMovie(NodeId icon);
void CloseAllExtMovies();

using ExtMovieListener = int16_t(int16_t notice, uint32_t icon);
void SetExtMovieListener(ExtMovieListener* listener);  // start-up: what drivers call back
void FreeExtMovieDrivers();

}  // namespace player
