// What icons have on the presentation. An icon object is a display object of the presentation's list with a trailer
// that names its icon and kind; an icon has at most one of a kind. The list is kept in the order of their layers, and
// within a layer the later one lies above. An erased object is no icon object any more.
//
//     auto button = std::make_shared<EngineButton>(...);
//     if (AddIconObject(button, ObjectKind::kResponse, icon, PassOfLayer(layer), layer))
//         TrailerOf(*button).sequence = ...;
//
// Nothing here draws: the next FlushDisplay (presentation.h) does.
#pragma once

#include <bitset>
#include <functional>
#include <optional>

#include "player/core/fixed.h"
#include "player/core/timers.h"
#include "player/display/objects/display_object.h"
#include "player/display/objects/motion_path.h"

namespace player {

enum class ObjectKind : uint16_t {
    kDisplay = 0,
    kResponse = 1,
    kEntryField = 2,
    kHotSpots = 3,
    kContinueButton = 4,
    kClock = 5,
    kMenu = 7,  // only in erase lists
    kFunctionPicture = 10,
};

struct IconObjectRef {
    NodeId icon = 0;  // 0: none
    ObjectKind kind = ObjectKind::kDisplay;
    friend bool operator==(const IconObjectRef&, const IconObjectRef&) = default;
};

enum class MotionState : uint8_t { kMoving, kDragged, kIdle };

// Where the object stands in the range of values that positioned it.
struct DisplayPositionParams {
    NodeId icon = 0;     // whose settings placed it; 0: none did
    Fixed fraction = 0;  // along the path; it follows a motion or a drag
    double beginX = 0, endX = 0, beginY = 0, endY = 0;
};

// The stretch of a path that a moving object covers, as fractions, and in how many milliseconds.
struct MotionParams {
    uint32_t duration = 0;
    TimerRecord timer = {};
    Fixed start = 0;
    Fixed end = kFixedOne;
    bool repeats = false;  // from the path's start
    MotionPath path;

    void Save(ByteWriter& out) const;
    void Restore(ByteReader& in);  // it is paused afterwards
};

// Where the centre of a dragged object may be: on the path, in the area with its edges, or anywhere.
struct DragConstraint {
    Point grab;  // from the pointer to the centre
    std::optional<MotionPath> path;
    int segment = 0;
    std::optional<Rect> area;
};

struct IconObjectTrailer : ObjectTrailer {
    NodeId icon = 0;
    ObjectKind kind = ObjectKind::kDisplay;
    unsigned sequence = 0;  // see sequences.h
    int32_t layer = 0;
    DrawPass homePass = kBottomPass;  // the one that it was made with, and goes back to after a motion
    bool autoErase = false;           // automatic erasing may take it
    bool animating = false;           // it wants DisplayObject::Step
    NodeId lastMover = 0;             // the icon that last displayed or moved it
    MotionState motionState = MotionState::kIdle;
    DisplayPositionParams position;
    MotionParams motion;
    DragConstraint drag;

    IconObjectRef ref() const { return {icon, kind}; }
    void BeforeErase(DisplayObject& object) override;
    void AfterErase(DisplayObject& object) override;
    void Save(ByteWriter& out) const;
    bool Restore(ByteReader& in);  // false: damaged
};

inline bool IsIconObject(const DisplayObject& object) { return object.trailer && !object.erased; }
inline IconObjectTrailer& TrailerOf(const DisplayObject& object) {
    return static_cast<IconObjectTrailer&>(*object.trailer);
}

// --- Adding and finding ---
constexpr int32_t kTopmostLayer = 0x100000;
constexpr DrawPass PassOfLayer(int32_t layer) { return layer > 0 ? kMiddlePass : kBottomPass; }

// False when the icon has one of that kind already.
bool AddIconObject(const DisplayObjectPtr& object, ObjectKind kind, NodeId icon, DrawPass pass,
                   int32_t layer);
DisplayObjectPtr FindIconObject(ObjectKind kind, NodeId icon);
// Nothing in the player uses this.
DisplayObjectPtr FindIconObjectById(uint32_t id);
inline bool IconHasObject(ObjectKind kind, NodeId icon) { return FindIconObject(kind, icon) != nullptr; }
std::optional<Rect> GetIconObjectRect(ObjectKind kind, NodeId icon);
// Nothing in the player uses this.
std::optional<Point> GetIconObjectCenter(ObjectKind kind, NodeId icon);
DisplayObjectPtr IconObjectAtPoint(Point point);  // the topmost visible one that is hit

// From the lowest, or `backwards` from the topmost, until an answer of false; that object, else null. The callback may
// erase objects. The screen stays as it is meanwhile.
DisplayObjectPtr ForEachIconObject(const std::function<bool(DisplayObject&)>& callback,
                                   bool backwards = false);
bool IconObjectsAreWalked();

// --- Layers ---
int32_t IconPropClamp16(NodeId icon, int32_t layer);  // the layer within 16 bits; a movie's is at least 1
int32_t IconPropInt(NodeId icon, uint16_t expression);

// Where an object goes among those of its new layer.
enum class LayerPlace { kAnywhere = 0, kAbove = 1, kBelow = 2 };
bool SetIconObjectLayer(ObjectKind kind, NodeId icon, int32_t layer, LayerPlace place);  // false: no object
bool ResetIconObjectLayer(ObjectKind kind, NodeId icon);                                 // to the icon's own
void SendPassMessage(ObjectKind kind, NodeId icon, DrawPass pass);

// --- Erasing ---
void EraseIconObject(NodeId icon, ObjectKind kind);
// Nothing in the player uses this.
void HideIconObject(ObjectKind kind, NodeId icon);  // it stays in the list
void EraseAllIconObjects();
// These two erase only objects with autoErase.
void EraseObjectsInSequenceRange(unsigned first, unsigned last);  // last 0: up to the counter
void EraseObjectsAtOrBelowLayer(int32_t layer);

// --- For the run state ---
constexpr unsigned kLastSequence = 511;
using SequenceSet = std::bitset<kLastSequence + 1>;
SequenceSet ShownSequences();  // the numbers that objects have
void RenumberIconObjects(const std::function<unsigned(unsigned)>& renumber);
void SaveIconObjects(ByteWriter& out);
bool RestoreIconObjects(ByteReader& in);  // into an empty list; false: damaged
void ReleaseIconObjects();                // at once, without erasing

}  // namespace player
