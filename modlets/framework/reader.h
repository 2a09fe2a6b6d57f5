// The common part of readers. A reader's class names the receptors that it can feed and writes CanRead and
// Read; its source lies in the instance when its data is a ReaderData or derives from it, else in each
// interface object. What is ready here fits a reader without options and selectors, and each answer may be
// overridden:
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

// What the registry knows of the files that a class reads or writes. What is null is left out.
struct AgentDescription {
    const char* name;
    const char* formatName;
    const char* patterns;
    const char* fileTypes;  // on the clipboard too
    const char* creator = nullptr;
    const char* mimeType = nullptr;
};

inline void DescribeAgent(RegistryWriter& registry, const ZelID& classId, const AgentDescription& agent) {
    registry.Entry(classId, IZelAgent::kId)
        .Text(kZelKeyName, agent.name)
        .Text(kZelKeyFormat, agent.formatName)
        .Text(kZelKeyFileExts, agent.patterns)
        .Text(kZelKeyFileTypes, agent.fileTypes)
        .Text(kZelKeyMacScrapTypes, agent.fileTypes);
    if (agent.creator != nullptr) registry.Text(kZelKeyFileCreator, agent.creator);
    if (agent.mimeType != nullptr) registry.Text(kZelKeyMimeType, agent.mimeType);
}

// An empty dictionary, for options and selectors.
inline ZelError ModletNewDict(IZelHostCallback& host, IZelDict** made) {
    if (made == nullptr) return ZelError::kBadArgument;
    *made = nullptr;
    ZelRef<IZelDictMaker> maker;
    const ZelError error = ModletCreate(host, kZelDataServices, maker);
    return error == ZelError::kOk ? maker->NewDict(made) : error;
}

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
        source() = ZelRef<IZelDataObject>::Share(object);
        return ZelError::kOk;
    }

    ZelError SetReaderOptions(IZelDict*) override { return ZelError::kOk; }
    ZelError GetReaderOptions(IZelDict** options) override { return NoOptions(options); }
    ZelError GetDefaultReaderOptions(IZelDict** options) override { return NoOptions(options); }
    ZelError GetReaderOptionsFromUser(ZelWindow, IZelDict** options) override { return NoOptions(options); }

    ZelError CountUserSelectors(int32_t* count) override {
        if (count != nullptr) *count = 0;
        return ZelError::kOk;
    }
    ZelError GetNthUserSelector(int32_t, char*, IZelDict**) override { return ZelError::kBadArgument; }
    ZelError SetCurrentSelector(IZelDict*) override { return ZelError::kBadArgument; }

 protected:
    ~ModletReader() = default;
    ZelRef<IZelDataObject>& source() {
        if constexpr (std::derived_from<Data, ReaderData>)
            return this->data().source;
        else
            return ownSource_;
    }

 private:
    static ZelError NoOptions(IZelDict** options) {
        if (options != nullptr) *options = nullptr;
        return ZelError::kOk;
    }

    ZelRef<IZelDataObject> ownSource_;
};

// The other way to have no options and selectors: the options are an empty dictionary, and asking for a dialog
// or for selectors is an error.
template <typename Self, typename Data, typename... Receptors>
class ModletStrictReader : public ModletReader<Self, Data, Receptors...> {
 public:
    using ModletReader<Self, Data, Receptors...>::ModletReader;

    ZelError GetReaderOptions(IZelDict** options) override { return ModletNewDict(this->host(), options); }
    ZelError GetDefaultReaderOptions(IZelDict** options) override { return GetReaderOptions(options); }
    ZelError GetReaderOptionsFromUser(ZelWindow, IZelDict** options) override { return Refuse(options); }
    ZelError CountUserSelectors(int32_t* count) override { return Refuse(count); }
    ZelError GetNthUserSelector(int32_t, char* name, IZelDict** selector) override {
        if (name != nullptr) *name = '\0';
        return Refuse(selector);
    }

 protected:
    ~ModletStrictReader() = default;

 private:
    template <typename Value>
    static ZelError Refuse(Value* out) {
        if (out != nullptr) *out = {};
        return ZelError::kBadArgument;
    }
};

// Marks a reader's or writer's class as an agent for its format.
class ModletAgent final : public ZelInterface<ModletAgent, IZelAgent, ZelNoData> {
 public:
    using ZelInterface::ZelInterface;
};
