/*
 * Follows the mouse from press to release and decides who gets each click. MouseDispatch feeds the
 * state machine of the left button: LeftButtonDown offers the press to the object under the
 * pointer, then to the responses, then to dragging, and otherwise waits for the release. The state
 * it leaves in `left` tells MouseMove and LeftButtonUp what to do, and a release that none of
 * these claimed is offered to the kernel. lastClick keeps the press for the later steps, so it has
 * to be set before them. Between events objects are remembered by kind and icon and looked up
 * again, since they may have been erased meanwhile.
 */
#include "player/engine/responses/clicks.h"

#include <algorithm>
#include <utility>

#include "platform/system/clock.h"
#include "platform/windows/windows.h"
#include "player/display/objects/display_list.h"
#include "player/display/objects/screen_pass.h"
#include "player/engine/responses/arming.h"
#include "player/engine/responses/buttons.h"
#include "player/engine/responses/cursor_areas.h"
#include "player/engine/responses/interaction.h"
#include "player/engine/responses/judging.h"
#include "player/engine/responses/response_areas.h"
#include "player/engine/responses/response_outline.h"
#include "player/engine/showing/dragging.h"
#include "player/engine/state/branch_data.h"
#include "player/engine/state/tasks.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/kernel.h"
#include "player/media/ole/ole_embedded.h"
#include "player/script/language/variable_table.h"

namespace player {

namespace {

// Each state but kHovering is entered through Capture, so that the release arrives even from
// outside the window. What a move or a release means is chosen by the state.
enum class ClickState {
    kHovering,
    kObjectTracks,  // the object has taken the press
    kResponseHeld,  // a hot spot or hot object shows that it is pressed
    kDragging,
    kObjectPressed,  // it has not; any release counts
    kCaptured,       // by ClickCapture
    kGroundPressed,  // a release counts only nearby
};

struct LeftButton {
    ClickState state = ClickState::kHovering;
    IconObjectRef hovered;    // from a press on, the pressed object
    IconObjectRef movedAway;  // pressed, until the pointer went off
    JudgeResult held;
    Rect heldArea;
    bool isInside = false;
    IconObjectRef dragged;
    Rect draggedFrom;
    std::function<void(Point)> moved, released;
    Point capturedAt;  // where they were told of last
} left;

LastClick lastClick;
IconObjectRef otherPressed[2];  // by OtherButton: the object that has taken its press

// --- Objects and the capture ---

IconObjectRef RefOf(const DisplayObjectPtr& object) {
    return object ? TrailerOf(*object).ref() : IconObjectRef();
}

void Tell(IconObjectRef ref, void (DisplayObject::*event)(Point), Point point) {
    if (DisplayObjectPtr object = FindIconObject(ref.kind, ref.icon)) ((*object).*event)(point);
}

void Capture(ClickState state) {
    left.state = state;
    platform::SetCapture(ScreenWindow());
}

// The three buttons share one capture, which goes when the last of them is up, and only if the
// window still owns it.
void ReleaseCaptureIfIdle() {
    bool isIdle =
        left.state == ClickState::kHovering && otherPressed[0].icon == 0 && otherPressed[1].icon == 0;
    if (isIdle && platform::GetCapture() == ScreenWindow()) platform::ReleaseCapture();
}

void TakePointed(NodeId response, IconObjectRef object) {
    if (object.icon != 0) NoteObjectMatched(response, object);
    LeaveInteractionIcon(response, true);
}

IconObjectRef HotObjectOf(NodeId response) {
    return NodeGetKind(response) == kHotObjectResponse ? lastClick.object : IconObjectRef();
}

// --- A response that is held down ---

void ShowHeld(bool isInside) {
    if (std::exchange(left.isInside, isInside) == isInside) return;
    isInside ? HighlightResponseArea(left.held.track) : EndResponseHighlight();
}

void HoldResponse(const JudgeResult& found) {
    left.held = found;
    left.heldArea = IconGetRect(found.track).value_or(Rect());
    // ShowHeld acts on changes alone, so the flag has to start as false for the highlight to
    // appear.
    left.isInside = false;
    ShowHeld(true);
    SetEngineTasksActive(false);
    Capture(ClickState::kResponseHeld);
}

void ReleaseResponse(Point point) {
    constexpr uint32_t kShortestPress = 150;
    bool counts = left.heldArea.Contains(point);
    uint32_t pressed = platform::ClockMs() - lastClick.time.value_or(0);
    // A quick click is stretched so that the highlight stays visible: released after 40 ms, it
    // sleeps for the other 110.
    if (counts && pressed < kShortestPress) platform::Sleep(kShortestPress - pressed);
    ShowHeld(false);
    SetEngineTasksActive(true);
    // A key may have answered meanwhile, or led away from what the response lies in.
    NodeId response = left.held.taken;
    bool isAwaited = NodeGetParent(response) == WaitingInteraction() || IsInPerpetualList(response);
    if (counts && isAwaited) TakePointed(response, HotObjectOf(response));
}

bool JudgeClick() {
    std::optional<JudgeResult> found = JudgeFindResponse({.kind = kHotSpotResponse,
                                                          .click = lastClick.point,
                                                          .doubleClick = lastClick.isDouble,
                                                          .object = lastClick.object});
    // With a track the response waits for the release; without one it is taken on the press
    // itself.
    if (found && found->track != 0) HoldResponse(*found);
    if (found && found->track == 0) TakePointed(found->taken, HotObjectOf(found->taken));
    return found.has_value();
}

// --- Dragging ---

bool CanDrag(IconObjectRef object) {
    bool canMove = object.kind == ObjectKind::kDisplay || object.kind == ObjectKind::kEntryField ||
                   object.kind == ObjectKind::kFunctionPicture;
    return canMove && IconRunStateGet(object.icon, IconField::kMovable) != 0;
}

void BeginDragging(IconObjectRef object, Point point) {
    left.dragged = object;
    // Taken before StartDrag, because Drop compares with it to see whether the object has moved.
    left.draggedFrom = GetIconObjectRect(object.kind, object.icon).value_or(Rect());
    StartDrag(object.kind, object.icon, point);
    if (NodeGetType(object.icon) == kInteractionIcon) SetInteractionButtonsPass(object.icon, kMiddlePass);
    Capture(ClickState::kDragging);
}

void EndDragging() {
    EndAllDrags();
    if (NodeGetType(lastClick.object.icon) == kInteractionIcon)
        SetInteractionButtonsPass(lastClick.object.icon);
}

void Drop(Point point) {
    IconObjectRef object = left.dragged;
    EndDragging();
    std::optional<Rect> rect = GetIconObjectRect(object.kind, object.icon);
    if (!rect || RunIsPaused()) return;
    // Only a real move sets the variables, but an object put down where it was is still judged.
    if (rect->origin() != left.draggedFrom.origin()) {
        KeepVariable(VariableId("ObjectMoved"), GetIconTitle(object.icon));
        KeepVariable(VariableId("ObjectMovedID"), static_cast<int32_t>(object.icon));
    }
    Tell(object, &DisplayObject::PressEnded, point);
    // The centre of the object decides, not the pointer: one from (100, 50) to (140, 70) is judged
    // at (120, 60).
    JudgeRecord input = {.kind = kTargetAreaResponse, .drop = GetRectCenter(*rect), .object = object};
    if (std::optional<JudgeResult> found = JudgeFindResponse(input)) TakePointed(found->taken, object);
}

// --- The left button ---

// A click that no object and no response took goes where a key would go.
bool OfferClick(Point point) {
    auto place = static_cast<uint32_t>(platform::MakeLParam(point.x, point.y));
    // The first taker ends the chain, so the order is the priority: a click that was taken does
    // not also act as a key or release a hold.
    return KernelSendClick() != 0 || KernelSendInput(place) != 0 || KernelReleaseHold(false) ||
           TakeRepeatKey();
}

void LeftButtonUp(Point point) {
    // Reset before anything is told, because what is called below can bring new mouse events or
    // start a new capture.
    ClickState state = std::exchange(left.state, ClickState::kHovering);
    ReleaseCaptureIfIdle();
    switch (state) {
        case ClickState::kHovering:
            return Tell(std::exchange(left.movedAway, {}), &DisplayObject::PressEnded, point);
        case ClickState::kObjectTracks: return Tell(lastClick.object, &DisplayObject::MouseUp, point);
        case ClickState::kResponseHeld: return ReleaseResponse(point);
        case ClickState::kDragging: return Drop(point);
        case ClickState::kObjectPressed:
        case ClickState::kGroundPressed:
            if (!OfferClick(point)) Tell(lastClick.object, &DisplayObject::PressEnded, point);
            return;
        case ClickState::kCaptured:
            left.moved = nullptr;
            // Moved out before the call: the callback may call ClickCapture, which stores a new
            // one in the same place.
            if (auto released = std::exchange(left.released, nullptr)) released(point);
            return;
    }
}

void SetClickedVariables(NodeId icon) {
    for (uint16_t variable :
         {VariableId("ObjectClicked"), VariableId("ObjectClickedID"), VariableId("WordClicked"),
          VariableId("LineClicked"), VariableId("ParagraphClicked")}) {
        KeepVariable(variable, {});
    }
    // A press on the ground clears ObjectClicked and its like, while the two Last variables keep
    // the object clicked before it.
    if (icon == 0) return;
    for (uint16_t variable : {VariableId("ObjectClicked"), VariableId("LastObjectClicked")}) {
        KeepVariable(variable, GetIconTitle(icon));
    }
    for (uint16_t variable : {VariableId("ObjectClickedID"), VariableId("LastObjectClickedID")}) {
        KeepVariable(variable, static_cast<int32_t>(icon));
    }
}

void LeftButtonDown(Point point, bool doubleClick) {
    // A press still going on here means that its release did not arrive; it is ended at the new
    // point.
    if (left.state != ClickState::kHovering) {
        LeftButtonUp(point);
    } else {
        OleDeactivateInPlace();
    }
    DisplayObjectPtr object = IconObjectAtPoint(point);
    IconObjectRef pressed = left.hovered = RefOf(object);
    // Has to come before MouseDown and JudgeClick: responses are judged from this record, and the
    // release goes to its object.
    lastClick = {pressed, point, platform::ClockMs(), doubleClick};
    SetClickedVariables(pressed.icon);
    if (object && object->MouseDown(point, doubleClick)) return Capture(ClickState::kObjectTracks);
    if (JudgeClick()) return;
    // The second press of a double click starts no drag and waits for no release.
    if (doubleClick) return EndDragging();
    // A response's button that refused the press, say a disabled one, ends it here: nothing is
    // captured, and the release is not offered as a click.
    if (pressed.kind == ObjectKind::kResponse) return;
    if (CanDrag(pressed)) return BeginDragging(pressed, point);
    bool awaitsRelease = IconRunStateGet(pressed.icon, IconField::kClickable) != 0;
    Capture(awaitsRelease ? ClickState::kObjectPressed : ClickState::kGroundPressed);
}

// --- Moves ---

void TellTracking(IconObjectRef ref, void (DisplayObject::*event)(Point), Point point) {
    DisplayObjectPtr object = FindIconObject(ref.kind, ref.icon);
    if (object && object->tracksPointer) ((*object).*event)(point);
}

void Hover(Point point) {
    if (UpdateCursorAt(point, true, true)) return;
    auto tracks = [](const DisplayObjectPtr& object) { return object->tracksPointer; };
    if (std::ranges::none_of(PresentationDisplayList().objects(), tracks)) return;
    IconObjectRef under = RefOf(IconObjectAtPoint(point));
    IconObjectRef before = std::exchange(left.hovered, under);
    if (under == before) return TellTracking(under, &DisplayObject::PointerMoved, point);
    // The old object hears of the leaving before the new one hears of the entering; TellTracking
    // passes over one that has gone.
    TellTracking(before, &DisplayObject::PointerLeft, point);
    TellTracking(under, &DisplayObject::PointerEntered, point);
}

void MouseMove(Point point) {
    constexpr int kFarthestClick = 5;
    switch (left.state) {
        case ClickState::kHovering: Hover(point); break;
        case ClickState::kObjectTracks: Tell(lastClick.object, &DisplayObject::MouseDragged, point); break;
        case ClickState::kResponseHeld: ShowHeld(left.heldArea.Contains(point)); break;
        case ClickState::kDragging: DragAllTo(point); break;
        case ClickState::kObjectPressed: break;
        case ClickState::kCaptured:
            left.capturedAt = point;
            // A copy is called, as the callback may clear or replace left.moved while it runs.
            if (auto moved = left.moved) moved(point);
            break;
        case ClickState::kGroundPressed:
            // Squares are compared, so 3 across and 4 down (25) still counts, while 4 and 4 (32)
            // does not. Coming back does not revive the click, but the capture stays until the
            // release, of which movedAway is told.
            if (SquaredDistance(point, lastClick.point) <= kFarthestClick * kFarthestClick) break;
            left.state = ClickState::kHovering;
            left.movedAway = lastClick.object;
            break;
    }
    KeepPieceCursorShown();
}

// --- The right and the middle button belong to the objects alone ---

void OtherButtonUp(OtherButton button, Point point) {
    IconObjectRef ref = std::exchange(otherPressed[static_cast<size_t>(button)], {});
    ReleaseCaptureIfIdle();
    if (DisplayObjectPtr object = FindIconObject(ref.kind, ref.icon)) object->OtherButtonUp(button, point);
}

void OtherButtonDown(OtherButton button, Point point, bool doubleClick) {
    OtherButtonUp(button, point);
    DisplayObjectPtr object = IconObjectAtPoint(point);
    if (!object || !object->OtherButtonDown(button, point, doubleClick)) return;
    otherPressed[static_cast<size_t>(button)] = RefOf(object);
    platform::SetCapture(ScreenWindow());
}

}  // namespace

void MouseDispatch(platform::MessageNumber message, Point point) {
    using namespace platform;
    // Win32 numbers the middle button's messages after those of the right one, so one comparison
    // tells them apart; for moves and the left button the value is not used.
    OtherButton other = message >= kWmMButtonDown ? OtherButton::kMiddle : OtherButton::kRight;
    auto raise = [] { RaiseIconEvent(EngineEvent::kMouseButton, 0); };
    switch (message) {
        case kWmMouseMove: MouseMove(point); return RaiseIconEvent(EngineEvent::kPointerMoved, 0);
        case kWmLButtonDown: LeftButtonDown(point, false); return raise();
        case kWmLButtonUp: LeftButtonUp(point); return raise();
        case kWmLButtonDblClk: return LeftButtonDown(point, true);
        case kWmRButtonDown:
        case kWmMButtonDown: raise(); return OtherButtonDown(other, point, false);
        case kWmRButtonUp:
        case kWmMButtonUp: raise(); return OtherButtonUp(other, point);
        case kWmRButtonDblClk:
        case kWmMButtonDblClk: return OtherButtonDown(other, point, true);
        default: return;
    }
}

void CancelPresses() {
    constexpr Point kFarOutside(-10000, -10000);
    if (left.state == ClickState::kDragging) EndDragging();
    bool isTold = left.state == ClickState::kObjectTracks || left.state == ClickState::kResponseHeld ||
                  left.state == ClickState::kCaptured;
    // The far point makes a button or a held response see a release outside, while a capture gets
    // its last known point. The other states are dropped first, as LeftButtonUp would judge a drop
    // or offer a click.
    if (!isTold) left.state = ClickState::kHovering;
    LeftButtonUp(left.state == ClickState::kCaptured ? left.capturedAt : kFarOutside);
    for (OtherButton button : {OtherButton::kRight, OtherButton::kMiddle}) OtherButtonUp(button, kFarOutside);
}

bool PerpetualResponseIsAt(Point point) {
    const IconObjectRef object = RefOf(IconObjectAtPoint(point));
    // A live button on top decides alone; a perpetual hot spot below it is not looked at.
    if (IsResponseButtonLive(object.kind, object.icon)) return ResponseIsPerpetual(object.icon);
    return std::ranges::any_of(PerpetualResponses(), [point](NodeId response) {
        return NodeGetKind(response) == kHotSpotResponse && ResponseIsActive(response) &&
               IconGetRect(response).value_or(Rect()).Contains(point);
    });
}

bool LeftButtonIsTracked() { return left.state != ClickState::kHovering; }

void ClickCapture(std::function<void(Point)> moved, std::function<void(Point)> released) {
    // Comes before the new callbacks are stored, since it may still call the `released` of an
    // earlier capture.
    CancelPresses();
    left.moved = std::move(moved);
    left.released = std::move(released);
    left.capturedAt = lastClick.point;
    Capture(ClickState::kCaptured);
}

const LastClick& ClickGetPoints() { return lastClick; }

std::optional<Rect> RectBeforeDrag(IconObjectRef object) {
    // left.dragged is kept after the drop, so a response taken by it can still ask for the old
    // place; the next drag replaces it.
    return object.icon != 0 && object == left.dragged ? std::optional(left.draggedFrom) : std::nullopt;
}

}  // namespace player
