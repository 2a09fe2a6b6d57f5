/*
 * Gives plug-ins a drawing surface behind IZelMMGC and copies pictures between such contexts. One
 * object carries two interfaces over the same ContextData: Context is what plug-ins use,
 * ContextInit is how the host fills, locks and empties it. The Create functions make the object
 * and then initialise it, either lending a canvas or handing over a canvas and bitmap to be
 * deleted with it. CopyFrom reads the source through its descriptor, whitens the target under a
 * mask where the ink hides white, then copies with the raster operation from the table.
 */
#include "player/host/services/graphics_context.h"

#include <algorithm>
#include <memory>
#include <new>
#include <utility>

#include "platform/drawing/raster.h"
#include "player/display/drawing/dib_tools.h"
#include "player/display/drawing/piece_palette.h"
#include "player/host/registry/player_classes.h"
#include "player/host/registry/session.h"
#include "player/host/services/change_collector.h"

namespace player {

using namespace platform;

namespace {

// The answer of SetDescriptor when the context is locked.
constexpr ZelError kLocked{0xFFFFFFFF};

struct ContextData {
    ZelGCDescriptor descriptor;
    bool isLocked = false;
    // Declared before the canvas so that it is destroyed after it: the canvas draws on this
    // bitmap.
    std::unique_ptr<Surface> ownedBitmap;
    std::unique_ptr<Canvas> ownedCanvas;

    ZelError Init(const ZelGCDescriptor& given, bool release, bool locked) {
        // The kind is tested before anything changes, so a refused descriptor leaves the context
        // as it was.
        if (given.kind < ZelGCDescriptor::kWindow || given.kind > ZelGCDescriptor::kBitmap)
            return ZelError::kBadArgument;
        // When the context already owns the given canvas, it goes on owning it, whatever `release`
        // says; a reset to the same pointer would delete the canvas still in use. Otherwise the
        // old one is deleted and the new one is owned only if `release` is set.
        if (given.dc != ownedCanvas.get()) ownedCanvas.reset(release ? given.dc : nullptr);
        descriptor = given;
        isLocked = locked;
        return ZelError::kOk;
    }
};

// How an ink is drawn. Where `hidden` is not kNothing, the copy is an AND over a target that was
// whitened under the visible pixels: white AND source gives the source, and target AND a white
// source pixel leaves the target.
struct TransferMode {
    ZelInk ink;
    RasterOp op;
    enum Hidden { kNothing, kAllWhite, kBorderWhite } hidden = kNothing;
};
constexpr TransferMode kTransferModes[] = {
    {ZelInk::kCopy, kSrcCopy},
    {ZelInk::kTransparent, kSrcAnd, TransferMode::kAllWhite},
    {ZelInk::kReverse, kSrcErase},
    {ZelInk::kGhost, kMergePaint},
    {ZelInk::kNotCopy, kNotSrcCopy},
    {ZelInk::kNotReverse, kNotSrcErase},
    {ZelInk::kMatte, kSrcAnd, TransferMode::kBorderWhite},
    {ZelInk::kBackgroundTransparent, kSrcAnd, TransferMode::kAllWhite},
};

DibView DibOver(const Surface& surface) {
    DibView dib;
    dib.width = surface.width();
    dib.height = surface.height();
    dib.topDown = true;
    dib.bitsPerPixel = surface.bitsPerPixel();
    dib.colors.assign(surface.colors().begin(), surface.colors().end());
    // The second address is where a row after the last would begin, so the range takes in all the
    // rows, whatever their stride.
    dib.bits = {surface.Row(0), surface.Row(surface.height())};
    return dib;
}

// Puts back what a copy changes of a canvas's state. Saving all of it would copy the clip for every small block.
class CopyState {
 public:
    CopyState(Canvas& canvas, const Region* clip)
        : state_(canvas.state),
          text_(state_.textColor),
          back_(state_.backColor),
          stretch_(state_.stretchMode),
          clips_(clip != nullptr) {
        if (!clips_) return;
        // The caller's region is copied, not changed. It counts from the viewport's origin, while
        // the canvas keeps its clip in device coordinates: with the origin at (30, 40), a clip
        // starting at (0, 0) must start at (30, 40).
        clip_ = std::exchange(state_.clip, *clip);
        state_.clip->Offset(state_.viewportOrigin.x, state_.viewportOrigin.y);
    }
    CopyState(const CopyState&) = delete;
    CopyState& operator=(const CopyState&) = delete;
    ~CopyState() {
        RestoreColors();
        state_.stretchMode = stretch_;
        // The flag is needed because an empty clip_ is also what a canvas without a clip leaves
        // behind.
        if (clips_) state_.clip = std::move(clip_);
    }
    // Also called in the middle of a copy, since WhitenUnder sets black and white for its mask and
    // the copy itself needs the canvas's own colours.
    void RestoreColors() {
        state_.textColor = text_;
        state_.backColor = back_;
    }

 private:
    Canvas::State& state_;
    const Color text_, back_;
    const StretchMode stretch_;
    const bool clips_;
    std::optional<Region> clip_;
};

// For a type other than kRgb, `red` holds an index into the piece's palette. Without a palette the
// colour stays as it is.
void SetGCColor(Color& color, const ZelMMColorSpec& spec) {
    if (spec.type == ZelMMColorSpec::kRgb) {
        color = Rgb(spec.red, spec.green, spec.blue);
    } else if (const Palette* const palette = GetPiecePalette()) {
        color = palette->ColorAt(spec.red);
    }
}

// Turns the target white where the source shows, so that a copy by AND leaves the rest as it is.
void WhitenUnder(Canvas& canvas, const Rect& to, const DibView& source, Rect from,
                 TransferMode::Hidden hidden) {
    // The rectangle may be mirrored or reach beyond the picture, so it is put in order and cut
    // before it measures a surface.
    const Rect part = Intersect(Ordered(from), {0, 0, source.width, source.height});
    if (part.empty()) return;
    std::optional<Surface> mask;
    // Which white touches the border depends on the whole picture, so this mask is made of all of
    // it and `from` needs no shift.
    if (hidden == TransferMode::kBorderWhite) mask = MakeTransparentMask(source, kWhite);
    if (!mask) {  // only the part that is copied need be looked at
        Surface pixels(part.width(), part.height(), 32);
        if (hidden == TransferMode::kAllWhite) Canvas(pixels).DrawDib(pixels.bounds(), source, part);
        mask = MakeTransparentMask2(DibOver(pixels), kWhite);
        // The mask now starts at the part's corner. `from` is shifted but not cut, so that scaling
        // and mirroring match the later copy: for 10 to 50 in a picture 40 wide, the mask is 30
        // wide and `from` becomes 0 to 40.
        from = from.Offset(-part.left, -part.top);
    }
    // A one-bit source is drawn with the text colour for 0 and the background colour for 1. The OR
    // thus whitens the target under the 1 bits, which mark visible pixels, and leaves it under the
    // 0 bits. The stretch mode keeps white pixels when the mask shrinks, so thin visible lines are
    // not lost.
    canvas.state.textColor = kBlack;
    canvas.state.backColor = kWhite;
    canvas.state.stretchMode = StretchMode::kWhiteOnBlack;
    canvas.StretchBlt(to, *mask, from, kSrcPaint);
}

class Context final : public ZelInterface<Context, IZelMMGC, ContextData> {
 public:
    using ZelInterface::ZelInterface;

    // Gives left, top, right and bottom, or four zeros without a canvas. With the origin at (30,
    // 40) and a size of 100 by 50, a bitmap gives 30, 40, 130, 90 and a window 0, 0, 100, 50.
    ZelError GetViewportRect(std::array<int32_t, 4>* out) override {
        *out = {};
        if (const Canvas* const canvas = data().descriptor.dc) {
            // A window's canvas lies on the screen, but its viewport counts from the window's own corner.
            const bool isWindow = data().descriptor.kind == ZelGCDescriptor::kWindow;
            const Point origin = isWindow ? Point() : canvas->state.viewportOrigin;
            const Size size = canvas->state.viewportSize;
            *out = {origin.x, origin.y, origin.x + size.width, origin.y + size.height};
        }
        return ZelError::kOk;
    }

    // A window's depth comes from its canvas, and is 0 with kOk when it has none. For the other
    // kinds it comes from `object`; a DIB multiplies planes by bits, so 1 plane of 24 bits gives
    // 24.
    ZelError GetDepth(int32_t* bits) override {
        const ZelGCDescriptor& held = data().descriptor;
        *bits = 0;
        if (held.kind == 0) return ZelError::kNoSurface;
        if (held.kind == ZelGCDescriptor::kWindow) {
            if (held.dc != nullptr) *bits = held.dc->surface().bitsPerPixel();
        } else if (held.object == nullptr) {
            return ZelError::kBadArgument;
        } else if (held.kind == ZelGCDescriptor::kDib) {
            const ZelBitmapHeader& header = *static_cast<const ZelBitmapHeader*>(held.object);
            *bits = static_cast<int32_t>(uint32_t{header.planes} * header.bitCount);
        } else {
            *bits = static_cast<const Surface*>(held.object)->bitsPerPixel();
        }
        return ZelError::kOk;
    }

    ZelError GetDescriptor(ZelGCDescriptor* out) override {
        *out = data().descriptor;
        return ZelError::kOk;
    }

    // A canvas set this way is not released by the context, and the context stays unlocked.
    ZelError SetDescriptor(const ZelGCDescriptor& descriptor) override {
        return data().isLocked ? kLocked : data().Init(descriptor, false, false);
    }

    ZelError CopyFrom(const ZelRect& destination, IZelMMGC* source, const ZelRect& sourceRect, ZelInk ink,
                      const ZelMMColorSpec* colors, ZelRegion* clip) override try {
        // `colors` points to two entries, the text colour and then the background colour.
        if (source == nullptr ||
            (colors != nullptr && std::max(colors[0].type, colors[1].type) > ZelMMColorSpec::kRgb))
            return ZelError::kBadArgument;
        ZelGCDescriptor held;
        (void)source->GetDescriptor(&held);
        const TransferMode* const mode = std::ranges::find(kTransferModes, ink, &TransferMode::ink);
        if (mode == std::end(kTransferModes)) return ZelError::kNotSupported;
        const bool isDib = held.kind == ZelGCDescriptor::kDib;
        const bool masks = mode->hidden != TransferMode::kNothing;
        // A DIB needs its pixels for the copy itself, a canvas only for making the mask. A window
        // has none to give, so an ink that hides white fails with kNoMemory there.
        const std::optional<DibView> pixels = isDib || masks ? PixelsOf(held) : std::nullopt;
        if (masks && !pixels) return ZelError::kNoMemory;
        Canvas* const canvas = data().descriptor.dc;
        // Having nothing to draw on or nothing to draw counts as success.
        if (canvas == nullptr || (isDib ? !pixels : held.dc == nullptr)) return ZelError::kOk;

        const Rect to = RectFromZel(destination), from = RectFromZel(sourceRect);
        CopyState saved(*canvas, clip);
        if (masks) {
            // The mask is addressed in pixels of the bitmap, so a canvas's rectangle is mapped to
            // device coordinates first. StretchBlt below maps `from` itself and takes it unmapped.
            WhitenUnder(*canvas, to, *pixels, isDib ? from : held.dc->ToDevice(from), mode->hidden);
            saved.RestoreColors();
        }
        if (colors != nullptr) {
            SetGCColor(canvas->state.textColor, colors[0]);
            SetGCColor(canvas->state.backColor, colors[1]);
        }
        const int depth = isDib ? pixels->bitsPerPixel : held.dc->surface().bitsPerPixel();
        // When a one-bit picture shrinks, its black pixels win over white ones, which keeps thin
        // lines; deeper pictures drop the surplus rows and columns.
        canvas->state.stretchMode = depth == 1 ? StretchMode::kBlackOnWhite : StretchMode::kColorOnColor;
        if (isDib) {
            canvas->DrawDib(to, *pixels, from, mode->op);
        } else {
            canvas->StretchBlt(to, *held.dc, from, mode->op);
        }
        // On leaving, also by an exception, `saved` puts the canvas's state back before the
        // handler below runs.
        return ZelError::kOk;
    } catch (const std::bad_alloc&) {  // a mask takes as much as the picture
        return ZelError::kNoMemory;
    }
};

// Init ignores the lock, so the host can still change a context that refuses SetDescriptor.
class ContextInit final : public ZelInterface<ContextInit, IZelMMGCInit, ContextData> {
 public:
    using ZelInterface::ZelInterface;
    ZelError Init(const ZelGCDescriptor& descriptor, uint8_t release, uint8_t locked) override {
        return data().Init(descriptor, release != 0, locked != 0);
    }
    ZelError SetOwnedBitmap(void* bitmap) override {
        if (bitmap != data().ownedBitmap.get()) data().ownedBitmap.reset(static_cast<Surface*>(bitmap));
        return ZelError::kOk;
    }
};

ZelGCDescriptor DescriptorOf(Canvas* canvas, WindowId window) {
    return {.kind = window != kNoWindow ? ZelGCDescriptor::kWindow : ZelGCDescriptor::kBitmap,
            .dc = canvas,
            .window = window};
}

// The canvas and bitmap come by value, so they are freed here if no context can be made. After
// that the context owns both.
ZelError CreateOwningContext(IZelHostCallback& host, Canvas canvas, WindowId window,
                             std::unique_ptr<Surface> bitmap, IZelMMGC** out) {
    *out = nullptr;
    ZelRef<IZelMMGCInit> init;
    const ZelError error = host.CreateInstance(kZelGraphicsContext, IZelMMGCInit::kId, init.OutAny());
    if (error != ZelError::kOk) return error;
    ZelGCDescriptor descriptor = DescriptorOf(new Canvas(std::move(canvas)), window);
    // Must come before release() below, which empties `bitmap`.
    descriptor.object = bitmap.get();
    (void)init->Init(descriptor, true, true);
    (void)init->SetOwnedBitmap(bitmap.release());
    return init->QueryInterface(IZelMMGC::kId, reinterpret_cast<void**>(out));
}

}  // namespace

LentContext::LentContext(Canvas& canvas, WindowId window) {
    (void)CreateGraphicsContext(canvas, window, context_.Out());
}

LentContext::~LentContext() {
    if (!context_) return;
    // SetDescriptor would refuse, as the context is locked. The empty descriptor takes away the
    // pointer to the caller's canvas, and the context stays locked.
    if (const auto init = ZelQuery<IZelMMGCInit>(*context_))
        (void)init->Init(DescriptorOf(nullptr, kNoWindow), false, true);
}

ZelError CreateGraphicsContext(Canvas& canvas, WindowId window, IZelMMGC** out) {
    ZelRef<IZelMMGCInit> init;
    const ZelError error = ZelCreateAndQuery(kZelGraphicsContext, IZelMMGC::kId,
                                             reinterpret_cast<void**>(out), IZelMMGCInit::kId, init.OutAny());
    return error != ZelError::kOk ? error : init->Init(DescriptorOf(&canvas, window), false, true);
}

ZelError CreateWindowContext(IZelHostCallback& host, Canvas canvas, WindowId window, IZelMMGC** out) {
    return CreateOwningContext(host, std::move(canvas), window, nullptr, out);
}

ZelError CreateBitmapContext(IZelHostCallback& host, Surface bitmap, IZelMMGC** out) {
    // The bitmap moves to the heap before the canvas is made on it. Moving `owned` later leaves
    // the surface at its address, so the canvas stays valid.
    auto owned = std::make_unique<Surface>(std::move(bitmap));
    Canvas canvas(*owned);
    return CreateOwningContext(host, std::move(canvas), kNoWindow, std::move(owned), out);
}

std::optional<DibView> PixelsOf(const ZelGCDescriptor& descriptor) {
    if (descriptor.kind == ZelGCDescriptor::kBitmap && descriptor.dc != nullptr)
        return DibOver(descriptor.dc->surface());
    if (descriptor.kind != ZelGCDescriptor::kDib || descriptor.object == nullptr ||
        descriptor.bits == nullptr)
        return {};
    const auto* const info = static_cast<const uint8_t*>(descriptor.object);
    DibHeader header = *ReadDibHeader({info, kDibHeaderSize});
    if (header.compression == 0) header.imageSize = 0;  // plain rows have the size that their measures give
    // The colour table follows the header directly: with a 40-byte header and 256 colours of 4
    // bytes, 1064 bytes are read from `info`.
    return ParseDib({info, kDibHeaderSize + static_cast<size_t>(DibColorTableSize(header))},
                    {static_cast<const uint8_t*>(descriptor.bits), DibImageSize(header)});
}

ZelClass GraphicsContextClass() {
    return ZelMakeClass<ContextData, Context, ContextInit>(kZelGraphicsContext, 1);
}

}  // namespace player
