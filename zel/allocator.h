// Where plug-ins get memory from. Objects, interfaces and class lists come from the host allocator, because
// the host gives them back when their last reference goes. Larger data that changes its size, or that becomes
// the text of a script value, lives in handles.
#pragma once

#include <cstdint>

#include "zel/object.h"

struct IZelHostAllocator : IUnknown {
    static constexpr ZelID kId = "3A698C20-39C3-101C-9A9F-0000C0DDAA4B";
    virtual void* Alloc(int32_t size) = 0;  // zeroed, aligned for everything; null when there is none
    virtual void Free(void* block) = 0;     // null is ignored

 protected:
    ~IZelHostAllocator() = default;
};

// A handle is a small number above 0; 0 stands for "no memory". A handle's entry stays in its place, its
// block may move when the size changes.
struct ZelHandleEntry {
    void* block;
    int32_t size;
};

struct IZelHostMemory : IUnknown {
    static constexpr ZelID kId = "AB9D9921-7F02-2F99-487F-080007160DC3";
    virtual int32_t NewHandle(int32_t size) = 0;
    virtual int32_t NewHandleClear(int32_t size) = 0;
    virtual int32_t FreeHandle(int32_t handle) = 0;  // answers the handle, or 0 when it holds nothing
    virtual int32_t GetHandleSize(int32_t handle) = 0;
    // Answers 1; 0 leaves the old block as it was.
    virtual int32_t SetHandleSize(int32_t handle, int32_t size) = 0;
    virtual void* LockHandle(int32_t handle) = 0;  // answers the block; there is no lock to undo
    virtual ZelHandleEntry* GetHandleEntry(int32_t handle) = 0;
    virtual int32_t HostFreeSpace() = 0;

 protected:
    ~IZelHostMemory() = default;
};

struct IZelHostHandles : IUnknown {
    static constexpr ZelID kId = "DEB0F19E-9ED8-11D0-A3C1-080007F78FBF";
    // Answers the block, now the caller's; the handle is gone.
    virtual void* DetachHandle(int32_t handle) = 0;

 protected:
    ~IZelHostHandles() = default;
};
