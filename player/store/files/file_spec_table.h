// Numbers for file specs, for whoever can only carry a number: scripts, messages, plug-ins. 0 is no spec. A
// number is good from its making to FreeFileSpec, after which the next new spec may get it.
#pragma once

#include <cstdint>
#include <string_view>

#include "player/store/files/file_spec.h"

namespace player {

using FileSpecHandle = uint32_t;

FileSpecHandle NewFileSpec(FileSpec spec = {});
void FreeFileSpec(FileSpecHandle handle);
// Null for a number that names none. The place stays where it is until the number is freed.
FileSpec* HandleToFileSpec(FileSpecHandle handle);

void FreeFileSpecTable();  // at shutdown

}  // namespace player
