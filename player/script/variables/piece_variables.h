// The variables that a piece or library file brings along: their names and first values, two records of items by
// variable number. Names match without regard to case; the name "%" marks a number that is not in use. A variable
// exists when it has a first value, so an icon's own values (in its data) make variables of that icon.
//
// The running piece's names are indexed when it opens; those of other files are looked through.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "player/script/values/value.h"
#include "player/store/records/record_id.h"

namespace player {

void BuildVariableIndex(uint16_t slot);
void ForgetVariableIndex(uint16_t slot);
void StartPieceVariables();  // has both called as pieces open and close

// `icon` chooses the variables of that icon; 0: of the file.
uint16_t FindVariable(uint16_t slot, NodeId icon, std::string_view name);  // 0: none
std::string GetVariableName(uint16_t slot, uint16_t id);                   // empty: not in use
// Nothing in the player uses this.
uint16_t GetHighestVariableId(uint16_t slot);
bool VariableExists(uint16_t slot, NodeId icon, uint16_t id);
// 0 for a variable that does not exist.
ScriptValue GetInitialValue(uint16_t slot, NodeId icon, uint16_t id);

// Until an answer of false; that variable's number, else 0.
uint16_t ForEachVariable(uint16_t slot, NodeId icon,
                         const std::function<bool(uint16_t id, const std::string& name)>& callback);

}  // namespace player
