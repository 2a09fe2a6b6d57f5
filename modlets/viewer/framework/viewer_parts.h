// What a file's own viewer class is made of. Its data derives from ViewerData, its IZelViewer from ModletViewer or,
// when it reads the bytes of its format itself, from StreamViewer.
#pragma once

#include <cstring>

#include "modlets/viewer/framework/viewer_file.h"
#include "modlets/viewer/geometry.h"

// The mask of a picture for the ink that was last used. A new picture needs a new InkMask.
class InkMask {
 public:
    // `make` gets the place for the new mask.
    template <typename Make>
    ZelError Update(ZelInk ink, Make make) {
        if (ink == ink_) return ZelError::kOk;
        ZelRef<IZelMMGC> made;
        const ZelError error = make(made.Out());
        if (error != ZelError::kOk) return error;
        ink_ = ink;
        context_ = std::move(made);
        return ZelError::kOk;
    }

    IZelMMGC* context() const { return context_.get(); }  // null for some inks and pictures

    // For the ink of the last Update. `testPixels` answers for inks that neither cover everything nor have a mask.
    template <typename TestPixels>
    ZelError HitTest(IZelImageServices& images, const ZelRect& picture, const ZelRect& rect, int32_t* hit,
                     TestPixels testPixels) const {
        if (context_) return images.HitTestGC(context(), rect, hit);
        if (ink_ != ZelInk::kCopy && images.IsFullyOpaque(nullptr, ink_) == 0) return testPixels();
        *hit = Overlap(picture, rect);
        return ZelError::kOk;
    }

 private:
    ZelInk ink_ = ZelInk::kCopy;
    ZelRef<IZelMMGC> context_;
};

// No viewer is made without the services; `kWithout` is the error then.
template <ZelError kWithout>
struct ViewerData {
    ZelError Prepare() { return services.viewer ? ZelError::kOk : kWithout; }
    const SharedServices services = FileServices();
};

// A viewer without properties.
template <typename Self, typename Data>
class ModletViewer : public ZelInterface<Self, IZelViewer, Data> {
 public:
    using ZelInterface<Self, IZelViewer, Data>::ZelInterface;

    ZelError StreamOutProps(IZelStream*) final { return ZelError::kOk; }
    ZelError StreamInProps(IZelStream*) final { return ZelError::kOk; }
    ZelError FreeProps() final { return ZelError::kOk; }
    ZelError GetInMemPropsSize(int32_t* size) final { return GetStreamOutPropsSize(size); }
    ZelError GetStreamOutPropsSize(int32_t* size) final {
        *size = 0;
        return ZelError::kOk;
    }
    ZelError InvokePropsEditor() override { return ZelError::kOk; }
    ZelError FinishPropsEditor(int32_t, int32_t*) final { return ZelError::kOk; }
    ZelError InvokeAboutBox() final { return ZelError::kOk; }

 protected:
    ~ModletViewer() = default;

    static void CopyName(std::string_view name, char* buffer, int32_t size) {
        if (buffer == nullptr || size < 1) return;
        std::memset(buffer, 0, static_cast<size_t>(size));
        name.copy(buffer, static_cast<size_t>(size));
    }
};

// For the format that kViewerFile shows. The data has `int32_t size` and two members: Forget() drops the picture,
// Load(stream) reads a new one from an open stream of that size.
template <typename Self, typename Data>
class StreamViewer : public ModletViewer<Self, Data> {
 public:
    using ModletViewer<Self, Data>::ModletViewer;

    ZelError ReadFromFile(const char* path) final {
        ZelRef<IZelStream> stream;
        const ZelError error = this->data().services.viewer->TepStreamFromFile(path, stream.Out());
        return error == ZelError::kOk ? ReadFromStream(*stream) : error;
    }
    ZelError ReadFromDataObject(IZelDataObject* object) final {
        ZelRef<IZelStream> stream;
        const ZelError error = this->data().services.viewer->TepStreamFromDataObject(
            object, kViewerFile.shows.format, stream.Out());
        return error == ZelError::kOk ? ReadFromStream(*stream) : error;
    }
    void GetFormatName(char* buffer, int32_t size) final {
        this->CopyName(kViewerFile.shows.name, buffer, size);
    }
    int32_t GetSize() final { return this->data().size; }

 protected:
    ~StreamViewer() = default;

 private:
    ZelError ReadFromStream(IZelStream& stream) {
        Data& viewer = this->data();
        viewer.Forget();
        viewer.size = 0;
        ZelError error = stream.Open(ZelStreamMode::kRead, ZelStreamAccess::kRandom);
        if (error != ZelError::kOk) return error;
        error = stream.GetEnd(&viewer.size);
        if (error == ZelError::kOk) error = viewer.Load(stream);
        if (error != ZelError::kOk) viewer.size = 0;
        (void)stream.Close();
        return error;
    }
};
