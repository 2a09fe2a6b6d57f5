// Display objects that a procedure of an outside library draws and answers for (outside/requests.h). They are members
// of their icon's function picture. Each holds its library; one that a resumed run cannot bind again shows nothing, and
// keeps its data for a session that can.
#pragma once

#include <string>

#include "outside/requests.h"
#include "player/display/objects/display_object.h"
#include "player/media/drivers/native_library.h"

namespace player {

class ExternalObject final : public DisplayObject {
 public:
    // These two answer what the requests in outside/requests.h answer.
    static int32_t Create(const Q6NewObject& request, NodeId icon);
    intptr_t Call(uint16_t code, intptr_t longArgument = 0, uint16_t shortArgument = 0) const;

    static std::shared_ptr<ExternalObject> Find(uint32_t id);  // null when it is none, or erased
    void MoveTo(const Rect& rect);
    ~ExternalObject() override;

    void Draw(Canvas& canvas, DrawPasses passes) override;
    bool HitTest(Point point) override;
    bool MouseDown(Point point, bool doubleClick) override;
    void MouseDragged(Point point) override;
    void MouseUp(Point point) override;
    void AnswerWindowRequest(WindowRequest& request) override;
    void WindowShown() override { Call(kQ6ObjectWindowShown); }
    void WindowClosing() override { Call(kQ6ObjectWindowClosing); }

    ObjectClass objectClass() const override { return ObjectClass::kExternal; }
    void Save(ByteWriter& out) const override;
    bool Restore(ByteReader& in) override;

 private:
    Q6ObjectProcedure* Bind();

    NodeId icon_ = 0;
    std::string path_, entryName_, name_;
    mutable Bytes data_;  // the library's own
    NativeLibraryPtr library_;
    Q6ObjectProcedure* procedure_ = nullptr;  // null: the library does not know of the object
};

void StartExternalObjects();  // start-up: hands in their maker

}  // namespace player
