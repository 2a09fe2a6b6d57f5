// What the player lends to outside code (Q6Services of outside/library.h), and the player's own side of it: the blocks
// of memory that change hands, and the windows that libraries make.
//
// A block is known by its address in a table, so one that a library has made up or freed is never touched.
#pragma once

#include <optional>
#include <span>
#include <string>

#include "outside/library.h"
#include "platform/drawing/canvas.h"
#include "platform/system/modules.h"
#include "player/core/bytes.h"

namespace player {

const Q6Services& OutsideServices();

// --- Blocks ---
void* NewOutsideBlock(Bytes bytes);                // outside code frees it
const Bytes* FindOutsideBlock(const void* block);  // null: it is none
std::optional<Bytes> TakeOutsideBlock(const void* block);

// --- Windows ---
// Each library has classes of its own, whose names may be those of the player's. Empty for what is no window.
std::string ClassNameOfWindow(platform::WindowId window);
void DestroyOutsideWindows(const platform::Module& module);  // those whose procedure it holds

// --- Drawing ---
inline Q6Canvas* LendCanvas(platform::Canvas& canvas) { return reinterpret_cast<Q6Canvas*>(&canvas); }
constexpr platform::Rect RectFromOutside(Q6Rect rect) {
    return {rect.left, rect.top, rect.right, rect.bottom};
}
constexpr Q6Rect OutsideRect(const platform::Rect& rect) {
    return {rect.left, rect.top, rect.right, rect.bottom};
}

}  // namespace player
