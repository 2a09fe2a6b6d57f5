#include "player/engine/walk/executors.h"

#include <array>

#include "player/core/internal_error.h"
#include "player/core/resources.h"
#include "player/engine/presentation/presentation.h"
#include "player/engine/responses/buttons.h"
#include "player/engine/state/branch_data.h"
#include "player/engine/state/timing.h"
#include "player/engine/walk/clocks.h"
#include "player/engine/walk/kernel.h"

namespace player {

namespace {

std::array<IconExecutor, kMentorixIcon + 1> executors;

// --- Maps ---

uint16_t ExecMapIcon(const IconExecMessage& message) {
    if (message.code != kMsgStart) return 0;
    if (NodeId child = NodeFirstChild(message.icon); child != 0) KernelSetCurrent(child, kStateEnter);
    return 0;
}

// --- Waits ---

void StartWait(NodeId icon) {
    FlushDisplay();
    bool hasButton = Setting(icon, kWaitShowsButton);
    if (hasButton) CreateEngineButton(true, icon, ObjectKind::kContinueButton);
    bool hasLimit = StartTimeLimit(icon);
    KernelSetState(kStateWait);
    FlushDisplay();
    if (hasLimit || hasButton || Setting(icon, kWaitEndsByKey) || Setting(icon, kWaitEndsByClick)) return;
    EndWaitIcon(icon);
}

void EraseWait(NodeId icon) {
    EraseIconObject(icon, ObjectKind::kContinueButton);
    ClockErase(icon, ClockOwner::kIcon);
}

uint16_t ExecWaitIcon(const IconExecMessage& message) {
    switch (message.code) {
        case kMsgStart: StartWait(message.icon); return 0;
        case kMsgErase:
            EraseWait(message.icon);
            StopPerfTiming(kMeasureFromEnd, kWaitIcon, message.icon);
            return 0;
        case kMsgClick: return Setting(message.icon, kWaitEndsByClick) && EndWaitIcon(message.icon);
        case kMsgKey:
            if (Setting(message.icon, kWaitEndsByKey)) {
                EndWaitIcon(message.icon);
            } else if (RepeatsUntilKeyAround(message.icon)) {
                TakeRepeatKey();
            }
            return 1;  // used up in any case
        case kMsgCallAway: SetContinueButtonLook(message.icon, false); return 0;
        case kMsgCallBack:
        case kMsgEnteredByJump: SetContinueButtonLook(message.icon, true); return 0;
        default: return 0;
    }
}

}  // namespace

std::string NameOfType(int type) {
    constexpr int kTypeNames = 6972;
    return LoadResString(kTypeNames + type - 1);
}

void SetIconExecutor(IconType type, IconExecutor executor) { executors[type] = executor; }

uint16_t CallIconExec(const IconExecMessage& message) {
    uint8_t type = NodeGetType(message.icon);
    if (type == kNoIcon || type == kCalculationIcon || type >= executors.size()) return 0;
    if (executors[type] == nullptr) ReportInternalError("executors", type);
    return executors[type](message);
}

bool EndWaitIcon(NodeId icon) {
    if (!KernelEndWait(icon)) return false;
    EraseWait(icon);
    return true;
}

void StartPlainExecutors() {
    SetIconExecutor(kMapIcon, ExecMapIcon);
    SetIconExecutor(kMentorixIcon, ExecMapIcon);
    SetIconExecutor(kWaitIcon, ExecWaitIcon);
}

}  // namespace player
