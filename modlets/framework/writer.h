// The common part of writers: a writer's class names the one receptor that it offers to its source.
#pragma once

#include "modlets/framework/modlet.h"
#include "zel/reader.h"

template <typename Self, typename Data, typename Receptor>
class ModletWriter : public ZelInterface<Self, IZelWriter, Data> {
 public:
    using ZelInterface<Self, IZelWriter, Data>::ZelInterface;

    ZelError CountProvidedReceptorIDs(int32_t* count) final {
        if (count != nullptr) *count = 1;
        return ZelError::kOk;
    }
    ZelError GetNthProvidedReceptorID(int32_t index, ZelID* id) final {
        if (index != 0 || id == nullptr) return ZelError::kBadArgument;
        *id = Receptor::kId;
        return ZelError::kOk;
    }

 protected:
    ~ModletWriter() = default;
};
