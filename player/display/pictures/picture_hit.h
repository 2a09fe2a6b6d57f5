// Whether a click touches something that a picture draws. Shapes are tested with the box, bitmaps by the pixels
// around the point; both are in the picture's coordinates. Pies, arcs and media are never hit.
#pragma once

#include "player/display/pictures/picture_stream.h"

namespace player {

// kHit, kOk for a miss, or the stream's error. Display objects skip texts, which their members answer for.
PigResult PigHitRun(const Picture& picture, const Rect& box, Point point, bool skipText);

}  // namespace player
