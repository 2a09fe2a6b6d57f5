/*
 * Lays out, draws, measures and hit-tests buttons from their definitions. For drawing, a state is
 * first resolved to the entries that supply its picture and label, the label is measured in its
 * font, the layout places both, and then the graphic is drawn with the text on top. DrawButton
 * uses the file's text styles, DrawButtonInControl a built-in font, and both end in Draw.
 * ButtonBounds runs the same layout over all states. ButtonHitTest undoes the same offsets by
 * itself, so a change to how LayoutButton places pictures or labels has to be carried over there.
 */
#include "player/engine/buttons/button_drawing.h"

#include <algorithm>

#include "player/display/drawing/symbols.h"
#include "player/display/pictures/picture_hit.h"
#include "player/display/pictures/picture_play.h"
#include "player/text/editing/text_paint.h"
#include "player/text/styles/text_style.h"
#include "player/ui/builtin_font.h"

namespace player {

namespace {

using enum ButtonAspect;
using platform::kBlack;
using platform::Size;

// What a state shows, its own or borrowed; null for what it goes without.
struct Shown {
    // Both point into the definition that was read, which has to outlive them. They may come from
    // different states.
    const ButtonStateEntry* picture;
    const ButtonStateEntry* label;
};

Shown ReadButtonState(const ButtonDef& def, ButtonState state) {
    auto find = [&](ButtonAspect aspect) {
        const ButtonStateEntry& entry = def[ResolveState(def, state, aspect)];
        return entry.Owns(aspect) ? &entry : nullptr;
    };
    return {find(kPicture), find(kLabel)};
}

// Moves what all states show, so that nothing lies left of the button's corner or above it.
Point ContentOffset(const ButtonDef& def) {
    // Starts out empty, not at (0, 0), or contents that all lie to the right and below would not
    // be moved back to the corner.
    std::optional<Point> least;
    auto note = [&](Point at) {
        least = least ? Point(std::min(least->x, at.x), std::min(least->y, at.y)) : at;
    };
    for (const ButtonStateEntry& entry : def.states) {
        if (entry.Owns(kPicture)) note(entry.pictureOffset);
        if (entry.Owns(kLabel)) note(entry.labelRect.origin());
    }
    // With a picture at (-3, 0) and a label at (5, -2) the least is (-3, -2) and everything moves
    // by (3, 2). Since all states count, the contents do not jump when the state changes.
    return Point() - least.value_or(Point());
}

Rect Moved(const Rect& rect, Point by) { return rect.Offset(by.x, by.y); }
Rect FrameSize(const ButtonDef& def) { return {0, 0, def.width, def.height}; }

// --- Labels ---

struct Label {
    // A view only: the caller's text has to last as long as the label.
    std::string_view text;
    FontPtr font;
    const TextStyle* style = nullptr;  // none with a built-in font
    int height = 0;                    // about that of a capital

    Size size() const { return {font->TextWidth(text), height}; }
    int space() const { return font->Advance(' '); }
};

Label StyledLabel(std::string_view text, const Shown& shown, uint16_t slot) {
    // A state without a label is measured in the file's default style as well, so that callers
    // always get a usable font.
    const int number = shown.label ? shown.label->labelStyle : 0;
    const TextStyle& style = GetStyle(number != 0 ? number : GetDefaultStyle(slot), slot);
    const LineMetrics metrics = GetStyleMetrics(style, true);
    // Accents and descenders are left out, so centring goes by the body of the letters and the
    // bottom of the text's rectangle is its baseline. An ascent of 12, leading of 2 and descent of
    // 3 give 7.
    return {text, GetStyleFont(style), &style, metrics.ascent - metrics.leading - metrics.descent};
}

Label PlainLabel(std::string_view text, int fontNumber) {
    FontPtr font = GetBuiltinFont(fontNumber != 0 ? fontNumber : kButtonLabelFont);
    const platform::FontMetrics& metrics = font->metrics();
    return {text, font, nullptr, metrics.ascent - metrics.externalLeading - metrics.descent};
}

// --- Layout ---

struct Layout {
    Rect graphic;
    Rect label;  // the room of the label
    Rect text;   // and its place there
};

Size NaturalSize(const ButtonDef& def, const Shown& shown, const Label& label) {
    Size size = {32, 20};
    if (def.Has(kPictureButton)) {
        size = {def.width, def.height};
    } else if (shown.label) {
        // Room for three spaces on either side, and for three quarters of the letter height above
        // and below. With a space of 4 and a text 60 wide and 9 high this gives 84 by 13 + 9 = 22;
        // 32 by 20 is the least.
        size.width = std::max(size.width, 6 * label.space() + label.size().width);
        size.height = std::max(size.height, 3 * label.height / 2 + label.height);
    }
    // The Mac push button needs space for its ring on both sides, outside the body.
    const int ring = ButtonStyleOf(def) == ButtonStyle::kMacPush ? 2 * kDefaultRing : 0;
    return {size.width + ring, size.height + ring};
}

Rect AlignText(const Rect& room, Size text, LabelAlign align) {
    // Centred both ways first; the alignment then shifts the text sideways only.
    const Rect centred = CentredIn(room, text);
    switch (align) {
        case LabelAlign::kLeft: return centred.Offset(room.left - centred.left, 0);
        case LabelAlign::kRight: return centred.Offset(room.right - centred.right, 0);
        default: return centred;
    }
}

// With `wholeRoom` a label that has no rectangle of its own gets that of the graphic.
Layout LayoutButton(const ButtonDef& def, const Shown& shown, const Label& label, const Rect& frame,
                    bool wholeRoom) {
    const Size text = label.size();
    Layout layout = {frame, {}, {}};
    if (def.Has(kBoxBesideLabel)) {
        // The graphic is as wide as the box but as high as the frame. In a frame 100 wide, a box
        // of 13 and a space of 4 leave the label the stretch from 17 to 100.
        layout.graphic = {frame.left, frame.top, frame.left + def.width, frame.bottom};
        const Rect beside = {layout.graphic.right + label.space(), frame.top, frame.right, frame.bottom};
        layout.label = CentredIn(beside, {beside.width(), text.height});
    } else if (def.Has(kSystemButton)) {
        layout.label = CentredIn(frame, {frame.width() - 2 * label.space(), text.height});
    } else {
        // Pictures and bitmaps keep their own size; the frame gives only the corner.
        const Rect graphic = Moved(FrameSize(def), frame.origin() + ContentOffset(def));
        const bool hasRoom = shown.label && shown.label->labelRect.width() != 0;
        const Rect room = hasRoom ? Moved(shown.label->labelRect, graphic.origin()) : graphic;
        // Draw passes false for `wholeRoom`. A label without a rectangle then gets a room of just
        // its own size, so it is centred on the graphic whatever its alignment.
        const Size least = hasRoom || wholeRoom ? Size{room.width(), room.height()} : text;
        // A text larger than its room widens it evenly: 50 in a room of 40 sticks out by 5 on each
        // side.
        layout.label =
            CentredIn(room, {std::max(least.width, text.width), std::max(least.height, text.height)});
        // The picture's offset comes in last, because label rectangles count from the button's
        // corner and not from the picture.
        layout.graphic = Moved(graphic, shown.picture ? shown.picture->pictureOffset : Point());
    }
    if (shown.label) layout.text = AlignText(layout.label, text, shown.label->labelAlign);
    return layout;
}

// --- Drawing ---

void DrawBitmapFrame(Canvas& canvas, const ButtonDef& def, int frame, const Rect& graphic) {
    // The graphic of a box is as high as the frame, so the box is centred in it: 12 high in 20, it
    // starts 4 down.
    const int down = def.Has(kBoxBesideLabel) ? (graphic.height() - def.height) / 2 : 0;
    StretchSymbolMasked(canvas, def.source, FrameSize(def).Offset(graphic.left, graphic.top + down),
                        FrameSize(def).Offset(0, frame * def.height),
                        def.Has(kButtonHasHoles) ? SymbolMode::kAnd : SymbolMode::kCopy);
}

void DrawStripFrame(Canvas& canvas, const ButtonDef& def, uint16_t slot, int frame, const Rect& graphic) {
    if (def.source == 0) return;
    const Rect source = FrameSize(def).Offset(0, frame * def.height + (frame > 0 ? 1 : 0));  // one spare row
    const Rect destination = MoveRectTo(graphic.origin(), source);
    PictPlayRequest request;
    request.background = PieceWindowColor();
    request.drawItem = StandardItemDrawer({});
    canvas.Save();
    // Confines the playing to this frame's place, so that the strip's other frames cannot show
    // around it.
    canvas.IntersectClip(destination);
    static_cast<void>(PlayPictClipped(canvas, MakeId(slot, def.source), destination, source, request, true));
    canvas.Restore();
}

void DrawLabel(Canvas& canvas, const ButtonDef& def, const Label& label, Point at, ButtonState state,
               bool smooth) {
    auto write = [&](Point place, Color color) {
        canvas.state.textColor = color;
        if (!label.style) return canvas.TextOut(place, label.text);
        // A copy takes the colour, because smooth text and underline get theirs from the style and
        // not from the canvas.
        TextStyle style = *label.style;
        style.color = color;
        // Plain text is also the fallback when smooth drawing does not succeed.
        if (!smooth || !DrawSmoothText(canvas, place, label.text, style)) canvas.TextOut(place, label.text);
        DrawTextUnderline(canvas, place, label.size().width, style);
    };
    canvas.state.font = label.font;
    canvas.state.backMode = platform::BackMode::kTransparent;
    canvas.state.textAlign = platform::kAlignBaseline;
    if (def.Has(kLabelSinks) && IsDown(state)) at = at + Point(1, 1);

    const Color own = label.style ? label.style->color : kBlack;
    // Black in a style counts as no choice and gives way to the system's colour; any other colour
    // wins.
    auto ownOr = [own](Color other) { return own != kBlack ? own : other; };
    const ButtonStyle style = ButtonStyleOf(def);
    // Relies on the three Windows styles standing next to each other in ButtonStyle.
    if (style >= ButtonStyle::kWindowsPush && style <= ButtonStyle::kWindowsRadio) {
        const ButtonColors colors = GetButtonColors();
        // The light copy goes first, one pixel down and right, so that the dark text covers all
        // but its rim.
        if (IsDisabled(state)) write(at + Point(1, 1), colors.highlight);  // engraved
        write(at, ownOr(IsDisabled(state) ? colors.shadow : colors.buttonText));
    } else if (style == ButtonStyle::kMacPush && IsDown(state)) {
        // Black text turns white while the button is pressed, and coloured text turns black.
        write(at, own == kBlack ? platform::kWhite : kBlack);
    } else {
        // A picture button keeps the label's colour when disabled.
        write(at, IsDisabled(state) && !def.Has(kPictureButton) ? ownOr(kDimmedGrey) : own);
    }
}

void Draw(Canvas& canvas, const ButtonDef& def, uint16_t slot, const Label& label, const Rect& rect,
          const ButtonLook& look) {
    const Shown shown = ReadButtonState(def, look.state);
    const Layout layout = LayoutButton(def, shown, label, rect, false);
    canvas.Save();
    if (shown.picture && def.Has(kSystemButton)) {
        RenderButton(canvas, ButtonStyleOf(def), layout.graphic, look);
    } else if (shown.picture && def.Has(kBitmapButton)) {
        DrawBitmapFrame(canvas, def, shown.picture->frame, layout.graphic);
    } else if (shown.picture && def.Has(kPictureButton)) {
        DrawStripFrame(canvas, def, slot, shown.picture->frame, layout.graphic);
    }
    if (shown.label) {
        const bool smooth = (shown.label->flags & kLabelIsSmooth) != 0;
        // Drawing uses baseline alignment, so the point handed over is the bottom left corner of
        // the text's rectangle.
        DrawLabel(canvas, def, label, {layout.text.left, layout.text.bottom}, look.state, smooth);
    }
    canvas.Restore();
}

}  // namespace

void DrawButton(Canvas& canvas, ButtonRef button, std::string_view label, const Rect& rect,
                const ButtonLook& look) {
    if (std::optional<ButtonDef> def = GetButtonDef(button))
        Draw(canvas, *def, button.slot, StyledLabel(label, ReadButtonState(*def, look.state), button.slot),
             rect, look);
}

void DrawButtonInControl(Canvas& canvas, uint16_t number, std::string_view label, const Rect& rect,
                         ButtonState state, int font) {
    if (number > kLastBuiltinButton) return;
    // The check above ensures a definition, as GetButtonDef has one for each built-in number. Slot
    // 0 is a mere filler: none of these buttons is a picture from a file.
    Draw(canvas, *GetButtonDef({0, number}), 0, PlainLabel(label, font), rect,
         {.state = state, .isSlim = font != 0});
}

// Gives one rectangle that holds the button in any of its states, each measured with its own label
// style. With `fit` the placement is the frame, otherwise the natural size centred in it. The
// result is centred on the placement again, as contents may reach out further on one side. An
// unknown button keeps the placement, and one that shows nothing gets an empty rectangle.
Rect ButtonBounds(ButtonRef button, std::string_view text, const Rect& placement, bool fit) {
    std::optional<ButtonDef> def = GetButtonDef(button);
    if (!def) return placement;
    Rect all;
    for (size_t state = 0; state < kButtonStates; ++state) {
        const Shown shown = ReadButtonState(*def, ButtonStateOf(state));
        const Label label = StyledLabel(text, shown, button.slot);
        const Rect frame = fit ? placement : CentredIn(placement, NaturalSize(*def, shown, label));
        const Layout layout = LayoutButton(*def, shown, label, frame, true);
        if (shown.picture) all = Union(all, layout.graphic);
        if (shown.label) all = Union(all, layout.label);
    }
    return all.empty() ? Rect() : CenterRectOnPoint(GetRectCenter(placement), all);
}

bool ButtonHitTest(Point point, const Rect& rect, ButtonState state, ButtonRef button) {
    if (!rect.Contains(point)) return false;
    std::optional<ButtonDef> def = button.number > kLastBuiltinButton ? GetButtonDef(button) : std::nullopt;
    // Built-in buttons, and those without a definition, are hit anywhere in the rectangle.
    if (!def) return true;
    const Shown shown = ReadButtonState(*def, state);
    // From here the point counts from the button's corner, as the stored rectangles do. With the
    // rectangle at (100, 50) and an offset of (3, 2), a click at (110, 60) becomes (7, 8).
    point = point - rect.origin() - ContentOffset(*def);
    // The label of a picture button does not take clicks; there the picture alone decides.
    if (!def->Has(kPictureButton) && shown.label && shown.label->labelRect.Contains(point)) return true;
    if (!shown.picture) return false;

    point = point - shown.picture->pictureOffset;
    if (!def->Has(kPictureButton) || !def->Has(kButtonHasHoles)) return FrameSize(*def).Contains(point);
    point = point + Point(0, (def->height + 1) * shown.picture->frame);
    // Three pixels square around the point, so a near miss of a thin line still hits.
    const Rect box = {point.x - 1, point.y - 1, point.x + 2, point.y + 2};
    RecordPtr strip = LoadRecord(MakeId(button.slot, def->source));
    // If the picture cannot be loaded, the button is not hit.
    return strip && PigHitRun({strip->bytes, button.slot}, box, point, false) == PigResult::kHit;
}

}  // namespace player
