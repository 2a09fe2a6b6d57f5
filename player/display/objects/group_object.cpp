/*
 * Makes a group act as one object by passing calls on to the members in its own DisplayList. Its
 * bounds are gathered from the members' frames, and what they paint beyond these is kept apart. In
 * a screen pass the group's update lists serve as the running areas of its members. Once the group
 * is erased, Tell passes on nothing more.
 */
#include "player/display/objects/group_object.h"

#include <algorithm>

namespace player {

void GroupObject::AddMember(DisplayObjectPtr member) {
    // Set directly, since SetPass would note areas to be redrawn.
    member->pass = pass;
    Enclose(*member);
    members_.Append(std::move(member));
}

void GroupObject::RecomputeGroupBounds() {
    // Starts afresh from the group's own area, so that the bounds can shrink as well as grow.
    bounds = OwnArea();
    beyondBounds_ = {};
    for (const DisplayObjectPtr& member : members_.objects()) Enclose(*member);
}

void GroupObject::Enclose(const DisplayObject& member) {
    bounds = Union(bounds, member.Frame());
    if (member.PaintedArea() != member.Frame()) beyondBounds_ = Union(beyondBounds_, member.PaintedArea());
}

// --- Drawing ---

void GroupObject::Draw(Canvas& canvas, DrawPasses passes) {
    // The members draw with redrawSelf as their running list and leave their areas in it, from
    // where DrawInTurn hands them to the objects above the group.
    members_.DrawMembers(redrawSelf, passes, canvas);
}

void GroupObject::InvalidateSelf() {
    DisplayObject::InvalidateSelf();
    Tell(&DisplayObject::InvalidateSelf);
}

void GroupObject::InvalidateBelow() {
    DisplayObject::InvalidateBelow();
    Tell(&DisplayObject::InvalidateBelow);
}

void GroupObject::CollectUpdates(RList& running, DrawPasses passes) {
    DisplayObject::CollectUpdates(running, passes);
    members_.CollectMemberUpdates(running);
}

void GroupObject::ClearUpdates() {
    // Members of a hidden group were not drawn and still hold their notes, which are dropped here.
    for (const DisplayObjectPtr& member : members_.FromLowestChanged()) member->ClearUpdates();
    DisplayObject::ClearUpdates();
}

void GroupObject::SetPass(DrawPass newPass) {
    Tell(&DisplayObject::SetPass, newPass);
    DisplayObject::SetPass(newPass);
}

// --- Place ---

void GroupObject::TakeNatural() {
    Tell(&DisplayObject::TakeNatural);
    DisplayObject::TakeNatural();
}

void GroupObject::SetBounds(const Rect& rect, int handle) {
    if (erased) return;
    for (const DisplayObjectPtr& member : members_.Snapshot()) {
        // Maps from the natural bounds, not the present ones, so that rounding does not add up
        // over repeated resizing. This needs the group and its members to have taken their natural
        // bounds at the same time.
        member->SetBounds(MapRectBetween(member->natural, natural, rect, kMirrorNone), handle);
    }
    RecomputeGroupBounds();
}

// --- The pointer ---

bool GroupObject::HitTest(Point point) {
    return !erased &&
           std::ranges::any_of(members_.Snapshot(), [&](auto& member) { return member->HitTest(point); });
}

std::optional<ObjectCursor> GroupObject::CursorAt(Point point) {
    if (erased) return std::nullopt;
    for (const DisplayObjectPtr& member : members_.Snapshot()) {
        if (std::optional<ObjectCursor> cursor = member->CursorAt(point)) return cursor;
    }
    return std::nullopt;
}

bool GroupObject::MouseDown(Point point, bool doubleClick) {
    // Asks the lowest member first and stops at the first that takes the press.
    return !erased && std::ranges::any_of(members_.Snapshot(), [&](auto& member) {
        return member->MouseDown(point, doubleClick);
    });
}

// The group does not keep which member took the press, so all of them hear of it.
void GroupObject::MouseDragged(Point point) { Tell(&DisplayObject::MouseDragged, point); }

void GroupObject::MouseUp(Point point) { Tell(&DisplayObject::MouseUp, point); }

// --- Contents ---

void GroupObject::Refresh(NodeId icon) {
    Tell(&DisplayObject::Refresh, icon);
    RecomputeGroupBounds();
}

void GroupObject::ExpressionChanged(uint16_t item, const ScriptValue& value) {
    Tell(&DisplayObject::ExpressionChanged, item, value);
    RecomputeGroupBounds();
}

void GroupObject::ShowSearchHighlight(bool on) { Tell(&DisplayObject::ShowSearchHighlight, on); }

void GroupObject::AnswerWindowRequest(WindowRequest& request) {
    Tell(&DisplayObject::AnswerWindowRequest, request);
}

// --- Life ---

void GroupObject::Erase() {
    // Members go first, while Tell still reaches them.
    Tell(MarkObjectErased);
    DisplayObject::Erase();
}

void GroupObject::WindowShown() { Tell(&DisplayObject::WindowShown); }

void GroupObject::WindowClosing() { Tell(&DisplayObject::WindowClosing); }

void GroupObject::Save(ByteWriter& out) const {
    DisplayObject::Save(out);
    // Must match the records written below: of five members with two erased, it writes 3 and then
    // three records.
    out.U32(static_cast<uint32_t>(std::ranges::count(members_.objects(), false, &DisplayObject::erased)));
    for (const DisplayObjectPtr& member : members_.objects()) {
        if (!member->erased) SaveDisplayObject(*member, out);
    }
}

bool GroupObject::Restore(ByteReader& in) {
    if (!DisplayObject::Restore(in)) return false;
    for (uint32_t count = in.U32(); count > 0; --count) {
        DisplayObjectPtr member = RestoreDisplayObject(in, true);
        if (!member) return false;
        // The area painted beyond the frames is not saved, so it is gathered again here.
        Enclose(*member);
        members_.AppendRestored(std::move(member));
    }
    return in.ok();
}

}  // namespace player
