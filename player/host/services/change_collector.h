// How a plug-in's sprite says which of its parts must be drawn again.
#pragma once

#include "player/display/objects/display_object.h"
#include "zel/assets.h"

namespace player {

// Notes on the object each rectangle that the actor reports. False when it reports none: the caller then
// invalidates all of the object.
bool CollectSpriteChanges(DisplayObject& object, IZelMMXSpriteActor& actor, const ZelMMXSpriteInfo& info);

Rect RectFromZel(const ZelRect& rect);  // held within 16 bits
ZelRect ZelRectFrom(const Rect& rect);

}  // namespace player
