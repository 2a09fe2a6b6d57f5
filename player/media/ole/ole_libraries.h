// The four libraries of OLE and the entries that the player calls (outside/ole.h). They are loaded for the first piece
// that uses OLE and stay until the player ends. Few machines have them: then the learner is asked, and without them
// every object shows the picture that was stored with it.
#pragma once

#include <utility>

#include "outside/ole.h"

namespace player {

void OleLoadLibraries();  // when the open piece uses OLE and they are not loaded yet
void OleShutdown();       // after the document has closed
bool OleIsAvailable();

struct OleEntries {
    ole::Initialize* initialize;
    ole::Uninitialize* uninitialize;
    ole::Load* load;
    ole::Save* save;
    ole::CreateItemMoniker* createItemMoniker;
    ole::ComposeMonikers* composeMonikers;
    ole::SetMenuDescriptor* setMenuDescriptor;
    ole::CreateLockBytes* createLockBytes;
    ole::GetBlockOfLockBytes* getBlockOfLockBytes;
    ole::Draw* draw;
    ole::SetContainedObject* setContainedObject;
    ole::CreateCompoundFile* createCompoundFile;
    ole::OpenCompoundFile* openCompoundFile;
    ole::IsEqualId* isEqualId;
    ole::IdFromText* idFromText;
    ole::ExtentToPixels* extentToPixels;
    ole::AskForInterface* askForInterface;
    ole::CreateTemporaryStorage* createTemporaryStorage;
    ole::SwitchAspect* switchAspect;
    ole::DrawShading* drawShading;
};
const OleEntries& Ole();  // only while OLE is available

// One count of an interface.
template <class Interface>
class OleRef {
 public:
    OleRef() = default;
    explicit OleRef(Interface* counted) : pointer_(counted) {}
    OleRef(const OleRef& other) : pointer_(other.pointer_) {
        if (pointer_) pointer_->AddRef();
    }
    OleRef& operator=(OleRef other) {
        std::swap(pointer_, other.pointer_);
        return *this;
    }
    ~OleRef() {
        if (pointer_) pointer_->Release();
    }

    static OleRef Keep(Interface* lent) {
        if (lent) lent->AddRef();
        return OleRef(lent);
    }
    // Empty when the object does not offer it.
    static OleRef Of(ole::IUnknown* object) {
        return OleRef(object ? static_cast<Interface*>(Ole().askForInterface(object, &Interface::kId))
                             : nullptr);
    }

    explicit operator bool() const { return pointer_ != nullptr; }
    Interface* operator->() const { return pointer_; }
    Interface* get() const { return pointer_; }
    Interface** Out() { return &pointer_; }  // of an empty one
    Interface* HandOver() { return std::exchange(pointer_, nullptr); }

 private:
    Interface* pointer_ = nullptr;
};

template <class Interface>
bool IsIdOf(const ole::Id* id) {
    return Ole().isEqualId(id, &Interface::kId);
}

}  // namespace player
