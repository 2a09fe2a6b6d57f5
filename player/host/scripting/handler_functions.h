// Global methods of plug-ins, as scripts call them: by name, like any outside function. A file lists such a function
// by its id with a prototype of "X" and the Modlet's name. Whoever serves outside functions asks here first.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "player/script/values/value.h"
#include "player/store/files/file_spec.h"

namespace player {

// The names of a file's outside functions, of whatever kind.
uint16_t UserCodeFindByName(uint16_t slot, std::string_view name);  // 0: none
std::string UserCodeGetName(uint16_t slot, uint16_t id);
// A function's item in one of the four records.
std::string UserCodeText(uint16_t slot, int16_t recordType, uint16_t id);

bool UserCodeIsModletHandler(uint16_t slot, uint16_t id);

// Nothing when the function is not a plug-in's business.
std::optional<ScriptValue> ScriptModletHandlerCall(uint16_t slot, uint16_t id,
                                                   std::span<ScriptValue> arguments);

int ScriptModletHandlerArgCount(uint16_t slot, uint16_t id);               // 0 without such a handler
uint8_t ScriptModletHandlerArgType(uint16_t slot, uint16_t id, int n);     // a type code of outside functions
std::optional<FileSpec> ScriptModletFileSpec(uint16_t slot, uint16_t id);  // the file that has the handler

}  // namespace player
