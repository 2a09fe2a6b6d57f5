/*
 * Gives display objects their common behaviour: noting areas to be redrawn, changing surface,
 * being erased, and going to and from the learner's records. Notes pass through Note, which also
 * keeps the list's count of changed objects in step until ClearUpdates takes the object out again.
 * Records carry a class number and a length, and a table of makers turns the number back into an
 * object.
 */
#include "player/display/objects/display_object.h"

#include <array>
#include <utility>

#include "player/display/objects/object_codec.h"
#include "player/display/objects/screen_pass.h"

namespace player {

namespace {

enum SavedFlags : uint8_t { kVisible = 1, kOpaque = 2, kPlaceholder = 4, kTracksPointer = 8 };

// Has a place for each value of the class byte, so that no record can index beyond it. Places that
// nobody has set are null.
std::array<DisplayObjectPtr (*)(), 256> makers;

}  // namespace

void DisplayObject::Note(RList& updates, const Rect& rect) {
    updates.AddRect(Intersect(rect, ClientRect()));
    SetUpdatePending();
    // Counted once, however many areas are noted. Outside a list only the flag is set, and Adopt
    // adds it to the count later.
    if (!std::exchange(isChanged_, true) && news_) ++news_->changed;
}

void DisplayObject::Draw(Canvas& canvas, DrawPasses) {
    if (!placeholder || !redrawSelf.SelectClip(bounds, canvas)) return;
    DrawStyle checkered;
    checkered.fillForeground = checkered.penColor = platform::Rgb(127, 127, 127);
    checkered.fillPattern = {0x55, 0xAA, 0x55, 0xAA, 0x55, 0xAA, 0x55, 0xAA};
    DrawRectangleObject(canvas, checkered, bounds, PieceWindowColor());
}

void DisplayObject::InvalidateSelf() { Note(redrawSelf, PaintedArea()); }

void DisplayObject::InvalidateBelow() { Note(redrawBelow, PaintedArea()); }

void DisplayObject::CollectUpdates(RList& running, DrawPasses) { running.MoveFrom(redrawBelow); }

void DisplayObject::ClearUpdates() {
    redrawSelf.Clear();
    redrawBelow.Clear();
    if (std::exchange(isChanged_, false) && news_) --news_->changed;
}

void DisplayObject::Highlight(Canvas& canvas) {
    DrawStyle inverse;
    inverse.mode = InkMode::kInverse;
    DrawRectangleObject(canvas, inverse, bounds, platform::kWhite);
}

void DisplayObject::SetPass(DrawPass newPass) {
    DrawPass old = std::exchange(pass, newPass);
    if (old == newPass) return;
    // The numbers of the passes rise with their surfaces. From 2 to 8 the old surface must lose
    // the picture, and the object draws itself on the new one; from 8 to 2 what lies below is
    // composed anew, unless the object covers its frame.
    if (newPass > old) {
        ScreenInvalidateRect(Union(Frame(), PaintedArea()), old);
        // Places that it has left since the last screen pass still show it on the old surface.
        for (const Rect& left : redrawBelow.rects()) ScreenInvalidateRect(left, old);
    }
    if (newPass > old || CoversFrame()) {
        InvalidateSelf();
    } else {
        InvalidateBelow();
    }
}

void DisplayObject::TakeNatural() { natural = bounds; }

void DisplayObject::SetBounds(const Rect& rect, int) { bounds = rect; }

std::optional<ObjectCursor> DisplayObject::CursorAt(Point point) {
    if (erased || !bounds.Contains(point)) return std::nullopt;
    // Takes the point without asking for a shape, whereas nullopt leaves the point to others.
    return ObjectCursor();
}

void DisplayObject::Erase() {
    // Must come before `erased` is set: the call is virtual, and an erased group no longer passes
    // it on to its members.
    InvalidateBelow();
    visible = false;
    erased = true;
    if (news_) news_->anyErased = true;
}

void DisplayObject::Save(ByteWriter& out) const {
    out.U32(id);
    out.U8(pass);
    out.U8(static_cast<uint8_t>(visible * kVisible | opaque * kOpaque | placeholder * kPlaceholder |
                                tracksPointer * kTracksPointer));
    SaveRect(bounds, out);
    SaveRect(natural, out);
}

bool DisplayObject::Restore(ByteReader& in) {
    id = in.U32();
    pass = static_cast<DrawPass>(in.U8());
    uint8_t flags = in.U8();
    visible = (flags & kVisible) != 0;
    opaque = (flags & kOpaque) != 0;
    placeholder = (flags & kPlaceholder) != 0;
    tracksPointer = (flags & kTracksPointer) != 0;
    bounds = RestoreRect(in);
    natural = RestoreRect(in);
    // The pass is checked only here, after all fields are read. On false the object is already
    // partly filled, and the caller must drop it.
    return in.ok() && IsDrawPass(pass);
}

void MarkObjectErased(DisplayObject& object) {
    if (object.erased) return;
    // The trailer's calls may take the object out of its list; this pointer keeps it alive until
    // the last of them returns.
    DisplayObjectPtr held = object.weak_from_this().lock();
    if (object.trailer) object.trailer->BeforeErase(object);
    object.Erase();
    if (object.trailer) object.trailer->AfterErase(object);
}

void InvalidateDisplayObject(DisplayObject& object, const Rect& rect) {
    object.Note(object.pass == kWindowPass ? object.redrawSelf : object.redrawBelow, rect);
}

void InvalidateDisplayObjectA(DisplayObject& object, const Rect& rect) {
    object.Note(object.redrawSelf, rect);
}

void SetObjectMaker(ObjectClass objectClass, DisplayObjectPtr (*make)()) {
    makers[static_cast<size_t>(objectClass)] = make;
}

void SaveDisplayObject(const DisplayObject& object, ByteWriter& out) {
    // Written apart first, since the length stands before the fields.
    ByteWriter fields;
    object.Save(fields);
    out.U8(static_cast<uint8_t>(object.objectClass()));
    out.U32(static_cast<uint32_t>(fields.size()));
    out.Raw(fields.bytes());
}

DisplayObjectPtr RestoreDisplayObject(ByteReader& in, bool asMember) {
    uint8_t number = in.U8();
    // Takes the whole record at once, so that `in` stands at the next one even if a plain object
    // reads only the base fields.
    ByteReader fields(in.Span(in.U32()));
    // No member is a group, so a damaged record cannot nest without end.
    bool fits = !asMember || static_cast<ObjectClass>(number) >= ObjectClass::kLine;
    DisplayObjectPtr object = fits && makers[number] ? makers[number]() : std::make_shared<DisplayObject>();
    return object->Restore(fields) && fields.ok() ? object : nullptr;
}

}  // namespace player
