// Pictures for people and other programs to look at.
#pragma once

#include <string>

#include "platform/drawing/surface.h"

namespace platform {

bool WritePng(const Surface& picture, const std::string& hostPath);  // false when it cannot be written

}  // namespace platform
