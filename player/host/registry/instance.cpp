#include "player/host/registry/instance.h"

#include <new>

#include "player/host/registry/host_callback.h"
#include "player/host/registry/modlet_library.h"
#include "player/host/registry/session.h"
#include "player/host/runtime/allocator.h"
#include "player/host/runtime/class_table.h"

namespace player {
namespace {

// The front of an instance's block; the class's data lies behind it. It holds what its header names. The
// library is locked while code of the class makes or destroys the instance. During both the count is 1, so
// that references that come and go in there do not end the instance a second time.
class Instance final : public ZelInstanceHeader {
 public:
    Instance(ModletLibrary& creator, const ZelID& id) {
        library = &creator;
        host = &creator.session()->callback();
        allocator = &creator.session()->allocator();
        library->AddRef();
        host->AddRef();
        allocator->AddRef();
        classId = &id;
        references = 1;
    }

    ZelError QueryInterface(const ZelID& id, void** out) override {
        *out = nullptr;
        if (id == IUnknown::kId) {
            AddRef();
            *out = static_cast<IUnknown*>(this);
            return ZelError::kOk;
        }
        // Another file than the creator may provide the interface.
        const ZelSession* const session = creator().session();
        const ClassTable* const table = session == nullptr ? nullptr : session->classTable();
        ModletLibrary* const provider = table == nullptr ? &creator() : table->Find(*classId, id).library;
        return provider == nullptr ? ZelError::kNoInterface : provider->GetInterface(this, *classId, id, out);
    }

    uint32_t AddRef() override { return static_cast<uint32_t>(++references); }

    uint32_t Release() override {
        if (--references > 0) return static_cast<uint32_t>(references);
        int32_t size = 0;
        ZelCreateProcedure create = nullptr;
        ZelDestroyProcedure destroy = nullptr;
        if (creator().GetClassForm(*classId, &size, &create, &destroy) != ZelError::kOk) destroy = nullptr;
        Destroy(destroy);
        return 0;
    }

    void Destroy(ZelDestroyProcedure destroy) {
        ModletLibrary& owner = creator();
        IZelHostAllocator* const memory = allocator;
        IZelHostCallback* const callback = host;
        owner.Lock();
        references = 1;
        if (destroy != nullptr) destroy(this);
        owner.Unlock();
        this->~Instance();
        memory->Free(this);
        memory->Release();
        callback->Release();
        owner.Release();
    }

 private:
    ~Instance() = default;
    ModletLibrary& creator() const { return *static_cast<ModletLibrary*>(library); }
};

ZelError CreateFromForm(ModletLibrary& library, int32_t size, ZelCreateProcedure create,
                        ZelDestroyProcedure destroy, const ZelID& classId, const ZelID& interfaceId,
                        void** out) {
    if (size < static_cast<int32_t>(sizeof(Instance))) return ZelError::kWrongSize;
    void* const block = library.session()->allocator().Alloc(size);
    if (block == nullptr) return ZelError::kNoMemory;
    Instance* const instance = new (block) Instance(library, classId);
    ZelError error = create == nullptr ? ZelError::kOk : create(instance);
    if (error == ZelError::kOk) error = instance->QueryInterface(interfaceId, out);
    if (error != ZelError::kOk) {
        instance->Destroy(destroy);
        return error;
    }
    --instance->references;  // the interface that was handed out holds it now
    return ZelError::kOk;
}

ZelError CreateFromFactory(ModletLibrary& library, const ZelID& classId, const ZelID& interfaceId,
                           void** out) {
    ZelRef<IClassFactory> factory;
    ZelError error = library.GetClassObject(classId, IClassFactory::kId, factory.OutAny());
    if (error != ZelError::kOk) return error;
    if (const auto withHost = ZelQuery<IZelClassFactory>(*factory)) {
        error = withHost->CreateWithHost(nullptr, interfaceId, out, &library.session()->callback());
    } else {
        error = factory->CreateInstance(nullptr, interfaceId, out);
    }
    if (error != ZelError::kOk) *out = nullptr;
    return error;
}

// From a given file. The class id must live as long as the instance.
ZelError ZelCreateFromLibrary(ModletLibrary& library, const ZelID& classId, const ZelID& interfaceId,
                              void** out) {
    *out = nullptr;
    if (classId == kZelAnyClassID) return ZelError::kNoClass;
    int32_t size = 0;
    ZelCreateProcedure create = nullptr;
    ZelDestroyProcedure destroy = nullptr;
    if (library.GetClassForm(classId, &size, &create, &destroy) != ZelError::kOk)
        return CreateFromFactory(library, classId, interfaceId, out);
    library.Lock();
    const ZelError error = CreateFromForm(library, size, create, destroy, classId, interfaceId, out);
    library.Unlock();
    return error;
}

}  // namespace

ZelError ZelCreateInstance(ZelSession& session, const ZelID& classId, const ZelID& interfaceId, void** out) {
    *out = nullptr;
    const ClassTable* const table = session.classTable();
    if (table == nullptr) return ZelError::kWrongState;
    const ClassTable::Provider provider = table->Find(classId, IClassFactory::kId);
    if (provider.library == nullptr) return ZelError::kNoClass;
    return ZelCreateFromLibrary(*provider.library, *provider.classId, interfaceId, out);
}

}  // namespace player
