// The eleven kinds of response. Each has one handler, which arms and disarms what the response needs on the screen or in
// the engine and tells whether it matches an input. A handler ignores the messages that it has no use for.
#pragma once

#include "player/engine/responses/judge_record.h"

namespace player {

enum class ResponseMsg {
    kArm,               // its interaction is entered
    kDisarm,            // its interaction is left, or a perpetual response is removed
    kDisable,           // a response is taken, or a call leaves the waiting interaction
    kRearm,             // the interaction waits for the next try
    kActivate,          // its active condition became true
    kDeactivate,        // its active condition became false
    kMatchTest,         // the answer tells whether it matches `input`
    kRestore,           // what it shows is made anew
    kMatched,           // it is taken
    kEraseDisplays,     // what it shows is to go with the interaction's display, as a response is taken
    kSuspend,           // the walk is elsewhere while the interaction waits
    kResume,            // the walk is back at the interaction
    kReshow,            // the call that left the waiting interaction has returned
    kAreaChanged,       // one of the expressions of its area has another value
    kConditionChanged,  // its condition became `value`
    kShow,              // a script shows it
    kHide,              // a script hides it
};

struct ResponseMessage {
    ResponseMsg code{};
    const JudgeRecord* input = nullptr;  // kMatchTest; its kind chooses the handler
    int* cursorAreas = nullptr;          // kArm: how many the interaction has registered so far
    bool value = false;                  // kConditionChanged
};

// Only the answer to kMatchTest counts.
using ResponseHandler = bool (*)(NodeId response, const ResponseMessage& message);
void SetResponseHandler(ResponseKind kind, ResponseHandler handler);
bool CallResponseHandler(NodeId response, const ResponseMessage& message);  // false without a handler

// --- What all kinds have ---
bool ResponseIsActive(NodeId response);  // its active condition now; true without one
bool ResponseIsPerpetual(NodeId response);
bool ResponseIsArmed(NodeId response);  // only then a perpetual one is judged from elsewhere
void SetResponseArmed(NodeId response, bool armed);
void WatchActiveCondition(NodeId response);  // for kActivate and kDeactivate
void DropResponseTriggers(NodeId response);

// Whether an armed Event response waits for plug-ins' events; their queue hands this in at start-up.
void SetEventSubscriber(void (*subscribe)(NodeId response, bool waits));

void StartResponseKinds();  // start-up: the handlers of this folder, and that of their triggers

}  // namespace player
