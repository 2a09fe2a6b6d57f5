// The inner life of a scroll bar: where its parts lie, how it looks, what the mouse does to it. The control
// "scrollbar" is one; lists and edit fields hold one and pass it the messages of their window.
#pragma once

#include <functional>

#include "platform/controls/dialogs.h"
#include "platform/drawing/canvas.h"

namespace platform {

class ScrollBar {
 public:
    explicit ScrollBar(bool isVertical) : isVertical_(isVertical) {}

    // Gets each request (kSb...) with the thumb's position, and then sets the position that came of it.
    using Ask = std::function<void(int request, int position)>;

    const Rect& place() const { return place_; }
    void SetPlace(const Rect& place) { place_ = place; }
    int position() const { return position_; }
    void SetPosition(int position);
    void SetRange(int minimum, int maximum);
    bool CanScroll() const { return maximum_ > minimum_; }

    void Paint(Canvas& canvas, bool enabled) const;
    // Mouse messages and the timer that repeats a pressed part; whether the message was the bar's.
    bool TakeMessage(WindowId window, MessageNumber message, WParam wParam, LParam lParam, const Ask& ask);

 private:
    enum class Part { kNone, kLineUp, kPageUp, kThumb, kPageDown, kLineDown };

    int Along(Point point) const { return isVertical_ ? point.y - place_.top : point.x - place_.left; }
    int Length() const { return isVertical_ ? place_.height() : place_.width(); }
    int Thickness() const { return isVertical_ ? place_.width() : place_.height(); }
    int ArrowLength() const;
    int ThumbLength() const;
    int ThumbStart() const;
    Rect Piece(int from, int to) const;  // a part of the bar, by its beginning and end along it
    Part PartAt(Point point) const;
    void Repeat(WindowId window, const Ask& ask);
    void DragThumb(WindowId window, Point point, const Ask& ask);

    bool isVertical_;
    Rect place_;
    int minimum_ = 0;
    int maximum_ = 0;
    int position_ = 0;

    Part pressed_ = Part::kNone;
    bool pointerOnPart_ = false;
    int grip_ = 0;  // from the thumb's beginning to where it was taken
};

}  // namespace platform
