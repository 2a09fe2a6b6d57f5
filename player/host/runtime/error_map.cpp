/*
 * Translates between plug-in results, player error codes and script error numbers. The mappings
 * are not inverse: several results share one player code, and codes without a counterpart become
 * kWrongState, so an error may change on the way there and back.
 */
#include "player/host/runtime/error_map.h"

namespace player {
namespace {

constexpr uint32_t kFailure = 0x80040000;

}  // namespace

ErrorCode ZelErrorToPlayer(ZelError error) {
    if (error == ZelError::kOk) return ErrorCode::kOk;
    const uint32_t number = static_cast<uint32_t>(error);
    // Only results with 0x8004 in the upper half are told apart, by their lower half: 0x80040002
    // gives kMemoryFull. Failures with another upper half become kPluginFailure.
    if (number >> 16 != kFailure >> 16) return ErrorCode::kPluginFailure;
    switch (number & 0xFFFF) {
        case 2: return ErrorCode::kMemoryFull;
        case 4:
        case 5:
        case 7:
        case 2003:
        case 4800:
        case 4801: return ErrorCode::kNoPlugin;
        case 6:
        case 4165: return ErrorCode::kNoSuchFile;
        case 905: return ErrorCode::kInvalidName;
        case 4802: return ErrorCode::kFormatRefused;
        case 5068: return ErrorCode::kTooManyRecords;
        default: return ErrorCode::kPluginFailure;
    }
}

ZelError ZelErrorFromPlayer(ErrorCode code) {
    switch (code) {
        case ErrorCode::kOk: return ZelError::kOk;
        case ErrorCode::kNoSuchFile: return ZelError::kNotFound;
        case ErrorCode::kMemoryFull: return ZelError::kNoMemory;
        case ErrorCode::kTooManyRecords: return ZelError::kTooManyRecords;
        case ErrorCode::kInvalidArgument: return ZelError::kBadArgument;
        case ErrorCode::kFormatRefused: return ZelError::kUnsupportedFormat;
        default: return ZelError::kWrongState;
    }
}

ZelError ZelErrorFromScriptError(int code) {
    constexpr uint32_t kFirst = kFailure | 0x1364;
    if (code == 0) return ZelError::kOk;
    if (code >= 1 && code <= 10) return static_cast<ZelError>(kFirst + static_cast<uint32_t>(code));
    if (code == 11) return ZelError::kNoMemory;
    // Code 11 has a result of its own, so the numbers close up by one: 10 gives 4964 + 10 = 4974,
    // and 12 gives 4963 + 12 = 4975.
    if (code >= 12 && code <= 46) return static_cast<ZelError>(kFirst - 1 + static_cast<uint32_t>(code));
    return ZelError::kScriptFailure;
}

}  // namespace player
