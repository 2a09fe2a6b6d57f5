// Jumps out of the piece: starting another program, opening a document with the program that the desktop has for it,
// printing one. What is not found, the learner is asked for. The player never waits for what it has started.
#pragma once

#include "player/store/files/file_spec.h"

namespace player {

struct JumpOutRequest {
    enum class Kind { kOpenAndQuit, kOpen, kPrint };
    Kind kind = Kind::kOpen;
    FileSpec program;  // or the file to print, when it stands alone
    FileSpec document;
};
void RunJumpOut(JumpOutRequest request);

}  // namespace player
