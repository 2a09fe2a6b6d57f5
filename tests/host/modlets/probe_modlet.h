// A plug-in file with one class, which registers itself and is interrogated. Its version is that of the file that
// includes this one.
#pragma once

#include "modlets/framework/modlet.h"
#include "tests/host/modlets/probe.h"
#include "zel/registry.h"

namespace {

// These live as long as the loaded file does, not as long as a session, so a count can go on after
// a restart.
int32_t registerCalls = 0;
int32_t interrogateCalls = 0;
int32_t liveInstances = 0;

// Counts the objects, also the probe that is being asked: a lone one answers 1. Copies are barred,
// since a copy would be subtracted without having been added.
struct ProbeData {
    ProbeData() { ++liveInstances; }
    ProbeData(const ProbeData&) = delete;
    ~ProbeData() { --liveInstances; }
};

class ProbeRegister final : public ZelInterface<ProbeRegister, IZelRegister, ProbeData> {
 public:
    using ZelInterface::ZelInterface;
    ZelError Register(IZelCache* registry, IZelDict* modlet) override {
        ++registerCalls;
        IZelDict* entry = nullptr;
        ZelError error = registry->AddEntry(modlet, kProbeClass, IZelMMInterrogator::kId, &entry);
        // The entry stays null unless AddEntry succeeded, so the name is put only then.
        if (error == ZelError::kOk) error = entry->Put(ZelDictType::kText, "Probe", 0, kZelKeyName);
        return error;
    }
};

class ProbeInterrogator final : public ZelInterface<ProbeInterrogator, IZelMMInterrogator, ProbeData> {
 public:
    using ZelInterface::ZelInterface;
    void Interrogate() override { ++interrogateCalls; }
};

class Probe final : public ZelInterface<Probe, IProbe, ProbeData> {
 public:
    using ZelInterface::ZelInterface;
    int32_t Version() override { return PROBE_VERSION; }
    int32_t RegisterCalls() override { return registerCalls; }
    int32_t InterrogateCalls() override { return interrogateCalls; }
    int32_t LiveInstances() override { return liveInstances; }
};

}  // namespace

// Both versions carry the same class id, so a session that finds both files has to choose by
// PROBE_VERSION.
MODLET_FILE(ZelMakeClass<ProbeData, ProbeRegister, ProbeInterrogator, Probe>(kProbeClass, PROBE_VERSION))
