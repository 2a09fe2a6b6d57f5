// Copies of pictures: from canvas to canvas and from bitmaps in memory.
#include <utility>

#include "platform/drawing/canvas.h"
#include "platform/drawing/metafile_recorder.h"
#include "platform/drawing/raster.h"

namespace platform {

namespace {

// Masks and colours mix by the rules that canvas.h tells.
Translation Between(const Surface& from, Color fromBackColor, const Canvas& target) {
    const Surface& to = target.surface();
    // Between two masks neither canvas's colours count, so the default translation serves.
    if (from.bitsPerPixel() == 1 && to.bitsPerPixel() == 1) return {};
    if (from.bitsPerPixel() == 1) {
        // Both colours are turned into values of the target's format, because those are what gets
        // written: bit 0 becomes the text colour, bit 1 the background colour.
        return Translation::OfMask(to.ValueOf(target.state.textColor), to.ValueOf(target.state.backColor));
    }
    // Here the colour is turned into a value of the source's format instead, because it is
    // compared with source pixels.
    if (to.bitsPerPixel() == 1) return Translation::ToMask(from.ValueOf(fromBackColor));
    return Translation::ByColor(from.colors(), to);
}

// Only masks are merged when they shrink: mixing the bits of colours would give colours that nobody drew.
CopySource::Merge MergeOf(StretchMode mode) {
    switch (mode) {
        case StretchMode::kBlackOnWhite: return CopySource::Merge::kAnd;
        case StretchMode::kWhiteOnBlack: return CopySource::Merge::kOr;
        default: return CopySource::Merge::kDrop;
    }
}

// The weights add up to 10, so the result runs from 0 to 2550. It serves for comparing two
// colours: pure green gives 1530, pure red 765, pure blue 255.
int Brightness(Color color) { return 3 * Red(color) + 6 * Green(color) + Blue(color); }

Rect SizedLike(const Rect& target, Point origin) {
    return {origin.x, origin.y, origin.x + target.width(), origin.y + target.height()};
}

// Both rectangles are put in order and the mirroring is kept apart from them. An axis is mirrored
// when just one of the two runs backwards; if both do, the two turns cancel out. From 0..8 to
// 20..12 mirrors, from 8..0 to 20..12 does not.
void PlaceSource(CopySource& source, const Rect& from, const Rect& to) {
    source.from = Ordered(from);
    source.to = Ordered(to);
    source.mirrorX = (from.left > from.right) != (to.left > to.right);
    source.mirrorY = (from.top > from.bottom) != (to.top > to.bottom);
}

// The part that is copied goes into the metafile at its own size, in the colours that it takes.
void Record(MetafileRecorder& recorder, CopySource source, RasterOp op) {
    const Rect from = source.from;
    const Rect target = source.to;
    // What lies outside the picture is not recorded. A part that is not empty also proves that
    // from has a width and a height, so the divisions by whole below cannot meet a zero.
    const Rect part = Intersect(from, {0, 0, source.view.width, source.view.height});
    if (part.empty()) return;
    auto shown = [](int at, int whole, int size, bool mirrored) {
        return static_cast<int>(int64_t{mirrored ? whole - at : at} * size / whole);
    };
    auto x = [&](int at) {
        return target.left + shown(at - from.left, from.width(), target.width(), source.mirrorX);
    };
    auto y = [&](int at) {
        return target.top + shown(at - from.top, from.height(), target.height(), source.mirrorY);
    };
    // This has to come before PlaceSource below, which resets the mirror flags that x and y read.
    // A mirrored copy gets a place that runs backwards: with from 0..10, target 100..120 and part
    // 0..4, x gives 120 and 112.
    const Rect place(x(part.left), y(part.top), x(part.right), y(part.bottom));
    Surface picture(part.width(), part.height(), 32);
    // The source was taken by value, so placing it anew leaves the caller's copy as it was.
    PlaceSource(source, part, picture.bounds());
    // The pixels are taken plainly here; the real operation goes to the recorder along with the
    // picture.
    CopyArea(picture, Region(picture.bounds()), source, {}, kTableSource);
    recorder.Copy(picture, place, op);
}

}  // namespace

void Canvas::Copy(CopySource& source, RasterOp op) {
    const TruthTable table = TableOf(op);
    // An operation that needs the pattern has nothing to work with under a null brush, so surface
    // and recorder are both left alone.
    if (state.brush.style == BrushStyle::kNull && UsesPattern(table)) return;
    const Ink ink = UsesPattern(table) ? InkOf(state.brush) : Ink();
    Region clip = EffectiveClip();
    clip.IntersectWith(source.to);
    // The recorder gets the copy before CopyArea runs, and gets it in full: the clip decides
    // whether it is recorded, not how much of it.
    if (recorder_ != nullptr && !clip.empty()) Record(*recorder_, source, op);
    CopyArea(*surface_, clip, source, ink, table);
    surface_->MarkChanged(clip.Bounds());
}

void Canvas::CopyFrom(const Surface& picture, Color pictureBackColor, const Rect& sourceRect,
                      const Rect& target, RasterOp op) {
    // PatBlt wants the logical target, so this branch comes before the mapping below. The source
    // rectangle, in contrast, is already in pixels of the picture.
    if (!UsesSource(TableOf(op))) {
        PatBlt(target, op);
        return;
    }
    CopySource copy;
    copy.view = ViewOf(picture);
    copy.translation = Between(picture, pictureBackColor, *this);
    if (picture.bitsPerPixel() == 1) copy.merge = MergeOf(state.stretchMode);
    PlaceSource(copy, sourceRect, ToDevice(target));
    Copy(copy, op);
}

void Canvas::Blt(const Rect& target, const Canvas& source, Point sourceOrigin, RasterOp op) {
    StretchBlt(target, source, SizedLike(target, sourceOrigin), op);
}

void Canvas::Blt(const Rect& target, const Surface& picture, Point sourceOrigin, RasterOp op) {
    StretchBlt(target, picture, SizedLike(target, sourceOrigin), op);
}

// What lies over a window is none of its pixels: one that moves a part of itself does not drag that along.
void Canvas::StretchBlt(const Rect& target, const Canvas& source, const Rect& sourceRect, RasterOp op) {
    const Rect from = source.ToDevice(sourceRect), to = ToDevice(target);
    // A move is a copy within one surface at an unchanged size. With a stretch, shifting the
    // visible region would not show where its pixels end up.
    const bool moves = surface_ == source.surface_ && source.limit_ && from.width() == to.width() &&
                       from.height() == to.height();
    if (!moves) return CopyFrom(source.surface(), source.state.backColor, from, target, op);
    // The source's visible part is shifted as the pixels are and then serves as the clip. With
    // from.left 10 and to.left 30, a visible strip at 10..15 lets the copy write at 30..35.
    Region seen = *source.limit_;
    seen.Offset(to.left - from.left, to.top - from.top);
    if (state.clip) seen.IntersectWith(*state.clip);
    // CopyFrom finds its clip in the state, so the narrowed one is lent to it and the caller's own
    // is put back afterwards.
    std::optional<Region> clip = std::exchange(state.clip, std::move(seen));
    CopyFrom(source.surface(), source.state.backColor, from, target, op);
    state.clip = std::move(clip);
}

void Canvas::StretchBlt(const Rect& target, const Surface& picture, const Rect& sourceRect, RasterOp op) {
    CopyFrom(picture, kWhite, sourceRect, target, op);
}

void Canvas::MaskedBlt(Point at, const Surface& picture, const Surface& mask) {
    const Rect target = picture.bounds().Offset(at.x, at.y);
    const Rect device = ToDevice(target);
    // The direct way needs equal sizes and fitting formats, and does not tell the recorder
    // anything. With a recorder the copy takes the two steps below, which record themselves in
    // Copy.
    if (recorder_ == nullptr && surface_->bitsPerPixel() == 32 && picture.bitsPerPixel() == 32 &&
        mask.bitsPerPixel() == 1 && mask.bounds() == picture.bounds() && device.width() == picture.width() &&
        device.height() == picture.height()) {
        Region clip = EffectiveClip();
        clip.IntersectWith(device);
        CopyMasked(*surface_, clip, device.origin(), picture, mask);
        surface_->MarkChanged(clip.Bounds());
        return;
    }
    Save();
    // With these colours a mask bit 0 is black, which OR leaves without effect, and a bit 1 is
    // white. The AND then puts the picture's pixel on the white places. Elsewhere it combines
    // picture and target, so the picture must be white there for the target to stay.
    state.textColor = kBlack;
    state.backColor = kWhite;
    // Merging by OR lets a one in the mask survive when the mask shrinks.
    state.stretchMode = StretchMode::kWhiteOnBlack;
    Blt(target, mask, {}, kSrcPaint);
    Blt(target, picture, {}, kSrcAnd);
    Restore();
}

void Canvas::DrawDib(const Rect& target, const DibView& dib, const Rect& sourceRect, RasterOp op) {
    if (!UsesSource(TableOf(op))) {
        PatBlt(target, op);
        return;
    }
    // Declared out here because the view made below refers to its pixels until Copy is done.
    std::optional<Surface> unpacked;
    if (dib.packing != DibPacking::kPlain) unpacked = UnpackDib(dib);
    CopySource copy;
    copy.view = unpacked ? ViewOf(*unpacked) : ViewOf(dib);
    // A bitmap brings its own colours even at 1 bit, so the canvas's text and background colours
    // play no part, unlike in CopyFrom.
    copy.translation = Translation::ByColor(unpacked ? unpacked->colors() : std::span(dib.colors), *surface_);
    if (dib.bitsPerPixel == 1) {
        // Which of its two values is the dark one, a bitmap's own colours say.
        const bool zeroIsDark = Brightness(dib.colors[0]) <= Brightness(dib.colors[1]);
        copy.merge = MergeOf(state.stretchMode);
        // AND lets zeros win and OR ones, so the two change places when one is the dark value.
        // With colours white and black, kBlackOnWhite must keep the ones and therefore needs OR.
        if (!zeroIsDark && copy.merge != CopySource::Merge::kDrop) {
            copy.merge =
                copy.merge == CopySource::Merge::kAnd ? CopySource::Merge::kOr : CopySource::Merge::kAnd;
        }
    }
    PlaceSource(copy, sourceRect, ToDevice(target));
    Copy(copy, op);
}

}  // namespace platform
