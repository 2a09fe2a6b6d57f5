// The two transitions that act on one object instead of an area: its picture grows out of its centre, or shrinks into it.
// They are no part of a screen pass: a stand-in object takes the frames, and each frame is a pass of its own.
#pragma once

#include "player/engine/presentation/icon_objects.h"

namespace player {

enum class Zoom { kErase, kShow };

// To be called after the object was added, or before it is erased; then it stays hidden. Does nothing unless a
// zoom is the pending transition and the object an icon's own display.
void ZoomIconObject(ObjectKind kind, NodeId icon, Zoom mode);

}  // namespace player
