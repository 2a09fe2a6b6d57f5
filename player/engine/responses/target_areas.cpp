// Target areas: they match an object that is dropped with its centre inside, and may then move it.
#include "platform/system/clock.h"
#include "platform/windows/long_work.h"
#include "player/core/player_state.h"
#include "player/engine/presentation/presentation.h"
#include "player/engine/responses/clicks.h"
#include "player/engine/responses/response_areas.h"
#include "player/engine/responses/response_handlers.h"
#include "player/engine/responses/response_outline.h"
#include "player/engine/showing/animation.h"
#include "player/engine/showing/motion.h"
#include "player/engine/state/tasks.h"
#include "player/engine/walk/kernel.h"

namespace player {

namespace {

IconObjectRef dropped;  // last matched by an area that takes any object

bool MatchesDrop(NodeId response, const JudgeRecord& input) {
    if (!IconGetRect(response).value_or(Rect()).Contains(input.drop)) return false;
    bool takesAny = Setting(response, kTargetAcceptsAny);
    dropped = takesAny ? input.object : IconObjectRef();
    return takesAny || DropObjectOf(response) == input.object;
}

// The learner sees it glide before the response runs. The walk is on its way there, so the tasks that might send it
// elsewhere, such as a time limit's, have to wait.
void PutBack(IconObjectRef ref) {
    constexpr uint32_t kGlideTime = 1500, kPace = 4;
    std::optional<Rect> home = RectBeforeDrag(ref);
    DisplayObjectPtr object = FindIconObject(ref.kind, ref.icon);
    if (!home || !object) return;
    MoveIconObjectTo(ref.kind, ref.icon, GetRectCenter(*home), kGlideTime, false);
    uint32_t end = platform::ClockMs() + kGlideTime + kTaskLead;
    while (IsIconObject(*object) && GetObjectMotionParams(*object) != nullptr) {
        if (platform::IsDue(platform::ClockMs(), end) || RunIsPaused() || PlayerIsQuitting() ||
            platform::ClosingEventWaits())
            break;
        AnimationTick();
        FlushDisplay();
        platform::Sleep(kPace);
    }
    PlaceIconObjectAt(ref.kind, ref.icon, GetRectCenter(*home));
    FlushDisplay();
}

void MoveMatchedObject(NodeId response) {
    IconObjectRef object =
        dropped.icon != 0 && Setting(response, kTargetAcceptsAny) ? dropped : DropObjectOf(response);
    switch (Setting(response, kTargetAfterDrop)) {
        case AfterDrop::kPutBack: return PutBack(object);
        case AfterDrop::kSnap:
            return PlaceIconObjectAt(object.kind, object.icon,
                                     GetRectCenter(IconGetRect(response).value_or(Rect())));
        default: return;
    }
}

}  // namespace

bool HandleTargetArea(NodeId response, const ResponseMessage& message) {
    switch (message.code) {
        case ResponseMsg::kArm:
            SetResponseArmed(response, true);
            WatchResponseArea(response);
            [[fallthrough]];
        case ResponseMsg::kRearm:
        case ResponseMsg::kReshow:
        case ResponseMsg::kAreaChanged: ComputeResponseArea(response); break;
        case ResponseMsg::kDisarm:
            RemoveComputedArea(response);
            SetResponseArmed(response, false);
            DropResponseTriggers(response);
            break;
        case ResponseMsg::kRestore: ShowResponseArea(response); break;
        case ResponseMsg::kMatchTest: return MatchesDrop(response, *message.input);
        case ResponseMsg::kMatched: MoveMatchedObject(response); break;
        default: break;
    }
    return false;
}

}  // namespace player
