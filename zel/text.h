// Handing a text out through a caller's buffer, as many operations do.
#pragma once

#include <cstdint>
#include <string_view>

#include "zel/result.h"

// `size` counts the ending zero. A text that does not fit is refused with `tooLong`; with kOk there, it is cut.
inline ZelError ZelCopyText(std::string_view text, char* buffer, int32_t size, ZelError tooLong) {
    if (buffer == nullptr) return ZelError::kBadArgument;
    if (size < 1) return tooLong == ZelError::kOk ? ZelError::kBadArgument : tooLong;
    const size_t room = static_cast<size_t>(size) - 1;
    if (text.size() > room && tooLong != ZelError::kOk) return tooLong;
    buffer[text.copy(buffer, room)] = '\0';
    return ZelError::kOk;
}
