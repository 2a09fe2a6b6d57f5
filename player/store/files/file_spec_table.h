// Handles for a FileSpec that must travel as a number. The player's own code holds the value: nothing in it uses this.
// 0 names nothing. A number is good from its making to FreeFileSpec, after which it may be given out again.
#pragma once

#include <cstdint>

#include "player/store/files/file_spec.h"

namespace player {

using FileSpecHandle = uint32_t;

FileSpecHandle NewFileSpec(FileSpec spec = {});
void FreeFileSpec(FileSpecHandle handle);
// Null for a number that names none. The place stays where it is until the number is freed.
FileSpec* HandleToFileSpec(FileSpecHandle handle);

void FreeFileSpecTable();  // all at once

}  // namespace player
