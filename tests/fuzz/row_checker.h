// A receptor for the fuzz targets of image readers. It takes the offers that the input's length points at, looks
// at every byte it is given, and ends the program when a row is not as the format said.
#pragma once

#include <cstdlib>
#include <vector>

#include "player/host/runtime/plain_object.h"
#include "zel/pixels.h"

class RowChecker final : public player::PlainObject<IZelReceptorPixels> {
 public:
    explicit RowChecker(size_t choice) : choice_(static_cast<int32_t>(choice)) {}

    ZelError SetRefCon(void*) override { return ZelError::kOk; }
    ZelError SetStatus(void*) override { return ZelError::kOk; }
    ZelError InquireFormat(int32_t typeCount, ZelPixelType* types, int32_t sizeCount, ZelImageSize* sizes,
                           int32_t, int32_t, ZelRowOrder*) override {
        types[0] = types[choice_ % typeCount];
        sizes[0] = sizes[choice_ % sizeCount];
        return ZelError::kOk;
    }
    ZelError BeginPixels(const ZelPixelFormat& format) override {
        if (format.width < 0 || format.height < 0 || format.paletteCount > 256) std::abort();
        format_ = format;
        return int64_t{format.width + 100} * format.height > kMostPixels ? ZelError::kNoMemory
                                                                         : ZelError::kOk;
    }
    ZelError SetPixels(int32_t row, const void* pixels, int32_t count) override {
        if (row < 0 || row >= format_.height || count != format_.width * format_.channels) std::abort();
        row_.assign(static_cast<const char*>(pixels), static_cast<const char*>(pixels) + count);
        return ZelError::kOk;
    }
    ZelError EndPixels() override { return ZelError::kOk; }

 private:
    static constexpr int64_t kMostPixels = 200'000;  // larger images only take longer
    const int32_t choice_;
    ZelPixelFormat format_;
    std::vector<char> row_;
};
