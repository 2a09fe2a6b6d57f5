// The images of a GIF file, one after another, each at its own size and with nothing of those before it.
//
//     "GIF89a"   screen: width 2, height 2, flags, background, aspect   [colour table]
//     0x21       extension: label, blocks
//     0x2C       image: left 2, top 2, width 2, height 2, flags   [colour table]   pixel bits, blocks of codes
//     0x3B       the end
#pragma once

#include <cstdint>
#include <memory>

#include "modlets/framework/pixel_rows.h"
#include "modlets/image/gif/gif_codes.h"

class GifDecoder {
 public:
    // The stream stands at its start and must outlive the decoder.
    explicit GifDecoder(IZelStream& stream) : stream_(stream) {}

    ZelError ReadScreen();
    ZelError FindImage();  // the next one; kNoMoreImages from the first failure on
    int32_t left() const { return left_; }
    int32_t top() const { return top_; }
    ZelError Deliver(IZelReceptorPixels& receptor);  // the image that was found, once

 private:
    uint8_t Byte();  // 0 at the end of the data
    Palette ReadColorTable(uint8_t flags);
    void ReadExtension();
    bool ReadUpToImage();
    bool ReadImageHeader();
    ZelError DeliverRows(IZelReceptorPixels& receptor, RowConverter& converter);

    IZelStream& stream_;
    Palette screenColors_ = {}, colors_ = {};
    int transparentIndex_ = -1;  // holds for the following images too, until another is named
    bool isOver_ = false;

    uint16_t left_ = 0, top_ = 0, width_ = 0, height_ = 0;
    bool isInterlaced_ = false;
    std::unique_ptr<GifCodes> codes_;
};
