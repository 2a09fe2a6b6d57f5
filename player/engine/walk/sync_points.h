// Sync points: icons that hang on a movie or sound and are entered when it reaches a time or a condition becomes
// true. The medium holds the walk as long as one of them is still to come.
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
    kSuspend = 11,  // the walk is called away from the media icon
    kResume = 12,
    kConditionChanged = 16,
};

void SyncSend(NodeId media, SyncMessage message);
void SyncSendTo(NodeId child, SyncMessage message, bool value = false);

void SyncNoteEntered(NodeId child);  // however the walk got there

// What a sync point has yet to wait for before it is entered for the first time.
enum class SyncAwaited {
    kNothing,  // it has been entered, or never will be
    kItsTurn,  // its moment has come
    kTime,
    kPosition,   // a condition that looks at the position of its medium
    kCondition,  // any other
};
SyncAwaited WhatSyncPointAwaits(NodeId child);

void StartSyncPoints();

}  // namespace player
