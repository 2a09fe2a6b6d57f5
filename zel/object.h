// Objects and interfaces. An interface is a table of operations in a fixed order, written here as a struct of
// pure virtual functions: the order is the contract, so nothing is ever put between, and a place that nobody
// uses is called Reserved with its number. The first three operations are the same everywhere.
//
// The rules that hold for all interfaces:
//   - An object lives as long as somebody holds a reference. What a caller gets through an out argument, it
//     releases; what is handed in, the callee holds only if it takes a reference of its own.
//   - An out argument is written on success and null after a failure, unless the operation says otherwise.
//   - Every QueryInterface but the one for IUnknown may answer another pointer, also for the same id. Two
//     pointers belong to one object when their IUnknown is the same.
//   - Texts are in the code page of the machine and end in a zero. All calls come on one thread.
//   - References in the C++ sense are never null; pointers may be where the operation says so.
//
// The destructors are protected: nobody deletes through an interface. They are not virtual, which would take
// a place in the table.
#pragma once

#include <cstdint>

#include "zel/id.h"
#include "zel/result.h"

using ZelWindow = uint16_t;  // a window of the machine, by its platform::WindowId; 0: none

struct IUnknown {
    static constexpr ZelID kId = "00000000-0000-0000-C000-000000000046";
    virtual ZelError QueryInterface(const ZelID& id, void** out) = 0;
    virtual uint32_t AddRef() = 0;  // both answer the new count, which is good for tests only
    virtual uint32_t Release() = 0;

 protected:
    ~IUnknown() = default;
};

// Holds one reference and gives it back.
template <typename Interface>
class ZelRef {
 public:
    ZelRef() = default;
    // Takes over a reference that the caller has; Share adds one.
    explicit ZelRef(Interface* owned) : pointer_(owned) {}
    static ZelRef Share(Interface* pointer) {
        if (pointer != nullptr) pointer->AddRef();
        return ZelRef(pointer);
    }
    ZelRef(const ZelRef& other) : ZelRef(Share(other.pointer_)) {}
    ZelRef(ZelRef&& other) noexcept : pointer_(other.Detach()) {}
    ZelRef& operator=(const ZelRef& other) { return *this = ZelRef(other); }
    // The old reference goes last: its object may look at this holder while it ends.
    ZelRef& operator=(ZelRef&& other) noexcept {
        Interface* const taken = other.Detach();
        const ZelRef old(Detach());
        pointer_ = taken;
        return *this;
    }
    ~ZelRef() {
        if (pointer_ != nullptr) pointer_->Release();
    }

    explicit operator bool() const { return pointer_ != nullptr; }
    Interface* operator->() const { return pointer_; }
    Interface& operator*() const { return *pointer_; }
    Interface* get() const { return pointer_; }
    Interface* Detach() {  // the caller releases it from now on
        Interface* const pointer = pointer_;
        pointer_ = nullptr;
        return pointer;
    }
    // For an operation that hands out an interface: object.Open(stream.Out()).
    Interface** Out() {
        *this = ZelRef();
        return &pointer_;
    }
    // The same for operations whose out argument has no type, such as QueryInterface and CreateInstance.
    void** OutAny() { return reinterpret_cast<void**>(Out()); }

 private:
    Interface* pointer_ = nullptr;
};

// Another interface of the same object; empty when it has none.
template <typename Interface, typename Object>
ZelRef<Interface> ZelQuery(Object& object) {
    ZelRef<Interface> found;
    if (IsFailure(object.QueryInterface(Interface::kId, found.OutAny()))) (void)found.Detach();
    return found;
}
