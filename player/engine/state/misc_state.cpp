// The stored form: u16 flags (bit 0: PresetEntry was not assigned), 48 bytes of drawing state.
#include "player/engine/state/misc_state.h"

#include "player/engine/state/run_state.h"

namespace player {

namespace {

// Comes after the two bytes of flags, so the block must have at least 2 + 48 = 50 bytes.
constexpr size_t kDrawingStateAt = 2;

bool presetIsUntouched = true;
// Until hooks are handed in, its defaults do nothing, so a run can start, restore and save without
// the drawing functions.
DrawingStateHooks drawing;

ErrorCode StartNew(bool) {
    ExecMiscSetFlag(true);
    drawing.reset();
    return ErrorCode::kOk;
}

ErrorCode Restore(std::span<const uint8_t> block) {
    ExecMiscSetFlag((block[0] & 1) != 0);
    drawing.restore(block.subspan(kDrawingStateAt).first<kDrawingStateSize>());
    return ErrorCode::kOk;
}

ErrorCode Save(std::span<uint8_t> block) {
    // Writes the low byte of the flags, 1 or 0; Restore looks at bit 0 alone.
    block[0] = ExecMiscGetFlag();
    drawing.save(block.subspan(kDrawingStateAt).first<kDrawingStateSize>());
    return ErrorCode::kOk;
}

}  // namespace

void ExecMiscSetFlag(bool matched) { presetIsUntouched = matched; }
bool ExecMiscGetFlag() { return presetIsUntouched; }

void SetDrawingStateHooks(DrawingStateHooks hooks) { drawing = hooks; }

void StartMiscState() {
    SetRunStateHandler(RunStateModule::kMisc, {.startNew = StartNew, .restore = Restore, .save = Save});
}

}  // namespace player
