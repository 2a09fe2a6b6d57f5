/*
 * Fills a ZelSoundFormat from the header of a RIFF WAVE file. WalkChunks goes from chunk to chunk
 * until it has met the WAVE form, a format and the data, in whatever order they come;
 * ReadWaveHeader then checks the values and derives the end, the sample size and the frame count
 * from them. The caller chooses the error for a file that ends between chunks, while one that ends
 * inside a chunk being read gives kEndOfData.
 */
#include "modlets/sound/common/wave_header.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "modlets/framework/little_endian.h"
#include "modlets/framework/stream_bytes.h"

namespace {

constexpr uint16_t kPlainTag = 1;
constexpr int32_t kHighestCodedRate = 44100;
constexpr size_t kNameSize = 4;

using ChunkHeader = std::array<uint8_t, 8>;

std::string_view NameAt(const uint8_t* bytes) { return {reinterpret_cast<const char*>(bytes), kNameSize}; }

bool IsChunkName(std::string_view name) {
    // Only the first character may not be a blank, since "fmt " ends with one.
    return name[0] != ' ' && std::ranges::all_of(name, [](char each) { return each >= ' ' && each <= '~'; });
}

ZelError ReadFormatChunk(IZelStream& file, size_t size, ZelSoundFormat& format) {
    // A chunk shorter than 18 bytes leaves the rest zero, so one of 16 has no tail.
    std::array<uint8_t, 18> fixed = {};
    const ZelError error =
        ReadAll(file, std::span(fixed).first(std::min(size, fixed.size())), ZelError::kEndOfData);
    format.compressionId = Little16(&fixed[0]) == kPlainTag ? kZelNullID : kZelCodingMsAdpcm;
    format.channels = Little16(&fixed[2]);
    format.sampleRate = static_cast<int32_t>(Little32(&fixed[4]));
    format.bytesPerSecond = static_cast<int32_t>(Little32(&fixed[8]));
    format.blockAlign = Little16(&fixed[12]);
    format.bitsPerSample = Little16(&fixed[14]);
    const size_t tail = Little16(&fixed[16]);
    // The tail counts only if it fills the chunk exactly, as 32 bytes do in a chunk of 50, and
    // fits the array; otherwise it is passed over without an error.
    const bool hasTail = tail > 0 && size == fixed.size() + tail && tail <= format.formatTailBytes.size();
    if (error != ZelError::kOk || !hasTail) return error;
    return ReadAll(file, std::span(format.formatTailBytes).first(tail), ZelError::kEndOfData);
}

// It stops at the last of the three, so samples that are still on their way are not waited for.
ZelError WalkChunks(IZelStream& file, ZelError whenChunksEnd, ZelSoundFormat& format) {
    bool isWave = false, hasFormat = false, hasData = false, mayBePadded = false;
    for (int64_t position = 0; !isWave || !hasFormat || !hasData;) {
        ChunkHeader header;
        if (position > INT32_MAX - std::ssize(header)) return ZelError::kUnsupportedFormat;
        // Each round sets the position anew, so a branch may read less than its whole chunk.
        ZelError error = file.SetPosition(static_cast<int32_t>(position));
        if (error == ZelError::kOk) error = ReadAll(file, header, whenChunksEnd);
        if (error != ZelError::kOk) return error;
        const std::string_view name = NameAt(&header[0]);
        // Some programs put a byte behind a chunk of odd size, some do not.
        if (std::exchange(mayBePadded, false) && !IsChunkName(name) && IsChunkName(NameAt(&header[1]))) {
            ++position;
            continue;
        }
        position += std::ssize(header);
        uint32_t size = Little32(&header[kNameSize]);
        if (name == "RIFF") {
            std::array<uint8_t, kNameSize> form = {};
            error = ReadAll(file, form, ZelError::kEndOfData);
            isWave |= NameAt(form.data()) == "WAVE";
            // Only the form is stepped over, not the whole RIFF chunk, because the other chunks
            // lie inside it: from 8 the walk goes on at 12.
            size = kNameSize;
        } else if (name == "fmt ") {
            error = ReadFormatChunk(file, size, format);
            hasFormat = true;
        } else if (name == "data") {
            format.dataOffset = static_cast<int32_t>(position);
            // Cut so that offset plus size fits in 32 bits, which endPosition relies on. The walk
            // itself still moves on by the full size, in 64 bits.
            format.dataSize = static_cast<int32_t>(std::min<int64_t>(size, INT32_MAX - position));
            hasData = true;
        }
        if (error != ZelError::kOk) return error;
        position += size;
        mayBePadded = size % 2 != 0;
    }
    return ZelError::kOk;
}

}  // namespace

ZelError ReadWaveHeader(IZelStream& file, ZelError whenChunksEnd, ZelSoundFormat& format) {
    const ZelError error = WalkChunks(file, whenChunksEnd, format);
    if (error != ZelError::kOk) return error;
    const bool isTooFast = format.compressionId != kZelNullID && format.sampleRate > kHighestCodedRate;
    // A rate above INT32_MAX in the file has become negative by now and is refused here too.
    if (format.channels == 0 || format.sampleRate <= 0 || isTooFast) return ZelError::kUnsupportedFormat;
    format.startPosition = format.dataOffset;
    format.endPosition = format.dataOffset + format.dataSize;
    format.bytesPerSample = format.bitsPerSample / 8;
    const int64_t frameBits = int64_t{format.bitsPerSample} * format.channels;
    // For example, 176400 bytes of 16 bits in 2 channels give 176400 * 8 / 32 = 44100 frames.
    // Counting in bits also suits samples of 4 bits, whose bytesPerSample is 0.
    const int64_t frames = frameBits == 0 ? 0 : int64_t{format.dataSize} * 8 / frameBits;
    format.frameCount = static_cast<int32_t>(std::min<int64_t>(frames, INT32_MAX));
    return ZelError::kOk;
}
