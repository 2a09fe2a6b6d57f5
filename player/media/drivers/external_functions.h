// Functions of outside libraries, as scripts call them. Four records of a piece or library file give each function, by
// its id, a name, an entry, a prototype and a library; what is missing there may stand in the library itself
// (outside/functions.h). Handlers of scripting plug-ins are listed alike and go to their host.
//
// A function is looked up at its first call that succeeds and stays bound, with its library, until the piece closes.
// Whatever goes wrong shows message 115, and the script goes on with the empty value.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "player/media/drivers/native_library.h"
#include "player/script/values/value.h"
#include "player/store/records/record_id.h"

namespace player {

ScriptValue CallUserFunction(NodeId icon, uint16_t id, std::span<ScriptValue> arguments);
void UnloadUserCodeLibraries();

// --- For the compiler ---
int UserCodeArgCount(uint16_t slot, uint16_t id);  // -1: it has no prototype
ValueType UserCodeArgType(uint16_t slot, uint16_t id, int n);
bool UserCodeHasLibrary(uint16_t slot, uint16_t id);  // on record; the file may be missing

// --- For other outside code of a piece ---
// Along the piece's search path; for "U32" also the same name with "UCD". Shows no message.
LoadedLibrary UserCodeLoadLibrary(FileSpec file);
// The text of a block that outside code has returned, which is freed. Says what is wrong with it.
std::string AcceptReturnedBlock(const void* block, std::string_view entryName);

}  // namespace player
