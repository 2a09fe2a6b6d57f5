// What a run keeps for single icons: a few flags for each icon of the piece, and a record for each icon that others
// hang on, made when something is first written to it.
//
//     if (BranchDataOf(decision).goesOn) ...            // reading makes nothing
//     ChangeBranchData(decision).value = path;
#pragma once

#include <cstdint>

#include "player/core/id_set.h"
#include "player/core/timers.h"
#include "player/store/icons/icon_settings.h"

namespace player {

enum class IconField : uint8_t {
    kSequence = 0,       // number of its display, 0 to 511 (sequences.h)
    kLeft = 1,           // has been left at least once
    kMovable = 2,        // the learner may drag its display
    kClickable = 3,      // a press on its display waits for the release
    kAvailable = 4,      // a decision's path that can be taken
    kBranchKind = 5,     // a response's ResponseBranch, which scripts may change
    kLastCondition = 6,  // when last looked at: 1 if a sync point's was true, or a response's was false
    kTimesTaken = 7,     // since its container started; 0 to 255, then from 0 again
    kWatched = 8,        // a trigger listens for its being current
    kArmed = 9,          // a response or a sync point
    kChecked = 10,
    kTracked = 11,  // an interaction that is reported to the course's records
    kSyncJumped = 12,
    kSyncSuspended = 13,
};

// An icon of another file, or beyond the piece's icons, reads 0 and keeps nothing.
unsigned IconRunStateGet(NodeId icon, IconField field);
void IconRunStateSet(NodeId icon, IconField field, unsigned value);
unsigned IconRunStateAdd(NodeId icon, IconField field, int by);  // within the field's width; the new value
ResponseBranch ResponseBranchOf(NodeId response);

struct BranchData {
    NodeId icon = 0;
    NodeId value = 0;       // the path, response or page selected last
    uint32_t count = 0;     // paths taken, tries; saved in 16 bits
    uint16_t children = 0;  // when the record was made
    bool childIsCalled = false;
    bool forceCaps = false;
    bool goesOn = true;  // into another branch
    bool timeExpired = false;
    uint8_t status = 0;     // of the response, 0 to 3
    uint8_t eraseMask = 0;  // see erasing.h
    // Until the icon is entered, its timers stand at 0.
    TimerRecord timeInIcon = {.held = true};
    TimerRecord timeOfTry = {.held = true};  // an interaction's current try
    uint32_t timeOfLastTry = 0;              // milliseconds that the try before it took
    IdSet eraseList;
    NodeId matchedObject = 0;
};

// A record stays where it is until the run ends.
const BranchData& BranchDataOf(NodeId icon);  // an empty one that goes on when the icon has none
BranchData& ChangeBranchData(NodeId icon);

void StartIconRunState();  // start-up: hands in both parts of the run state

}  // namespace player
