/*
 * Plays a transition in calls: Notify stores its number, Cue plans it, Continue draws a step when
 * one is due, and Finish copies the whole new picture. All of them share ActorData, whose effect
 * doubles as the running flag: once its draw function is empty, Continue reports the end. The
 * number must be there before Cue, which plans from it and keeps it for the next run.
 */
#include "modlets/transitions/actor.h"

#include <climits>
#include <iterator>

#include "modlets/transitions/effect.h"
#include "platform/system/clock.h"
#include "zel/assets.h"

namespace transitions {

namespace {

constexpr int kShortestDuration = 250;
constexpr int kShortestPixelStep = 33;
constexpr int kLongestSide = UINT16_MAX;  // of the machine's rectangles

Effect EffectOf(Family family, const Order& order) {
    switch (family) {
        case kReveal: return Reveal(order);
        case kCover: return Cover(order);
        case kPush: return Push(order);
        case kCenterOut: return CenterOut(order);
        case kEdgesIn: return EdgesIn(order);
        case kZoomOpen:
        case kZoomClose: return Zoom(order, family == kZoomOpen);
        case kRowStrips:
        case kColumnStrips: return Strips(order, family == kRowStrips);
        case kBlinds: return Blinds(order);
        case kRandomLines:
            return order.Goes(kSideways) ? Cells(order, order.width, order.chunk)
                                         : Cells(order, order.chunk, order.height);
        case kCheckerboard: return Checkerboard(order);
        case kBoxyRectangles: return BoxyRectangles(order);
        case kBoxySquares: return Cells(order, order.chunk, order.chunk);
        case kBits: return Bits(order, kUsualShortestStep);
        case kBitsAtOnce: return Bits(order, INT_MAX);
        case kPixels: return Bits(order, kShortestPixelStep);
        case kPatterns: return Patterns(order);
    }
    return {};
}

// The units of a step: tries ever more steps, as long as each lasts long enough.
int ChooseStepSize(const Effect& effect, int duration) {
    if (effect.shortestStep == 0) return 1;
    int size = std::max(effect.units, 1);
    // With 10 units, 250 ms and a shortest step of 40, this tries 2, 3, 4 and 6 steps, the last of
    // 41 ms each, and ends with 2 units a step; 8 steps would last only 31 ms each.
    for (int steps = 2; size > 1 && duration / steps >= effect.shortestStep; steps += steps / 4 + 1)
        size = RoundedUp(effect.units, steps);
    return size;
}

struct ActorData {
    int32_t transId = 0;
    Effect effect;  // draws nothing while no transition runs
    int32_t duration = 0;
    int unitsPerStep = 1;
    int plannedSteps = 0;
    int unitsDone = 0;
    int stepsDone = 0;
    int32_t lastStepTook = 0;

    void Draw(const Scene& scene, int units) {
        for (; units > 0 && effect.draw; --units) {
            // The count goes up first, so that drawing starts with unit 1. Clearing the effect
            // once it has ended also stops this loop and frees what the drawing function holds.
            if (!effect.draw(scene, ++unitsDone)) effect = {};
        }
    }

    // A step begins early by what the last one took. Those that were not planned come at once.
    int64_t NextDue() const {
        // Steps past the plan are usual: 10 units are drawn in 5 steps of 2, but a Counted effect
        // says that it has ended only when asked for unit 11.
        if (stepsDone >= plannedSteps) return 0;
        // For 2000 ms in 4 steps, the second is due at 1000, or at 970 if the first took 30.
        return std::max<int64_t>(int64_t{duration} * (stepsDone + 1) / plannedSteps - lastStepTook, 0);
    }
};

class Actor final : public ZelInterface<Actor, IZelMMTransitionActor, ActorData> {
 public:
    using ZelInterface::ZelInterface;

    ZelError Notify(int32_t code, void* given) override {
        if (code == kNotifyTransId && given != nullptr) data().transId = *static_cast<const int32_t*>(given);
        return ZelError::kOk;
    }

    ZelError Cue(IZelMMGC* destination, IZelMMGC* source, const ZelRect& rect,
                 const TransitionParams& params) override {
        if (destination == nullptr || source == nullptr) return ZelError::kBadArgument;
        ActorData& run = data();
        // Everything but the number starts afresh, so a run that was cut off leaves no counts
        // behind.
        run = {.transId = run.transId, .effect = {}, .duration = params.duration};
        const int64_t width = int64_t{rect.right} - rect.left, height = int64_t{rect.bottom} - rect.top;
        // An unknown number or an unusable area is no error: the effect stays empty, and the first
        // Continue reports the end.
        if (run.transId < 1 || run.transId > std::ssize(kCatalog) || std::min(width, height) < 1 ||
            std::max(width, height) > kLongestSide)
            return ZelError::kOk;
        const Transition& transition = kCatalog[run.transId - 1];
        // The raised duration is for planning only; NextDue works with the one that was given.
        const Order order = {static_cast<int>(width), static_cast<int>(height),
                             std::clamp(params.chunk, 1, kLongestSide),
                             std::max(params.duration, kShortestDuration), transition.ways};
        run.effect = EffectOf(transition.family, order);
        run.unitsPerStep = ChooseStepSize(run.effect, order.duration);
        // A single unit is not waited for, unless the family makes its own steps.
        if (run.effect.units > 1 || run.effect.shortestStep == 0)
            run.plannedSteps = RoundedUp(run.effect.units, run.unitsPerStep);
        run.Draw({*destination, *source, rect}, run.effect.unitsAtCue);
        return ZelError::kOk;
    }

    ZelError Continue(IZelMMGC* destination, IZelMMGC* source, const ZelRect& rect,
                      const TransitionParams& params, int32_t* done) override {
        if (destination == nullptr || source == nullptr || done == nullptr) return ZelError::kBadArgument;
        ActorData& run = data();
        // One call makes at most one step, however late it comes.
        if (run.effect.draw && params.elapsed >= run.NextDue()) {
            const uint32_t began = platform::ClockMs();
            run.Draw({*destination, *source, rect}, run.unitsPerStep);
            ++run.stepsDone;
            run.lastStepTook = static_cast<int32_t>(platform::ClockMs() - began);
        }
        *done = run.effect.draw ? 0 : 1;
        return ZelError::kOk;
    }

    ZelError Finish(IZelMMGC* destination, IZelMMGC* source, const ZelRect& rect,
                    const TransitionParams&) override {
        // This stops the run even if the arguments are then refused.
        data().effect = {};
        if (destination == nullptr) return ZelError::kBadArgument;
        return destination->CopyFrom(rect, source, rect, ZelInk::kCopy, nullptr, nullptr);
    }
};

}  // namespace

ZelClass ActorClass() { return ZelMakeClass<ActorData, Actor>(kActorClass, 1); }

}  // namespace transitions
