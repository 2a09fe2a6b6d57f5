#include "modlets/image/jpeg/jpeg_decoder.h"

#include <jerror.h>

#include "modlets/framework/stream_bytes.h"

namespace {

// What a small damaged file may cost. Images that are stored in several passes are held whole until the last
// one; this is enough for 170 million pixels. Whole images have about ten passes.
constexpr long kMostMemory = 1L << 30;
constexpr int kMostPasses = 500;

// In place, and from the left, since the row shrinks. Here 255 is no ink still.
void InksToRgb(uint8_t* row, int32_t width) {
    const uint8_t* from = row;
    for (int32_t i = 0; i < width; ++i, from += 4) {
        const uint32_t black = from[3];
        for (int ink = 0; ink < 3; ++ink) *row++ = static_cast<uint8_t>(from[ink] * black / 255);
    }
}

}  // namespace

template <typename Call>
ZelError JpegDecoder::Guard(Call call) {
    if (setjmp(recovery_) == 0) {
        call();
        return ZelError::kOk;
    }
    const bool isMemory = errors_.msg_code == JERR_OUT_OF_MEMORY || errors_.msg_code == JERR_NO_BACKING_STORE;
    return isMemory ? ZelError::kNoMemory : ZelError::kDamagedMedia;
}

void JpegDecoder::Fail(int message) {
    errors_.msg_code = message;
    std::longjmp(recovery_, 1);
}

ZelError JpegDecoder::ReadHeader() {
    info_.err = jpeg_std_error(&errors_);
    info_.client_data = this;
    errors_.error_exit = [](j_common_ptr info) { std::longjmp(Of(info).recovery_, 1); };
    errors_.output_message = [](j_common_ptr) {};  // warnings are counted, not shown
    return Guard([this] {
        jpeg_create_decompress(&info_);
        Connect();
        jpeg_read_header(&info_, TRUE);
    });
}

void JpegDecoder::Connect() {
    info_.mem->max_memory_to_use = kMostMemory;
    info_.src = &source_;
    source_.init_source = [](j_decompress_ptr) {};
    source_.fill_input_buffer = [](j_decompress_ptr info) -> boolean {
        Of(info).Refill();
        return TRUE;
    };
    source_.skip_input_data = [](j_decompress_ptr info, long count) { Of(info).Skip(count); };
    source_.resync_to_restart = jpeg_resync_to_restart;
    source_.term_source = [](j_decompress_ptr) {};
    info_.progress = &progress_;
    progress_.progress_monitor = [](j_common_ptr info) {
        JpegDecoder& decoder = Of(info);
        if (decoder.info_.input_scan_number > kMostPasses) decoder.Fail(JERR_BAD_PROGRESSION);
    };
}

// A file that is cut off ends here as if it were whole: libjpeg fills what is missing.
void JpegDecoder::Refill() {
    size_t done = ReadSome(stream_, buffer_);
    if (done == 0) {
        if (isAtStart_) Fail(JERR_INPUT_EMPTY);
        buffer_[0] = 0xFF;
        buffer_[1] = JPEG_EOI;
        done = 2;
    }
    isAtStart_ = false;
    source_.next_input_byte = buffer_;
    source_.bytes_in_buffer = done;
}

void JpegDecoder::Skip(long count) {
    if (count <= 0) return;
    auto left = static_cast<size_t>(count);
    while (left > source_.bytes_in_buffer) {
        left -= source_.bytes_in_buffer;
        Refill();
    }
    source_.next_input_byte += left;
    source_.bytes_in_buffer -= left;
}

ZelError JpegDecoder::Start(Output output) {
    makesRgbOfInks_ = output == Output::kRgb && hasInks();
    info_.out_color_space = output == Output::kCmyk || makesRgbOfInks_ ? JCS_CMYK : JCS_RGB;
    return Guard([this] { jpeg_start_decompress(&info_); });
}

ZelError JpegDecoder::ReadRow(uint8_t* row) {
    const ZelError error = Guard([this, row] {
        JSAMPROW rows[] = {row};
        jpeg_read_scanlines(&info_, rows, 1);
    });
    if (error != ZelError::kOk) return error;
    if (makesRgbOfInks_)
        InksToRgb(row, width());
    else if (info_.out_color_space == JCS_CMYK)
        for (size_t i = 0; i < size_t{4} * info_.output_width; ++i)
            row[i] = static_cast<uint8_t>(255 - row[i]);
    return ZelError::kOk;
}

ZelError JpegDecoder::Finish() {
    return Guard([this] { jpeg_finish_decompress(&info_); });
}
