// An object of another program as a display object. It always has its stored record; while the piece has an OLE
// document and the object loads, it is live as well, and draws and saves itself. Otherwise it shows the stored picture,
// does nothing that it is asked, and keeps its bytes as they came.
#pragma once

#include <string_view>

#include "player/display/objects/display_object.h"
#include "player/display/pictures/ole_record.h"
#include "player/media/ole/ole_embedded.h"

namespace player {

// The open piece as the container of its objects. Those that a resumed run has restored before become live then.
void OleCreateDocument();  // when OLE is available
void OleCloseDocument();

class OleDisplayObject : public DisplayObject {
 public:
    OleDisplayObject();
    ~OleDisplayObject() override;
    OleDisplayObject(const OleDisplayObject&) = delete;

    bool OleObjectLoadRecord(std::span<const uint8_t> stored);  // false: damaged; it then shows nothing
    void OleObjectDraw(Canvas& canvas, const Rect& rect) const;

    // --- For scripts. Names of verbs are given without "&" and without what stands in brackets. ---
    std::vector<std::string> OleObjectVerbNames() const;
    void OleObjectDoVerbByName(std::string_view name) const;  // the primary verb when none has that name
    void OleObjectIconize(bool iconic) const;
    void OleObjectSetAutoUpdate(bool automatic) const;
    void OleObjectUpdateNow() const;
    void OleObjectSetTrigger(uint16_t trigger);
    uint16_t OleObjectGetTrigger() const;
    void OleObjectSetTriggerVerb(std::string_view name);
    std::string OleObjectGetTriggerVerb() const;

    void Draw(Canvas& canvas, DrawPasses passes) override;
    bool HitTest(Point point) override;
    bool MouseDown(Point point, bool doubleClick) override;
    void Erase() override;
    void WindowClosing() override { OleDeactivateInPlace(); }

    ObjectClass objectClass() const override { return ObjectClass::kOle; }
    void Save(ByteWriter& out) const override;
    bool Restore(ByteReader& in) override;

 protected:
    virtual void Resized() {}  // by its own wish

 private:
    friend void OleCreateDocument();
    friend void OleCloseDocument();

    void OleObjectOpen();
    void OleObjectClose();
    OleObjectRecord OleObjectSaveRecord() const;
    std::vector<OleVerb> Verbs() const;

    std::optional<OleObjectRecord> record_;
    std::shared_ptr<OleEmbeddedObject> live_;
};

}  // namespace player
