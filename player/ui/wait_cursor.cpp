/*
 * Counts nested waits and, once the outermost has lasted 1.5 seconds, steps through four cursors,
 * at most one each half second, as long as AnimateWaitCursor is called.
 */
#include "platform/system/clock.h"
#include "platform/windows/cursors.h"
#include "player/ui/progress.h"

namespace player {

namespace {

constexpr uint32_t kPatience = 1500;  // before the cursor appears
constexpr uint32_t kFrameTime = 500;
constexpr int kFirstCursor = 101;
constexpr int kLastCursor = 104;

int depth = 0;
uint32_t nextChange = 0;
int nextCursor = kFirstCursor;

}  // namespace

void BeginWaitCursor() {
    // An inner section must not restart the patience or the animation.
    if (++depth > 1) return;
    nextChange = platform::ClockMs() + kPatience;
    nextCursor = kFirstCursor;
}

void AnimateWaitCursor() {
    uint32_t now = platform::ClockMs();
    if (depth == 0 || !platform::IsDue(now, nextChange)) return;
    nextChange = now + kFrameTime;
    platform::SetCursor(platform::LoadCursor(nextCursor));
    nextCursor = nextCursor == kLastCursor ? kFirstCursor : nextCursor + 1;
}

void EndWaitCursor() {
    if (depth == 1) platform::SetCursor(platform::LoadCursor(platform::kCursorArrow));
    // An end without a beginning leaves the depth at 0.
    if (depth > 0) --depth;
}

}  // namespace player
