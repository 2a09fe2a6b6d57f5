// The variables of the running piece. Each value has a place, found by its owner and its number:
//
//     user variables       of a piece or library file; they begin with the value that the file brings along
//     run-time variables   defined by name while the piece runs, by libraries, plug-ins and outside programs
//     kept values          of the player's own variables, for the piece or for single icons
//
// What belongs to a whole file has the file as its owner: its slot with node number 0. Variables that the code of a
// library names are those of the same name in the piece; one that the piece lacks is defined at run time.
//
// The store is also what scripts see of icons (ScriptHost). The engine derives its host from it. All values, and the
// objects and symbols that they hold, are saved with the learner's records (variables_store_state.cpp).
#pragma once

#include <bitset>
#include <map>
#include <span>
#include <string>
#include <utility>

#include "player/core/bytes.h"
#include "player/core/error_code.h"
#include "player/script/language/host.h"

namespace player {

// Which variables, by number.
using VariableSet = std::bitset<kLastRuntimeVariable + 1>;

// What the player keeps for an icon beside the variables that scripts know: its answer for the course's records.
constexpr uint16_t kTrackedAnswer = 12288;

class VariablesStore : public ScriptHost {
 public:
    // --- Variables ---
    VariablePlace* FindPlace(NodeId icon, NodeId owner, uint16_t id) override;
    ScriptValue InitialValueOf(NodeId icon, NodeId owner, uint16_t id) override;
    // The engine adds what it keeps elsewhere, such as the judging counters.
    void ReinitialiseVariables() override;

    uint16_t FindVariable(NodeId icon, std::string_view name) override;
    uint16_t FindIconVariable(NodeId owner, std::string_view name) override;
    uint16_t FindRuntimeVariable(NodeId icon, std::string_view name) override;
    std::string GetVariableName(NodeId icon, uint16_t id) override;
    uint16_t TranslateVariableId(NodeId from, uint16_t id, NodeId to) override;

    // The icon against which the names in a library's code resolve while that runs; 0: none.
    NodeId VariableContext() override { return context_; }
    void SetVariableContext(NodeId icon) { context_ = icon; }

    // Defines a variable for the icon's file (0: the running piece), or finds it. 0 when all numbers are taken.
    uint16_t CreateRuntimeVariable(NodeId icon, std::string_view name);
    // Nothing in the player uses this.
    void ReleaseRuntimeVariable(NodeId icon, uint16_t id);

    // --- Icons ---
    ScriptError FindIcon(NodeId icon, std::string_view title, NodeId& found) override;
    bool IconIsValid(NodeId icon) override;
    std::string GetIconTitle(NodeId icon) override;
    bool IconIsInLibrary(NodeId icon) override;

    // --- Changes, for triggers ---
    // One of the player's own variables shows something else now.
    void MarkVariableChanged(uint16_t id) {
        if (id <= kLastRuntimeVariable) ChangedVariables::Note(id);
    }
    // From now on a change inside an object that the variable holds counts as well.
    void WatchVariable(uint16_t id);
    // All that were assigned or marked since the last call, and the watched ones whose object changed.
    VariableSet TakeChangedVariables();

    // --- The run's state, in the learner's records file ---
    static constexpr size_t kStateSize = 32;
    ErrorCode StartNew();  // of an empty store; makes the records
    ErrorCode Save(std::span<uint8_t> state);
    ErrorCode Restore(std::span<const uint8_t> state);
    void Release();  // forgets all values, not the records; a script that still runs ends
    void Reset();    // forgets the records, too

    // Plug-ins keep two blocks beside the variables: what they handle, and their events.
    enum PluginState { kPluginHandlers, kPluginEvents, kPluginStates };
    struct PluginStateHooks {
        bool (*save)(Bytes& block) = nullptr;  // false: the whole save fails
        void (*restore)(std::span<const uint8_t> block) = nullptr;
    };
    void SetPluginState(PluginState which, PluginStateHooks hooks) { plugins_[which] = hooks; }

 private:
    struct Key {
        NodeId owner = 0;
        uint16_t id = 0;
        auto operator<=>(const Key&) const = default;
    };
    struct RuntimeName {
        uint32_t owners = 0;
        std::string name;
    };
    // Records of the learner's file, as the saved state names them.
    enum StateRecord {
        kPlaces,
        kSymbols,
        kSymbolNames,
        kHandlers,
        kEvents,
        kObjects,
        kReserved,
        kRuntimeNames,
        kEntryTexts,
        kMatchedEvents,
        kPrerolls,
        kArray,
        kTrackedAnswers,
        kStateRecords
    };
    struct IconList;  // values that are saved apart, by icon
    static const IconList kIconLists[];

    void ForgetValues();
    void NoteChangedObjects();
    void TranslateForLibrary(Key& key);
    uint16_t FindRuntimeName(std::string_view name) const;
    bool MakeRecords();
    ErrorCode TakeRecords(std::span<const uint8_t> state);
    ErrorCode Load(std::span<const uint8_t> state);
    ErrorCode StorePart(StateRecord part, Bytes bytes);
    Bytes LoadPart(StateRecord part) const;

    std::map<Key, VariablePlace> places_;
    std::map<uint16_t, RuntimeName> runtimeNames_;
    VariableSet watched_;
    // The places of those, as found when the places had that version and number.
    std::vector<std::pair<uint16_t, const VariablePlace*>> watchedPlaces_;
    std::pair<uint32_t, size_t> watchedPlacesOf_;
    uint32_t objectTime_ = 0;
    NodeId context_ = 0;
    PluginStateHooks plugins_[kPluginStates];
    uint16_t records_[kStateRecords] = {};
    std::vector<uint16_t> textRecords_;  // one for each long text that was saved
};

}  // namespace player
