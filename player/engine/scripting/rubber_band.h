// DrawLine, DrawBox and DrawCircle: the learner drags a shape out of the last click. The calling script runs to its
// end, then the walk stands still, while sounds and clocks go on. The shape is inverted over the finished picture;
// on release it joins the calling icon's function picture.
#pragma once

namespace player {

void StartRubberBands();  // start-up: the three rows

}  // namespace player
