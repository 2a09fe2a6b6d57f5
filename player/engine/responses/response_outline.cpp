/*
 * Draws response areas that have no look of their own, in two independent ways. An outline is a
 * display object that ShowResponseArea attaches to the response's icon and that takes its title
 * and kind from there. A highlight is inverted straight in the window and is no object: its
 * rectangles gather in one shared list until EndResponseHighlight has them repainted. Each
 * highlight therefore needs that call after it, as FlashResponseArea shows.
 */
#include "player/engine/responses/response_outline.h"

#include <algorithm>

#include "platform/system/clock.h"
#include "player/core/str.h"
#include "player/display/objects/screen_pass.h"
#include "player/engine/buttons/button_looks.h"
#include "player/engine/responses/button_object.h"
#include "player/engine/responses/response_areas.h"
#include "player/engine/walk/erasing.h"
#include "player/store/icons/icon_items.h"
#include "player/ui/builtin_font.h"

namespace player {

namespace {

// Title and kind are those of its icon, so it has nothing of its own to save.
class AreaOutline : public DisplayObject {
 public:
    void Draw(Canvas& canvas, DrawPasses) override {
        if (!redrawSelf.SelectClip(Frame(), canvas)) return;
        canvas.Save();
        canvas.state.pen = {platform::PenStyle::kDot, 1, kDimmedGrey};
        canvas.state.brush = platform::Brush::Null();
        canvas.state.backMode = platform::BackMode::kTransparent;
        canvas.Rectangle(bounds);
        if (NodeGetKind(icon()) == kTargetAreaResponse) {
            // The diagonals that mark a target area. Their ends lie one pixel past the last
            // column, and past the bottom or top row, because a GDI line leaves out its end point.
            canvas.MoveTo(bounds.origin());
            canvas.LineTo({bounds.right, bounds.bottom});
            canvas.MoveTo({bounds.left, bounds.bottom - 1});
            canvas.LineTo({bounds.right, bounds.top - 1});
        }
        canvas.state.font = GetBuiltinFont(kTitleFont);
        canvas.state.textColor = platform::kBlack;
        canvas.state.textAlign = platform::kAlignBaseline;
        canvas.TextOut(bounds.origin() + kTitlePlace, Title());
        canvas.Restore();
    }

    // The title starts inside the area but may be wider or higher than it, so the area alone would
    // be too small for redrawing.
    Rect Frame() const override { return Union(bounds, TitleRect()); }

    void SetBounds(const Rect& rect, int) override { bounds = Shown(rect, icon()); }

    bool HitTest(Point point) override {
        // The outline is hit on its title or within about two pixels of its border, not in its
        // interior. With vertical edges at 100 and 200, x = 101 hits halfway down, while x = 150
        // does not unless the title is there.
        return TitleRect().Contains(point) ||
               (bounds.Inset(-2, -2).Contains(point) && !bounds.Inset(2, 2).Contains(point));
    }

    ObjectClass objectClass() const override { return ObjectClass::kResponseArea; }

    // Expressions may leave nothing of an area.
    static Rect Shown(const Rect& area, NodeId response) {
        // An area of 3 by 40 is shown as 8 by 40 from the same origin, so that there is something
        // to see and to hit. Icons without the kind flag keep their stored size.
        constexpr int kLeast = 8;
        if (!NodeGetKindFlag(response)) return area;
        return MoveRectTo(area.origin(),
                          {0, 0, std::max(area.width(), kLeast), std::max(area.height(), kLeast)});
    }

 private:
    static constexpr int kTitleFont = 1;
    static constexpr size_t kTitleSize = 100;
    static constexpr Point kTitlePlace = {5, 11};

    // The trailer may still be missing, as it is before the object is attached to an icon; 0
    // stands for no icon then.
    NodeId icon() const { return trailer ? TrailerOf(*this).icon : 0; }
    std::string Title() const { return StrCopyBounded(NodeGetName(icon()), kTitleSize); }
    Rect TitleRect() const {
        const auto font = GetBuiltinFont(kTitleFont);
        return MoveRectTo(bounds.origin(), {0, 0, font->TextWidth(Title()) + kTitlePlace.x,
                                            font->metrics().height + kTitlePlace.y});
    }
};

RList highlighted;

}  // namespace

void HighlightResponseArea(NodeId response) {
    std::optional<Canvas> canvas = ScreenGetDC();
    if (!canvas) return;
    if (NodeGetKind(response) != kHotObjectResponse) {
        // A response without a rectangle counts as an empty area, which leaves nothing to invert
        // or to remember.
        const Rect inside = IconGetRect(response).value_or(Rect()).Inset(1, 1);
        if (inside.empty()) return;
        canvas->InvertRect(inside);
        return highlighted.AddRect(inside);
    }
    for (IconObjectRef hot : ListedObjects(response, kHotObjectsItem)) {
        // A listed object that is not on display is skipped, and the others are still highlighted.
        DisplayObjectPtr object = FindIconObject(hot.kind, hot.icon);
        if (!object) continue;
        object->Highlight(*canvas);
        highlighted.AddRect(object->Frame());
    }
}

void EndResponseHighlight() {
    // The areas are repainted and not inverted a second time: that would spoil whatever was drawn
    // over them in between.
    for (const Rect& area : highlighted.rects()) ScreenInvalidateRect(area, kWindowPass);
    highlighted.Clear();
    ScreenUpdateNow();
}

void FlashResponseArea(NodeId response) {
    HighlightResponseArea(response);
    // Blocks the caller for the whole time that the highlight is visible.
    platform::Sleep(kKeyPressTime);
    EndResponseHighlight();
}

void ShowResponseArea(NodeId response) {
    auto outline = std::make_shared<AreaOutline>();
    // The response is passed along because the new outline has no trailer yet, so its own icon()
    // would still give 0.
    outline->bounds = AreaOutline::Shown(IconGetRect(response).value_or(Rect()), response);
    AddIconObject(outline, ObjectKind::kResponse, response, kMiddlePass, kTopmostLayer);
}

void StartResponseOutlines() {
    SetObjectMaker(ObjectClass::kResponseArea,
                   []() -> DisplayObjectPtr { return std::make_shared<AreaOutline>(); });
}

}  // namespace player
