// The queue, and its part of the run state:
//
//      0  u32 0, u32 room in bytes, u16 steps, u16 place of insertion, u16 record, u32 size of a step
//
// The record holds the steps {u16 kind, u32 a, u32 argument, u32 b, u16 flags}, the next one last.
#include "player/engine/walk/step_plan.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "player/core/bytes.h"
#include "player/engine/state/records_file.h"
#include "player/engine/state/run_state.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/jumps.h"
#include "player/engine/walk/kernel.h"

namespace player {

namespace {

constexpr uint32_t kStepSize = 16;
constexpr size_t kMostSteps = 0xFFFF / kStepSize;

struct StepQueue {
    std::vector<PlanStep> steps;
    size_t insertAt = 0;
    uint16_t record = 0;
} queue;

ErrorCode StartNew(bool) {
    queue = {};
    queue.record = NewRecord();
    return queue.record != 0 ? ErrorCode::kOk : ErrorCode::kMemoryFull;
}

ErrorCode Restore(std::span<const uint8_t> block) {
    queue = {};
    ByteReader reader(block);
    reader.Skip(8);
    size_t count = reader.U16();
    queue.insertAt = std::min<size_t>(reader.U16(), count);
    queue.record = reader.U16();
    if (count == 0) return ErrorCode::kOk;
    std::optional<Bytes> bytes = LoadRecordsRecord(queue.record);
    if (!bytes || bytes->size() != count * kStepSize) return ErrorCode::kWrongSize;
    ByteReader steps(*bytes);
    for (size_t i = 0; i < count; ++i) {
        PlanStep step{static_cast<StepKind>(steps.U16())};
        step.a = steps.U32();
        step.argument = steps.U32();
        step.b = steps.U32();
        step.flags = steps.U16();
        queue.steps.push_back(step);
    }
    return ErrorCode::kOk;
}

ErrorCode Save(std::span<uint8_t> block) {
    ByteWriter steps;
    for (const PlanStep& step : queue.steps) {
        steps.U16(static_cast<uint16_t>(step.kind));
        steps.U32(step.a);
        steps.U32(step.argument);
        steps.U32(step.b);
        steps.U16(step.flags);
    }
    ByteWriter writer;
    writer.U32(0);
    writer.U32(static_cast<uint32_t>(steps.size()));
    writer.U16(static_cast<uint16_t>(queue.steps.size()));
    writer.U16(static_cast<uint16_t>(queue.insertAt));
    writer.U16(queue.record);
    writer.U32(kStepSize);
    std::ranges::copy(writer.bytes(), block.begin());
    return WriteRecord(queue.record, steps.Take());
}

void Release() { queue = {}; }

void Reset() {
    DropRecord(queue.record);
    queue = {};
}

}  // namespace

void StartStepPlan() {
    SetRunStateHandler(
        RunStateModule::kStepPlan,
        {.startNew = StartNew, .restore = Restore, .save = Save, .release = Release, .reset = Reset});
}

void PlanReset(OldPlan old) {
    if (old == OldPlan::kDrop) queue.steps.clear();
    queue.insertAt = queue.steps.size();
}

// The next step stands last, so each new one goes before those of its plan that are there already.
void PlanPush(const PlanStep& step) {
    if (queue.steps.size() >= kMostSteps) return;
    queue.insertAt = std::min(queue.insertAt, queue.steps.size());
    queue.steps.insert(queue.steps.begin() + static_cast<std::ptrdiff_t>(queue.insertAt), step);
}

void PlanWithdraw() { queue.steps.resize(std::min(queue.insertAt, queue.steps.size())); }

bool PlanIsEmpty() { return queue.steps.empty(); }

bool PlanPop(PlanStep& step) {
    if (queue.steps.empty()) return false;
    step = queue.steps.back();
    queue.steps.pop_back();
    return true;
}

bool PlanEndWait(NodeId caller) {
    for (PlanStep& step : queue.steps) {
        if (step.kind != StepKind::kArriveAndCall || step.a != caller || step.argument != kStateWait)
            continue;
        step.argument = kStateLeave;
        return true;
    }
    return false;
}

bool PlanRedirectCall(NodeId page, NodeId instead) {
    for (auto step = queue.steps.rbegin(); step != queue.steps.rend(); ++step) {
        if (step->kind != StepKind::kArriveAndCall || step->b != page) continue;
        step->b = instead;
        return true;
    }
    return false;
}

std::vector<PlanStep> PlanWaitingCalls() {
    std::vector<PlanStep> calls = queue.steps;
    std::erase_if(calls,
                  [](const PlanStep& step) { return step.kind != StepKind::kArriveAndCall || step.b == 0; });
    return calls;
}

void PlanDropKept() {
    auto kept = static_cast<std::ptrdiff_t>(std::min(std::exchange(queue.insertAt, 0), queue.steps.size()));
    queue.steps.erase(queue.steps.begin(), queue.steps.begin() + kept);
}

void RunStepPlan() {
    for (PlanStep step; PlanPop(step) && RunStep(step);) continue;
    RunPendingTriggers();
}

}  // namespace player
