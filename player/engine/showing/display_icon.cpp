/*
 * Brings an icon's display onto the screen and decides whether its object is built, kept or erased
 * first. DisplayExec settles the transition, sequence number and layer, then goes on to
 * ShowKeptObject or ShowNewObject, which place the object and handle flushing. Scripts, the
 * executor and redisplaying all meet there. A layer that a running icon's own script asks for
 * waits in layerOverride, which DisplayExec uses and then clears. Sprites are opened through the
 * functions handed to SetSpriteDisplay.
 */
#include "player/engine/showing/display_icon.h"

#include "player/display/objects/shape_objects.h"
#include "player/engine/playing/movie_icon.h"
#include "player/engine/presentation/presentation.h"
#include "player/engine/presentation/sequences.h"
#include "player/engine/presentation/zoom.h"
#include "player/engine/showing/display_icon_object.h"
#include "player/engine/showing/function_picture.h"
#include "player/engine/showing/motion.h"
#include "player/engine/showing/positioning.h"
#include "player/engine/state/run_state.h"
#include "player/engine/state/timing.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/executors.h"
#include "player/engine/walk/kernel.h"
#include "player/store/icons/icon_items.h"
#include "player/store/pieces/library_links.h"
#include "player/store/records/record_store.h"

namespace player {

namespace {

constexpr ObjectKind kDisplay = ObjectKind::kDisplay;

// The layer that an icon's own script has asked for, until the next DisplayExec ends.
struct {
    NodeId icon = 0;
    int32_t layer = 0;
} layerOverride;

// Until SetSpriteDisplay is called, the default open gives no object, so a sprite icon counts as
// not shown.
SpriteDisplay sprites;

bool IsSprite(NodeId icon) { return NodeGetType(icon) == kSpriteIcon; }

// An icon has its number from its entering on. A call that came while its script waited has moved the counter.
unsigned SequenceFor(NodeId icon, unsigned options) {
    // Icons below a library's root take no number and do not move the counter.
    if (NodeIsAncestor(icon, MakeId(SlotOf(icon), kLibraryRootNumber))) return 0;
    unsigned number = (options & kKeepsSequence) != 0 ? GetIconSequence(icon) : 0;
    // With the counter at 7, an icon numbered 5 keeps its 5, while one numbered 7 or without a
    // number gets the next.
    const bool isTaken = number != 0 && number < CurrentSequenceNumber();
    return isTaken ? number : NextSequenceNumber();
}

// The setting for direct drawing wins over the layer, which then has no say in the pass.
DrawPass DisplayPassOf(NodeId icon, int32_t layer) {
    return Setting(icon, kIconDrawsDirect) ? kWindowPass : PassOfLayer(layer);
}

DisplayObjectPtr BuildDisplayObject(NodeId icon, int32_t layer) {
    RecordId picture = ResolveIconRef(icon);
    RecordPtr record = picture != 0 ? LoadRecord(picture) : RecordPtr();
    if (!record) {
        // A record that fails to load is reported. An icon without a picture shows nothing, but
        // may still erase what lies at or below its layer.
        if (picture != 0 && RecordStoreLastError() != ErrorCode::kOk) {
            ShowIconAlertByType(icon, RecordStoreLastError());
        } else if (Setting(icon, kDisplayErasesPrevious)) {
            EraseObjectsAtOrBelowLayer(layer);
        }
        return nullptr;
    }
    auto object =
        std::make_shared<DisplayIconObject>(GetPictFrame(record->bytes), Setting(icon, kDisplayCoversFrame));
    // The object must be added before its members are made, because they take the icon and the
    // pass from it.
    if (!AddIconObject(object, kDisplay, icon, DisplayPassOf(icon, layer), layer)) return nullptr;
    if (ErrorCode error = object->MakeMembers({record->bytes, SlotOf(picture)}); error != ErrorCode::kOk) {
        // It is already among the icon's objects, so on failure it must be marked erased and not
        // just dropped.
        MarkObjectErased(*object);
        ShowIconAlertByType(icon, error);
        return nullptr;
    }
    object->InvalidateSelf();
    return object;
}

void RefreshValues(DisplayObject& object) {
    object.Refresh(TrailerOf(object).icon);
    ForgetTriggerValues(TriggerKind::kDisplay, TrailerOf(object).icon);
}

bool ShowNewObject(NodeId icon, int transition, int32_t layer, unsigned sequence) {
    // Without a transition, earlier changes are shown before the new object and the object itself
    // right after. With one, nothing is flushed here, so that the transition has something to
    // show. Deferred updates are left to wait as well.
    auto flushUnlessWaiting = [transition] {
        if (transition == kTransitionKindNone && !DisplayUpdatesDeferred()) FlushDisplay();
    };
    flushUnlessWaiting();
    SetDisplayTransition(transition, icon, kTransitionTitleItem);
    DisplayObjectPtr object = IsSprite(icon) ? sprites.open(icon) : BuildDisplayObject(icon, layer);
    if (!object) {
        // No object will come to end these timings, so both are ended here.
        for (MeasureMode mode : {kMeasureFromStart, kMeasureFromEnd})
            StopPerfTiming(mode, NodeGetType(icon), icon);
        return false;
    }
    // Placing comes before the event, so that those who hear of it find the object at its final
    // position.
    PlaceNewObject(*object, sequence);
    RaiseIconEvent(EngineEvent::kObjectChanged, icon);
    ZoomIconObject(kDisplay, icon, Zoom::kShow);
    flushUnlessWaiting();
    return true;
}

// Without positioning it goes back to where its record has it.
void ShowKeptObject(DisplayObject& object, int32_t layer, unsigned sequence) {
    IconObjectTrailer& trailer = TrailerOf(object);
    NodeId icon = trailer.icon;
    if (!IsSprite(icon)) RefreshValues(object);
    trailer.lastMover = icon;

    DisplayPositionParams params = trailer.position;
    // Works on a copy without an icon. The icon goes back in when positioning applies, so the
    // trailer does not claim a positioning that the icon lacks.
    params.icon = 0;
    Point centre = GetRectCenter(object.bounds);
    if (DisplayPositionPoint(icon, object.bounds, centre, params)) {
        if (Setting(icon, kIconPositioning) != Positioning::kNone) params.icon = icon;
    } else if (object.objectClass() == ObjectClass::kDisplayIcon) {
        Point offset = static_cast<DisplayIconObject&>(object).offset();
        // Undoes earlier moves: with the centre at (150, 100) and an offset of (30, 20), the
        // object goes back to (120, 80).
        centre = GetRectCenter(object.bounds.Offset(-offset.x, -offset.y));
    }
    trailer.position = params;
    // The display of an interaction stays where it is while the presentation runs, and is put in
    // place when it is paused.
    if (NodeGetType(icon) != kInteractionIcon || RunIsPaused()) PlaceIconObjectAt(kDisplay, icon, centre);

    // The pass changes just when the icon's own script asked for a layer in this run.
    if (icon == layerOverride.icon) object.SetPass(DisplayPassOf(icon, layer));
    trailer.sequence = sequence;
    if (IsSprite(icon)) sprites.shownAgain(object);
    FlushDisplay();
}

uint16_t ExecDisplayIcon(const IconExecMessage& message) {
    if (message.code == kMsgStart) DisplayExec(message.icon, kKeepsSequence | kErasesFirst | kTakesLayer);
    return 0;
}

void DisplayTriggerHandler(NodeId icon, uint16_t property, const ScriptValue& value, uint32_t) {
    // The object may have gone since the trigger was set, and the change is then dropped.
    if (DisplayObjectPtr object = FindIconObject(kDisplay, icon)) object->ExpressionChanged(property, value);
}

// Works out its embedded expressions anew; shows an icon that does not show.
void RefreshDisplayIcon(NodeId icon) {
    if (DisplayObjectPtr object = FindIconObject(kDisplay, icon)) {
        ClearDisplayTransition();
        RefreshValues(*object);
    } else {
        DisplayExec(icon, 0);
    }
}

}  // namespace

// The object must already be an icon object, because the icon and its position are read from the
// trailer. Without positioning it stays where its picture has it.
void PlaceNewObject(DisplayObject& object, unsigned sequence) {
    IconObjectTrailer& trailer = TrailerOf(object);
    NodeId icon = trailer.icon;
    trailer.sequence = sequence;
    trailer.autoErase = !Setting(icon, kIconNeverErased);
    trailer.lastMover = icon;
    Point centre;
    if (DisplayPositionParams params = trailer.position;
        DisplayPositionPoint(icon, object.bounds, centre, params)) {
        CenterObjectOn(object, centre);
        params.icon = icon;
        trailer.position = params;
        // Nothing has been drawn at the first place yet, so its updates are dropped and the whole
        // object is marked at the new one.
        object.ClearUpdates();
        object.InvalidateSelf();
    }
}

unsigned DisplayExec(NodeId icon, unsigned options) {
    int transition = Setting(icon, kDisplayTransition);
    unsigned sequence = SequenceFor(icon, options);
    // Read before anything is shown, since it may come from layerOverride, which is cleared at the
    // end.
    int32_t layer = DisplayLayerOf(icon);
    if (IconHasObject(kDisplay, icon)) {
        ClearDisplayTransition();
        // Erasing and flushing take the old picture off the screen, so the transition has a change
        // to show. Without a transition the object is kept and may be brought to the top of its
        // layer.
        if ((options & kErasesFirst) != 0 && transition != kTransitionKindNone) {
            EraseIconObject(icon, kDisplay);
            FlushDisplay();
        } else if ((options & kTakesLayer) != 0) {
            SetIconObjectLayer(kDisplay, icon, layer, LayerPlace::kAbove);
        }
    }
    // Looked up again, because the erasing above may have removed the object.
    if (DisplayObjectPtr kept = FindIconObject(kDisplay, icon)) {
        ShowKeptObject(*kept, layer, sequence);
    } else if (!ShowNewObject(icon, transition, layer, sequence)) {
        sequence = 0;
    }
    layerOverride = {};
    return sequence;
}

void RedisplayIcon(NodeId icon, bool untilErased) {
    // Asked before the refresh, which may create the object. One that showed already keeps its
    // setting for automatic erasing.
    bool showed = IconHasObject(kDisplay, icon);
    if (NodeGetType(icon) == kMovieIcon) {
        MovieObjectStop(icon);
    } else {
        RefreshDisplayIcon(icon);
    }
    DisplayObjectPtr object = FindIconObject(kDisplay, icon);
    if (object && untilErased && !showed) TrailerOf(*object).autoErase = false;
}

void SetIconDisplayLayer(NodeId icon, int32_t layer) {
    layer = IconPropClamp16(icon, layer);
    bool isMovie = NodeGetType(icon) == kMovieIcon;
    // For another icon the change is made at once. For the icon being run, it is put aside until
    // the icon is shown, as there may be no object yet.
    if (icon != KernelCurrentIcon()) {
        if (!isMovie) SendPassMessage(kDisplay, icon, DisplayPassOf(icon, layer));
        if (SetIconObjectLayer(kDisplay, icon, layer, LayerPlace::kAbove)) FlushDisplay();
    } else if (isMovie) {
        SetMovieLayerValue(icon, layer);
    } else {
        layerOverride = {icon, layer};
    }
}

int32_t DisplayLayerOf(NodeId icon) {
    return icon == layerOverride.icon ? layerOverride.layer : IconPropInt(icon, kLayerExpression);
}

void SetSpriteDisplay(SpriteDisplay newSprites) { sprites = newSprites; }

void StartDisplayIcons() {
    SetIconExecutor(kDisplayIcon, ExecDisplayIcon);
    SetTriggerHandler(TriggerKind::kDisplay, DisplayTriggerHandler);
    SetObjectMaker(ObjectClass::kDisplayIcon,
                   []() -> DisplayObjectPtr { return std::make_shared<DisplayIconObject>(); });
    StartFunctionPictures();
    StartShapeObjects();
}

}  // namespace player
