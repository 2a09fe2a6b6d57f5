// The player's result codes: 16 bits, 0 for success. Scripts read them, records and messages carry them, so the
// numbers are fixed. File codes are those of the machine layer.
#pragma once

#include <cstdint>

#include "platform/system/files.h"

namespace player {

enum class [[nodiscard]] ErrorCode : uint16_t{
    kOk = 0,
    kNoSuchFile = 2,
    kNoSuchPath = 3,
    kTooManyFiles = 4,
    kAccessDenied = 5,
    kInvalidName = 6,
    kMemoryFull = 12,
    kPermissionDenied = 13,
    kFileExists = 17,
    kOtherDevice = 18,
    kDiskFull = 28,
    kOpenElsewhere = 32,

    kDiskWriteProtected = 500,
    kDiskNotReady = 501,

    kRecordDamaged = 5000,
    kWrongSize = 5001,  // a block of another size than expected
    kFileTooOld = 5001,
    kRecordMissing = 5002,
    kTooManyRecords = 5003,
    kWrongFileType = 5004,
    kShortRead = 5006,
    kFileTooNew = 5009,
    kOldCrossPlatformFile = 5013,
    kPackagedTable = 5014,

    kUserError = 7003,
    kResourceMissing = 7004,

    kTextTooLong = 8002,
    kInvalidArgument = 8004,
    kNotConvertible = 8005,
    kNothingToResolve = 8006,
    kPluginFailure = 8008,
    kNoPlugin = 8011,  // none is installed that could do it
    kFormatRefused = 8012,
};

constexpr uint16_t Number(ErrorCode code) { return static_cast<uint16_t>(code); }
constexpr ErrorCode CodeOf(platform::FileError error) { return static_cast<ErrorCode>(error); }

}  // namespace player
