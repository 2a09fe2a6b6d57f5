/*
 * Reads the header of a TDL file into the sound format, and draws decoded sound from a decoder in
 * the sizes a caller asks for. ParseTdlStream leaves the file at the start of the data, where
 * TdlExpansion::Read can begin a run. Read lets Step fill the staging block, drops the leading
 * frames and hands out what waits.
 */
#include "modlets/sound/tdl/tdl_file.h"

#include <utility>

#include "modlets/framework/stream_bytes.h"

ZelError ParseTdlStream(IZelStream& file, SoundFile& found) {
    std::array<uint8_t, 36> header;
    const ZelError error = ReadAll(file, header, ZelError::kEndOfData);
    if (error != ZelError::kOk) return error;
    // Each call moves on through the header, so the calls must keep the order of the fields. Bytes
    // 00 00 1F 40 give 8000.
    auto field = [byte = header.begin()](int size) mutable {
        uint32_t number = 0;
        while (size-- > 0) number = number << 8 | *byte++;
        return static_cast<int32_t>(number);
    };
    ZelSoundFormat& format = found.soundFormat;
    format.dataOffset = format.startPosition = field(4);
    field(4);
    format.sampleRate = field(4);
    field(4);
    format.leadingFrames = field(4);
    format.frameCount = format.totalFrames = field(4);
    format.tdlField6 = format.tdlField6Copy = field(4);
    format.tdlField7 = format.tdlField7Copy = field(4);
    format.bytesPerSample = field(2);
    format.channels = field(2);
    format.bitsPerSample = 8 * format.bytesPerSample;

    // The end is told as that of the decoded sound, though positions are those of the coded bytes.
    const int64_t frameSize = int64_t{format.bytesPerSample} * format.channels;
    // Two 16-bit numbers times a 32-bit one fit 64 bits, so the limits can be tested before
    // anything is narrowed.
    const int64_t bytesPerSecond = frameSize * format.sampleRate;
    // Not below dataOffset, so that dataSize cannot be negative: frames of 2 bytes and an offset
    // of 36 give 2000 for 1000 frames, but 36 for 10.
    const int64_t end = std::max<int64_t>(frameSize * format.frameCount, format.dataOffset);
    // Header numbers of 2^31 and more have turned negative in field and are refused here.
    if (std::min({format.dataOffset, format.sampleRate, format.leadingFrames, format.frameCount}) < 0 ||
        std::max({frameSize, bytesPerSecond, end}) > INT32_MAX)
        return ZelError::kUnsupportedFormat;
    format.blockAlign = static_cast<int32_t>(frameSize);
    format.bytesPerSecond = static_cast<int32_t>(bytesPerSecond);
    format.endPosition = static_cast<int32_t>(end);
    format.dataSize = format.endPosition - format.dataOffset;
    format.compressionId = kZelCodingTdl;
    return file.SetPosition(format.dataOffset);
}

// The file is held by reference and must outlive this object, whose destructor may still pass it
// to the decoder.
TdlExpansion::TdlExpansion(ZelRef<IZelTdlDecoder> decoder, IZelStream& file, const ZelSoundFormat& format)
    : decoder_(std::move(decoder)),
      file_(file),
      leadingBytes_(int64_t{format.leadingFrames} * format.blockAlign) {}

ZelError TdlExpansion::Read(std::span<uint8_t> into, int32_t& done) {
    constexpr size_t kGrain = 8;
    done = 0;
    // The last bytes of an ended run are handed out before a new run begins.
    if (!isRunning_ && block_.Waiting() == 0) {
        block_.Rewind();
        const ZelError error = decoder_->Begin(&file_, kZelTdlDecoding, &block_);
        if (error != ZelError::kOk) return error;
        isRunning_ = true;
        toDrop_ = leadingBytes_;
    }
    while (std::cmp_less(done, into.size())) {
        if (block_.Waiting() == 0) {
            const ZelError error = isRunning_ ? Step() : ZelError::kOk;
            // An empty block after a step means the end; `done` keeps what earlier turns gave.
            if (error != ZelError::kOk || block_.Waiting() == 0) return error;
        }
        // The leading frames may fill several blocks, so the rest is carried over in toDrop_.
        toDrop_ -= block_.Drop(toDrop_);
        const std::span room = into.subspan(static_cast<size_t>(done));
        const bool fits = std::cmp_less_equal(block_.Waiting(), room.size());
        // With 100 bytes of room and more waiting, 96 are given and the others stay for the next
        // Read.
        done += block_.Take(fits ? room : room.first(room.size() / kGrain * kGrain));
        if (!fits) break;
    }
    return ZelError::kOk;
}

ZelError TdlExpansion::Step() {
    block_.Rewind();
    const ZelError error = decoder_->Step(&file_, &block_);
    // Only this answer ends the run; after the other two harmless ones it stays open.
    if (error == ZelError::kPassDone) EndRun();
    const bool isHarmless =
        error == ZelError::kPassDone || error == ZelError::kEndOfData || error == ZelError::kNoMemory;
    return isHarmless ? ZelError::kOk : error;
}

void TdlExpansion::EndRun() {
    // The flag is cleared first, so End is called once for a run however often Stop comes.
    if (std::exchange(isRunning_, false)) (void)decoder_->End(&file_, &block_);
}

void TdlExpansion::Stop() {
    EndRun();
    // EndRun keeps the block, because Step's last bytes are still to be read; here they go too.
    block_.Rewind();
}
