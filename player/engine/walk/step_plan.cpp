// The queue, and its part of the run state:
//
//      0  u32 0, u32 room in bytes, u16 steps, u16 place of insertion, u16 record, u32 size of a step
//
// The record holds the steps {u16 kind, u32 icon, u32 argument, u32 other icon, u16 flags}, the next one last. That is
// a kAwaitPane: between two steps of the kernel no other one can be the next.
#include "player/engine/walk/step_plan.h"

#include <algorithm>
#include <ranges>
#include <span>

#include "player/core/bytes.h"
#include "player/engine/state/records_file.h"
#include "player/engine/state/run_state.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/clocks.h"
#include "player/engine/walk/erasing.h"
#include "player/engine/walk/jumps.h"
#include "player/engine/walk/kernel.h"

namespace player {

namespace {

constexpr uint32_t kStepSize = 16;
constexpr size_t kMostSteps = 0xFFFF;

Plan queue;  // the next step last
uint16_t record = 0;

ErrorCode StartNew(bool) {
    queue.clear();
    record = NewRecord();
    return record != 0 ? ErrorCode::kOk : ErrorCode::kMemoryFull;
}

ErrorCode Restore(std::span<const uint8_t> block) {
    queue.clear();
    ByteReader reader(block);
    reader.Skip(8);
    size_t count = reader.U16();
    reader.Skip(sizeof(uint16_t));
    record = reader.U16();
    if (count == 0) return ErrorCode::kOk;
    std::optional<Bytes> bytes = LoadRecordsRecord(record);
    if (!bytes || bytes->size() != count * kStepSize) return ErrorCode::kWrongSize;
    ByteReader steps(*bytes);
    for (size_t i = 0; i < count; ++i) {
        PlanStep step{static_cast<StepKind>(steps.U16())};
        step.icon = steps.U32();
        step.argument = steps.U32();
        step.other = steps.U32();
        step.flags = steps.U16();
        queue.push_back(step);
    }
    // An older record does not name the pane: it waits for the one that ends next.
    if (queue.back().kind != StepKind::kAwaitPane) queue.push_back({StepKind::kAwaitPane});
    return ErrorCode::kOk;
}

ErrorCode Save(std::span<uint8_t> block) {
    if (queue.size() > kMostSteps) return ErrorCode::kMemoryFull;
    ByteWriter steps;
    for (const PlanStep& step : queue) {
        steps.U16(static_cast<uint16_t>(step.kind));
        steps.U32(step.icon);
        steps.U32(step.argument);
        steps.U32(step.other);
        steps.U16(step.flags);
    }
    ByteWriter writer;
    writer.U32(0);
    writer.U32(static_cast<uint32_t>(steps.size()));
    writer.U16(static_cast<uint16_t>(queue.size()));
    writer.U16(static_cast<uint16_t>(queue.size()));
    writer.U16(record);
    writer.U32(kStepSize);
    std::ranges::copy(writer.bytes(), block.begin());
    return WriteRecord(record, steps.Take());
}

void Release() {
    queue.clear();
    record = 0;
}

void Reset() {
    DropRecord(record);
    Release();
}

// --- Waiting for panes ---

bool LiesInPane(NodeId icon, NodeId head) {
    const NodeId framework = NodeGetParent(head), child = ChildOnPath(framework, icon);
    return child != 0 && NodeBranchSlot(framework, child) == NodeBranchSlot(framework, head);
}

}  // namespace

void StartStepPlan() {
    SetRunStateHandler(
        RunStateModule::kStepPlan,
        {.startNew = StartNew, .restore = Restore, .save = Save, .release = Release, .reset = Reset});
}

void RunPlan(const Plan& plan) {
    queue.insert(queue.end(), plan.rbegin(), plan.rend());
    GoOnWithPlan();
}

void GoOnWithPlan() {
    for (bool goesOn = true; goesOn && !queue.empty();) {
        const PlanStep step = queue.back();
        queue.pop_back();
        if (step.kind == StepKind::kRunList) queue.push_back({StepKind::kAwaitPane, step.other});
        goesOn = RunStep(step);
    }
    RunPendingTriggers();
}

bool PlanAwaitsPane(NodeId head) {
    return !queue.empty() && queue.back().kind == StepKind::kAwaitPane &&
           (queue.back().icon == head || queue.back().icon == 0);
}

bool PlanLeaves(NodeId icon) {
    return std::ranges::any_of(
        queue, [icon](const PlanStep& step) { return step.kind == StepKind::kExit && step.icon == icon; });
}

void GiveUpPlansFor(NodeId target, size_t callsLeft) {
    const auto callers = std::span(KernelCallList()).first(callsLeft);
    auto goesOnIn = [&](NodeId head) {
        return LiesInPane(target, head) || std::ranges::any_of(callers, [head](const CallListEntry& call) {
                   return LiesInPane(call.caller.icon, head);
               });
    };
    const size_t waiting = queue.size();
    while (!queue.empty() && !(queue.back().kind == StepKind::kAwaitPane && goesOnIn(queue.back().icon))) {
        const PlanStep step = queue.back();
        queue.pop_back();
        if (step.kind == StepKind::kNavigation) RunStep(step);  // back to what it was before the pane
    }
    if (queue.size() < waiting) RingDueClocks();
}

}  // namespace player
