// Anti-aliased text, which the viewer services draw. Without them it is drawn plain.
#pragma once

namespace player {

void StartSmoothText();

}  // namespace player
