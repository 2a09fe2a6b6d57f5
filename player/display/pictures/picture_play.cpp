/*
 * Draws pictures record by record onto canvases, bitmaps, metafiles and silhouettes, and loads
 * ahead what drawing them will need. A Painter shifts the canvas for one run and asks the
 * request's hook about shapes and bitmaps before drawing them; texts, media and other items go to
 * handlers registered by opcode. The cached path walks the stream through CachedRun, which numbers
 * the bitmaps and makes missing cache entries, while the plain path draws from the records.
 * Preloading uses the same walk with a budget, so its entries are found again when the picture is
 * drawn.
 */
#include "player/display/pictures/picture_play.h"

#include <array>

#include "platform/drawing/metafile_recorder.h"
#include "platform/drawing/screen_colors.h"
#include "player/display/pictures/picture_bitmap.h"
#include "player/store/records/record_store.h"

namespace player {

using namespace platform;

namespace {

// Shared by all pictures and indexed from kPigText. HandlersOf does not check its argument, so the
// opcode must lie between kPigText and kPigMedia.
std::array<PictureItemHandlers, kPigMedia - kPigText + 1> itemHandlers;

PictureItemHandlers& HandlersOf(uint16_t opcode) {
    return itemHandlers[static_cast<size_t>(opcode - kPigText)];
}

// A canvas in a picture's coordinates, for the length of one run.
class Painter {
 public:
    Painter(Canvas& canvas, Point offset, const PictPlayRequest& request)
        : canvas_(canvas), request_(request), origin_(canvas.state.windowOrigin) {
        // Moving the origin back moves the drawing forward. From an origin of 0 and an offset of
        // (30, 5), the point (10, 10) lands at (40, 15). The destructor puts the old origin back,
        // also when a run ends early.
        canvas.state.windowOrigin = origin_ - offset;
    }
    Painter(const Painter&) = delete;
    Painter& operator=(const Painter&) = delete;
    ~Painter() { canvas_.state.windowOrigin = origin_; }

    // Any record but a bitmap.
    PigResult Draw(const PigRecord& record, const PigState& state, uint16_t slot) {
        if (record.isShape()) DrawShape(record, state.style, state.closesPolygons);
        // Items are passed on without asking the hook. A request without drawItem leaves them out,
        // which is no error.
        if (!record.isItem() || !request_.drawItem) return PigResult::kOk;
        return request_.drawItem(canvas_, ReadPictureItem(record, state, slot));
    }

    void DrawShape(const PigRecord& record, const DrawStyle& style, bool closesPolygons);

    // The bitmap is taken by value because Load changes it. The plan function chooses between
    // normal drawing and a silhouette.
    PigResult DrawBitmap(PictureBitmap bitmap, const PigState& state, decltype(&PlanBitmap) plan) {
        if (!bitmap.Load()) return PigResult::kBitmapMissing;
        if (bitmap.source.empty()) return PigResult::kOk;
        PigResult result = PigResult::kOk;
        ThroughHook(bitmap.destination, bitmap.scalesEvenly(), [&] {
            // Planned only once the hook and the clip let it through, so a bitmap that is not
            // shown costs no parsing and reports no damage.
            const std::optional<BitmapPasses> passes = plan(bitmap, state);
            if (passes) DrawBitmapPasses(canvas_, *passes);
            if (!passes) result = PigResult::kCannotDraw;
        });
        return result;
    }

    void DrawCached(const CachedBitmap& bitmap) {
        ThroughHook(bitmap.destination, bitmap.cutsToHook, [&] { DrawCachedBitmap(canvas_, bitmap); });
    }

 private:
    // Bitmaps are cut by the clip, never by their source rectangle: a part then has the pixels of the whole.
    template <class Draw>
    void ThroughHook(const Rect& destination, bool cuts, Draw draw) {
        Rect shown = destination;
        if (destination.empty() || (request_.hook && !request_.hook(shown)) ||
            !canvas_.IsVisible(destination))
            return;
        // The hook may have made the rectangle smaller, but only a bitmap whose rows scale evenly
        // is cut to it. One stretched from 40 rows to 100 is drawn whole, limited by the canvas's
        // own clip.
        if (!cuts || shown == destination) return draw();
        canvas_.Save();
        canvas_.IntersectClip(shown);
        draw();
        canvas_.Restore();
    }

    Canvas& canvas_;
    const PictPlayRequest& request_;
    Point origin_;
};

void Painter::DrawShape(const PigRecord& record, const DrawStyle& style, bool closesPolygons) {
    const Rect rect = record.rect();
    const Point start = rect.origin();
    const Point end(rect.right, rect.bottom);
    Rect reach = rect;
    // The corners of a line are its ends, so its rectangle leaves out the thickness of the pen and
    // the arrow heads. The hook has to see both, or a line could be skipped while part of it
    // shows.
    if (record.opcode == kPigLine)
        reach = LineObjectBounds(start, end, style.penHeight, style.lineEnds != kNoArrows);
    // A shape is drawn whole or not at all: what the hook does to the rectangle is not used.
    if (request_.hook && !request_.hook(reach)) return;
    const Color background = request_.background;
    switch (record.opcode) {
        case kPigRect: return DrawRectangleObject(canvas_, style, rect, background);
        case kPigLine: return DrawLineObject(canvas_, style, start, end, background);
        case kPigEllipse: return DrawEllipseObject(canvas_, style, rect, background);
        case kPigRoundRect:
            return DrawRoundRectObject(canvas_, style, rect, {record.ShortAt(10), record.ShortAt(12)},
                                       background);
        case kPigPie:
            return DrawPieObject(canvas_, style, rect, record.PointAt(10), record.PointAt(14), background);
        case kPigArc:
            return DrawArcObject(canvas_, style, rect, record.PointAt(10), record.PointAt(14), background);
        default: {
            std::vector<Point> points = record.points();
            // Closed only when the ends differ, so that a polygon stored closed gets no doubled
            // point.
            if (closesPolygons && !points.empty() && points.front() != points.back())
                points.push_back(points.front());
            DrawPolygonObject(canvas_, style, points, background);
        }
    }
}

Point OffsetOf(const Rect& frame, const std::optional<Point>& landing) {
    // A frame at (20, 30) that should land at (100, 50) gives (80, 20). Without a landing the
    // offset is 0 and the picture stays at its own coordinates.
    return landing.value_or(frame.origin()) - frame.origin();
}

PictPlayRequest ForStrip(PictPlayRequest request, const Rect& destination, const Rect& clip) {
    // The clip's corner becomes the canvas's origin: a destination at (100, 40) with a clip at
    // (120, 40) lands at (-20, 0), and the first 20 columns fall off the canvas.
    request.landing = destination.origin() - clip.origin();
    if (!request.hook) {
        // Added only when the caller has no hook. It compares rectangles as they stand in the
        // records, before the shift, so the clip has to be in the picture's coordinates.
        request.hook = [clip](Rect& rect) {
            rect = Intersect(rect, clip);
            return !rect.empty();
        };
    }
    return request;
}

// One run of a picture's record with the bitmap cache, to draw it or to load it ahead.
class CachedRun {
 public:
    // Without a budget everything may be loaded.
    CachedRun(RecordId picture, bool makeBitmaps, int32_t* budget = nullptr)
        : picture_(picture), makeBitmaps_(makeBitmaps && BitmapCacheReady()), budget_(budget) {}

    bool Charge(uint64_t bytes) {
        if (budget_ == nullptr) return true;
        // Compared by value across signs. A budget below 0 thus refuses even a charge of 0, and
        // the cast below cannot overflow because the charge is no larger than the budget.
        if (std::cmp_greater(bytes, *budget_)) return false;
        *budget_ -= static_cast<int32_t>(bytes);
        return true;
    }

    // The handler gets each record that shows something, a bitmap with its entry in the cache when it has one.
    template <class Handler>
    PigResult Run(std::span<const uint8_t> stream, Handler handler) {
        frame_ = GetPictFrame(stream);
        int shown = 0;
        const PigResult result = PigRun(stream, [&](const PigRecord& record, const PigState& state) {
            if (!record.isBitmap() && !record.isShape() && !record.isItem()) return PigResult::kOk;
            ++shown;
            std::shared_ptr<const CachedBitmap> cached;
            // The number goes up for each bitmap, cached or not, so an entry keeps its number
            // between preloading and drawing. Being raised first, it does not take the number of
            // the whole picture.
            if (record.isBitmap()) cached = LookupBitmapCache(picture_, ++variant_);
            if (record.isBitmap() && !cached && makeBitmaps_) {
                if (PigResult made = MakeBitmap(record, state); made != PigResult::kOk) return made;
                // May still find nothing, as MakeBitmap also returns kOk for a bitmap that it
                // leaves uncached. The handler then gets a null pointer and must manage without an
                // entry.
                cached = LookupBitmapCache(picture_, variant_);
            }
            return handler(record, state, cached.get());
        });
        if (result == PigResult::kOk && makeBitmaps_ && shown == 1) ForgetCachedPicture(picture_);
        return result;
    }

 private:
    // A bitmap that cannot be cached is no error here: it is drawn plainly, which tells what is wrong with it.
    PigResult MakeBitmap(const PigRecord& record, const PigState& state) {
        RecordId bitmapRecord = 0;
        {
            PictureBitmap bitmap(record, SlotOf(picture_));
            bitmapRecord = bitmap.recordId;
            const uint32_t recordSize = bitmapRecord != 0 ? GetRecordSize(bitmapRecord) : 0;
            // Checked before loading, so a record that is too large is not read at all. An inline
            // bitmap has no record of its own and counts as 0.
            if (!Affords(recordSize)) return PigResult::kOverBudget;
            if (!bitmap.Load()) return PigResult::kBitmapMissing;
            const std::optional<BitmapPasses> passes = PlanBitmap(bitmap, state);
            // FitsABitmap has to come before the multiplication below: its limit keeps the product
            // within an int. HasPixels refuses a source beside the bitmap, for which nothing would
            // be painted on the new surfaces.
            if (!passes || !FitsABitmap(bitmap.destination) || !HasPixels(*passes)) return PigResult::kOk;
            const auto pixels =
                static_cast<uint64_t>(bitmap.destination.width() * bitmap.destination.height());
            const auto bytesPerPixel = static_cast<uint64_t>(ScreenDepth() / 8);
            // At 32 bits, 200 by 100 pixels take 80000 bytes, and a mask of 1 bit a pixel adds
            // 2500.
            const uint64_t estimate = bytesPerPixel * pixels + (passes->mask ? pixels / 8 : 0);
            // The record is in memory only while the bitmap is made.
            if (!Affords(recordSize + estimate)) return PigResult::kOverBudget;
            // Only the pixels are charged, since they stay; the record had to fit beside them just
            // for the moment.
            Charge(estimate);
            CachedBitmap cached = RenderBitmapPasses(*passes);
            cached.cutsToHook = bitmap.scalesEvenly();
            cached.frame = frame_;
            AddToBitmapCache(picture_, variant_, std::move(cached));
        }
        if (bitmapRecord != 0) DiscardRecord(bitmapRecord);
        return PigResult::kOk;
    }

    bool Affords(uint64_t bytes) const { return budget_ == nullptr || std::cmp_less_equal(bytes, *budget_); }

    static bool HasPixels(const BitmapPasses& passes) {
        // A plan for erasing has a mask and no image.
        const DibView& dib = passes.image ? *passes.image : *passes.mask;
        return !Intersect(passes.source, Rect(0, 0, dib.width, dib.height)).empty();
    }

    RecordId picture_;
    bool makeBitmaps_;
    int32_t* budget_;
    Rect frame_;
    int variant_ = kWholePicture;
};

std::optional<Surface> DrawOnWhite(const Picture& picture, const Rect& area, PictureOwner owner) {
    if (!FitsABitmap(area)) return {};
    Surface surface = Surface::ForScreen(area.width(), area.height());
    Canvas canvas(surface);
    canvas.FillRect(surface.bounds(), kWhite);
    // Makes the area's corner the origin of the surface. With a frame at (20, 30) and an area from
    // (0, 0), the frame lands at (20, 30) again.
    const Point landing = GetPictFrame(picture.stream).origin() - area.origin();
    // Any error gives up the surface, even when part of the picture is already on it.
    if (PlayPictStandard(canvas, picture, landing, owner) != PigResult::kOk) return {};
    return surface;
}

}  // namespace

PigResult PigDrawPicture(Canvas& canvas, const Picture& picture, const PictPlayRequest& request) {
    // Without a landing the frame's corner goes to that of the bounds. RunPictContext differs
    // here: it then leaves the picture where its coordinates put it.
    const Point landing = request.landing.value_or(GetPictBounds(picture.stream).origin());
    Painter painter(canvas, OffsetOf(GetPictFrame(picture.stream), landing), request);
    return PigRun(picture.stream, [&](const PigRecord& record, const PigState& state) {
        return record.isBitmap() ? painter.DrawBitmap({record, picture.slot}, state, PlanBitmap)
                                 : painter.Draw(record, state, picture.slot);
    });
}

PigResult RunPictContext(Canvas& canvas, RecordId picture, const PictPlayRequest& request, bool makeBitmaps) {
    // An entry for the whole picture carries its own frame, so the picture's record need not be
    // loaded.
    if (std::shared_ptr<const CachedBitmap> whole = LookupBitmapCache(picture, kWholePicture)) {
        Painter(canvas, OffsetOf(whole->frame, request.landing), request).DrawCached(*whole);
        return PigResult::kOk;
    }
    const RecordPtr stored = LoadRecord(picture);
    if (!stored) return PigResult::kCannotOpen;
    Painter painter(canvas, OffsetOf(GetPictFrame(stored->bytes), request.landing), request);
    auto draw = [&](const PigRecord& record, const PigState& state, const CachedBitmap* cached) {
        if (!record.isBitmap()) return painter.Draw(record, state, SlotOf(picture));
        // An uncached bitmap is drawn from its record, and whatever is wrong with it comes back as
        // the result.
        if (cached == nullptr) return painter.DrawBitmap({record, SlotOf(picture)}, state, PlanBitmap);
        painter.DrawCached(*cached);
        return PigResult::kOk;
    };
    return CachedRun(picture, makeBitmaps).Run(stored->bytes, draw);
}

PigResult PlayPictInRect(Canvas& canvas, const Picture& picture, const Rect& destination, const Rect& clip,
                         PictPlayRequest request) {
    return PigDrawPicture(canvas, picture, ForStrip(std::move(request), destination, clip));
}

PigResult PlayPictClipped(Canvas& canvas, RecordId picture, const Rect& destination, const Rect& clip,
                          PictPlayRequest request, bool makeBitmaps) {
    return RunPictContext(canvas, picture, ForStrip(std::move(request), destination, clip), makeBitmaps);
}

PigResult PlayPictAtOffset(Canvas& canvas, const Picture& picture, Point offset, NodeId icon) {
    // Left empty on purpose of this run: no hook, so nothing is skipped. It must outlive the
    // painter, which keeps a reference to it.
    const PictPlayRequest request;
    Painter painter(canvas, offset, request);
    return PigRun(picture.stream, [&](const PigRecord& record, const PigState& state) {
        if (record.isBitmap()) return painter.DrawBitmap({record, picture.slot}, state, PlanSilhouette);
        const DrawStyle& own = state.style;
        // Keeps only the measures of the pen and the line ends. The shape's colours have no say,
        // since the silhouette inverts what lies below.
        DrawStyle solid = {.mode = InkMode::kInverse,
                           .lineEnds = own.lineEnds,
                           .penWidth = own.penWidth,
                           .penHeight = own.penHeight};
        if (record.isShape()) painter.DrawShape(record, solid, state.closesPolygons);
        if (!record.isItem()) return PigResult::kOk;
        // Media in these two modes draw their own outline through their handler, with the mode
        // replaced in a local copy of the item. Other items become a rectangle.
        if (record.opcode == kPigMedia && own.mode <= InkMode::kTransparent) {
            PictureItem item = ReadPictureItem(record, state, picture.slot);
            item.style.mode = own.mode == InkMode::kMatted ? kMattedSilhouette : kTransparentSilhouette;
            return StandardItemDrawer({icon})(canvas, item);
        }
        // A text gets its outline even when its pen is off; another item keeps its own setting.
        solid.penOn = record.opcode == kPigText || own.penOn;
        DrawRectangleObject(canvas, solid, record.rect(), kWhite);
        return PigResult::kOk;
    });
}

PigResult PreloadPicture(RecordId picture, NodeId icon, int32_t& budget, bool makeBitmaps) {
    CachedRun run(picture, makeBitmaps, &budget);
    if (std::shared_ptr<const CachedBitmap> whole = LookupBitmapCache(picture, kWholePicture)) {
        // Already in memory, so its bytes are deducted without a check. The budget may drop below
        // 0, from 1000 to -4000 for 5000 bytes, and later charges then fail. The 64-bit sum is
        // held at INT32_MIN.
        budget =
            static_cast<int32_t>(std::max<int64_t>(budget - static_cast<int64_t>(whole->bytes()), INT32_MIN));
        return PigResult::kOk;
    }
    if (!run.Charge(GetRecordSize(picture))) return PigResult::kOverBudget;
    const RecordPtr stored = LoadRecord(picture);
    if (!stored) return PigResult::kCannotOpen;
    return run.Run(stored->bytes,
                   [&](const PigRecord& record, const PigState& state, const CachedBitmap* cached) {
                       if (record.isItem()) {
                           auto preload = HandlersOf(record.opcode).preload;
                           // The handler spends from the same budget that the run charges, so what
                           // it uses is missing for the records after it.
                           if (preload)
                               return preload(ReadPictureItem(record, state, SlotOf(picture)), icon, budget);
                       } else if (record.opcode == kPigDibRef && cached == nullptr) {
                           PictureBitmap bitmap(record, SlotOf(picture));
                           if (!run.Charge(GetRecordSize(bitmap.recordId))) return PigResult::kOverBudget;
                           if (!bitmap.Load()) return PigResult::kBitmapMissing;
                       }
                       return PigResult::kOk;
                   });
}

PigResult UnloadPictureMedia(RecordId picture, NodeId icon) {
    const RecordPtr stored = LoadRecord(picture);
    if (!stored) return PigResult::kCannotOpen;
    // The items are found by walking the stream again, so the picture's record is loaded even for
    // unloading.
    return ForEachPictureItem({stored->bytes, SlotOf(picture)}, [&](const PictureItem& item) {
        auto unload = HandlersOf(item.opcode).unload;
        return unload ? unload(item, icon) : PigResult::kOk;
    });
}

// Replaces the whole set for the opcode, so a function left empty in it is no longer called.
void SetPictureItemHandlers(PigOpcode opcode, PictureItemHandlers handlers) { HandlersOf(opcode) = handlers; }

PictureItemDrawer StandardItemDrawer(PictureOwner owner) {
    if (owner.icon == 0) owner.embedMode = PictureOwner::kEmbedModeWithoutIcon;
    // The owner is copied into the function, which may outlive this call. Handlers are looked up
    // at each draw, so a set registered later still takes effect.
    return [owner](Canvas& canvas, const PictureItem& item) {
        auto draw = HandlersOf(item.opcode).draw;
        if (draw == nullptr) return PigResult::kOk;
        const int level = canvas.Save();
        const PigResult result = draw(canvas, item, owner);
        // Goes back to the saved level, so changes that a handler makes to the canvas do not reach
        // the next record.
        canvas.Restore(level);
        return result;
    };
}

PigResult PlayPictStandard(Canvas& canvas, const Picture& picture, std::optional<Point> landing,
                           PictureOwner owner, Color background) {
    return PigDrawPicture(canvas, picture, {landing, background, {}, StandardItemDrawer(owner)});
}

bool FitsABitmap(const Rect& rect) {
    constexpr int64_t kMostPixels = int64_t{4096} * 4096;
    // Multiplied in 64 bits, so large sides cannot overflow before the comparison. A size of 5000
    // by 4000 is refused: 20000000 pixels against a limit of 16777216.
    return !rect.empty() && std::max(rect.width(), rect.height()) <= Surface::kLargestSide &&
           int64_t{rect.width()} * rect.height() <= kMostPixels;
}

std::optional<Surface> PictToBitmap(const Picture& picture, PictureOwner owner) {
    return DrawOnWhite(picture, GetPictFrame(picture.stream), owner);
}

Bytes PictToDib(const Picture& picture, PictureOwner owner) {
    const std::optional<Surface> bitmap = PictToBitmap(picture, owner);
    // A surface of 32 bits is written with 24; smaller depths are kept. Failure gives no bytes.
    return bitmap ? MakeDib(*bitmap, std::min(bitmap->bitsPerPixel(), 24)) : Bytes();
}

std::optional<Metafile> PictToMetafile(const Picture& picture, PictureOwner owner) {
    const Rect frame = GetPictFrame(picture.stream);
    if (!FitsABitmap(frame)) return {};
    MetafileRecorder recorder({frame.width(), frame.height()});
    PictPlayRequest request;
    // Puts the frame's corner at the origin, matching the recorder, which was given only the
    // frame's size.
    request.landing = Point();
    request.drawItem = [standard = StandardItemDrawer(owner)](Canvas& canvas, const PictureItem& item) {
        // Texts are left out of the metafile and count as drawn.
        return item.opcode == kPigText ? PigResult::kOk : standard(canvas, item);
    };
    if (PigDrawPicture(recorder.canvas(), picture, request) != PigResult::kOk) return {};
    return recorder.Finish();
}

PigResult PictToMemoryDC(Canvas& canvas, const Picture& picture, const Rect& destination,
                         const Rect& source) {
    const Rect frame = GetPictFrame(picture.stream);
    // Drawn from (0, 0) and not from the frame's corner, so that the source rectangle can be given
    // in the picture's coordinates. A frame from (20, 30) to (120, 80) needs 120 by 80 pixels, and
    // what lies left of or above 0 is cut off.
    const std::optional<Surface> bitmap = DrawOnWhite(picture, {0, 0, frame.right, frame.bottom}, {});
    if (!bitmap) return PigResult::kCannotDraw;
    canvas.StretchBlt(destination, *bitmap, source);
    return PigResult::kOk;
}

}  // namespace player
