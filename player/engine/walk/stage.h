// What the walk asks of the screen, of media and of the learner's inputs. Their owners hand in their functions at
// start-up. Until then nothing is there: nothing shows, nothing plays, no key waits.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "player/store/records/record_id.h"

namespace player {

// Each icon has at most one object of a kind on the screen.
enum class ObjectKind : uint16_t {
    kDisplay = 0,
    kResponse = 1,
    kEntryField = 2,
    kHotSpots = 3,
    kContinueButton = 4,
    kClock = 5,
    kMenu = 7,
    kFunctionPicture = 10,
};

struct Stage {
    // --- The screen ---
    void (*flushDisplay)() = [] {};
    bool (*wantsIdleUpdate)() = [] { return false; };
    void (*idleWork)() = [] {};
    void (*clearTransition)() = [] {};
    void (*setTransition)(int kind, NodeId icon, uint16_t item) = [](int, NodeId, uint16_t) {};
    void (*invalidateAll)() = [] {};

    // --- Objects ---
    bool (*hasObject)(NodeId icon, ObjectKind kind) = [](NodeId, ObjectKind) { return false; };
    void (*eraseObject)(NodeId icon, ObjectKind kind) = [](NodeId, ObjectKind) {};
    void (*eraseAllObjects)() = [] {};
    void (*eraseSequences)(unsigned first, unsigned last) = [](unsigned, unsigned) {};
    // Gives every object the sequence number that the function makes of its old one.
    void (*renumberObjects)(const std::function<unsigned(unsigned)>& renumber) = [](const auto&) {};
    bool (*hasSequenceBetween)(unsigned first, unsigned end) = [](unsigned, unsigned) { return false; };
    void (*redisplay)(NodeId icon, bool untilErased) = [](NodeId, bool) {};
    void (*setLayer)(NodeId icon, int layer) = [](NodeId, int) {};

    // --- Buttons ---
    bool (*showContinueButton)(NodeId icon) = [](NodeId) { return false; };  // false: there are no buttons
    void (*enableContinueButton)(NodeId icon, bool enable) = [](NodeId, bool) {};
    void (*updateButtons)() = [] {};

    // --- Media ---
    NodeId (*playingSound)() = [] { return NodeId{0}; };
    void (*stopSound)() = [] {};
    void (*startSoundLater)(NodeId icon) = [](NodeId) {};  // when the one that plays is over
    NodeId (*openVideo)() = [] { return NodeId{0}; };
    void (*closeVideo)() = [] {};

    // --- Interactions ---
    bool (*keepsInteraction)(NodeId interaction) = [](NodeId) { return false; };  // one of its responses does
    void (*forgetJudging)(NodeId interaction) = [](NodeId) {};
    void (*disarmResponsesUnder)(NodeId icon) = [](NodeId) {};
    void (*clockReachedResponse)(NodeId response) = [](NodeId) {};
    void (*activateResponse)(NodeId response, bool active) = [](NodeId, bool) {};  // its condition changed
    void (*showResponse)(NodeId response, bool show) = [](NodeId, bool) {};
    // A response that matched because the pointer is over it: its display stays until the pointer leaves.
    bool (*keepsDisplayByPointer)(NodeId response) = [](NodeId) { return false; };

    // --- Pages of frameworks ---
    void (*notePageShown)(NodeId page, uint16_t jumpFlags) = [](NodeId, uint16_t) {};

    // --- Window messages ---
    // For scripts that wait: handles what is there; false when the player is to close.
    bool (*pumpMessages)() = [] { return true; };

    // --- Plug-ins and the course's records ---
    void (*deliverPluginEvents)() = [] {};
    bool (*deliverOnePluginEvent)() = [] { return false; };
    void (*finishTracking)() = [] {};
};
extern Stage stage;

}  // namespace player
