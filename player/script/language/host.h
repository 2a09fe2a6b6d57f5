// What the language needs of the piece that it runs in: the places of variables, and names of variables, icons
// and outside functions. The engine implements this over the open piece; PlainHost (plain_host.h) keeps all of it
// in memory for the script console and tests.
//
// A variable has one place that stays where it is, so running code goes straight to its value. Whenever places
// move or vanish, or names lead to other places, the host calls PlacesMoved, and code looks its variables up
// again. Assignments call NoteChanged; whoever watches variables takes the ChangedVariables. A variable never
// holds a cleared value: it would read as the integer 0, so that is what its place holds.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "player/script/values/script_error.h"
#include "player/script/values/value.h"
#include "player/store/records/record_id.h"

namespace player {

constexpr int32_t kScriptArraySize = 2501;

constexpr uint16_t kFirstRuntimeVariable = 12289;
constexpr uint16_t kLastRuntimeVariable = 16383;

// The numbers of the variables that changed, each once.
class ChangedVariables {
 public:
    static void Note(uint16_t id) {
        if (isNoted_[id]) [[likely]]
            return;
        isNoted_[id] = true;
        ids_[count_++] = id;
    }
    // Begins anew; the numbers are valid until the next Note.
    static std::span<const uint16_t> Take() {
        std::span<const uint16_t> ids(ids_, count_);
        for (uint16_t id : ids) isNoted_[id] = false;
        count_ = 0;
        return ids;
    }

 private:
    static inline bool isNoted_[kLastRuntimeVariable + 1];
    static inline uint16_t ids_[kLastRuntimeVariable + 1];
    static inline size_t count_ = 0;
};

struct VariablePlace {
    ScriptValue value = 0;
    uint16_t id = 0;  // under which its changes are noted

    void NoteChanged() const { ChangedVariables::Note(id); }
};

enum class VariableClass { kNone = 0, kUser = 1, kSystem = 2, kRuntime = 3 };

constexpr VariableClass ClassifyVariableId(uint16_t id) {
    if (id == 0 || id > kLastRuntimeVariable) return VariableClass::kNone;
    return id <= 8192 ? VariableClass::kUser : id <= 12288 ? VariableClass::kSystem : VariableClass::kRuntime;
}

class ScriptHost {
 public:
    virtual ~ScriptHost() = default;

    // --- Variables ---
    // Where the value of a user or run-time variable lies, for code that runs for `icon`; `owner` is the icon
    // named with "@", 0 for none. Also for those of the player's own variables that are simply kept. Makes the
    // place, with its initial value, when needed; null when there is no such variable.
    virtual VariablePlace* FindPlace(NodeId icon, NodeId owner, uint16_t id) = 0;
    uint32_t placesVersion() const { return placesVersion_; }
    // What Initialize gives back to a user or run-time variable, and to all of them.
    virtual ScriptValue InitialValueOf(NodeId, NodeId, uint16_t) { return 0; }
    virtual void ReinitialiseVariables() {}
    std::vector<ScriptValue>& scriptArray() { return scriptArray_; }  // of ArraySet, as far as it is in use

    // --- Names of variables ---
    virtual uint16_t FindVariable(NodeId icon, std::string_view name) = 0;     // of the piece; 0: none
    virtual uint16_t FindIconVariable(NodeId, std::string_view) { return 0; }  // that icon's own
    virtual uint16_t FindRuntimeVariable(NodeId, std::string_view) { return 0; }
    virtual std::string GetVariableName(NodeId icon, uint16_t id) = 0;  // empty: deleted

    // --- Icons ---
    // The icon with that title in the file of `icon`: kNone, kUnknownIcon or kAmbiguousIcon.
    virtual ScriptError FindIcon(NodeId, std::string_view, NodeId&) { return ScriptError::kUnknownIcon; }
    virtual bool IconIsValid(NodeId) { return false; }
    virtual std::string GetIconTitle(NodeId) { return {}; }
    virtual bool IconIsInLibrary(NodeId) { return false; }
    // The icon against which variables resolve while code of a library runs; 0: none.
    virtual NodeId VariableContext() { return 0; }
    virtual void SetVariableContext(NodeId) {}
    // The variable of the same name in the file of another icon; 0: none.
    virtual uint16_t TranslateVariableId(NodeId, uint16_t id, NodeId) { return id; }

    // --- Outside functions, numbered from 1 to 0x2FFF ---
    virtual uint16_t FindExternalFunction(NodeId, std::string_view) { return 0; }
    virtual std::string GetExternalFunctionName(NodeId, uint16_t) { return {}; }
    virtual int ExternalArgumentCount(NodeId, uint16_t) { return -1; }  // required ones; -1: unknown
    virtual ValueType ExternalArgumentType(NodeId, uint16_t, int) { return ValueType::kAny; }
    virtual bool ExternalLibraryIsThere(NodeId, uint16_t) { return false; }
    virtual ScriptValue CallExternalFunction(NodeId, uint16_t, ScriptValue*, int) { return {}; }

    // --- The run ---
    uint32_t runState() const { return runState_; }
    virtual bool IsPaused() { return false; }
    // Asked now and then by scripts that loop for long. True ends them.
    virtual bool ShouldStop() { return false; }

 protected:
    void PlacesMoved() { placesVersion_ = ++lastVersion_; }
    void RunChanged() { ++runState_; }  // paused, or another piece runs: scripts end

 private:
    std::vector<ScriptValue> scriptArray_;
    // Code that was ready to run for one host is not for the next one.
    static inline uint32_t lastVersion_ = 0;
    uint32_t placesVersion_ = ++lastVersion_;
    uint32_t runState_ = 0;
};

// The one that serves all scripts. There must be one before any script compiles or runs.
void SetScriptHost(ScriptHost* host);
ScriptHost& GetScriptHost();

}  // namespace player
