// Hot spots and hot objects, and the marks that show which hot spots have been matched.
#include <algorithm>
#include <vector>

#include "player/display/drawing/symbols.h"
#include "player/display/objects/object_codec.h"
#include "player/engine/responses/cursor_areas.h"
#include "player/engine/responses/response_areas.h"
#include "player/engine/responses/response_handlers.h"
#include "player/engine/responses/response_outline.h"
#include "player/engine/state/branch_data.h"
#include "player/engine/walk/erasing.h"
#include "player/store/icons/icon_items.h"

namespace player {

namespace {

// --- Marks: one object of the interaction draws them all ---

struct Mark {
    Point centre;
    bool matched = false;

    // This square of 24 by 24 serves as bounds, as repaint area and as clip, so a symbol larger
    // than it would be cut off.
    Rect Box() const {
        constexpr int kHalf = 12;
        return {centre.x - kHalf, centre.y - kHalf, centre.x + kHalf, centre.y + kHalf};
    }
    friend bool operator==(const Mark&, const Mark&) = default;
};

// Marks come in the order of the responses, which lets Show compare old and new by index. For an
// area from (100, 40) to (200, 60) the centre is (114, 50), so the box begins 2 inside the left
// edge. Whether a mark counts as matched follows from the times taken since the interaction began.
std::vector<Mark> MarksOf(NodeId interaction) {
    constexpr int kIndent = 14;
    std::vector<Mark> marks;
    NodeForEachChild(interaction, NodeWalk::kChildren, [&](NodeId response) {
        if (NodeGetKind(response) != kHotSpotResponse || !Setting(response, kHotSpotMarksMatch)) return true;
        Rect area = IconGetRect(response).value_or(Rect());
        marks.push_back({{area.left + kIndent, GetRectCenter(area).y},
                         IconRunStateGet(response, IconField::kTimesTaken) != 0});
        return true;
    });
    return marks;
}

// Holds its own copy of the marks, so drawing and saving do not look at the responses. Changes
// reach the screen only through Show.
class HotSpotMarks final : public DisplayObject {
 public:
    void Show(std::vector<Mark> marks) {
        // Brings the old list to the new length, so that each index in the loop exists in both.
        marks_.resize(marks.size());
        bounds = {};
        for (size_t i = 0; i < marks.size(); ++i) {
            bounds = Union(bounds, marks[i].Box());
            // An unchanged mark is not repainted. A changed one has its old and its new box
            // invalidated, since a mark that moved would otherwise leave its picture behind.
            if (marks[i] == marks_[i] || !trailer) continue;
            InvalidateDisplayObject(*this, marks_[i].Box());
            InvalidateDisplayObject(*this, marks[i].Box());
        }
        // The old marks may go only now, because the loop needed their boxes.
        marks_ = std::move(marks);
    }

    void Draw(Canvas& canvas, DrawPasses) override {
        for (const Mark& mark : marks_) {
            if (!redrawSelf.SelectClip(mark.Box(), canvas)) continue;
            DrawSymbolColored(canvas, mark.matched ? MarkSymbol::kMatchedMark : MarkSymbol::kUnmatchedMark,
                              platform::kBlack, mark.centre);
        }
    }
    std::optional<ObjectCursor> CursorAt(Point) override { return std::nullopt; }

    ObjectClass objectClass() const override { return ObjectClass::kHotSpotMarks; }
    // Writes the base part, a u16 count, then a point and one byte for each mark. Restore reads
    // the same order, so both must change together.
    void Save(ByteWriter& out) const override {
        DisplayObject::Save(out);
        out.U16(static_cast<uint16_t>(marks_.size()));
        for (const Mark& mark : marks_) {
            SavePoint(mark.centre, out);
            out.U8(mark.matched);
        }
    }
    bool Restore(ByteReader& in) override {
        if (!DisplayObject::Restore(in)) return false;
        // Appends, and so expects an object without marks, as the maker gives. The loop stops as
        // soon as the reader fails, whatever the count says. The braces guarantee that the point
        // is read before the byte.
        for (int count = in.U16(); count > 0 && in.ok(); --count)
            marks_.push_back({RestorePoint(in), in.U8() != 0});
        return in.ok();
    }

 private:
    std::vector<Mark> marks_;
};

// --- The responses ---

unsigned CursorAreaFlagsOf(NodeId response) {
    // Zero means that the response needs no cursor area at all, and arming and disarming both go
    // by that.
    return (Setting(response, kResponseCursor) != 0 ? unsigned{kAreaHasCursor} : 0) |
           (IsPointerEntryResponse(response) ? unsigned{kAreaMatchesEntry} : 0);
}

// A response that matches when the pointer enters is never matched by a click. A hot spot compares
// the place of the click, a hot object the object that was clicked.
bool MatchesClick(NodeId response, const JudgeRecord& input) {
    if (IsPointerEntryResponse(response) || (Setting(response, kHotNeedsDoubleClick) && !input.doubleClick))
        return false;
    if (NodeGetKind(response) == kHotSpotResponse)
        return IconGetRect(response).value_or(Rect()).Contains(input.click);
    std::vector<IconObjectRef> objects = ListedObjects(response, kHotObjectsItem);
    return std::ranges::find(objects, input.object) != objects.end();
}

}  // namespace

// Only kMatchTest can return true; the other messages act on the response's area and cursor area
// and return false.
bool HandleHotResponse(NodeId response, const ResponseMessage& message) {
    switch (message.code) {
        case ResponseMsg::kArm:
            ComputeResponseArea(response);
            WatchResponseArea(response);
            if (unsigned flags = CursorAreaFlagsOf(response);
                flags != 0 && !IsCursorAreaRegistered(response)) {
                // The number comes from a counter shared through the message and is raised before
                // use. A response that is registered already takes no new number.
                RegisterCursorArea(response, ++*message.cursorAreas, flags);
            }
            break;
        case ResponseMsg::kDisarm:
            if (CursorAreaFlagsOf(response) != 0) UnregisterCursorArea(response);
            RemoveComputedArea(response);
            DropResponseTriggers(response);
            break;
        case ResponseMsg::kActivate:
        case ResponseMsg::kDeactivate:
            ActivateCursorArea(response, message.code == ResponseMsg::kActivate);
            UpdateCursorAt();
            break;
        case ResponseMsg::kRestore:
            if (NodeGetKind(response) == kHotSpotResponse) ShowResponseArea(response);
            break;
        case ResponseMsg::kDisable: SwitchCursorArea(response, false); break;
        case ResponseMsg::kRearm:
        // Falls through on purpose: besides switching the cursor area on again, the response's
        // area is computed anew.
        case ResponseMsg::kReshow: SwitchCursorArea(response, true); [[fallthrough]];
        case ResponseMsg::kAreaChanged: ComputeResponseArea(response); break;
        case ResponseMsg::kMatchTest: return MatchesClick(response, *message.input);
        default: break;
    }
    return false;
}

// Take calls this after it has raised the times taken, so the mark of the response just taken
// changes at once. Without an object there is nothing to do.
void UpdateHotSpotMarks(NodeId interaction) {
    auto object = std::dynamic_pointer_cast<HotSpotMarks>(FindIconObject(ObjectKind::kHotSpots, interaction));
    if (object) object->Show(MarksOf(interaction));
}

// Runs at every showing of the interaction, so an object that is there is updated and not added
// twice. An interaction without marks gets no object.
void ShowHotSpotMarks(NodeId interaction) {
    constexpr int32_t kLayer = 2;
    if (IconHasObject(ObjectKind::kHotSpots, interaction)) return UpdateHotSpotMarks(interaction);
    std::vector<Mark> marks = MarksOf(interaction);
    if (marks.empty()) return;
    auto object = std::make_shared<HotSpotMarks>();
    // Comes before adding, so that the object has its bounds when it is handed over.
    object->Show(std::move(marks));
    AddIconObject(object, ObjectKind::kHotSpots, interaction, PassOfLayer(kLayer), kLayer);
}

// Makes an empty object, which Restore can then fill from saved data.
void StartHotSpotMarks() {
    SetObjectMaker(ObjectClass::kHotSpotMarks,
                   []() -> DisplayObjectPtr { return std::make_shared<HotSpotMarks>(); });
}

}  // namespace player
