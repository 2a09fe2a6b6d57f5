// What scripts do with sprite icons: properties and methods of the asset (SetIconProperty, GetIconProperty, CallIcon),
// which is made when it is first asked, and of the sprite that shows it (SetSpriteProperty, GetSpriteProperty,
// CallSprite). What cannot be done gives 0 or the empty value, and no message.
#pragma once

namespace player {

void StartSpriteFunctions();

}  // namespace player
