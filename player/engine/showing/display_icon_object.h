// The object that shows an icon's picture. Shapes and bitmaps are played from the picture record each time it is
// drawn; its texts, embedded documents and media are members. Moving it moves the place where the record is played.
#pragma once

#include "player/display/objects/group_object.h"
#include "player/engine/showing/display_icon.h"

namespace player {

class DisplayIconObject final : public GroupObject {
 public:
    DisplayIconObject() = default;
    DisplayIconObject(const Rect& frame, bool coversFrame);

    ErrorCode MakeMembers(const Picture& picture);  // to be called once it is an icon object
    // How far the picture lies from where its record has it.
    Point offset() const { return placedFrame_.origin() - storedFrame_.origin(); }

    void Draw(Canvas& canvas, DrawPasses passes) override;
    void CollectUpdates(RList& running, DrawPasses passes) override;
    bool CoversFrame() const override { return coversFrame_ && visible && bounds == placedFrame_; }
    void Highlight(Canvas& canvas) override;

    void TakeNatural() override;
    void SetBounds(const Rect& rect, int handle = 0) override;

    bool HitTest(Point point) override;
    std::optional<ObjectCursor> CursorAt(Point point) override;

    void Erase() override;
    void BeforePurge() override;

    ObjectClass objectClass() const override { return ObjectClass::kDisplayIcon; }
    void Save(ByteWriter& out) const override;
    bool Restore(ByteReader& in) override;

 private:
    Rect OwnArea() const override { return placedFrame_; }
    NodeId icon() const { return TrailerOf(*this).icon; }
    bool HitsPicture(Point point) const;
    void Report(PigResult result) const;

    Rect storedFrame_;
    Rect placedFrame_;
    Rect naturalFrame_;  // the placed one when TakeNatural was called
    bool coversFrame_ = false;
};

}  // namespace player
