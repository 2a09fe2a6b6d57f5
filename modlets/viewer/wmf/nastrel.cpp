// The viewer of metafiles. A picture is played straight on the destination; inks that combine pixels get a
// rendering of it on white, which is made once. A file may begin with the "placeable" header, little-endian:
//
//   u32 key, u16 reserved, i16 left, top, right, bottom, u16 units in an inch, u32 reserved, u16 checksum
#include <cmath>

#include "modlets/framework/little_endian.h"
#include "modlets/viewer/framework/viewer_parts.h"
#include "platform/drawing/metafile.h"
#include "zel/services.h"

constexpr ViewerFile kViewerFile = {.common = "F7EE6901-5281-11D0-8420-00AA00B4DAA4",
                                    .asset = "BBDB347C-47B7-11D0-9245-00050218A953",
                                    .viewer = "CC44F3A2-47B7-11D0-9245-00050218A953",
                                    .actor = "C36AB6F4-47B7-11D0-9245-00050218A953",
                                    .name = "Nastreler",
                                    .shows = {"WMF", "kZelCfFormat_MetafilePict", "WMF ", "*.wmf"}};

namespace {

using namespace platform;

constexpr uint32_t kPlaceableKey = 0x9AC6CDD7;
constexpr int32_t kPlaceableSize = 22;
// In the order top, left, bottom, right: 640 wide and 480 high.
constexpr ZelRect kUsualFrame = {0, 0, 480, 640};
constexpr int kPixelsInAnInch = 96;
constexpr int64_t kLargestRendering = int64_t{1} << 26;  // pixels

ZelRect PlaceableBox(const uint8_t* header) {
    const int unitsInAnInch = Little16(header + 14);
    // Guards the division below; such a header counts as having no box.
    if (unitsInAnInch == 0) return kUsualFrame;
    const auto pixels = [&](int at) {
        // Goes through whole thousandths of an inch: 2880 at 1440 units in an inch is 2000, which
        // is 192 pixels. The cast to 16 bits with a sign keeps coordinates left of or above the
        // origin negative.
        const int thousandths = static_cast<int16_t>(Little16(header + at)) * 1000 / unitsInAnInch;
        return static_cast<int32_t>(std::lround(thousandths * (kPixelsInAnInch / 1000.0)));
    };
    return {.top = pixels(8), .left = pixels(6), .bottom = pixels(12), .right = pixels(10)};
}

constexpr ZelRect InOrder(const ZelRect& box) {
    return {std::min(box.top, box.bottom), std::min(box.left, box.right), std::max(box.top, box.bottom),
            std::max(box.left, box.right)};
}

bool NeedsRendering(ZelInk ink) {
    using enum ZelInk;
    constexpr ZelInk kInks[] = {kTransparent,           kReverse, kGhost,       kMatte,
                                kBackgroundTransparent, kInverse, kInvertMatte, kInvertTransparent};
    return std::ranges::find(kInks, ink) != std::end(kInks);
}

// The context is given pointers to `canvas` and `surface`, so a Rendering is built in place and
// must not be moved afterwards. Members go in reverse order, which releases the context before the
// two things it points to.
struct Rendering {
    Rendering(int width, int height) : surface(width, height, 32), canvas(surface) {}
    ZelRect bounds() const { return {0, 0, surface.height(), surface.width()}; }

    Surface surface;
    Canvas canvas;
    ZelRef<IZelMMGC> context;
    InkMask mask;
};

// What the viewer loads and the drawing reads. `rendering` is made from `metafile` and `frame`
// when an ink first asks for it, and Forget drops it along with the metafile.
struct MetafileData : ViewerData<ZelError::kNoClass> {
    void Forget() {
        metafile.reset();
        rendering.reset();
    }
    ZelError Load(IZelStream& stream) {
        // Without data this is no error, but `metafile` stays empty, and Draw and HitTest then
        // answer kNotReady.
        if (size <= 0) return ZelError::kOk;
        uint8_t header[kPlaceableSize];
        ZelError error = stream.Read(header, kPlaceableSize, nullptr);
        if (error != ZelError::kOk) return error;
        const bool isPlaceable = Little32(header) == kPlaceableKey;
        box = isPlaceable ? PlaceableBox(header) : kUsualFrame;
        frame = InOrder(box);
        // Without the key, the 22 bytes just read are the metafile's own beginning and have to be
        // read again. With it, the stream already stands behind the header, and a size of 1022
        // leaves 1000 bytes.
        if (!isPlaceable) error = stream.SetPosition(0);
        const int32_t length = std::max(size - (isPlaceable ? kPlaceableSize : 0), 0);
        std::vector<uint8_t> bytes(static_cast<size_t>(length));
        if (error == ZelError::kOk) error = stream.Read(bytes.data(), length, nullptr);
        // Running out of data is let through here, unlike in the read of the header: FromBytes
        // decides whether what arrived makes a metafile.
        if (error != ZelError::kOk && error != ZelError::kEndOfData) return error;
        metafile = Metafile::FromBytes(std::move(bytes));
        return metafile ? ZelError::kOk : ZelError::kNotReady;
    }

    int32_t size = 0;
    ZelRect box;    // in pixels; it need not begin at 0, 0, and may be upside down
    ZelRect frame;  // the same in order
    std::optional<Metafile> metafile;
    std::optional<Rendering> rendering;
};

class MetafileViewer final : public StreamViewer<MetafileViewer, MetafileData> {
 public:
    using StreamViewer::StreamViewer;
    ZelError Purge() override {
        data().Forget();
        return ZelError::kOk;
    }
};

class MetafileDrawing final : public ZelInterface<MetafileDrawing, IZelImageViewer, MetafileData> {
 public:
    using ZelInterface::ZelInterface;

    void GetRect(ZelRect* out) override { *out = data().frame; }
    int32_t GetDepth() override { return 0; }

    ZelError Draw(IZelMMGC* context, const ZelRect& source, const ZelRect& destination, ZelInk ink,
                  const ZelMMColorSpec* foreground, const ZelMMColorSpec* background) override {
        Canvas* const canvas = CanvasOf(context);
        if (!data().metafile || canvas == nullptr) return ZelError::kNotReady;
        if (!NeedsRendering(ink)) {
            // Places the whole frame so that `source` falls on `destination`, and lets the clip
            // cut off the rest. If the source is the left 320 of 640 pixels and the destination is
            // 100 wide, the frame is laid out 200 wide.
            Play(*canvas, MappedRect(data().frame, source, destination), MachineRect(destination));
            return ZelError::kOk;
        }
        const ZelError error = Render(ink);
        if (error != ZelError::kOk) return error;
        const Rendering& rendering = *data().rendering;
        // `source` is in the frame's coordinates, while the rendering begins at 0, 0: with a frame
        // whose left is -50, a source left of 0 becomes 50.
        return images().DrawGC(rendering.context.get(), context, rendering.mask.context(),
                               MappedRect(source, data().frame, rendering.bounds()), destination, ink,
                               foreground, background);
    }

    ZelError HitTest(const ZelRect& rect, ZelInk ink, int32_t* hit) override {
        *hit = 0;
        if (!data().metafile) return ZelError::kNotReady;
        // For these inks the frame counts as a solid rectangle, whether or not the picture draws
        // anything at that spot.
        if (!NeedsRendering(ink)) {
            *hit = Overlap(data().frame, rect);
            return ZelError::kOk;
        }
        const ZelError error = Render(ink);
        if (error != ZelError::kOk) return error;
        const Rendering& rendering = *data().rendering;
        const ZelRect part = MappedRect(rect, data().frame, rendering.bounds());
        return rendering.mask.HitTest(images(), rendering.bounds(), part, hit,
                                      [&] { return images().HitTestGC(rendering.context.get(), part, hit); });
    }

 private:
    IZelImageServices& images() const { return *data().services.images; }

    // The frame comes to lie on `place`, which is given like the clip in the canvas's own coordinates.
    void Play(Canvas& canvas, const ZelRect& place, const Rect& clip) const {
        const ZelRect& box = data().box;
        // An empty box would make a window without extent, which leaves no scale to map by.
        if (Width(box) == 0 || Height(box) == 0) return;
        // Taken before the state is changed, because ToDevice and the clip go by the canvas's
        // present mapping, which the window and viewport set below replace.
        const Rect device = canvas.ToDevice(MachineRect(place));
        canvas.Save();
        canvas.IntersectClip(clip);
        canvas.state.windowOrigin = {box.left, box.top};
        // Uses `box` and not `frame`, since a negative extent is what turns an upside-down picture
        // the right way. With top 480 and bottom 0 the height is -480: y 480 lands on the upper
        // edge of the viewport and y 0 on the lower.
        canvas.state.windowSize = {box.right - box.left, box.bottom - box.top};
        canvas.state.viewportOrigin = device.origin();
        canvas.state.viewportSize = {device.width(), device.height()};
        if (device.width() != 0 && device.height() != 0) data().metafile->Play(canvas);
        canvas.Restore();
    }

    // Brings the rendering and its mask up to date.
    ZelError Render(ZelInk ink) {
        std::optional<Rendering>& rendering = data().rendering;
        if (!rendering) {
            // Taken as 64 bits so that the product below cannot overflow. The limit of 67108864
            // pixels still admits 8192 x 8192.
            const int64_t width = Width(data().frame), height = Height(data().frame);
            if (std::min(width, height) < 1 || std::max(width, height) > Surface::kLargestSide ||
                width * height > kLargestRendering)
                return ZelError::kNoMemory;
            const auto utilities = ZelQuery<IZelHostUtilities>(host());
            if (!utilities) return ZelError::kNotReady;
            rendering.emplace(static_cast<int>(width), static_cast<int>(height));
            const ZelError error = utilities->NewGraphicsContext(
                {ZelGCDescriptor::kBitmap, &rendering->canvas, &rendering->surface},
                rendering->context.Out());
            if (error != ZelError::kOk) {
                // A rendering left here without a context would pass for a finished one at the
                // next call; dropping it makes that call try again.
                rendering.reset();
                return error;
            }
            // The white has to be laid down first, as the metafile may leave parts of the surface
            // untouched.
            rendering->canvas.FillRect(rendering->surface.bounds(), kWhite);
            Play(rendering->canvas, rendering->bounds(), rendering->surface.bounds());
        }
        // Runs at each call, since the rendering serves all of these inks while the mask is asked
        // for with the present one.
        return rendering->mask.Update(ink, [&](IZelMMGC** mask) {
            return images().GetMaskGCFromGC(rendering->context.get(), mask, ink);
        });
    }
};

}  // namespace

MODLET_FILE(ViewerCommonClass(), ViewerAssetClass(),
            ZelMakeClass<MetafileData, MetafileViewer, MetafileDrawing>(kViewerFile.viewer, 1),
            ViewerActorClass())
