// What every plug-in file is built on. A file says what its classes are and do; the functions by which the
// host finds and calls them come from here. This is a whole plug-in file, with one object for scripts:
//
//     #include "modlets/framework/modlet.h"
//     #include "zel/scripting.h"
//
//     namespace {
//
//     constexpr ZelID kCounter = "0C1A5E10-6D0B-4F3C-9B57-2E0F7A4D8C11";
//
//     struct CounterData {  // one for each object
//         int32_t count = 0;
//     };
//
//     class CounterScript final : public ZelInterface<CounterScript, IZelMMXScript, CounterData> {
//      public:
//         using ZelInterface::ZelInterface;
//         ZelError Call(ZelMMCallInfo* call) override {
//             if (call->method == 1) call->result = {ZelMMValue::kInteger, ++data().count};
//             return ZelError::kOk;
//         }
//     };
//
//     void Describe(RegistryWriter& registry) {
//         registry.Entry(kCounter, IZelMMXScript::kId)
//             .Text(kZelKeyMsgTable, "modlet Counter\nnew object me -- .\nnext object me -- counts on\n");
//     }
//
//     }  // namespace
//
//     MODLET_FILE(ZelMakeClass<CounterData, ModletRegister<Describe>, CounterScript>(kCounter, 1))
//
// Built with q6_modlet(NAME folder) it becomes MODLETS/NAME.k16. How classes and interfaces work is told in
// zel/implement.h. Readers of media have most of their interface ready in modlets/framework/reader.h;
// host_services.h holds the player's services, zel/stream_base.h is most of a stream.
//
// A file includes zel, this framework and the machine (platform), never the player. The machine is the one that
// the player has started: files, clock, canvases, fonts, sound and dialogs are called directly. What a file keeps
// of it beyond its objects goes in IZelMMTerminator::Terminate, since static destructors run after the machine
// has ended.
#pragma once

#include <cstdint>
#include <initializer_list>

#include "zel/implement.h"
#include "zel/registry.h"

// Lists the classes of the file, each by a ZelMakeClass or a function that answers one, and defines the
// file's five exports. Stands once in a file, outside of namespaces.
#define MODLET_FILE(...)                                                                                    \
    static std::span<const ZelClass> ModletClasses() {                                                      \
        static const ZelClass classes[] = {__VA_ARGS__};                                                    \
        return classes;                                                                                     \
    }                                                                                                       \
    MODLET_EXPORT ZelError DllGetClassObject(const ZelID&, const ZelID&, void**) {                          \
        return ZelError::kNoClass;                                                                          \
    }                                                                                                       \
    MODLET_EXPORT ZelError DllGetInterface(ZelInstanceHeader* instance, const ZelID& classId,               \
                                           const ZelID& interfaceId, void** out) {                          \
        return ZelGetInterface(ModletClasses(), instance, classId, interfaceId, out);                       \
    }                                                                                                       \
    MODLET_EXPORT ZelError DllGetClassForm(const ZelID& classId, int32_t* size, ZelCreateProcedure* create, \
                                           ZelDestroyProcedure* destroy) {                                  \
        return ZelGetClassForm(ModletClasses(), classId, size, create, destroy);                            \
    }                                                                                                       \
    MODLET_EXPORT ZelError DllCanUnloadNow() { return ZelCanUnloadNow(); }                                  \
    MODLET_EXPORT ZelError DllGetClassInfo(IZelHostAllocator* allocator, ModletGetClassInfoRec** list) {    \
        return ZelGetClassInfo(ModletClasses(), allocator, list);                                           \
    }
#define MODLET_EXPORT extern "C" __attribute__((visibility("default")))

// Writes a file's entries into the registry, one after another. Entries and keys go on where the last ones
// ended, until something fails: the rest is then left out, and error() tells why.
class RegistryWriter {
 public:
    RegistryWriter(IZelCache& registry, IZelDict& modlet) : registry_(registry), modlet_(modlet) {}

    // A new entry, which gets the keys that follow. It comes first.
    RegistryWriter& Entry(const ZelID& classId, const ZelID& interfaceId) {
        if (error_ == ZelError::kOk) error_ = registry_.AddEntry(&modlet_, classId, interfaceId, &entry_);
        return *this;
    }
    RegistryWriter& Text(const char* key, const char* text) { return Put(key, ZelDictType::kText, text, 0); }
    RegistryWriter& Flag(const char* key, bool isSet) {
        const uint8_t byte = isSet;
        return Put(key, ZelDictType::kByte, &byte, sizeof(byte));
    }
    RegistryWriter& Ids(const char* key, std::initializer_list<ZelID> ids) {
        return Put(key, ZelDictType::kRaw, ids.begin(), static_cast<int32_t>(ids.size() * sizeof(ZelID)));
    }
    RegistryWriter& Put(const char* key, ZelDictType type, const void* value, int32_t size) {
        if (error_ == ZelError::kOk) error_ = entry_->Put(type, value, size, key);
        return *this;
    }

    ZelError error() const { return error_; }

 private:
    IZelCache& registry_;
    IZelDict& modlet_;
    IZelDict* entry_ = nullptr;  // the registry's own
    ZelError error_ = ZelError::kOk;
};

// The interface by which the host asks for the entries: ModletRegister<Describe>.
template <void (*describe)(RegistryWriter& registry)>
class ModletRegister final : public ZelInterface<ModletRegister<describe>, IZelRegister, ZelNoData> {
 public:
    using ZelInterface<ModletRegister, IZelRegister, ZelNoData>::ZelInterface;
    ZelError Register(IZelCache* registry, IZelDict* modlet) override {
        if (registry == nullptr || modlet == nullptr) return ZelError::kBadArgument;
        RegistryWriter writer(*registry, *modlet);
        describe(writer);
        return writer.error();
    }
};

// An object of another class, of whatever file.
template <typename Interface>
ZelError ModletCreate(IZelHostCallback& host, const ZelID& classId, ZelRef<Interface>& made) {
    return host.CreateInstance(classId, Interface::kId, made.OutAny());
}
