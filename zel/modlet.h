// A plug-in file, as the host sees it. It is a shared object MODLETS/NAME.k16 that offers classes and exports
// five functions by name. The host reads the list of classes (and keeps it, so that the file need not be
// loaded next time), asks for a class's form to make an instance, and for an interface whenever somebody
// queries one.
//
// An instance is one block of memory: the host allocates it, writes ZelInstanceHeader in front and calls the
// class's create procedure; when the last reference goes it calls the destroy procedure and frees the block.
// Interfaces are small objects of their own that hold the instance.
#pragma once

#include <cstdint>

#include "zel/allocator.h"
#include "zel/object.h"

struct IZelCache;

// What the host offers. QueryInterface on it reaches every service of the player.
struct IZelHostCallback : IUnknown {
    static constexpr ZelID kId = "C00BFC80-3164-101C-9A9C-0000C0DDAA4B";
    // Makes an instance of a class of any plug-in file or of the player. kNoClass when nobody offers it.
    virtual ZelError CreateInstance(const ZelID& classId, const ZelID& interfaceId, void** out) = 0;
    virtual IZelCache* GetCache() = 0;  // the registry, with a reference for the caller
    // Answers the status and clears `out` when the status is not 0.
    virtual intptr_t ClearOnError(intptr_t status, void** out) = 0;
    virtual void Reserved6(intptr_t, void*) = 0;

 protected:
    ~IZelHostCallback() = default;
};

// What each instance begins with. The host writes it; classes only read it and call the three operations of IUnknown.
// Their own data follows.
struct ZelInstanceHeader : IUnknown {
    IUnknown* library = nullptr;  // the plug-in file, as the host holds it
    IZelHostCallback* host = nullptr;
    IZelHostAllocator* allocator = nullptr;
    const ZelID* classId = nullptr;
    int32_t references = 0;
    int32_t reserved = 0;

 protected:
    ~ZelInstanceHeader() = default;
};
static_assert(sizeof(ZelInstanceHeader) == 48);

using ZelCreateProcedure = ZelError (*)(ZelInstanceHeader* instance);
using ZelDestroyProcedure = void (*)(ZelInstanceHeader* instance);

// One line of a file's class list. Each class has a line with the id of IClassFactory and interface version
// 1, then one for each of its interfaces; a line with null ids ends the list. Of two files that offer one
// class, the higher version is used. The host keeps these lines in a file, so their 40 bytes are fixed.
struct ModletGetClassInfoRec {
    ZelID classId;
    int32_t version = 0;
    ZelID interfaceId;
    int32_t interfaceVersion = 0;
};
static_assert(sizeof(ModletGetClassInfoRec) == 40);

// The five exports, by the names of these types without "Procedure". All of them must be there.
using DllGetClassObjectProcedure = ZelError (*)(const ZelID& classId, const ZelID& interfaceId, void** out);
// Makes the interface for an instance, which may belong to a class of another file.
using DllGetInterfaceProcedure = ZelError (*)(ZelInstanceHeader* instance, const ZelID& classId,
                                              const ZelID& interfaceId, void** out);
// kNoClass when the file does not make instances of the class this way; the host then asks for a class
// object.
using DllGetClassFormProcedure = ZelError (*)(const ZelID& classId, int32_t* instanceSize,
                                              ZelCreateProcedure* create, ZelDestroyProcedure* destroy);
using DllCanUnloadNowProcedure = ZelError (*)();  // kInUse while interfaces of the file live
// The list is a block of the given allocator and belongs to the host afterwards.
using DllGetClassInfoProcedure = ZelError (*)(IZelHostAllocator* allocator, ModletGetClassInfoRec** list);

// A file that lists an interface under this class id provides it for instances of every class.
constexpr ZelID kZelAnyClassID = "AF107CE0-31EA-101C-9A9F-0000C0DDAA4B";

// Class objects: the other way to make instances, for files that want to allocate them themselves.
struct IClassFactory : IUnknown {
    static constexpr ZelID kId = "00000001-0000-0000-C000-000000000046";
    // `outer` must be null.
    virtual ZelError CreateInstance(IUnknown* outer, const ZelID& interfaceId, void** out) = 0;
    virtual ZelError LockServer(int32_t lock) = 0;

 protected:
    ~IClassFactory() = default;
};

struct IZelClassFactory : IClassFactory {
    static constexpr ZelID kId = "58003E80-3164-101C-9A9C-0000C0DDAA4B";
    virtual ZelError CreateWithHost(IUnknown* outer, const ZelID& interfaceId, void** out,
                                    IZelHostCallback* host) = 0;

 protected:
    ~IZelClassFactory() = default;
};
