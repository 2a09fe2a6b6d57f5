// The upright scroll bar of texts in the presentation. It is no window: its owner draws it with itself and hands it the
// presses. In the new look an arrow stands at each end. In the old look both share a box at the bottom, which scrolls the
// faster the further from its middle it is pressed.
#pragma once

#include <functional>

#include "platform/drawing/canvas.h"
#include "player/core/geometry.h"

namespace player {

constexpr int kScrollBarWidth = 16;

enum class ScrollBarStyle { kOld, kNew };
ScrollBarStyle GetScrollBarStyle();  // of the bars that are made from now on
void SetScrollBarStyle(ScrollBarStyle style);

class ScrollBar {
 public:
    Rect rect;  // in the presentation

    // All in pixels of the content. A bar whose maximum is 0 has no thumb.
    struct Range {
        int maximum = 0;
        int page = 0;
        int smallestStep = 1;
        int largestStep = 1;
    };
    void SetRange(const Range& range);
    void SetPosition(int position);  // kept within the range
    int position() const { return position_; }
    int SmallestHeight() const { return 2 * ArrowHeight(); }  // both arrows show and can be hit

    void Draw(platform::Canvas& canvas, const Rect& outline) const;  // of as much of it as shows
    // Follows a press until the button is let go, without dispatching messages. `changed` is called whenever the bar
    // has another position or look. False when the point lies outside.
    bool Track(Point press, const std::function<void()>& changed);

 private:
    enum class Arrow { kNone, kUp, kDown };

    bool IsOld() const { return style_ == ScrollBarStyle::kOld; }
    int ArrowHeight() const;
    int ThumbHeight() const;
    int TrackTop() const;
    int TrackLength() const;
    Rect ThumbRect() const;
    Rect ArrowRect(Arrow arrow) const;
    Arrow ArrowAt(Point point) const;
    int ArrowStep(Point point) const;

    ScrollBarStyle style_ = GetScrollBarStyle();
    Range range_;
    int position_ = 0;
    Arrow pressed_ = Arrow::kNone;
};

}  // namespace player
