// The class of zel/file.h: a path, what can be done to the file or folder of that name, and streams over its
// bytes. The player and the file plug-in each link a copy and offer it under ids of their own.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "zel/implement.h"
#include "zel/registry.h"

ZelClass PlayerFileClass();  // kZelFileObject with IZelFileObject
ZelClass PluginFileClass();  // kZelFile with IZelFile

std::string JoinPath(std::string_view folder, std::string_view name);  // with one backslash between them

// The packed form that old file systems and archives keep, by the local wall clock.
ZelFileDate PackFileDate(int64_t modified);
