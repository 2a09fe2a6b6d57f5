// Settings of icons that are expressions: a time limit, a position, a condition. They are stored as compiled code
// in the icon's data, one item for each. An icon that lacks one has whatever default the caller names; one whose
// code fails has the empty value. Code that has run is kept ready as long as the icon's bytes stay the same.
#pragma once

#include <cstdint>
#include <optional>

#include "player/script/values/script_error.h"
#include "player/script/values/value.h"
#include "player/store/records/record_id.h"

namespace player {

// Nothing when the icon has no such property.
std::optional<ScriptValue> IconPropValue(NodeId icon, uint16_t property, ScriptError* error = nullptr);
// Runs any code in the data of `holder` for an icon; assignments are allowed when it is there for what it does.
std::optional<ScriptValue> RunIconCode(NodeId icon, NodeId holder, uint16_t item, bool assignmentsAllowed,
                                       ScriptError* error = nullptr);
bool IconPropBool(NodeId icon, uint16_t property, bool missing);
int32_t IconPropLong(NodeId icon, uint16_t property, int32_t missing);
double IconPropReal(NodeId icon, uint16_t property, double missing);

// Whether the property is more than a plain text.
// Nothing in the player uses this.
bool IconPropIsExpression(NodeId icon, uint16_t property);

// Runs the calculation that is attached to the icon, if it has one that runs when the icon is entered. True when it
// ran: what depends on variables is to be looked at before the piece goes on.
bool IconRunOnEnter(NodeId icon);

void ForgetKeptCode(uint16_t slot);  // of a file that closes

void StartPropertyValues();  // lets the file layer ask for the files that icons name

}  // namespace player
