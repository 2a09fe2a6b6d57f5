// The pace of transitions and zooms. They run inside a screen pass and handle no message; between their steps they
// sleep, and look whether the learner ends them with Esc, Ctrl+Q or the close box. Steps that are due within one frame
// of the display are drawn together.
#pragma once

#include <cstdint>

namespace player {

// Waits until step 1 to `count` is due; a step below 1 does not wait. False when the learner ends it.
bool TransitionStepWait(uint32_t start, int32_t duration, int count, int step);

// For effects of thousands of small cells, which cannot ask the clock for each.
class CellPace {
 public:
    CellPace(int32_t duration, int cells);
    bool WaitForNext();  // false when the learner ends it

 private:
    uint32_t start_;
    int32_t duration_;
    int cells_;
    int done_ = 0;
    int32_t elapsed_ = -1;  // when the clock was last asked
};

}  // namespace player
