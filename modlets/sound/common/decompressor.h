// What the decompressors share: their parameters, which come as numbers in a dictionary.
#pragma once

#include "zel/sound.h"

struct InflateParameters {
    int32_t iSize = 0;  // the most bytes that one pass takes
    int32_t numChannels = 0;
};

inline ZelError GetInflateNumber(IZelDict* parameters, const char* key, int32_t& number) {
    if (parameters == nullptr) return ZelError::kBadArgument;
    return parameters->Get(ZelDictType::kLong, &number, sizeof(number), key);
}

inline ZelError GetInflateParameters(IZelDict* parameters, InflateParameters& got) {
    const ZelError error = GetInflateNumber(parameters, kZelKeyChunkSize, got.iSize);
    return error == ZelError::kOk ? GetInflateNumber(parameters, kZelKeyChannelCount, got.numChannels)
                                  : error;
}
