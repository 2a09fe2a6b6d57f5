/*
 * Connects the script interpreter with the running piece. One shared object holds the variables
 * and answers the interpreter's questions: whether to pause or stop, and which external functions
 * an icon can call. StartScriptHost has to run before scripts do; it hands that object to the
 * interpreter and ties the variables to the life of the run state, so that they are started,
 * restored, saved, released and reset along with it.
 */
#include "player/engine/walk/script_host.h"

#include "player/engine/plugins/modlet_events.h"
#include "player/engine/state/run_state.h"
#include "player/engine/state/score.h"
#include "player/engine/walk/clocks.h"
#include "player/engine/walk/idle.h"
#include "player/engine/walk/kernel.h"
#include "player/host/scripting/handler_functions.h"
#include "player/host/scripting/script_modlets.h"
#include "player/media/drivers/external_functions.h"
#include "player/script/language/code.h"

namespace player {

namespace {

class RunHost : public VariablesStore {
 public:
    bool IsPaused() override { return RunIsPaused(); }
    bool ShouldStop() override { return LearnerStopsScript(); }
    // The score and the time limit lie outside the store, so they are put back here as well.
    void ReinitialiseVariables() override {
        VariablesStore::ReinitialiseVariables();
        ResetScore();
        SetTimeOutLimit(0);
    }

    // External functions belong to the slot of the asking icon. This function and those below turn
    // the icon into its slot, so an id has to be used with an icon of the same slot.
    uint16_t FindExternalFunction(NodeId icon, std::string_view name) override {
        return UserCodeFindByName(SlotOf(icon), name);
    }
    std::string GetExternalFunctionName(NodeId icon, uint16_t id) override {
        return UserCodeGetName(SlotOf(icon), id);
    }
    int ExternalArgumentCount(NodeId icon, uint16_t id) override {
        return UserCodeArgCount(SlotOf(icon), id);
    }
    ValueType ExternalArgumentType(NodeId icon, uint16_t id, int n) override {
        return UserCodeArgType(SlotOf(icon), id, n);
    }
    bool ExternalLibraryIsThere(NodeId icon, uint16_t id) override {
        return UserCodeHasLibrary(SlotOf(icon), id);
    }
    ScriptValue CallExternalFunction(NodeId icon, uint16_t id, ScriptValue* arguments, int count) override {
        return CallUserFunction(icon, id, {arguments, static_cast<size_t>(count)});
    }

    // Called before the variables are started anew or restored, so that the change is announced
    // while the old values still stand.
    void EndScripts() { RunChanged(); }
} host;

}  // namespace

VariablesStore& RunVariables() { return host; }

void StartScriptHost() {
    SetScriptHost(&host);
    nodeTitleHooks.conditionText = [](NodeId response) {
        return ExprDecompile(response, WorldGetNodeItemPtr(response, kConditionExpression));
    };
    SetRunStateHandler(RunStateModule::kVariables,
                       {.startNew =
                            [](bool) {
                                host.EndScripts();
                                return host.StartNew();
                            },
                        .restore =
                            [](std::span<const uint8_t> block) {
                                host.EndScripts();
                                return host.Restore(block);
                            },
                        .save = [](std::span<uint8_t> block) { return host.Save(block); },
                        .release =
                            [] {
                                // Modlet events are shut down before the variables go, here and on
                                // a reset. Only the reset forgets the modlets too.
                                ModletEventsShutdown();
                                host.Release();
                            },
                        .reset =
                            [] {
                                ModletEventsShutdown();
                                host.Reset();
                                ScriptModletForgetAll(true);
                            }});
}

}  // namespace player
