// One JPEG on its way from a stream to rows of pixels. The decoding is libjpeg's; here are its input from a
// stream, its errors as results, and the conversion that it lacks (four inks to RGB).
//
// libjpeg leaves a failed call by a jump, so every call into it is made through Guard, with nothing between
// that would need a destructor. After a failure the decoder is only good for being destroyed.
#pragma once

#include <csetjmp>
#include <cstddef>
#include <cstdint>
#include <cstdio>  // jpeglib.h uses it without including it

#include <jpeglib.h>

#include "zel/stream.h"

class JpegDecoder {
 public:
    // The stream is read as far as the decoding goes, and must outlive the decoder.
    explicit JpegDecoder(IZelStream& stream) : stream_(stream) {}
    ~JpegDecoder() { jpeg_destroy_decompress(&info_); }
    JpegDecoder(const JpegDecoder&) = delete;
    JpegDecoder& operator=(const JpegDecoder&) = delete;

    enum class Output { kRgb, kCmyk };

    ZelError ReadHeader();
    int32_t width() const { return static_cast<int32_t>(info_.image_width); }
    int32_t height() const { return static_cast<int32_t>(info_.image_height); }
    bool hasInks() const { return info_.out_color_space == JCS_CMYK; }  // until Start

    ZelError Start(Output output);
    // The next row, from the top, as 3 or 4 bytes a pixel; 0 is no ink. The row has room for 4 bytes a pixel.
    ZelError ReadRow(uint8_t* row);
    ZelError Finish();  // after the last row

 private:
    template <typename Call>
    ZelError Guard(Call call);
    void Connect();
    void Refill();
    void Skip(long count);
    [[noreturn]] void Fail(int message);
    static JpegDecoder& Of(j_common_ptr info) { return *static_cast<JpegDecoder*>(info->client_data); }
    static JpegDecoder& Of(j_decompress_ptr info) { return *static_cast<JpegDecoder*>(info->client_data); }

    IZelStream& stream_;
    jpeg_decompress_struct info_ = {};
    jpeg_error_mgr errors_ = {};
    jpeg_source_mgr source_ = {};
    jpeg_progress_mgr progress_ = {};
    std::jmp_buf recovery_;
    bool isAtStart_ = true;
    bool makesRgbOfInks_ = false;
    JOCTET buffer_[16384];
};
