// An object made of members, which it shows, moves, erases and saves together. Members are lines, rectangles and
// ellipses (shape_objects.h), and the texts, embedded documents and media of higher rooms.
#pragma once

#include "player/display/objects/display_list.h"

namespace player {

class GroupObject : public DisplayObject {
 public:
    // On top of the others and in the group's pass; the bounds grow around it. Invalidates nothing.
    void AddMember(DisplayObjectPtr member);
    void RecomputeGroupBounds();  // after a member has changed its own
    DisplayList* members() override { return &members_; }

    void Draw(Canvas& canvas, DrawPasses passes) override;
    void InvalidateSelf() override;
    void InvalidateBelow() override;
    void CollectUpdates(RList& running, DrawPasses passes) override;
    void ClearUpdates() override;
    void SetPass(DrawPass newPass) override;

    Rect PaintedArea() const override { return Union(Frame(), beyondBounds_); }
    void TakeNatural() override;
    void SetBounds(const Rect& rect, int handle = 0) override;

    bool HitTest(Point point) override;
    std::optional<ObjectCursor> CursorAt(Point point) override;
    bool MouseDown(Point point, bool doubleClick) override;
    void MouseDragged(Point point) override;
    void MouseUp(Point point) override;

    void Refresh(NodeId icon) override;
    void ExpressionChanged(uint16_t item, const ScriptValue& value) override;
    void ShowSearchHighlight(bool on) override;
    void AnswerWindowRequest(WindowRequest& request) override;

    void Erase() override;
    void WindowShown() override;
    void WindowClosing() override;

    void Save(ByteWriter& out) const override;
    bool Restore(ByteReader& in) override;

 protected:
    virtual Rect OwnArea() const { return {}; }  // what it shows beside its members

 private:
    template <class... Arguments>
    void Tell(Arguments&&... arguments) {
        if (!erased) members_.Broadcast(arguments...);
    }

    void Enclose(const DisplayObject& member);

    DisplayList members_;
    Rect beyondBounds_;  // around members that paint arrowheads beyond their frames
};

}  // namespace player
