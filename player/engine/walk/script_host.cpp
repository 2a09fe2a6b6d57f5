#include "player/engine/walk/script_host.h"

#include "platform/windows/windows.h"
#include "player/core/player_state.h"
#include "player/engine/state/clocks.h"
#include "player/engine/walk/kernel.h"
#include "player/engine/state/run_state.h"
#include "player/engine/state/score.h"
#include "player/script/language/property_value.h"
#include "player/ui/input_polling.h"

namespace player {

namespace {

// The learner can stop a script that never ends: by Ctrl+Break, or by closing the player.
bool LearnerStops() {
    using namespace platform;
    Message message;
    if (PlayerIsQuitting() || IsBreakKeyPressed()) return true;
    if (!PeekMessage(message, kNoWindow, 0, 0, Peek::kKeep)) return false;
    return message.message == kWmQuit ||
           PeekMessage(message, GetMainWindow(), kWmClose, kWmClose, Peek::kKeep) ||
           (PeekMessage(message, GetMainWindow(), kWmSysCommand, kWmSysCommand, Peek::kKeep) &&
            (message.wParam & 0xFFF0) == kScClose);
}

class RunHost : public VariablesStore {
 public:
    bool IsPaused() override { return KernelIsPaused(); }
    bool ShouldStop() override { return LearnerStops(); }
    void ReinitialiseVariables() override {
        VariablesStore::ReinitialiseVariables();
        ResetScore();
        SetTimeOutLimit(0);
    }
    void EndScripts() { RunChanged(); }
} host;

}  // namespace

VariablesStore& RunVariables() { return host; }

void StartScriptHost() {
    SetScriptHost(&host);
    StartPropertyValues();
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
                        .release = [] { host.Release(); },
                        .reset = [] { host.Reset(); }});
}

}  // namespace player
