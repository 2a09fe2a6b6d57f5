// The Motion icon: it sends another icon's object to a point or along a path. A perpetual one watches its expressions
// and runs again when one of them changes.
#include <algorithm>
#include <cstdlib>
#include <utility>

#include "player/engine/presentation/presentation.h"
#include "player/engine/responses/buttons.h"
#include "player/engine/showing/animation.h"
#include "player/engine/showing/motion.h"
#include "player/engine/showing/positioning.h"
#include "player/engine/state/timing.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/executors.h"
#include "player/engine/walk/kernel.h"
#include "player/script/language/property_value.h"
#include "player/store/icons/icon_items.h"

namespace player {

namespace {

// Relies on the order of the values: whatever comes after kPerpetual counts as perpetual too.
bool IsPerpetual(NodeId icon) { return Setting(icon, kMotionConcurrency) >= Concurrency::kPerpetual; }

// True for the kinds whose goal is worked out from value expressions. It tests a range, so a kind
// inserted between these two would be included.
bool FollowsValue(MotionKind kind) {
    return kind >= MotionKind::kToPathPoint && kind <= MotionKind::kToAreaPoint;
}

DisplayObjectPtr TargetOf(NodeId icon) {
    std::optional<PlacedObject> placed = PlacedObjectOf(icon);
    return placed ? FindIconObject(placed->object.kind, placed->object.icon) : nullptr;
}

uint32_t MotionTime(NodeId icon, double speed, const MotionParams& motion) {
    constexpr double kPixelsPerInch = 72;
    double time = speed * 1000;
    if (Setting(icon, kMotionTimeIsRate)) {
        // Only the stretch between start and end counts, rounded to whole pixels, and backwards is
        // as long as forwards. At 2 seconds an inch, 144 pixels are 2 inches and take 4000
        // milliseconds.
        int64_t distance =
            std::abs(((int64_t{motion.end} - motion.start) * motion.path.length() + kFixedOne / 2) >> 16);
        time = time * static_cast<double>(distance) / kPixelsPerInch;
    }
    // Zero, negative and undefined times all give 0, which ExecMotion takes to mean at once.
    return time > 0 ? static_cast<uint32_t>(std::min<double>(time, INT32_MAX)) : 0;
}

void WatchExpressions(NodeId icon, MotionKind kind) {
    auto watch = [icon](std::initializer_list<uint16_t> expressions) {
        for (uint16_t expression : expressions) AttachIconTrigger(TriggerKind::kMotion, icon, expression);
    };
    // An area needs both axes, so it gets the Y expressions here and the X expressions from the
    // next test.
    if (kind == MotionKind::kToAreaPoint) watch({kBeginYExpression, kValueYExpression, kEndYExpression});
    if (FollowsValue(kind)) watch({kBeginXExpression, kValueXExpression, kEndXExpression});
    watch({kMotionTimeExpression, kMotionLayerExpression});
}

// The path and the stretch of it; no path for a kind that only stops the object.
MotionParams PlanMotion(NodeId icon, const DisplayObject& object, DisplayPositionParams& position) {
    BeyondRange beyond = Setting(icon, kMotionBeyondRange);
    Point from = GetRectCenter(object.bounds), to = from;
    MotionParams motion;
    switch (Setting(icon, kMotionKind)) {
        case MotionKind::kToPathPoint:
            // When this icon was the last to move the object, the motion goes on from where it
            // stands on the path. After another mover the fraction belongs to something else, and
            // the start keeps its initial value.
            if (TrailerOf(object).lastMover == icon) motion.start = position.fraction;
            motion.end = FractionAlongRange(icon, beyond, position);
            [[fallthrough]];
        case MotionKind::kToPathEnd:
            motion.path = MotionPath(WorldGetNodeItemPtr(icon, kPathItem));
            return motion;
        case MotionKind::kToPoint: ComputedPositionPoint(icon, to); break;
        case MotionKind::kToLinePoint: LinePositionPoint(icon, beyond, to, position); break;
        case MotionKind::kToAreaPoint: AreaPositionPoint(icon, beyond, to, position); break;
        // The path stays empty, which ExecMotion recognises by its having fewer than two points.
        default: return motion;
    }
    motion.path = MotionPath(from, to);
    return motion;
}

// Its clock starts when the object has been drawn in its new layer, which may take a while.
void SendOnItsWay(DisplayObject& object, MotionParams motion, int32_t layer) {
    IconObjectRef target = TrailerOf(object).ref();
    TimerControl(motion.timer, TimerOperation::kStart);
    // Held until after the flush, so that the time spent drawing is not taken from the motion.
    TimerControl(motion.timer, TimerOperation::kHold);
    StartMotion(object, std::move(motion));
    SetIconObjectLayer(target.kind, target.icon, layer, LayerPlace::kAbove);
    FlushDisplay();
    // The parameters were moved into the trailer, so the timer to release is the one there. It is
    // looked up afresh because the object may no longer be moving after the flush.
    if (MotionParams* moving = GetObjectMotionParams(object))
        TimerControl(moving->timer, TimerOperation::kRelease);
}

// An object that follows a value stays in the pass and layer of a moving one.
void PlaceAtOnce(NodeId icon, DisplayObject& object, const MotionParams& motion, int32_t layer) {
    IconObjectRef target = TrailerOf(object).ref();
    MotionKind kind = Setting(icon, kMotionKind);
    bool keepsFollowing = IsPerpetual(icon) && FollowsValue(kind);
    // This has to come before the pass is set below, since FinishMotion puts the object back in
    // its own pass.
    if (GetObjectMotionParams(object) != nullptr) FinishMotion(object);
    if (keepsFollowing) {
        object.SetPass(kMiddlePass);
        SetIconObjectLayer(target.kind, target.icon, layer, LayerPlace::kAbove);
        if (NodeGetType(target.icon) == kInteractionIcon) RelayerInteractionButtons(target.icon);
    }
    // PlanMotion starts from this fraction when the icon runs again.
    if (kind == MotionKind::kToPathPoint) TrailerOf(object).position.fraction = motion.end;
    // For an object that keeps following, stops is false: FinishMotion would undo the pass that
    // was just set.
    MoveIconObjectTo(target.kind, target.icon, motion.path.PathPointAtFraction(motion.end), 0,
                     !keepsFollowing);
    FlushDisplay();
}

void EndMeasurements(NodeId icon) {
    for (MeasureMode mode : {kMeasureFromStart, kMeasureFromEnd}) StopPerfTiming(mode, kMotionIcon, icon);
}

// True when the object is on its way.
bool ExecMotion(NodeId icon) {
    DisplayObjectPtr object = TargetOf(icon);
    if (!object) {
        EndMeasurements(icon);
        return false;
    }
    MotionKind kind = Setting(icon, kMotionKind);
    bool repeats = false;
    if (kind == MotionKind::kToPathEnd && !WorldGetNodeItemPtr(icon, kMotionWhileExpression).empty()) {
        repeats = IconPropBool(icon, kMotionWhileExpression, false);
        // Attached even when the condition is false, so that a perpetual icon can start once it
        // becomes true. The return below must therefore stay after it.
        if (repeats || IsPerpetual(icon))
            AttachIconTrigger(TriggerKind::kMotion, icon, kMotionWhileExpression, kTruthOnly);
        if (!repeats) return false;
    }
    if (IsPerpetual(icon)) WatchExpressions(icon, kind);

    IconObjectTrailer& trailer = TrailerOf(*object);
    // A working copy, so that the object's own position is untouched if the plan turns out to have
    // no path.
    DisplayPositionParams position = trailer.position;
    MotionParams motion = PlanMotion(icon, *object, position);
    // Nothing to travel along: a motion or drag that the object was in ends here, and it stays
    // where it is.
    if (motion.path.points().size() < 2) {
        FinishMotion(*object);
        EndMeasurements(icon);
        return false;
    }
    motion.repeats = repeats;
    motion.duration = MotionTime(icon, IconPropReal(icon, kMotionTimeExpression, 0), motion);
    int32_t layer = IconPropClamp16(trailer.icon, IconPropInt(icon, kMotionLayerExpression));
    StopPerfTiming(kMeasureFromStart, kMotionIcon, icon);
    position.icon = trailer.lastMover = icon;
    trailer.position = position;
    // A value that has not changed gives a start equal to the end, so there is no way to go and no
    // timer is needed.
    if (motion.duration == 0 || motion.start == motion.end) {
        PlaceAtOnce(icon, *object, motion, layer);
        return false;
    }
    SendOnItsWay(*object, std::move(motion), layer);
    return true;
}

uint16_t ExecMotionIcon(const IconExecMessage& message) {
    if (message.code == kMsgStart) {
        FlushDisplay();
        bool isOnItsWay = ExecMotion(message.icon);
        // The walk waits only for an object that is really moving. MotionFinished ends that wait,
        // and an object placed at once never gets that far.
        if (isOnItsWay && Setting(message.icon, kMotionConcurrency) == Concurrency::kWaits)
            KernelSetState(kStateWait);
    }
    if (message.code == kMsgCallBack) QueueAnimationTask();  // which sees whether the object is still there
    return 0;
}

// --- Expressions that change ---

// The object keeps its place.
void ChangeDuration(MotionParams& motion, uint32_t duration) {
    // The time may have run past the end by the next step, so it is cut to the old duration first.
    // The 64-bit type keeps the product below from overflowing.
    uint64_t elapsed = std::min(TimerElapsed(motion.timer), motion.duration);
    // The share of the time that has passed stays the same: 400 of 1000 milliseconds become 200 of
    // 500. With an old duration of 0 the motion counts as complete.
    TimerSetElapsed(motion.timer, motion.duration == 0
                                      ? duration
                                      : static_cast<uint32_t>(elapsed * duration / motion.duration));
    motion.duration = duration;
}

void RepeatChanged(NodeId icon, MotionParams* motion, bool repeats) {
    if (IsPerpetual(icon)) {
        // When the condition turns false, the round under way still runs to its end; when it turns
        // true with nothing moving, the icon runs again.
        if (motion != nullptr) motion->repeats = repeats;
        if (motion == nullptr && repeats) ExecMotion(icon);
    } else if (!repeats) {
        // Without perpetual watching, a condition that turns true again does not bring the motion
        // back.
        if (motion != nullptr) motion->repeats = false;
        RescanTriggers(TriggerKind::kMotion, icon);
    }
}

void MotionTriggerHandler(NodeId icon, uint16_t property, const ScriptValue& value, uint32_t) {
    DisplayObjectPtr object = TargetOf(icon);
    // Only a motion that this icon began may be altered. If another icon has moved the object
    // since, this is null, and a changed time or layer runs the icon again instead.
    MotionParams* motion =
        object && TrailerOf(*object).lastMover == icon ? GetObjectMotionParams(*object) : nullptr;
    if (property == kMotionWhileExpression) {
        RepeatChanged(icon, motion, ValueIsTrue(value));
    } else if (motion != nullptr && property == kMotionTimeExpression) {
        // For a rate, the new time is again worked out over the whole stretch, and ChangeDuration
        // then fits the elapsed part to it.
        ChangeDuration(*motion, MotionTime(icon, ValueToReal(value), *motion));
    } else if (motion != nullptr && property == kMotionLayerExpression) {
        IconObjectRef target = TrailerOf(*object).ref();
        SetIconObjectLayer(target.kind, target.icon, IconPropClamp16(target.icon, ValueToInteger(value)),
                           LayerPlace::kAnywhere);
    } else {
        // Reached by the value and range expressions, which move the goal, so the motion has to be
        // planned anew.
        ExecMotion(icon);
    }
}

}  // namespace

void MotionFinished(NodeId motionIcon) {
    if (std::optional<PlacedObject> placed = PlacedObjectOf(motionIcon)) {
        ResetIconObjectLayer(placed->object.kind, placed->object.icon);
    }
    KernelEndWait(motionIcon);
    StopPerfTiming(kMeasureFromEnd, kMotionIcon, motionIcon);
}

void EndWaitForLostMotion() {
    // Only a walk that is waiting at a Motion icon is concerned; other waits are left alone.
    if (KernelState() != kStateWait || KernelCurrentType() != kMotionIcon) return;
    DisplayObjectPtr object = TargetOf(KernelCurrentIcon());
    // An object that is idle or dragged has no motion parameters, so it counts as lost just like
    // one that is gone.
    if (!object || GetObjectMotionParams(*object) == nullptr) KernelEndWait(KernelCurrentIcon());
}

void StartMotionIcons() {
    SetIconExecutor(kMotionIcon, ExecMotionIcon);
    // It shows its object first, and would show a page that is only half made.
    SetTriggerHandler(TriggerKind::kMotion, MotionTriggerHandler, TransitionIsAwaited);
}

}  // namespace player
