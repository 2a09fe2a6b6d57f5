// The movie icon. It shows its movie as its display object (movie_object.h), which is made when the icon first runs
// and set going again each time after that. The executor and the media functions of scripts are those of media_icon.h.
#pragma once

#include "player/display/objects/display_object.h"

namespace player {

void MovieObjectStop(NodeId icon);  // it keeps its frame; one that comes now shows its first
void SetMovieLayerValue(NodeId icon, int32_t layer);  // for the icon that is about to run
void MovieMotionBegan(DisplayObject& object);  // for any icon's object: some movies play only while they move

void StartMovieIcons();  // start-up

}  // namespace player
