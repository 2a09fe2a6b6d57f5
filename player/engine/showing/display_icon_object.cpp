/*
 * Draws an icon's picture by playing its record, and hands over to a member object wherever the
 * record has a text, document or media item. MakeMembers adds the members in the order of the
 * record, and Draw goes through them in that same order, so the order must not change. Moving
 * shifts placedFrame_ while storedFrame_ stays, and their difference, offset(), is what
 * highlighting and hit testing use to get back to the record's coordinates.
 */
#include "player/engine/showing/display_icon_object.h"

#include <array>
#include <utility>

#include "player/display/drawing/hit_tests.h"
#include "player/display/objects/object_codec.h"
#include "player/display/pictures/picture_hit.h"
#include "player/display/pictures/picture_play.h"
#include "player/engine/state/run_state.h"
#include "player/engine/state/timing.h"
#include "player/engine/state/triggers.h"
#include "player/store/icons/icon_items.h"
#include "player/store/pieces/library_links.h"
#include "player/store/records/record_store.h"

namespace player {

namespace {

// By MemberKind, which is the order of their opcodes.
constexpr std::array kMemberClasses = {ObjectClass::kText, ObjectClass::kOle, ObjectClass::kMedia};
// Entries are null until SetMemberMaker fills them, and MakeMembers passes over items of a kind
// whose entry is null.
std::array<MemberMaker, kMemberClasses.size()> memberMakers;

// Valid just for the member opcodes, which must follow one another from kPigText. A lower opcode
// would turn into a huge index.
size_t KindOf(const PictureItem& item) { return static_cast<size_t>(item.opcode - kPigText); }

}  // namespace

void SetMemberMaker(MemberKind kind, MemberMaker make) { memberMakers[static_cast<size_t>(kind)] = make; }

DisplayIconObject::DisplayIconObject(const Rect& frame, bool coversFrame)
    : storedFrame_(frame), placedFrame_(frame), coversFrame_(coversFrame) {
    // The bounds start as the picture's frame, which CoversFrame later compares with the placed
    // one.
    bounds = frame;
}

// A stream that is damaged is told of when it is drawn.
ErrorCode DisplayIconObject::MakeMembers(const Picture& picture) {
    ErrorCode error = ErrorCode::kOk;
    std::array<int, kMemberClasses.size()> counts = {};
    ForEachPictureItem(picture, [&](const PictureItem& item) {
        MemberMaker make = memberMakers[KindOf(item)];
        if (make == nullptr) return PigResult::kOk;
        DisplayObjectPtr member;
        // The index counts within a kind: a text, a media item and a second text get 0, 0 and 1.
        // It moves on even when the maker succeeds without giving a member.
        error = make({item, icon(), pass, Setting(icon(), kDisplayUpdatesVariables), counts[KindOf(item)]++},
                     member);
        // The maker's own error stays in the captured variable, and that is what the caller gets,
        // not kMemberFailed.
        if (error != ErrorCode::kOk) return PigResult::kMemberFailed;
        if (member) AddMember(std::move(member));
        return PigResult::kOk;
    });
    return error;
}

// --- Drawing ---

void DisplayIconObject::Report(PigResult result) const {
    if (result != PigResult::kOk) ShowIconAlert(icon(), static_cast<ErrorCode>(result));
}

void DisplayIconObject::Draw(Canvas& canvas, DrawPasses passes) {
    if (!redrawSelf.SelectClip(bounds, canvas)) return;
    RecordId picture = ResolveIconRef(icon());
    if (picture == 0) return;

    // The snapshot holds its own references, so members stay alive while they are drawn even if
    // the list changes.
    std::vector<DisplayObjectPtr> all = members()->Snapshot();
    auto next = all.begin();
    PictPlayRequest request;
    request.landing = placedFrame_.origin();
    request.background = PieceWindowColor();
    request.drawItem = [&, origin = canvas.state.windowOrigin](Canvas& on, const PictureItem& item) {
        // An item whose class differs from that of the next member has no member of its own, and
        // the member waits for a later item.
        if (next == all.end() || (*next)->objectClass() != kMemberClasses[KindOf(item)])
            return PigResult::kOk;
        DisplayObject& member = **next++;
        Canvas::State state = on.state;
        // Playing the picture may shift the origin, but members are placed in the canvas's own
        // coordinates, so they get the origin from before. The whole state is put back for the
        // shapes that follow.
        on.state.windowOrigin = origin;
        DrawInTurn(member, redrawSelf, passes, on);
        on.state = std::move(state);
        return PigResult::kOk;
    };
    // What lies in the bottom buffer is seldom drawn again.
    Report(RunPictContext(canvas, picture, request, pass != kBottomPass));
}

// A member is drawn only as a part of the picture, between the shapes below it and those above.
void DisplayIconObject::CollectUpdates(RList& running, DrawPasses passes) {
    // The members' dirty areas move into this object's own, so that a change in a member redraws
    // that part of the picture in the right order.
    for (const DisplayObjectPtr& member : members()->objects()) redrawSelf.MoveFrom(member->redrawSelf);
    GroupObject::CollectUpdates(running, passes);
    if (!CoversFrame()) return;
    // When the frame is covered, this object takes on the updates gathered so far, and passes on
    // just what lies outside the frame.
    redrawSelf.Append(running);
    running = running.Outside(placedFrame_);
}

void DisplayIconObject::Highlight(Canvas& canvas) {
    RecordId picture = ResolveIconRef(icon());
    if (RecordPtr record = LoadRecord(picture)) {
        Report(PlayPictAtOffset(canvas, {record->bytes, SlotOf(picture)}, offset(), icon()));
    }
}

// --- Place ---

void DisplayIconObject::TakeNatural() {
    naturalFrame_ = placedFrame_;
    GroupObject::TakeNatural();
}

// It keeps its size.
void DisplayIconObject::SetBounds(const Rect& rect, int handle) {
    Rect moved = MoveRectTo(rect.origin(), bounds);
    // The frame keeps its place within the bounds. If the natural bounds start at (0, 0) and the
    // frame at (10, 10), moving the bounds to (50, 20) puts the frame at (60, 30). TakeNatural
    // must have been called before.
    placedFrame_ = MapRectBetween(naturalFrame_, natural, moved, kMirrorNone);
    GroupObject::SetBounds(moved, handle);
}

// --- The pointer ---

bool DisplayIconObject::HitsPicture(Point point) const {
    RecordId picture = ResolveIconRef(icon());
    RecordPtr record = LoadRecord(picture);
    // With the stored frame at (100, 100) and the placed one at (130, 120), a point at (140, 125)
    // is tested as (110, 105).
    Point inPicture = point - offset();
    return record && PigHitRun({record->bytes, SlotOf(picture)}, HitBoxAround(inPicture), inPicture, true) ==
                         PigResult::kHit;
}

bool DisplayIconObject::HitTest(Point point) {
    // The bounds are checked first because HitsPicture has to load and run through the record.
    return bounds.Contains(point) && (GroupObject::HitTest(point) || HitsPicture(point));
}

std::optional<ObjectCursor> DisplayIconObject::CursorAt(Point point) {
    if (erased || !bounds.Contains(point)) return std::nullopt;
    std::optional<ObjectCursor> cursor = GroupObject::CursorAt(point);
    // Over a shape no member gives a cursor, so a default one is returned, which tells the caller
    // that the picture was hit.
    if (!cursor && HitsPicture(point)) cursor.emplace();
    return cursor;
}

// --- Life ---

void DisplayIconObject::Erase() {
    // A last mover other than the icon itself is a motion icon, whose timing ends when the object
    // goes.
    if (NodeId mover = TrailerOf(*this).lastMover; mover != icon())
        StopPerfTiming(kMeasureFromEnd, kMotionIcon, mover);
    GroupObject::Erase();
}

// A new object of the icon has taken over the triggers of its embedded expressions.
void DisplayIconObject::BeforePurge() {
    if (erased && !members()->empty() && !IconHasObject(ObjectKind::kDisplay, icon())) {
        RescanTriggers(TriggerKind::kDisplay, icon());
    }
}

void DisplayIconObject::Save(ByteWriter& out) const {
    GroupObject::Save(out);
    // Restore reads the three frames and the flag in this same order, so both must be changed
    // together.
    for (const Rect& frame : {storedFrame_, placedFrame_, naturalFrame_}) SaveRect(frame, out);
    out.U8(coversFrame_);
}

bool DisplayIconObject::Restore(ByteReader& in) {
    if (!GroupObject::Restore(in)) return false;
    for (Rect* frame : {&storedFrame_, &placedFrame_, &naturalFrame_}) *frame = RestoreRect(in);
    coversFrame_ = in.U8() != 0;
    // A stream that ends too early shows up here, after the fields have been read.
    return in.ok();
}

}  // namespace player
