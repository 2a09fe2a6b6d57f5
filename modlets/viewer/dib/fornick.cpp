// The viewer of bitmap files. It keeps the bits as they are stored and has the image services draw them.
#include "modlets/viewer/dib/bitmap_file.h"
#include "modlets/viewer/framework/viewer_parts.h"

// The shared header declares this constant extern, which gives it external linkage although it is
// constexpr; the shared asset, actor and common classes link to it by that name.
constexpr ViewerFile kViewerFile = {.common = "B23ACDC4-510C-11D0-8420-00AA00B4DAA4",
                                    .asset = "0F2477EA-CF5B-11CF-901B-0800076F51A0",
                                    .viewer = "09CC28C8-D8F3-11CF-9B94-0800076F51A0",
                                    .actor = "1A6DE9A6-CF5B-11CF-901B-0800076F51A0",
                                    .name = "BMPViewer",
                                    .shows = {"BMP", "kZelCfFormat_BMP", "", "*.bmp;*.dib;*.rle"}};

namespace {

struct DibData : ViewerData<ZelError::kNoClass> {
    // Unlike Purge, this gives up the header too, so the picture's size and depth are unknown
    // afterwards.
    void Forget() {
        image.bits.reset();
        mask = {};
        header.reset();
    }
    // The size has to be set beforehand. A failed load does not touch header, so it is Forget that
    // has to empty it first.
    ZelError Load(IZelStream& stream) {
        const ZelError error = ReadBitmapFile(stream, size, image);
        if (error == ZelError::kOk) header = image.info.header;
        return error;
    }

    int32_t size = 0;
    std::optional<ZelBitmapHeader> header;  // of the last load, if that succeeded; it outlasts a purge
    DibImage image;
    InkMask mask;
};

class DibViewer final : public StreamViewer<DibViewer, DibData> {
 public:
    using StreamViewer::StreamViewer;
    // The mask goes with the bits it was made from. The header stays, so GetRect and GetDepth
    // still answer with the picture's figures, while Draw does nothing until the bits are loaded
    // again.
    ZelError Purge() override {
        data().image.bits.reset();
        data().mask = {};
        return ZelError::kOk;
    }
};

// What goes wrong here is not reported: the picture is missing, and that is all.
class DibDrawing final : public ZelInterface<DibDrawing, IZelImageViewer, DibData> {
 public:
    using ZelInterface::ZelInterface;

    void GetRect(ZelRect* out) override {
        constexpr ZelRect kWithoutPicture = {0, 0, 200, 200};
        *out = data().header ? BitmapRect(*data().header) : kWithoutPicture;
    }
    int32_t GetDepth() override { return data().header ? data().header->bitCount : 0; }

    ZelError Draw(IZelMMGC* context, const ZelRect& source, const ZelRect& destination, ZelInk ink,
                  const ZelMMColorSpec* foreground, const ZelMMColorSpec* background) override {
        // IsReady has to come first: it brings the mask up to date for this ink, and the call
        // below reads the mask's context.
        if (IsReady(ink)) {
            (void)images().DrawDIB(info(), bits(), context, data().mask.context(), source, destination, ink,
                                   foreground, background);
        }
        return ZelError::kOk;
    }
    ZelError HitTest(const ZelRect& rect, ZelInk ink, int32_t* hit) override {
        *hit = 0;
        // The 0 in hit stands if there are no bits or no mask. The callback gives the mask a way
        // to have the image services test the bits themselves.
        if (IsReady(ink)) {
            (void)data().mask.HitTest(images(), BitmapRect(info()->header), rect, hit,
                                      [&] { return images().HitTestDIB(info(), bits(), rect, hit); });
        }
        return ZelError::kOk;
    }

 private:
    IZelImageServices& images() const { return *data().services.images; }
    const ZelBitmapInfo* info() const { return &data().image.info; }
    const void* bits() const { return data().image.bits.get(); }

    bool IsReady(ZelInk ink) {
        const auto make = [&](IZelMMGC** mask) {
            return images().GetMaskGCFromDIB(info(), bits(), mask, ink);
        };
        // The test for bits comes first, so that after a purge no mask is requested from a null
        // pointer. A mask that cannot be made also counts as not ready.
        return bits() != nullptr && data().mask.Update(ink, make) == ZelError::kOk;
    }
};

}  // namespace

MODLET_FILE(ViewerCommonClass(), ViewerAssetClass(),
            ZelMakeClass<DibData, DibViewer, DibDrawing>(kViewerFile.viewer, 1), ViewerActorClass())
