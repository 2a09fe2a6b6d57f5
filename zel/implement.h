// Implementing classes and interfaces, for plug-in files and for the player's own classes alike.
//
// A class keeps its state in a plain struct, which is made and destroyed with the instance, right behind its
// header. Each interface is a small class of its own that reaches that state with data():
//
//     struct CounterData {
//         int32_t value = 0;
//     };
//     class CounterPersist final : public ZelInterface<CounterPersist, IZelModletPersist, CounterData> {
//      public:
//         using ZelInterface::ZelInterface;
//         ZelError GetSaveSize(int32_t* size) override { ... }
//     };
//     constexpr ZelClass kClasses[] = {
//         ZelMakeClass<CounterData, CounterPersist, CounterScript>(kCounterId, 1)};
//
// Data that uses the host has a constructor from ZelInstanceHeader&. What can go wrong at the start, in the
// data or in an interface, is done in a member `ZelError Prepare()`, whose failure ends the creation or the
// query.
//
// Every query makes a new interface object. It holds its instance once for itself and once more for each
// reference to it, so an instance lives as long as any of its interfaces.
#pragma once

#include <array>
#include <concepts>
#include <cstdint>
#include <new>
#include <span>

#include "zel/modlet.h"
#include "zel/object.h"

// Interface objects of this file that live now. A file that has any can't be unloaded.
inline int32_t ModletObjectCount = 0;

// For classes without data, and for interfaces that have no use for the data of their class.
struct ZelNoData {};

template <typename Self, typename Interface, typename DataType>
class ZelInterface : public Interface {
 public:
    using Data = DataType;
    using Offered = Interface;

    explicit ZelInterface(ZelInstanceHeader* instance) : instance_(instance) {
        instance->AddRef();
        instance->AddRef();
        ++ModletObjectCount;
    }
    ZelInterface(const ZelInterface&) = delete;
    ZelInterface& operator=(const ZelInterface&) = delete;

    ZelError QueryInterface(const ZelID& id, void** out) final { return instance_->QueryInterface(id, out); }
    uint32_t AddRef() final {
        instance_->AddRef();
        return ++references_;
    }
    uint32_t Release() final {
        ZelInstanceHeader* const instance = instance_;
        const uint32_t left = --references_;
        if (left == 0) {
            Self* const self = static_cast<Self*>(this);
            self->~Self();
            instance->allocator->Free(self);
            --ModletObjectCount;
            instance->Release();
        }
        instance->Release();
        return left;
    }

 protected:
    ~ZelInterface() = default;
    Data& data() const { return *std::launder(reinterpret_cast<Data*>(instance_ + 1)); }
    ZelInstanceHeader* instance() const { return instance_; }
    IZelHostCallback& host() const { return *instance_->host; }

 private:
    ZelInstanceHeader* instance_;
    uint32_t references_ = 1;
};

// --- The table of a file's classes ---

using ZelBuilder = ZelError (*)(ZelInstanceHeader* instance, void** out);

struct ZelOffer {
    ZelID interfaceId;
    ZelBuilder build = nullptr;
};

struct ZelClass {
    ZelID id;
    int32_t version = 1;  // of its interfaces as well
    int32_t instanceSize = 0;
    ZelCreateProcedure create = nullptr;
    ZelDestroyProcedure destroy = nullptr;
    std::span<const ZelOffer> offers;
};

template <typename Part>
ZelError ZelPrepare(Part& part) {
    if constexpr (requires {
                      { part.Prepare() } -> std::same_as<ZelError>;
                  })
        return part.Prepare();
    else
        return ZelError::kOk;
}

template <typename Object>
ZelError ZelBuild(ZelInstanceHeader* instance, void** out) {
    void* const block = instance->allocator->Alloc(sizeof(Object));
    *out = nullptr;
    if (block == nullptr) return ZelError::kNoMemory;
    Object* const object = new (block) Object(instance);
    const ZelError error = ZelPrepare(*object);
    if (error == ZelError::kOk)
        *out = static_cast<typename Object::Offered*>(object);
    else
        object->Release();
    return error;
}

template <typename... Objects>
inline constexpr std::array<ZelOffer, sizeof...(Objects)> kZelOffers = {
    ZelOffer{Objects::kId, ZelBuild<Objects>}...};

template <typename Data>
ZelError ZelCreateData(ZelInstanceHeader* instance) {
    static_assert(alignof(Data) <= 16);
    if constexpr (std::constructible_from<Data, ZelInstanceHeader&>)
        return ZelPrepare(*new (instance + 1) Data(*instance));
    else
        return ZelPrepare(*new (instance + 1) Data());
}

template <typename Data>
void ZelDestroyData(ZelInstanceHeader* instance) {
    std::launder(reinterpret_cast<Data*>(instance + 1))->~Data();
}

// An interface that took the instance's bytes for data of another type would overwrite them.
template <typename Object, typename Data>
concept ZelFitsData =
    std::same_as<typename Object::Data, Data> || std::same_as<typename Object::Data, ZelNoData>;

template <typename Data, typename... Objects>
constexpr ZelClass ZelMakeClass(const ZelID& id, int32_t version) {
    static_assert((ZelFitsData<Objects, Data> && ...), "an interface's data is its class's, or ZelNoData");
    return {id,
            version,
            static_cast<int32_t>(sizeof(ZelInstanceHeader) + sizeof(Data)),
            ZelCreateData<Data>,
            ZelDestroyData<Data>,
            kZelOffers<Objects...>};
}

// --- What the five exports answer from the table (zel/modlet.h) ---

inline const ZelClass* ZelFindClass(std::span<const ZelClass> classes, const ZelID& id) {
    for (const ZelClass& candidate : classes)
        if (candidate.id == id) return &candidate;
    return nullptr;
}

inline ZelError ZelGetInterface(std::span<const ZelClass> classes, ZelInstanceHeader* instance,
                                const ZelID& classId, const ZelID& interfaceId, void** out) {
    for (const ZelID* const listed : {&classId, &kZelAnyClassID})
        if (const ZelClass* const found = ZelFindClass(classes, *listed))
            for (const ZelOffer& offer : found->offers)
                if (offer.interfaceId == interfaceId) return offer.build(instance, out);
    return ZelError::kNoInterface;
}

inline ZelError ZelGetClassForm(std::span<const ZelClass> classes, const ZelID& classId,
                                int32_t* instanceSize, ZelCreateProcedure* create,
                                ZelDestroyProcedure* destroy) {
    const ZelClass* const found = ZelFindClass(classes, classId);
    if (found == nullptr) return ZelError::kNoClass;
    *instanceSize = found->instanceSize;
    *create = found->create;
    *destroy = found->destroy;
    return ZelError::kOk;
}

inline ZelError ZelCanUnloadNow() { return ModletObjectCount == 0 ? ZelError::kOk : ZelError::kInUse; }

inline ZelError ZelGetClassInfo(std::span<const ZelClass> classes, IZelHostAllocator* allocator,
                                ModletGetClassInfoRec** list) {
    size_t count = 1;  // the end
    for (const ZelClass& each : classes) count += 1 + each.offers.size();
    void* const block = allocator->Alloc(static_cast<int32_t>(count * sizeof(ModletGetClassInfoRec)));
    *list = nullptr;
    if (block == nullptr) return ZelError::kNoMemory;
    ModletGetClassInfoRec* record = new (block) ModletGetClassInfoRec[count];
    *list = record;
    for (const ZelClass& each : classes) {
        *record++ = {each.id, each.version, IClassFactory::kId, 1};
        for (const ZelOffer& offer : each.offers)
            *record++ = {each.id, each.version, offer.interfaceId, each.version};
    }
    return ZelError::kOk;
}
