/*
 * Keeps what icons show in two places that must agree: the presentation's display list, which
 * holds the order of layers, and a map that finds an object by icon and kind. AddIconObject gives
 * an object its trailer and enters it in both; when it is erased, the trailer's AfterErase takes
 * it out of the map. Erasing in bulk goes through ForEachIconObject, which walks a copy of the
 * list. Saving writes the objects from the lowest up, and restoring appends them in that order and
 * fills the map again.
 */
#include "player/engine/presentation/icon_objects.h"

#include <algorithm>
#include <ranges>
#include <unordered_map>

#include "player/display/objects/display_list.h"
#include "player/engine/presentation/presentation.h"
#include "player/engine/presentation/sequences.h"
#include "player/engine/presentation/zoom.h"
#include "player/engine/responses/arming.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/clocks.h"
#include "player/script/language/property_value.h"
#include "player/script/language/variable_table.h"
#include "player/store/icons/icon_items.h"

namespace player {

namespace {

// Shares ownership of the objects with the display list. An entry is made in AddIconObject or
// RestoreIconObjects and goes in AfterErase or ReleaseIconObjects.
std::unordered_map<uint64_t, DisplayObjectPtr> byIconAndKind;
int runningWalks = 0;

constexpr uint64_t KeyOf(IconObjectRef ref) {
    // The kind fills the low 16 bits and the icon lies above them: icon 5 with kClock gives 5 *
    // 65536 + 5 = 327685. Widening the icon first keeps its high bits through the shift.
    return uint64_t{ref.icon} << 16 | static_cast<uint16_t>(ref.kind);
}

// For walks that only look.
auto IconObjects() {
    return PresentationDisplayList().objects() |
           std::views::filter([](const DisplayObjectPtr& object) { return IsIconObject(*object); });
}

void NotifyLayerChange(NodeId icon) {
    NoteVariableChanged(VariableId("Layer"));
    RaiseEvent(EngineEvent::kObjectChanged, icon);
}

// The lowest of the objects at the top of the list that lie in this layer or above.
const DisplayObject* FindLayerInsertPoint(int64_t layer, const DisplayObject* excluded) {
    // With layers 1, 3, 3, 5 and a `layer` of 3 the walk from the top ends on the lower 3. Null
    // means that the topmost object already lies below `layer`, so the newcomer goes on top. An
    // object about to be moved is passed as `excluded`, so that its old place does not count.
    const DisplayObject* found = nullptr;
    for (const DisplayObjectPtr& object : PresentationDisplayList().objects() | std::views::reverse) {
        if (!IsIconObject(*object) || object.get() == excluded) continue;
        if (TrailerOf(*object).layer < layer) break;
        found = object.get();
    }
    return found;
}

// The defaults stand for no neighbour on that side. They lie far outside the 16-bit layers and
// kTopmostLayer.
struct NeighbourLayers {
    int32_t below = INT32_MIN / 2;
    int32_t above = INT32_MAX / 2;
};

NeighbourLayers LayersAround(const DisplayObject& object) {
    NeighbourLayers layers;
    bool passed = false;
    for (const DisplayObjectPtr& other : IconObjects()) {
        if (other.get() == &object) {
            // The list runs from the lowest up, so the last layer seen before the object is the
            // one below, and the first after it is the one above.
            passed = true;
        } else if (passed) {
            layers.above = TrailerOf(*other).layer;
            break;
        } else {
            layers.below = TrailerOf(*other).layer;
        }
    }
    return layers;
}

void EraseEach(const std::function<bool(const DisplayObject&)>& goes) {
    ForEachIconObject([&](DisplayObject& object) {
        if (goes(object)) MarkObjectErased(object);
        return true;
    });
}

}  // namespace

// --- The trailer ---

void IconObjectTrailer::BeforeErase(DisplayObject&) {
    if (GetActiveIconObject() == ref()) ClearActiveIconObject();
}

void IconObjectTrailer::AfterErase(DisplayObject&) {
    // With the key gone, FindIconObject no longer finds the object and AddIconObject accepts a new
    // one of this kind for the icon.
    byIconAndKind.erase(KeyOf(ref()));
    NotifyLayerChange(icon);
}

// Restore reads the same fields in the same order and widths, so the two must change together. The
// motion is written only for a moving object, which is why the state goes out before it; a drag is
// not saved.
void IconObjectTrailer::Save(ByteWriter& out) const {
    out.U32(icon);
    out.U16(static_cast<uint16_t>(kind));
    out.U16(static_cast<uint16_t>(sequence));
    out.I32(layer);
    out.U8(homePass);
    out.U8(autoErase);
    out.U8(animating);
    out.U32(lastMover);
    out.U32(position.icon);
    out.I32(position.fraction);
    for (double value : {position.beginX, position.endX, position.beginY, position.endY}) out.F64(value);
    out.U8(static_cast<uint8_t>(motionState));
    if (motionState == MotionState::kMoving) motion.Save(out);
}

bool IconObjectTrailer::Restore(ByteReader& in) {
    icon = in.U32();
    kind = static_cast<ObjectKind>(in.U16());
    sequence = in.U16();
    layer = in.I32();
    homePass = static_cast<DrawPass>(in.U8());
    autoErase = in.U8() != 0;
    animating = in.U8() != 0;
    lastMover = in.U32();
    // Values in braces are evaluated from left to right, so these reads follow the order in which
    // Save wrote them.
    position = {in.U32(), in.I32(), in.F64(), in.F64(), in.F64(), in.F64()};
    motionState = static_cast<MotionState>(in.U8());
    if (motionState == MotionState::kMoving) motion.Restore(in);
    // The sequence must not pass kLastSequence because ShownSequences uses it as a bit number.
    return in.ok() && motionState <= MotionState::kIdle && icon != 0 && sequence <= kLastSequence &&
           IsDrawPass(homePass);
}

// --- Adding and finding ---

bool AddIconObject(const DisplayObjectPtr& object, ObjectKind kind, NodeId icon, DrawPass pass,
                   int32_t layer) {
    if (icon == 0 || IconHasObject(kind, icon)) return false;
    // Done before the new object is in the list, so it cannot erase itself.
    if (kind == ObjectKind::kDisplay && Setting(icon, kDisplayErasesPrevious))
        EraseObjectsAtOrBelowLayer(layer);

    auto trailer = std::make_unique<IconObjectTrailer>();
    trailer->icon = icon;
    trailer->kind = kind;
    trailer->layer = layer;
    trailer->homePass = pass;
    object->trailer = std::move(trailer);
    object->pass = pass;
    object->visible = true;
    const DisplayObject* before =
        layer == kTopmostLayer ? nullptr : FindLayerInsertPoint(int64_t{layer} + 1, nullptr);
    PresentationDisplayList().Insert(object, before);
    byIconAndKind[KeyOf({icon, kind})] = object;
    object->ClearUpdates();
    object->InvalidateSelf();
    NotifyLayerChange(icon);
    return true;
}

DisplayObjectPtr FindIconObject(ObjectKind kind, NodeId icon) {
    auto found = byIconAndKind.find(KeyOf({icon, kind}));
    return found == byIconAndKind.end() ? nullptr : found->second;
}

DisplayObjectPtr FindIconObjectById(uint32_t id) {
    DisplayObjectPtr object = PresentationDisplayList().Find(id);
    // The display list can also hold objects that are erased or have no trailer; these count as
    // not found.
    return object && IsIconObject(*object) ? object : nullptr;
}

std::optional<Rect> GetIconObjectRect(ObjectKind kind, NodeId icon) {
    DisplayObjectPtr object = FindIconObject(kind, icon);
    return object ? std::optional(object->bounds) : std::nullopt;
}

std::optional<Point> GetIconObjectCenter(ObjectKind kind, NodeId icon) {
    std::optional<Rect> rect = GetIconObjectRect(kind, icon);
    return rect ? std::optional(GetRectCenter(*rect)) : std::nullopt;
}

DisplayObjectPtr IconObjectAtPoint(Point point) {
    // The pass outweighs the layer: an object in the window pass is hit before one in the middle
    // pass, whatever their layers. Within a pass the walk starts from the topmost.
    for (DrawPass pass : {kWindowPass, kMiddlePass, kBottomPass}) {
        auto misses = [&](DisplayObject& object) {
            // The walk stops at the first false, so the test is turned round to say that the point
            // misses.
            return object.pass != pass || !object.visible || !object.HitTest(point);
        };
        if (DisplayObjectPtr hit = ForEachIconObject(misses, true)) return hit;
    }
    return nullptr;
}

DisplayObjectPtr ForEachIconObject(const std::function<bool(DisplayObject&)>& callback, bool backwards) {
    struct Walk {
        // A counter and not a flag, because a callback may start another walk. The destructor
        // lowers it on each way out, an exception included.
        Walk() { ++runningWalks; }
        ~Walk() { --runningWalks; }
    } walk;
    std::vector<DisplayObjectPtr> all = PresentationDisplayList().Snapshot();
    if (backwards) std::ranges::reverse(all);
    for (const DisplayObjectPtr& object : all) {
        // Tested again at each step, since an earlier callback may have erased an object that is
        // still in the copy.
        if (IsIconObject(*object) && !callback(*object)) return object;
    }
    return nullptr;
}

bool IconObjectsAreWalked() { return runningWalks > 0; }

// --- Layers ---

int32_t IconPropClamp16(NodeId icon, int32_t layer) {
    // A layer of 40000 becomes 32767, and a movie's layer of 0 becomes 1.
    return std::clamp<int32_t>(layer, NodeGetType(icon) == kMovieIcon ? 1 : INT16_MIN, INT16_MAX);
}

int32_t IconPropInt(NodeId icon, uint16_t expression) {
    return IconPropClamp16(icon, IconPropLong(icon, expression, 0));
}

bool SetIconObjectLayer(ObjectKind kind, NodeId icon, int32_t layer, LayerPlace place) {
    DisplayObjectPtr object = FindIconObject(kind, icon);
    if (!object) return false;
    auto [below, above] = LayersAround(*object);
    // Between neighbours at 2 and 5, layer 4 needs no move. Layer 5 needs none either, unless
    // kAbove asks for a place over the others at 5.
    bool stays = below <= layer && (layer < above || (layer == above && place != LayerPlace::kAbove));
    if (!stays) {
        // If an object at 1 with 2, 4, 4 above it goes to 4, kBelow puts it before the first 4,
        // and the other places put it after the last.
        bool goesUnder = place == LayerPlace::kBelow && layer > above;
        const DisplayObject* before =
            FindLayerInsertPoint(int64_t{layer} + (goesUnder ? 0 : 1), object.get());
        PresentationDisplayList().MoveDisplayObject(*object, before);
    }
    TrailerOf(*object).layer = layer;
    NotifyLayerChange(icon);
    return true;
}

bool ResetIconObjectLayer(ObjectKind kind, NodeId icon) {
    int32_t layer = 0;
    if (kind == ObjectKind::kDisplay || kind == ObjectKind::kEntryField)
        layer = IconPropInt(icon, kLayerExpression);
    // A response takes the layer of its parent, the interaction. Kinds without a layer setting go
    // to 0.
    if (kind == ObjectKind::kResponse) layer = IconPropInt(NodeGetParent(icon), kLayerExpression);
    return SetIconObjectLayer(kind, icon, layer, LayerPlace::kAbove);
}

void SendPassMessage(ObjectKind kind, NodeId icon, DrawPass pass) {
    if (DisplayObjectPtr object = FindIconObject(kind, icon)) object->SetPass(pass);
}

// --- Erasing ---

void EraseIconObject(NodeId icon, ObjectKind kind) {
    // The zoom comes first, while the object can still be found by icon and kind.
    ZoomIconObject(kind, icon, Zoom::kErase);
    if (DisplayObjectPtr object = FindIconObject(kind, icon)) MarkObjectErased(*object);
}

void HideIconObject(ObjectKind kind, NodeId icon) {
    ZoomIconObject(kind, icon, Zoom::kErase);
    DisplayObjectPtr object = FindIconObject(kind, icon);
    if (!object) return;
    object->InvalidateBelow();
    object->visible = false;
}

void EraseAllIconObjects() {
    // The active object and the response context are let go before the objects that they may refer
    // to.
    ClearActiveIconObject();
    SetResponseDisplayContext(ResponseContext::kNone, 0);
    EraseEach([](const DisplayObject&) { return true; });
    // Clocks are kept apart from the objects, so icons that have one are erased separately.
    for (NodeId icon : IconsWithClocks()) ClockErase(icon);
}

void EraseObjectsInSequenceRange(unsigned first, unsigned last) {
    if (last == 0) last = CurrentSequenceNumber();
    EraseEach([=](const DisplayObject& object) {
        const IconObjectTrailer& trailer = TrailerOf(object);
        return trailer.autoErase && trailer.sequence >= first && trailer.sequence <= last;
    });
}

void EraseObjectsAtOrBelowLayer(int32_t layer) {
    EraseEach([=](const DisplayObject& object) {
        const IconObjectTrailer& trailer = TrailerOf(object);
        // For a layer of 0 or less only the bottom pass is cleared, so an object that is in a
        // higher pass at the moment stays even if its layer is low enough.
        return trailer.autoErase && trailer.layer <= layer && (layer > 0 || object.pass == kBottomPass);
    });
}

// --- The run state ---

SequenceSet ShownSequences() {
    SequenceSet shown;
    for (const auto& [key, object] : byIconAndKind) shown.set(TrailerOf(*object).sequence);
    return shown;
}

void RenumberIconObjects(const std::function<unsigned(unsigned)>& renumber) {
    // Called once for each object, so `renumber` must give the same answer for the same number, or
    // objects of one sequence would come apart.
    for (const auto& [key, object] : byIconAndKind)
        TrailerOf(*object).sequence = renumber(TrailerOf(*object).sequence);
}

// u32 count, then each object's trailer and the object itself, the lowest first.
void SaveIconObjects(ByteWriter& out) {
    // The count comes from the map and the objects from the list, so the data can be read back
    // only while both hold the same ones.
    out.U32(static_cast<uint32_t>(byIconAndKind.size()));
    for (const DisplayObjectPtr& object : IconObjects()) {
        TrailerOf(*object).Save(out);
        SaveDisplayObject(*object, out);
    }
}

bool RestoreIconObjects(ByteReader& in) {
    for (uint32_t count = in.U32(); count > 0; --count) {
        auto trailer = std::make_unique<IconObjectTrailer>();
        if (!trailer->Restore(in)) return false;
        DisplayObjectPtr object = RestoreDisplayObject(in);
        // A second object of the same icon and kind means damaged data. The key is taken from the
        // trailer here, before the trailer is moved into the object.
        if (!object || !byIconAndKind.emplace(KeyOf(trailer->ref()), object).second) return false;
        object->trailer = std::move(trailer);
        PresentationDisplayList().AppendRestored(std::move(object));
    }
    return in.ok();
}

void ReleaseIconObjects() {
    // The map and the list both own the objects, so both must be emptied to let them go.
    byIconAndKind.clear();
    PresentationDisplayList().Clear();
}

}  // namespace player
