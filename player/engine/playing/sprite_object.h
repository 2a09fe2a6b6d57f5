// What a sprite icon shows: a display object that hands drawing, the pointer and the keys to a plug-in's sprite actor,
// as far as the actor's capabilities ask for them.
#pragma once

#include "player/display/objects/display_object.h"
#include "player/host/assets/modlet_asset.h"

namespace player {

ModletSpritePtr SpriteOfIcon(NodeId icon);  // null while it does not show
void SendIdleToSprites();                   // the walk has nothing to do

void StartSpriteObjects();  // start-up: hands them to the display icons and the learner's records

}  // namespace player
