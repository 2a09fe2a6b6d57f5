// The last part of the run state: one flag of the responses, and what the script drawing functions have set.
#pragma once

#include <cstdint>
#include <span>

namespace player {

// The flag tells whether no script has assigned PresetEntry since a response matched or a field took it.
void ExecMiscSetFlag(bool matched);
bool ExecMiscGetFlag();

// The script drawing functions keep their pen and colours in 48 bytes of the run state.
constexpr size_t kDrawingStateSize = 48;
struct DrawingStateHooks {
    void (*reset)() = [] {};
    void (*restore)(std::span<const uint8_t, kDrawingStateSize> state) = [](auto) {};
    void (*save)(std::span<uint8_t, kDrawingStateSize> state) = [](auto) {};
};
void SetDrawingStateHooks(DrawingStateHooks hooks);

void StartMiscState();  // start-up: hands in this part

}  // namespace player
