// The common part of readers. A reader's class names the receptors that it can feed and writes CanRead and
// Read; its data is a ReaderData or derives from it. What is ready here fits a reader without options and
// selectors, and each answer may be overridden:
//
//     class BmpReader final : public ModletReader<BmpReader, ReaderData, IZelReceptorPixels> {
//      public:
//         using ModletReader::ModletReader;
//         ZelError CanRead(const ZelStorageMedium& medium, int32_t) override { ... }
//         ZelError Read(IZelReceptor* receptor, const ZelID& receptorId) override { ... }
//     };
#pragma once

#include <array>

#include "modlets/framework/modlet.h"
#include "zel/reader.h"

struct ReaderData {
    ZelRef<IZelDataObject> source;  // what to read next
};

template <typename Self, typename Data, typename... Receptors>
class ModletReader : public ZelInterface<Self, IZelReader, Data> {
 public:
    using ZelInterface<Self, IZelReader, Data>::ZelInterface;

    ZelError CountUnderstoodReceptorIDs(int32_t* count) override {
        if (count != nullptr) *count = sizeof...(Receptors);
        return ZelError::kOk;
    }
    ZelError GetNthUnderstoodReceptorID(int32_t index, ZelID* id) override {
        constexpr std::array kIds = {Receptors::kId...};
        if (index < 0 || index >= static_cast<int32_t>(kIds.size()) || id == nullptr)
            return ZelError::kBadArgument;
        *id = kIds[static_cast<size_t>(index)];
        return ZelError::kOk;
    }
    ZelError SetReaderDataSource(IZelDataObject* object) override {
        this->data().source = ZelRef<IZelDataObject>::Share(object);
        return ZelError::kOk;
    }

    ZelError SetReaderOptions(IZelDict*) override { return ZelError::kOk; }
    ZelError GetReaderOptions(IZelDict** options) override { return NoOptions(options); }
    ZelError GetDefaultReaderOptions(IZelDict** options) override { return NoOptions(options); }
    ZelError GetReaderOptionsFromUser(ZelWindow*, IZelDict** options) override { return NoOptions(options); }

    ZelError CountUserSelectors(int32_t* count) override {
        if (count != nullptr) *count = 0;
        return ZelError::kOk;
    }
    ZelError GetNthUserSelector(int32_t, char*, IZelDict**) override { return ZelError::kBadArgument; }
    ZelError SetCurrentSelector(IZelDict*) override { return ZelError::kBadArgument; }

 protected:
    ~ModletReader() = default;

 private:
    static ZelError NoOptions(IZelDict** options) {
        if (options != nullptr) *options = nullptr;
        return ZelError::kOk;
    }
};

// Marks a reader's or writer's class as an agent for its format.
class ModletAgent final : public ZelInterface<ModletAgent, IZelAgent, ZelNoData> {
 public:
    using ZelInterface::ZelInterface;
};
