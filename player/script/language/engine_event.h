// What happens in a running piece that can change the value of an expression. The rows of variables name the event
// that tells of their changes, the compiler stores an expression's events beside its code (ExprDependencies), and
// the engine raises them for its triggers. The numbers stand in pieces and in learners' records.
#pragma once

#include <cstdint>

namespace player {

enum class EngineEvent : uint16_t {
    kNone = 0,
    kVariableChanged = 1,  // parameter: the variable
    kIconLeft = 2,         // the icon
    kLookAgain = 3,        // never raised: marks a variable that changes without any event
    kMotion = 4,           // an object's motion or drag started or ended
    kObjectChanged = 5,    // it moved, was shown or changed its layer
    kMouseButton = 6,
    kPointerMoved = 7,
    kKey = 8,           // the key's code
    kActiveObject = 9,  // a key, too: its code
    kInteraction = 12,
    kEntryText = 13,
    kDecision = 14,
    kAwaitsInput = 15,
    kCurrentIcon = 16,    // a watched icon became or stopped being current
    kFunctionValue = 17,  // the function
    kFramework = 18,
    kCallList = 19,
    kPageShown = 20,
    kMediaPosition = 21,
    kMediaPlaying = 22,
    kNavigation = 23,
    kMediaRate = 24,
    kMediaLength = 25,
};

constexpr uint32_t BitOf(EngineEvent event) { return 1u << static_cast<unsigned>(event); }
constexpr bool IsKeyEvent(EngineEvent event) {
    return event == EngineEvent::kKey || event == EngineEvent::kActiveObject;
}

}  // namespace player
