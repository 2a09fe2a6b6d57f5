// Everything that the presentation shows is a display object. Objects stand in a `DisplayList` in drawing order, the
// lowest first; a group holds a list of its own. Nothing draws when it changes: it notes the area in one of its two
// update lists, and the next screen pass (screen_pass.h) draws what was noted.
//
// Lists own their objects through shared pointers, since almost any call may run a script or a screen pass, which may
// erase and purge the very object that is being called: whoever calls an object holds a pointer to it meanwhile. An
// erased object stays in its list, unseen and deaf, until the next purge; its destructor frees what it holds.
//
// Coordinates are those of the presentation: the client area moved by the scroll origin.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "player/core/bytes.h"
#include "player/display/drawing/draw_style.h"
#include "player/display/objects/update_list.h"
#include "player/store/records/record_id.h"

namespace player {

class ScriptValue;

// The surface that an object is drawn on; each lies over the one before. Several make a mask.
enum DrawPass : uint8_t { kBottomPass = 2, kMiddlePass = 4, kWindowPass = 8 };
using DrawPasses = uint8_t;
constexpr DrawPasses kAllPasses = kBottomPass | kMiddlePass | kWindowPass;
constexpr bool IsDrawPass(int number) {
    return number == kBottomPass || number == kMiddlePass || number == kWindowPass;
}

// What an object is in the learner's records. Never renumber.
enum class ObjectClass : uint8_t {
    kPlain = 0,
    kDisplayIcon = 1,
    kMovie = 2,
    kButton = 3,
    kResponseArea = 4,
    kEntryField = 5,
    kFunctionPicture = 6,
    kClock = 7,
    kHotSpotMarks = 8,
    kDriverMovie = 9,
    kSprite = 10,
    // Members of groups.
    kLine = 16,
    kRectangle = 17,
    kExternal = 18,
    kEllipse = 19,
    kText = 20,
    kOle = 21,
    kMedia = 22,
};

enum class OtherButton { kRight, kMiddle };

struct ObjectKey {
    enum class Kind { kDown, kUp, kCharacter };
    Kind kind = Kind::kDown;
    uint16_t virtualKey = 0;
    uint16_t character = 0;
    bool shift = false;
    bool control = false;
    bool alt = false;
};

// The pointer's shape over an object that takes the point.
struct ObjectCursor {
    int16_t number = -1;  // -1: it asks for none
    uint16_t slot = 0;    // the file that holds it
};

// What scripts ask of the windows that objects of outside code keep; each object picks out those that are its own.
struct WindowRequest {
    enum class Kind { kSetProperty, kGetProperty, kClose };
    Kind kind = Kind::kClose;
    std::string window;
    std::string property;
    std::optional<std::string> value;  // to be set, or the first answer
};

class DisplayList;
class DisplayObject;

// What a higher room attaches to an object of the presentation: the icon that it stands for, and that icon's state.
class ObjectTrailer {
 public:
    virtual ~ObjectTrailer() = default;
    virtual void BeforeErase(DisplayObject&) {}
    virtual void AfterErase(DisplayObject&) {}
};

// What a list knows of its objects without looking at each: it may have thousands, drawn by a script one after another.
struct ObjectNews {
    size_t changed = 0;      // so many have noted something since they were drawn
    bool anyErased = false;  // and not yet purged
};

class DisplayObject : public std::enable_shared_from_this<DisplayObject> {
 public:
    virtual ~DisplayObject() = default;

    uint32_t id = 0;  // given by the list
    DrawPass pass = kBottomPass;
    bool visible = true;
    bool erased = false;
    bool opaque = false;         // in the window's pass nothing is copied under it
    bool placeholder = false;    // shows a grey box for what could not be loaded
    bool tracksPointer = false;  // wants PointerEntered, PointerMoved and PointerLeft
    Rect bounds;
    Rect natural;       // the bounds that resizing starts from
    RList redrawSelf;   // where only it and what lies above must be drawn again
    RList redrawBelow;  // where what lies below shows again
    std::unique_ptr<ObjectTrailer> trailer;

    void Note(RList& updates, const Rect& rect);  // adds to one of its two lists, for the next pass

    // --- Drawing ---
    // Called with all that changed below it added to redrawSelf; it selects that as its clip. What it leaves in
    // redrawSelf is drawn again by the objects above.
    virtual void Draw(Canvas& canvas, DrawPasses passes);
    virtual void InvalidateSelf();   // all that it covers goes to redrawSelf
    virtual void InvalidateBelow();  // and here to redrawBelow
    // Before a pass, from the top down: hands redrawBelow over to the areas that will be composed anew.
    virtual void CollectUpdates(RList& running, DrawPasses passes);
    virtual void ClearUpdates();
    virtual void AddLateUpdates(RList&) {}  // after the window's pass: areas that it has left meanwhile
    virtual bool CoversFrame() const { return false; }
    virtual void Highlight(Canvas& canvas);  // inverts it; a second call undoes that
    virtual void SetPass(DrawPass newPass);

    // --- Place ---
    virtual Rect Frame() const { return bounds; }         // with frames, scroll bars and markers
    virtual Rect PaintedArea() const { return Frame(); }  // what the two Invalidate calls note
    virtual void TakeNatural();                           // the present bounds become the natural ones
    // Invalidates nothing. `handle` is the one that is dragged (geometry.h), 0 for a plain move.
    virtual void SetBounds(const Rect& rect, int handle = 0);

    // --- Pointer and keys. An answer of true takes the event. ---
    virtual bool HitTest(Point) { return false; }
    virtual std::optional<ObjectCursor> CursorAt(Point point);
    virtual bool MouseDown(Point, bool /*doubleClick*/) { return false; }
    virtual void MouseDragged(Point) {}  // these two follow a press that it took
    virtual void MouseUp(Point) {}
    virtual void PressEnded(Point) {}  // a press on it that it did not take
    virtual bool OtherButtonDown(OtherButton, Point, bool /*doubleClick*/) { return false; }
    virtual void OtherButtonUp(OtherButton, Point) {}
    virtual void PointerEntered(Point) {}
    virtual void PointerMoved(Point) {}
    virtual void PointerLeft(Point) {}
    virtual bool Activate(bool /*active*/) { return false; }  // gets or loses the keyboard
    virtual bool Key(const ObjectKey&) { return false; }

    // --- Contents and time ---
    virtual void Refresh(NodeId /*icon*/) {}  // evaluates its embedded expressions anew
    virtual void ExpressionChanged(uint16_t /*item*/, const ScriptValue&) {}
    virtual void ShowSearchHighlight(bool /*on*/) {}
    // One tick of its own animation; true when that is over. `tempoTick`: the piece's tempo has come round.
    virtual bool Step(bool /*tempoTick*/) { return true; }
    virtual void Pause(bool /*paused*/) {}
    virtual void AnswerWindowRequest(WindowRequest&) {}
    virtual DisplayList* members() { return nullptr; }  // of a group

    // --- Life ---
    virtual void Erase();  // only MarkObjectErased and groups call it
    virtual void BeforePurge() {}
    virtual void WindowShown() {}
    virtual void WindowClosing() {}

    // --- The learner's records. A class writes its own fields behind those of its base, never an address. ---
    // A field that comes later stands last in its class, and records of before lack it: it is read only if something
    // is left. A class with others derived from it can take none, since their fields follow.
    virtual ObjectClass objectClass() const { return ObjectClass::kPlain; }
    virtual void Save(ByteWriter& out) const;
    virtual bool Restore(ByteReader& in);  // false: damaged

 private:
    friend class DisplayList;
    std::shared_ptr<ObjectNews> news_;  // of its list
    bool isChanged_ = false;
};
using DisplayObjectPtr = std::shared_ptr<DisplayObject>;

void MarkObjectErased(DisplayObject& object);
// Notes a part of the object: in redrawBelow, or in redrawSelf when it is in the window's pass.
void InvalidateDisplayObject(DisplayObject& object, const Rect& rect);
void InvalidateDisplayObjectA(DisplayObject& object, const Rect& rect);  // always in redrawSelf

// The owner of a class says at start-up how an empty object of it is made, which then restores itself.
void SetObjectMaker(ObjectClass objectClass, DisplayObjectPtr (*make)());
void SaveDisplayObject(const DisplayObject& object, ByteWriter& out);  // u8 class, u32 length, its fields
// Null: damaged. An object of a class that nobody makes comes back as a plain one.
DisplayObjectPtr RestoreDisplayObject(ByteReader& in, bool asMember = false);

}  // namespace player
