// The player as one embedded object sees it: its site, with five interfaces that share one count, and the container
// that all sites have in common. An object may keep its site longer than the player keeps the object; the site then
// answers with failures.
#pragma once

#include "player/media/ole/ole_libraries.h"

namespace player {

class OleEmbeddedObject;

class OleClientSiteObject : public ole::IUnknown {
 public:
    static OleRef<OleClientSiteObject> Create(OleEmbeddedObject& object);

    virtual ole::IOleClientSite* clientSite() = 0;
    virtual ole::IAdviseSink* adviseSink() = 0;
    virtual void ResizeBorder() = 0;  // of the active object, when there is one
    virtual void Detach() = 0;

 protected:
    ~OleClientSiteObject() = default;
};

}  // namespace player
