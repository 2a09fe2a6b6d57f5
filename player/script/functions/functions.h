// The functions of the language that need nothing but the language itself. Each family hands in its
// handlers when the player starts; other rooms do the same for theirs. A family is one file with one table of
// handlers; `script_console --missing` lists the rows that nobody serves.
#pragma once

#include <optional>
#include <span>
#include <string>

#include "player/script/values/script_error.h"
#include "player/script/values/value.h"
#include "player/script/variables/player_variables.h"

namespace player {

void StartScriptFunctions();  // all of the families below, and the variables of player_variables.h

void StartEvaluationFunctions();  // Eval and its kin
void StartMathFunctions();
void StartTextFunctions();
void StartListFunctions();
void StartRectFunctions();  // and conversions between types
void StartDateFunctions();
void StartFileFunctions();
void StartVariableFunctions();
void StartAuthoringFunctions();

// A list, rectangle or point with copies of all that it holds; cleared for other values, and when it is too large.
ScriptValue CopyOfObject(const ScriptValue& value);

// Runs a function in the authoring partner's window, for CallTarget. Without a partner there is no caller.
struct PartnerAnswer {
    ScriptError status = ScriptError::kNone;
    ScriptValue value;
};
using PartnerCaller = PartnerAnswer (*)(uint16_t function, std::span<const ScriptValue> arguments);
void SetPartnerCaller(PartnerCaller caller);
ScriptError CheckPartnerCall(uint16_t function, size_t argumentCount);  // whether either side may ask for it

// Fetches a text from the internet, or its first `most` bytes, for ReadURL and ReadExtFile; nothing when that fails or
// is given up. Without a reader every address fails.
using AddressReader = std::optional<std::string> (*)(const std::string& address, size_t most);
void SetAddressReader(AddressReader reader);

}  // namespace player
