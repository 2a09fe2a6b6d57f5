// The block of the run state: 12 bytes of zeros, then u16 record and u16 count of the areas { u16 flags, u32 response,
// u32 interaction }, and the same of the computed areas { u32 response, rectangle }.
#include "player/engine/responses/cursor_areas.h"

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "platform/windows/cursors.h"
#include "platform/windows/windows.h"
#include "player/display/objects/object_codec.h"
#include "player/display/objects/screen_pass.h"
#include "player/engine/buttons/cursors.h"
#include "player/engine/responses/button_object.h"
#include "player/engine/responses/interaction.h"
#include "player/engine/responses/response_areas.h"
#include "player/engine/responses/response_kinds.h"
#include "player/engine/responses/state_record.h"
#include "player/engine/showing/text_member.h"
#include "player/engine/state/run_state.h"
#include "player/engine/walk/kernel.h"
#include "player/text/editing/text_input.h"

namespace player {

namespace {

// They share one word with CursorAreaFlags. FindArea wants both set besides the bit it is asked
// for: for kAreaMatchesEntry, 0x02, the mask is 0x0E.
constexpr uint16_t kAreaIsOn = 0x04, kAreaIsActive = 0x08;

constexpr size_t kAreasAt = 12, kAreaCountAt = 14, kComputedAt = 16, kComputedCountAt = 18;

struct CursorArea {
    uint16_t flags = 0;
    NodeId response = 0;
    NodeId interaction = 0;
};

// What the pointer last entered. The rectangle is a copy from that moment, so leaving can be
// judged even after the area is unregistered. With an object of icon 0, the rectangle decides.
struct Entered {
    NodeId response = 0;
    IconObjectRef object;  // of a hot object
    Rect area;
};

struct State {
    std::vector<CursorArea> areas;
    std::optional<CursorRef> applied;  // nothing: the pointer may look like anything
    // By that. A frame, a menu or a dialog may have put another in its place.
    std::shared_ptr<const platform::Cursor> shown;
    Entered entered;
    // Set once a response taken by entry has run; LeaveEnteredArea then erases its display.
    // Neither this nor `entered` goes into the saved block.
    bool eraseIsPending = false;
    StateRecord areasRecord{kAreasAt};
    StateRecord computedRecord{kComputedAt};
} state;

auto AreaOf(NodeId response) { return std::ranges::find(state.areas, response, &CursorArea::response); }

void SetAreaFlag(NodeId response, uint16_t flag, bool on) {
    if (auto area = AreaOf(response); area != state.areas.end())
        area->flags = static_cast<uint16_t>(on ? area->flags | flag : area->flags & ~flag);
}

// --- What is at a point ---

std::optional<Entered> AreaAtPoint(NodeId response, Point point) {
    IconObjectRef object;
    const Rect area = IconGetRect(response).value_or(Rect());
    if (NodeGetKind(response) == kHotObjectResponse) {
        object = HotObjectAtPoint(response, point);
        // A hot object counts only where nothing covers it: the topmost object at the point must
        // be the very one found.
        DisplayObjectPtr topmost = object.icon != 0 ? IconObjectAtPoint(point) : nullptr;
        if (!topmost || TrailerOf(*topmost).ref() != object) return std::nullopt;
    } else if (!area.Contains(point)) {
        return std::nullopt;
    }
    return Entered{response, object, area};
}

// The areas of the waiting interaction stand in front, but give way to those of perpetual responses.
std::optional<Entered> FindArea(Point point, CursorAreaFlags wanted) {
    const unsigned needed = wanted | kAreaIsOn | kAreaIsActive;
    const NodeId waiting = WaitingInteraction();
    // Counts the waiting interaction's areas at the head of the list; the search starts behind
    // them and wraps round. With five areas, the first two its own, the order is 2, 3, 4, 0, 1. If
    // all are its own, the count equals the size and the order is the plain one. An empty list
    // never reaches the modulo.
    size_t own = 0;
    while (own < state.areas.size() && state.areas[own].interaction == waiting) ++own;
    for (size_t i = 0; i < state.areas.size(); ++i) {
        const CursorArea area = state.areas[(own + i) % state.areas.size()];
        if ((area.flags & needed) != needed) continue;
        if (std::optional<Entered> found = AreaAtPoint(area.response, point)) return found;
    }
    return std::nullopt;
}

// Under a dialog no button is pointed at.
CursorRef CursorAt(Point point, bool isCovered) {
    std::optional<ObjectCursor> asked;
    BeginRolloverPass();
    // The walk goes on after an object has answered, since buttons further down must still hear
    // that the pointer is not on them. An object that answers kNoCursorAsked ends the asking too,
    // but leaves the shape to the areas.
    ForEachIconObject(
        [&](DisplayObject& object) {
            if ((asked || isCovered) && object.objectClass() == ObjectClass::kButton) {
                AsButton(&object)->PointerIsElsewhere();
            } else if (!asked && object.visible) {
                asked = object.CursorAt(point);
            }
            return true;
        },
        true);
    EndRolloverPass();
    const CursorRef cursor =
        asked && asked->number != kNoCursorAsked ? MakeCursorRef(asked->slot, asked->number) : CursorRef();
    if (cursor != CursorRef()) return cursor;
    std::optional<Entered> area = FindArea(point, kAreaHasCursor);
    return area ? CursorRefOfIcon(area->response) : CursorRef();
}

void ApplyCursor(CursorRef cursor) {
    // Both must agree, the shape chosen last and the one the system shows now; when something else
    // has changed the pointer, the same choice is set again.
    const bool isShown = state.applied == cursor && state.shown == platform::GetCursor();
    state.applied = cursor;
    // kKeepsShownCursor is still remembered as applied, because KeepPieceCursorShown looks for it
    // before it touches the pointer.
    if (isShown || cursor.number == kKeepsShownCursor) return;
    cursor.number == kNoCursorOfItsOwn ? RestorePieceCursor() : ShowCursorRef(cursor);
    state.shown = platform::GetCursor();
}

// Nothing while no window shows the piece.
std::optional<Point> PointerPlace() {
    if (ScreenWindow() == platform::kNoWindow) return std::nullopt;
    return ScreenToDisplayPoint(platform::ScreenToClient(ScreenWindow(), platform::GetCursorPos()));
}

bool IsUnderOtherWindow(Point point) {
    using namespace platform;
    const WindowId top = WindowFromPoint(ClientToScreen(ScreenWindow(), point - ScreenGetScrollOrigin()));
    return top != ScreenWindow() && !IsChild(ScreenWindow(), top);
}

// Also while its area is switched off, as it is when its response runs.
bool IsStillInEnteredArea(Point point) {
    const Entered& entered = state.entered;
    if (entered.object.icon == 0) return entered.area.Contains(point);
    DisplayObjectPtr topmost = IconObjectAtPoint(point);
    return topmost && TrailerOf(*topmost).ref() == entered.object;
}

// --- The run state ---

void Release() {
    state = {};
    ComputedAreas().clear();
}

// The records are dropped first, because Release puts fresh ones in their place and the old ones
// could no longer be reached.
void Reset() {
    state.areasRecord.Drop();
    state.computedRecord.Drop();
    Release();
}

ErrorCode StartNew(bool) {
    Release();
    ResetPieceCursor();
    const ErrorCode error = state.areasRecord.Make();
    return error != ErrorCode::kOk ? error : state.computedRecord.Make();
}

ErrorCode Restore(std::span<const uint8_t> block) {
    Release();
    const std::optional<Bytes> areas = state.areasRecord.Load(block),
                               computed = state.computedRecord.Load(block);
    if (!areas || !computed) return ErrorCode::kWrongSize;
    ByteReader in(*areas), rects(*computed);
    // The count comes from the block and the entries from the record, so a count larger than the
    // record holds stops at the failed read and ends in kWrongSize. The braces matter: they read
    // the three values from left to right, which function arguments would not promise.
    for (int count = LoadU16(&block[kAreaCountAt]); count > 0 && in.ok(); --count)
        state.areas.push_back({in.U16(), in.U32(), in.U32()});
    for (int count = LoadU16(&block[kComputedCountAt]); count > 0 && rects.ok(); --count) {
        const NodeId response = rects.U32();
        ComputedAreas()[response] = RestoreRect(rects);
    }
    RestorePieceCursor();
    return in.ok() && rects.ok() ? ErrorCode::kOk : ErrorCode::kWrongSize;
}

ErrorCode Save(std::span<uint8_t> block) {
    ByteWriter areas, computed;
    for (const CursorArea& area : state.areas) {
        areas.U16(area.flags);
        areas.U32(area.response);
        areas.U32(area.interaction);
    }
    for (const auto& [response, rect] : ComputedAreas()) {
        computed.U32(response);
        SaveRect(rect, computed);
    }
    StoreU16(&block[kAreaCountAt], static_cast<uint16_t>(state.areas.size()));
    StoreU16(&block[kComputedCountAt], static_cast<uint16_t>(ComputedAreas().size()));
    const ErrorCode error = state.areasRecord.Save(block, areas.Take());
    return error != ErrorCode::kOk ? error : state.computedRecord.Save(block, computed.Take());
}

void TakeEvent(RunStateEvent event) {
    if (event == RunStateEvent::kPause || event == RunStateEvent::kResume || event == RunStateEvent::kShown)
        RefreshCursor();
    // A dialog has come or gone, perhaps under a pointer that does not move.
    if (event == RunStateEvent::kActivate || event == RunStateEvent::kDeactivate) UpdateCursorAt();
}

}  // namespace

// Settles two things in turn: the shape to show, then the area entered. A given point is taken to
// lie in the presentation's window; only a point read from the system is checked for a covering
// window.
bool UpdateCursorAt(std::optional<Point> point, bool match, bool commit) {
    const bool isGiven = point.has_value();
    if (!isGiven) point = PointerPlace();
    if (!point) return false;
    ApplyCursor(CursorAt(*point, !isGiven && IsUnderOtherWindow(*point)));

    const std::optional<Entered> found = FindArea(*point, kAreaMatchesEntry);
    if (!found) {
        // Finding no area is not yet leaving, since the response's own area may be switched off
        // while it runs; the remembered place decides.
        if (match && !IsStillInEnteredArea(*point)) LeaveEnteredArea();
        return false;
    }
    // The same response with another of its hot objects is a new entry. Without `commit` nothing
    // is remembered, so the next call reports the same entry again.
    if (found->response == state.entered.response && found->object == state.entered.object) return false;
    if (!commit) return true;
    state.entered = *found;
    if (found->object.icon != 0) NoteObjectMatched(found->response, found->object);
    const bool interrupts = NodeGetParent(found->response) != KernelCurrentIcon();
    if (interrupts && NodeGetKind(found->response) == kHotSpotResponse) PrepareResponseJump(found->response);
    LeaveInteractionIcon(found->response, true);
    return true;
}

void KeepPieceCursorShown() {
    const bool isKept = state.applied && state.applied->number == kKeepsShownCursor;
    if (!RunIsPaused() && !isKept && CurrentCursorRef() == GetPieceCursor()) RestorePieceCursor();
}

void RefreshCursor() {
    state.applied.reset();
    UpdateCursorAt();
}

void CursorReset() {
    state.applied.reset();
    platform::SetCursor(nullptr);
}

bool KeepsDisplayByPointer(NodeId response) {
    if (!IsPointerEntryResponse(response)) return false;
    // Set before the pointer is looked at: it may have left the area while the response ran, and
    // then UpdateCursorAt erases the display at once through LeaveEnteredArea.
    state.eraseIsPending = true;
    UpdateCursorAt({}, true);
    return true;
}

void LeaveEnteredArea() {
    state.entered = {};
    if (std::exchange(state.eraseIsPending, false)) FlushPendingInteractionErase();
}

void RegisterCursorArea(NodeId response, int position, unsigned flags) {
    flags |= kAreaIsOn | (ResponseIsActive(response) ? kAreaIsActive : 0);
    // An area already registered is taken out first, so registering again moves it instead of
    // doubling it, and the clamp sees the shortened list. In a list of three, position 1 becomes
    // index 0, position 9 becomes index 3, the end, and position 0 becomes index 0.
    if (auto old = AreaOf(response); old != state.areas.end()) state.areas.erase(old);
    const int index = std::clamp(position - 1, 0, static_cast<int>(state.areas.size()));
    state.areas.insert(state.areas.begin() + index,
                       {static_cast<uint16_t>(flags), response, NodeGetParent(response)});
    WatchActiveCondition(response);
}

void UnregisterCursorArea(NodeId response) {
    auto area = AreaOf(response);
    if (area == state.areas.end()) return;
    // Read before the erase, which makes `area` invalid. Only the shape is set anew here: an
    // entered area stays entered until the pointer leaves its remembered place.
    const bool hadCursor = (area->flags & kAreaHasCursor) != 0;
    state.areas.erase(area);
    if (std::optional<Point> point = PointerPlace(); point && hadCursor)
        ApplyCursor(CursorAt(*point, IsUnderOtherWindow(*point)));
}

bool IsCursorAreaRegistered(NodeId response) { return AreaOf(response) != state.areas.end(); }

void SwitchCursorArea(NodeId response, bool on) { SetAreaFlag(response, kAreaIsOn, on); }

void ActivateCursorArea(NodeId response, bool active) { SetAreaFlag(response, kAreaIsActive, active); }

void StartCursorAreas() {
    SetRunStateHandler(RunStateModule::kCursor, {.startNew = StartNew,
                                                 .restore = Restore,
                                                 .save = Save,
                                                 .release = Release,
                                                 .reset = Reset,
                                                 .event = TakeEvent});
    // Typing thus hides the pointer, and the next update shows it again, since CursorReset forgets
    // what was applied.
    SetTypingListener(CursorReset);
}

}  // namespace player
