// Reading so many bytes of an open stream, for decoders that count bytes and not results.
#pragma once

#include <cstdint>
#include <span>

#include "zel/stream.h"

// How many came. A failure counts as the end of the data.
inline size_t ReadSome(IZelStream& stream, std::span<uint8_t> into) {
    int32_t done = 0;
    (void)stream.Read(into.data(), static_cast<int32_t>(into.size()), &done);
    return done > 0 ? static_cast<size_t>(done) : 0;
}

// All of them, or `whenShort`, or the stream's own failure.
inline ZelError ReadAll(IZelStream& stream, std::span<uint8_t> into, ZelError whenShort) {
    int32_t done = 0;
    const ZelError error = stream.Read(into.data(), static_cast<int32_t>(into.size()), &done);
    if (error != ZelError::kOk && error != ZelError::kEndOfData) return error;
    return static_cast<size_t>(done) == into.size() ? ZelError::kOk : whenShort;
}
