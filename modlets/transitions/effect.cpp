/*
 * Draws on the screen for the families: clipped copies, inverted frames and copies through a
 * pattern. Boxes come in the area's coordinates and are moved by its corner here. The frames and
 * the pattern need a canvas from the context, and draw nothing if there is none.
 */
#include "modlets/transitions/effect.h"

namespace transitions {

using platform::Canvas;
using platform::Rect;

namespace {

Canvas* CanvasOf(IZelMMGC& context) {
    ZelGCDescriptor held;
    return context.GetDescriptor(&held) == ZelError::kOk ? held.dc : nullptr;
}

}  // namespace

void Scene::Copy(IZelMMGC& source, const Box& box, int x, int y) const {
    const ZelRect to = {area_.top + std::max(y, 0), area_.left + std::max(x, 0),
                        std::min(area_.top + y + box.height, area_.bottom),
                        std::min(area_.left + x + box.width, area_.right)};
    if (to.left >= to.right || to.top >= to.bottom) return;
    // Taken from the unclipped x and y, so that a clipped box keeps its pixels in line: one from
    // 0, 10 wide and sent to x = -4, lands on 0 to 5 and is read from 4 on.
    const int dx = box.x - x, dy = box.y - y;
    (void)screen_.CopyFrom(to, &source, {to.top + dy, to.left + dx, to.bottom + dy, to.right + dx},
                           ZelInk::kCopy, nullptr, nullptr);
}

void Scene::InvertFrame(const Box& box) const {
    Canvas* const canvas = CanvasOf(screen_);
    if (canvas == nullptr) return;
    const int left = area_.left + box.x, right = left + box.width - 1;
    const int top = area_.top + box.y, bottom = top + box.height - 1;
    // Of a box at least 2 by 2, no two edges share a corner: a pixel inverted twice would look
    // untouched. Zoom relies on that to take a frame away with a second call.
    for (const Rect& edge : {Rect(left, top, left + 1, bottom), Rect(left, bottom, right + 1, bottom + 1),
                             Rect(right, top, right + 1, bottom), Rect(left + 1, top, right, top + 1)}) {
        if (!edge.empty()) canvas->InvertRect(edge);
    }
}

void Scene::UncoverThrough(const std::array<uint8_t, 8>& pattern) const {
    Canvas* const canvas = CanvasOf(screen_);
    const Canvas* const picture = CanvasOf(picture_);
    if (canvas == nullptr || picture == nullptr) return;
    const Rect area(area_.left, area_.top, area_.right, area_.bottom);
    // Brush and colours belong to the canvas, so they are put back after the copy.
    canvas->Save();
    canvas->state.brush = platform::Brush::Pattern(pattern);
    canvas->state.brushOrigin = canvas->state.viewportOrigin;  // the same pixels wherever the window stands
    canvas->state.backColor = platform::kBlack;
    canvas->state.textColor = platform::kWhite;
    canvas->Blt(area, *picture, area.origin(), platform::kPatternKeepsDst);
    canvas->Restore();
}

}  // namespace transitions
