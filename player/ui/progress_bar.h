// The control that shows how far something has come: a black frame that fills with blue from the left.
#pragma once

#include "platform/windows/windows.h"

namespace player {

constexpr std::string_view kProgressBarClass = "ThermometerClass";

// What lParam carries is the position or the step, for the range the address of a ProgressRange.
enum : platform::MessageNumber {
    kBarSetPosition = platform::kWmUser + 1,
    kBarSetRange = platform::kWmUser + 2,  // the position keeps its share of the range
    kBarAdvance = platform::kWmUser + 3,
    kBarFill = platform::kWmUser + 4,  // runs up to the end
};

struct ProgressRange {
    int32_t minimum = 0;
    int32_t maximum = 100;
};

}  // namespace player
