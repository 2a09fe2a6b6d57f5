// What the tests ask their plug-in files. The counts are those of one loaded file.
#pragma once

#include "zel/object.h"

struct IProbe : IUnknown {
    static constexpr ZelID kId = "7B1C6B11-52A4-4E0B-8C7D-6C0B5E1F3A01";
    virtual int32_t Version() = 0;
    virtual int32_t RegisterCalls() = 0;
    virtual int32_t InterrogateCalls() = 0;
    virtual int32_t LiveInstances() = 0;

 protected:
    ~IProbe() = default;
};

constexpr ZelID kProbeClass = "7B1C6B10-52A4-4E0B-8C7D-6C0B5E1F3A01";
