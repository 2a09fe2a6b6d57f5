// What scripts do with the movies that drivers play, beside showing them.
#pragma once

#include "player/store/records/record_id.h"

namespace player {

bool IsDriverMovie(NodeId icon);
bool PreloadExtMovie(NodeId icon);  // it stays open until CloseExtMovie (movie_drivers.h)
int32_t ExtMovieGetInstance(NodeId icon);

int16_t ExtMovieNotify(int16_t notice, uint32_t icon);  // drivers call this

}  // namespace player
