// Sprite icons: they are shown like display icons (sprite_object.h), and what their assets keep of themselves is a part
// of the run state.
#pragma once

namespace player {

void StartSpriteIcons();

}  // namespace player
