// Sync points: icons that hang on a movie or sound and are entered when it reaches a time or a condition becomes
// true. Each movie or sound that is being walked has a level, which counts the icons taken.
#pragma once

#include <cstdint>

#include "player/store/records/record_id.h"

namespace player {

enum class SyncMessage : uint16_t {
    kArm = 0,
    kDisarm = 1,
    kJumped = 2,  // the media icon jumped
    kRearm = 3,   // after the jump
    kTimeReached = 9,
    kDisarmAgain = 10,
    kSuspend = 11,  // the walk is called away from the media icon
    kResume = 12,
    kConditionChanged = 16,
};

bool SyncPush();  // false: too many levels
bool SyncPop();
void SyncClear();                    // a new run
NodeId SyncNextChild(NodeId media);  // 0 after the last one
void SyncSend(NodeId media, SyncMessage message);
// To those of the current icon, if it is a movie or sound that waits.
void SyncSendIfAwaited(SyncMessage message);
void SyncSendTo(NodeId child, SyncMessage message, bool value = false);

void StartSyncPoints();

}  // namespace player
