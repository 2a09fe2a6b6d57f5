// Objects of the host that have one interface and no class: counted, and gone with the last reference.
#pragma once

#include "zel/object.h"

namespace player {

template <typename Interface>
class PlainObject : public Interface {
 public:
    PlainObject() = default;
    PlainObject(const PlainObject&) = delete;
    PlainObject& operator=(const PlainObject&) = delete;

    ZelError QueryInterface(const ZelID& id, void** out) override {
        *out = nullptr;
        if (id != IUnknown::kId && id != Interface::kId) return ZelError::kNoInterface;
        AddRef();
        *out = static_cast<Interface*>(this);
        return ZelError::kOk;
    }
    uint32_t AddRef() final { return ++references_; }
    uint32_t Release() final {
        const uint32_t left = --references_;
        if (left == 0) delete this;
        return left;
    }

 protected:
    virtual ~PlainObject() = default;

 private:
    uint32_t references_ = 1;
};

}  // namespace player
