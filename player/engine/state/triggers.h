// Triggers watch expressions. A trigger belongs to an icon and one of its properties; it knows from the compiled
// expression which events can change the value, looks at it again when one happens, and tells the handler of its
// kind when the value has changed.
//
// RaiseEvent marks the triggers that listen; they are looked at before the kernel's next step. RaiseIconEvent
// looks at them at once. Events that nobody listens for cost one test. Handlers may raise events and attach and
// drop triggers.
#pragma once

#include <cstdint>

#include "player/script/language/engine_event.h"
#include "player/script/values/value.h"
#include "player/store/records/record_id.h"

namespace player {

void RaiseEvent(EngineEvent event, uint32_t parameter = 0);
void RaiseIconEvent(EngineEvent event, NodeId icon);
void NoteVariableChanged(uint16_t variable);
void RunPendingTriggers();
bool TriggersArePending();

// --- Handlers ---
enum class TriggerKind : uint16_t {
    kResponse = 2,
    kDisplay = 3,
    kMovie = 4,
    kSound = 5,
    kMotion = 6,
    kVideo = 7,
    kMediaObject = 8,
    kPluginObject = 9,
    kSyncPoint = 10,
};
using TriggerHandler = void (*)(NodeId owner, uint16_t property, const ScriptValue& value,
                                uint32_t parameter);
// Triggers of a kind stay pending while its `mustWait` says so.
void SetTriggerHandler(TriggerKind kind, TriggerHandler handler, bool (*mustWait)() = nullptr);

// --- Triggers ---
enum TriggerFlags : uint16_t {
    kTriggerDisabled = 0x40,
    kTruthOnly = 0x80
};  // compare only whether it is true

// True when there is a trigger afterwards; false for an expression that nothing can change.
bool AttachIconTrigger(TriggerKind kind, NodeId owner, uint16_t property, uint16_t flags = 0,
                       uint32_t parameter = 0);
void RescanTriggers(TriggerKind kind, NodeId owner);       // drops the owner's triggers of that kind
void RescanTriggersWith(uint16_t property, NodeId owner);  // drops the owner's triggers of that property

// --- One trigger, for whoever attached it; nothing happens when it isn't there ---
void EnableTrigger(NodeId owner, uint16_t property, bool enable);
void MarkTriggerPending(NodeId owner, uint16_t property);
bool TriggerListensFor(NodeId owner, uint16_t property, EngineEvent event, uint32_t parameter);
// What the next value is compared with.
ScriptValue GetTriggerValue(NodeId owner, uint16_t property);
void SetTriggerValue(NodeId owner, uint16_t property, const ScriptValue& value);
// For whoever has shown newer values: the next ones count as changes, whatever they are.
void ForgetTriggerValues(TriggerKind kind, NodeId owner);

void StartTriggers();  // start-up: hands in the triggers' part of the run state

}  // namespace player
