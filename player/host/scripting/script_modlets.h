// The scripting host: the plug-in classes that have a message table, the objects that scripts make of them, and
// the one way by which their methods are called. Scripts know an object by a key, which stays the same when the
// learner comes back. Each class also has one shared object, for its global and parent methods.
//
// A call that cannot be made shows message 248 and gives the integer 0; it is no error of the script. Methods may
// run scripts and delete the very object that they are called on.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "player/core/bytes.h"
#include "player/core/format.h"
#include "player/host/registry/session.h"
#include "player/host/scripting/message_table.h"
#include "player/script/values/value.h"
#include "zel/scripting.h"

namespace player {

// Reads the tables of the session's plug-in files, and hands in NewObject and its three fellows.
void ScriptModletHostInit(ZelSession& session);
void ScriptModletHostShutdown();

// --- Calls. The arguments are converted in place, as the table declares them. ---

int32_t ScriptModletNewObject(std::string_view modlet, std::span<ScriptValue> arguments);  // its key, or 0
void ScriptModletDeleteObject(int32_t key);
void ScriptModletForgetAll(bool keepShared);

ScriptValue ScriptModletCallObject(int32_t key, std::string_view handler, std::span<ScriptValue> arguments);
ScriptValue ScriptModletCallParent(std::string_view modlet, std::string_view handler,
                                   std::span<ScriptValue> arguments);
ScriptValue ScriptModletCallGlobal(std::string_view handler, std::span<ScriptValue> arguments);

// Cells for the length of one call into a plug-in, whatever its interface.
class ArgumentCells {
 public:
    explicit ArgumentCells(size_t count) : cells_(count) {}  // empty ones
    ArgumentCells(const ArgumentCells&) = delete;
    ArgumentCells& operator=(const ArgumentCells&) = delete;
    ~ArgumentCells();
    ZelMMValue& operator[](size_t index) { return cells_[index]; }
    ZelMMValue* data() { return cells_.data(); }
    int32_t count() const { return static_cast<int32_t>(cells_.size()); }

 private:
    std::vector<ZelMMValue> cells_;
};

// --- What is registered. It stays as it is until the host ends. ---

struct ScriptModletEntry {
    ZelRef<RegistryEntry> registered;
    std::string path;  // of its file
    std::string name;
    ZelID classId;
    std::vector<ScriptFuncDescriptor> handlers;
    ZelRef<IZelMMXScript> shared;  // from its first use on
};
ScriptModletEntry* ScriptModletByName(std::string_view name);

struct GlobalHandler {
    ScriptModletEntry* modlet = nullptr;
    const ScriptFuncDescriptor* handler = nullptr;  // null: none of that name
};
GlobalHandler ScriptModletFind(std::string_view handler);

// The sub-texts of message 248.
enum class ScriptModletError {
    kNoMemory = 1,
    kNoModlet = 2,
    kArgumentCount = 4,
    kNoHandler = 5,
    kNoObject = 6,
    kNoInstance = 7,
    kBadLine = 9,
    kDuplicateModlet = 10,
    kDuplicateGlobal = 11,
    kNotRestored = 12,
    kNoName = 13,
};
void ShowScriptModletError(ScriptModletError error, std::initializer_list<FormatArgument> arguments);

// --- The objects in the learner's records ---
//
//     for each class that has any:  i16 1, class id, i16 length and the name, i16 1 and the shared object's data
//                                   or i16 0, i32 count, for each object i32 key and its data
//     i16 0                         data: i32 length and what the object wrote (IZelModletPersist)

Bytes ScriptModletSaveState();
void ScriptModletRestoreState(std::span<const uint8_t> block);

}  // namespace player
