/*
 * Ties a text state to the display list. Whatever alters `text` ends in `TextObjRecalc`, which
 * brings the lines up to date, derives the bounds from them and turns the collected `changed`
 * rectangle into redraw requests; `Draw` then paints from the finished lines. `SetBounds` takes
 * another way: it lays out at once and drops the collected rectangle.
 */
#include "player/text/editing/text_object.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "player/display/objects/screen_pass.h"
#include "player/text/editing/embedded_text.h"
#include "player/text/editing/packed_text.h"
#include "player/text/editing/text_input.h"
#include "player/text/editing/text_layout.h"
#include "player/text/editing/text_paint.h"
#include "player/text/editing/text_scroll.h"

namespace player {

TextObject::~TextObject() { RemoveTextCaret(text); }

bool TextObject::TextObjCreate(std::span<const uint8_t> packed, uint16_t styleSlot) {
    std::optional<TextEditState> unpacked = UnpackTextToState(packed, styleSlot);
    if (!unpacked) return false;
    text = std::move(*unpacked);
    text.changed = {};
    // Only a default: `Restore` puts the saved flag in its place, and has to do so after this
    // call.
    autoHeight = !text.wantsScrollBar;
    bounds = TextEdGetFrameRect(text);
    return true;
}

void TextObject::TextObjRecalc() {
    static_cast<void>(LayoutTextEdit(text));  // what is too long ends early
    if (autoHeight) FitViewToText(text);
    Rect before = std::exchange(bounds, TextEdGetFrameRect(text));
    // Taking the rectangle empties it, so no change is handed on twice.
    Rect changed = Intersect(std::exchange(text.changed, {}), Union(before, bounds));
    if (bounds.bottom != before.bottom) {
        // When the bottom moves from 100 to 80, the strip from 80 to 100 is added, whatever the
        // text itself had marked.
        auto [upper, lower] = std::minmax(before.bottom, bounds.bottom);
        changed = Union(changed, {bounds.left, upper, bounds.right, lower});
    }
    if (changed.empty() || erased) return;
    // An opaque text that did not shrink covers all it covered before, so drawing it alone is
    // enough. Otherwise something behind it shows and must be drawn too.
    if (text.IsOpaque() && bounds.bottom >= before.bottom) {
        InvalidateDisplayObjectA(*this, changed);
    } else {
        // In the window's pass too: the old letters must go.
        Note(redrawBelow, changed);
    }
}

void TextObject::Draw(Canvas& canvas, DrawPasses) {
    if (!redrawSelf.SelectClip(bounds, canvas)) return;
    TextEditPaint(text, canvas, bounds);
    if (text.Scrolls()) DrawScrollBar(canvas);
}

// The bar reaches a little beyond the bounds, which cut it.
void TextObject::DrawScrollBar(Canvas& canvas) const {
    const ScrollBar& bar = text.scroll->bar;
    canvas.FrameRect(TextVisibleRect(text).Inset(-1, -1), PieceWindowColor());
    bar.Draw(canvas, Intersect(bar.rect, bounds));
}

void TextObject::SetBounds(const Rect& rect, int) {
    Rect before = bounds;
    // The text is already laid out at the new size when the error comes, so going back means a
    // second resize to the old bounds.
    if (TextObjResize(rect) == ErrorCode::kTextTooLong) static_cast<void>(TextObjResize(before));
    if (autoHeight) FitViewToText(text);
    bounds = TextEdGetFrameRect(text);
    text.changed = {};
    if (text.active) PlaceTextCaret(text);
}

// Works with differences, so that frame and scroll bar need no separate sums: a frame going from
// 200 to 150 wide takes a view of 180 to 130.
ErrorCode TextObject::TextObjResize(const Rect& frame) {
    constexpr int kNarrowestText = 20;
    Rect old = TextEdGetFrameRect(text);
    TextEdMoveBy(text, frame.left - old.left, frame.top - old.top);
    text.layoutRect.bottom = kNoBottom;
    if (frame.width() != old.width()) {
        // A first indent of -30 keeps the view at least 50 wide.
        int width = std::max(text.viewRect.width() + frame.width() - old.width(),
                             kNarrowestText + std::abs(TextEdStyleAt(text, 0).firstIndent));
        text.viewRect.right = text.layoutRect.right = static_cast<int16_t>(text.viewRect.left + width);
        InvalidateTextLayout(text);
    }
    ErrorCode error = LayoutTextEdit(text);
    if (frame.height() == old.height() || autoHeight) return error;
    int height = TextVisibleRect(text).height() + frame.height() - old.height();
    if (text.scroll) {
        SetTextScrollRange(text, SnapHeightToLines(text, height));
    } else {
        text.viewRect.bottom = static_cast<int16_t>(text.viewRect.top + height);
    }
    return error;
}

bool TextObject::HitTest(Point point) {
    // The hit test's answer counts by being there at all, so a hit on character 0 is a hit.
    return bounds.Contains(point) && (text.IsOpaque() || text.wantsScrollBar || TextHitTest(text, point));
}

bool TextObject::MouseDown(Point point, bool) {
    if (!text.Scrolls()) return false;
    // Keeps this object, and the bar that is tracking, alive while the callback updates the
    // screen.
    DisplayObjectPtr held = weak_from_this().lock();
    ScrollBar& bar = text.scroll->bar;
    return bar.Track(point, [&] {
        // The bar has its new position already; the scroll state still has the old one, and the
        // difference moves the lines.
        TextScrollTo(text, bar.position());
        text.changed = Union(text.changed, bar.rect);
        TextObjRecalc();
        if (text.active) PlaceTextCaret(text);
        ScreenUpdateNow();
    });
}

void TextObject::Refresh(NodeId icon) {
    EmbedRefreshAll(text, icon);
    TextObjRecalc();
}

void TextObject::ExpressionChanged(uint16_t item, const ScriptValue& value) {
    EmbedEvalAt(text, item, value);
    TextObjRecalc();
}

void TextObject::Erase() {
    RemoveTextCaret(text);
    DisplayObject::Erase();
}

void TextObject::Save(ByteWriter& out) const {
    DisplayObject::Save(out);
    Bytes packed = PackTextEdit(text);
    out.U8(autoHeight);
    out.U16(text.styleSlot);
    out.U32(static_cast<uint32_t>(packed.size()));
    out.Raw(packed);
}

bool TextObject::Restore(ByteReader& in) {
    if (!DisplayObject::Restore(in)) return false;
    bool followsText = in.U8() != 0;
    // Read in the order in which `Save` writes; the slot comes before the packed text because
    // unpacking needs it.
    uint16_t slot = in.U16();
    if (!TextObjCreate(in.Span(in.U32()), slot)) return false;
    autoHeight = followsText;
    return true;
}

}  // namespace player
