#include "player/engine/presentation/zoom.h"

#include <algorithm>
#include <utility>

#include "platform/system/clock.h"
#include "player/display/objects/display_list.h"
#include "player/display/pictures/picture_play.h"
#include "player/display/transitions/step_wait.h"
#include "player/display/transitions/transitions.h"
#include "player/engine/presentation/presentation.h"
#include "player/store/icons/icon_items.h"
#include "player/store/pieces/library_links.h"
#include "player/store/records/record_store.h"

namespace player {

using platform::Surface;

namespace {

// The picture is drawn once on black and once on white. Where the two differ the ground shows, so every frame is two
// stretched copies, whatever the picture holds and whichever inks it uses.
class ZoomObject final : public DisplayObject {
 public:
    ZoomObject(Surface onBlack, Surface onWhite)
        : ink_(std::move(onBlack)), showsGround_(std::move(onWhite)) {
        pass = kMiddlePass;
        // XOR leaves 0 where both copies agree and white where the ground shows. In Draw, AND with
        // this mask clears the painted pixels and XOR with the black copy fills them: opaque red
        // gives mask 000000, then FF0000. An untouched pixel has mask FFFFFF and ink 000000, so
        // the ground stays.
        Canvas(showsGround_).Blt(all(), ink_, {}, platform::kSrcInvert);
    }

    void Draw(Canvas& canvas, DrawPasses) override {
        if (bounds.empty() || !redrawSelf.SelectClip(bounds, canvas)) return;
        // This mode drops pixels instead of combining them, which would blur the mask and let it
        // disagree with the ink.
        platform::StretchMode mode =
            std::exchange(canvas.state.stretchMode, platform::StretchMode::kColorOnColor);
        canvas.StretchBlt(bounds, showsGround_, all(), platform::kSrcAnd);
        canvas.StretchBlt(bounds, ink_, all(), platform::kSrcInvert);
        canvas.state.stretchMode = mode;
    }

 private:
    Rect all() const { return {0, 0, ink_.width(), ink_.height()}; }

    Surface ink_, showsGround_;
};

// As the object shows itself: with the values in its texts, and the window's colour where an ink erases.
Surface DrawnOn(Color ground, DisplayObject& object) {
    Surface surface = Surface::ForScreen(object.bounds.width(), object.bounds.height());
    Canvas canvas(surface);
    canvas.FillRect(canvas.ClipBox(), ground);
    canvas.state.windowOrigin = object.bounds.origin();
    object.redrawSelf.AddRect(object.bounds);
    object.Draw(canvas, object.pass);
    return surface;
}

DisplayObjectPtr CaptureIconImage(DisplayObject& object) {
    RecordId picture = ResolveIconRef(TrailerOf(object).icon);
    if (picture == 0 || !IsRecordAvailable(picture) || !FitsABitmap(object.bounds)) return nullptr;
    Surface onBlack = DrawnOn(platform::kBlack, object);
    return std::make_shared<ZoomObject>(std::move(onBlack), DrawnOn(platform::kWhite, object));
}

void ShowFrames(DisplayObject& zoom, const Rect& full, bool shows) {
    PendingTransition pending = GetPendingTransition();
    IconTransition timing =
        GetIconTransition(pending.icon, shows ? kTransitionTitleItem : kEraseTransitionTitleItem);
    auto inset = [&](const Rect& rect, int by) {
        return rect.Inset(pending.kind == kZoomFromPoint ? by : 0, by);
    };
    // For 300 by 100 pixels and a chunk of 40 the stride is (400 + 20) / 40 = 10 and the count 100
    // / 20 + 1 = 6. Growing starts at height 2 and goes through 22, 42, 62 and 82; the fifth step
    // would give 102 and is cut to the full rectangle, which ends the loop early.
    int stride = std::max(1, (full.width() + full.height() + timing.chunk() / 2) / timing.chunk());
    int count = full.height() / (2 * stride) + 1;
    int shorter = pending.kind == kZoomFromPoint ? std::min(full.width(), full.height()) : full.height();

    uint32_t start = platform::ClockMs();
    Rect frame = shows ? inset(full, shorter / 2 - 1) : full;
    if (!shows) zoom.SetBounds(full);
    for (int step = 1; step <= count; ++step) {
        if (!TransitionStepWait(start, timing.duration, count, step)) return;
        frame = inset(frame, shows ? -stride : stride);
        if (frame.bottom > full.bottom) frame = full;
        // Both the old and the new rectangle are invalidated, or a shrinking frame would leave its
        // rim on the screen.
        zoom.InvalidateBelow();
        zoom.SetBounds(frame);
        zoom.InvalidateBelow();
        // Passing false keeps the zoom pending for the frames and objects that follow.
        FlushDisplayEx(false);
        if (frame.top >= frame.bottom || frame.bottom == full.bottom) return;
    }
}

}  // namespace

void ZoomIconObject(ObjectKind kind, NodeId icon, Zoom mode) {
    if (!IsZoom(GetPendingTransition().kind) || kind != ObjectKind::kDisplay) return;
    DisplayObjectPtr object = FindIconObject(kind, icon);
    if (!object || !object->visible) return;
    DisplayObjectPtr zoom = CaptureIconImage(*object);
    object->visible = false;
    object->InvalidateBelow();
    if (zoom) {
        PresentationDisplayList().Append(zoom);
        ShowFrames(*zoom, object->bounds, mode == Zoom::kShow);
        MarkObjectErased(*zoom);
    }
    // The object may have been marked erased while the frames ran; then it must not come back.
    if (mode == Zoom::kErase || object->erased) return;
    object->visible = true;
    object->InvalidateBelow();
    FlushDisplayEx(false);
}

}  // namespace player
