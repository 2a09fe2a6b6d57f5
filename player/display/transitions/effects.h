// The built-in transitions: each copies a rectangle of the new picture into the window, strip by strip or cell by cell.
#pragma once

#include <cstdint>

#include "platform/drawing/canvas.h"

namespace player {

// As icons store them. The zooms are drawn by the object that comes or goes; kinds without a name have no effect.
enum TransitionKind : int {
    kZoomFromPoint = 1,
    kZoomFromLine = 2,
    kSpiral = 6,
    kWipeUp = 8,
    kWipeDown,
    kWipeRight,
    kWipeLeft,
    kBoxIn,
    kBoxOut,
    kHorizontalBlinds,
    kVerticalBlinds,
    kCloseFromSides,
    kOpenFromCentre,
    kDissolve,
    kDissolveToo,
    kPatternDissolve,
};

struct Reveal {
    platform::Canvas& window;
    const platform::Canvas& picture;
    platform::Rect rect;
    int chunk = 1;         // into how many strips or cells it is cut; at least 1
    int32_t duration = 0;  // milliseconds
};

// False when the rectangle is not all there: the kind has no effect, or the learner has pressed Esc.
bool RunEffect(int kind, const Reveal& reveal);

}  // namespace player
