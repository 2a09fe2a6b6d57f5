// The scroll bar of a list: where its parts lie, how it looks, what the mouse does to it. The list passes it the
// messages of its window.
#pragma once

#include <functional>

#include "platform/controls/dialogs.h"
#include "platform/drawing/canvas.h"

namespace platform {

// What a scroll bar asks for.
enum : int {
    kSbLineUp = 0,
    kSbLineDown = 1,
    kSbPageUp = 2,
    kSbPageDown = 3,
    kSbThumbTrack = 5,  // the thumb is being dragged
    kSbEndScroll = 8,   // the button was let go
};

class ScrollBar {
 public:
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

    int Along(Point point) const { return point.y - place_.top; }
    int Length() const { return place_.height(); }
    int Thickness() const { return place_.width(); }
    int ArrowLength() const;
    int ThumbLength() const;
    int ThumbStart() const;
    Rect Piece(int from, int to) const;  // a part of the bar, by its beginning and end along it
    Part PartAt(Point point) const;
    void Repeat(WindowId window, const Ask& ask);
    void DragThumb(WindowId window, Point point, const Ask& ask);

    Rect place_;
    int minimum_ = 0;
    int maximum_ = 0;
    int position_ = 0;

    Part pressed_ = Part::kNone;
    bool pointerOnPart_ = false;
    int grip_ = 0;  // from the thumb's beginning to where it was taken
};

}  // namespace platform
