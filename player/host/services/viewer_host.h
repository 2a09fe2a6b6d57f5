// The player's hold on the viewer services, through which every image and sound comes. They are a plug-in like any
// other: without it the player runs, and finds no reader for anything.
#pragma once

#include "zel/viewers.h"

namespace player {

class ZelSession;

ZelError ViewerServicesStart(ZelSession& session);  // their absence is no failure
void ViewerServicesStop();

// The instance that the viewers have too. Null before the start, after the stop, and when they are missing.
IZelViewerServices* ViewerServices();

}  // namespace player
