// The reader of VOX files. Its stream expands them through the decompressor that the coding names, or gives the
// stored samples in the manner of AIFF: the high byte first, and 8 bits with a sign.
#include "modlets/sound/common/empty_writer.h"
#include "modlets/sound/common/sound_reader.h"
#include "modlets/sound/common/staging_block.h"
#include "modlets/sound/vox/vox_header.h"

namespace {

constexpr SoundFileKind kVox = {.classId = "14DCD3C0-F62E-11D1-B73D-444553540000",
                                .name = "VOX",
                                .formatName = "kZelCfFormat_VOX",
                                .creator = "????",
                                .fileType = "VOX ",
                                .patterns = "*.vox",
                                .canRead = ZelError::kMaybeReadable,
                                .containers = {kZelNullID, kZelContainerAiff},
                                .expands = true};

void SwapPairs(std::span<uint8_t> bytes) {
    // Counting from 1 leaves the last byte of an odd length in place.
    for (size_t i = 1; i < bytes.size(); i += 2) std::swap(bytes[i - 1], bytes[i]);
}

void FlipSigns(std::span<uint8_t> bytes) {
    // The same flip serves both directions: unsigned 128 becomes signed 0, and 0 becomes 128
    // again.
    for (uint8_t& sample : bytes) sample ^= 0x80;
}

// decompressor_ comes from SetReader, hasBegun_ tells that its BeginInflate succeeded, and block_
// holds decoded bytes not yet taken. EndDecoding resets the three together, while parameters_ is
// kept and filled anew for each pass.
class VoxStream final : public CodedSoundStream<VoxStream, VoxFile> {
 public:
    using CodedSoundStream::CodedSoundStream;
    // EndInflate is still handed the file, so this must happen while the base class exists.
    ~VoxStream() { EndDecoding(); }

    ZelError SetReader(IZelReader*) override {
        // The run has to end with the decompressor that began it, before another takes its place.
        EndDecoding();
        return data().IsCoded() ? ModletCreate(host(), format().compressionId, decompressor_) : ZelError::kOk;
    }
    ZelError Close() override {
        EndDecoding();
        return CodedSoundStream::Close();
    }
    ZelError SetPosition(int32_t position) override {
        // Decoded bytes that wait belong to the old position. The run itself is not ended here.
        block_.Rewind();
        return CodedSoundStream::SetPosition(position);
    }

    ZelError Write(const void* buffer, int32_t count, int32_t* done) override {
        const int32_t bits = format().bitsPerSample;
        // A count of zero or less must not reach the vector below, whose size comes from it.
        if (data().hasFilePositions || (bits != 8 && bits != 16) || count <= 0)
            return CodedSoundStream::Write(buffer, count, done);
        const auto* const given = static_cast<const uint8_t*>(buffer);
        // The caller's buffer is const, so a copy is changed. Half a sample at the end is left
        // out: of 5 bytes at 16 bits, 4 are stored.
        std::vector<uint8_t> stored(given, given + count - count % (bits / 8));
        bits == 8 ? FlipSigns(stored) : SwapPairs(stored);
        return CodedSoundStream::Write(stored.data(), static_cast<int32_t>(stored.size()), done);
    }

 private:
    ZelError ReadSound(std::span<uint8_t> into, int32_t& done) override {
        int32_t rest = 0;
        ZelError error = data().IsCoded() ? Expand(into, done) : ReadStored(into, done);
        if (error == ZelError::kOk) error = GetRest(rest);
        // The end is told along with the last bytes, once neither file nor block has more, so a
        // caller must use `done` even with kEndOfData.
        const bool hasEnded = (done == 0 && !into.empty()) || (rest == 0 && block_.Waiting() == 0);
        return error == ZelError::kOk && hasEnded ? ZelError::kEndOfData : error;
    }

    ZelError ReadStored(std::span<uint8_t> into, int32_t& done) {
        const bool hasBytes = format().bitsPerSample == 8;
        int32_t rest = 0;
        ZelError error = GetRest(rest);
        const int32_t count = std::min(static_cast<int32_t>(into.size()), rest);
        // Only whole 16-bit samples are read, 6 bytes where 7 would fit, so that SwapPairs meets
        // no half sample.
        if (error == ZelError::kOk) error = file().Read(into.data(), hasBytes ? count : count & ~1, &done);
        const std::span read = into.first(static_cast<size_t>(done));
        // Wider samples are swapped in either case; 8-bit ones get their sign only in data without
        // file positions.
        if (!hasBytes)
            SwapPairs(read);
        else if (!data().hasFilePositions)
            FlipSigns(read);
        return error;
    }

    // The last tenth of what is asked for is not worth another pass. What a pass gives too much waits in the block.
    ZelError Expand(std::span<uint8_t> into, int32_t& done) {
        if (!decompressor_) return ZelError::kNotReady;
        const auto count = static_cast<int32_t>(into.size());
        // What an earlier pass left over comes first, or the sound would be out of order.
        done = block_.Take(into);
        // For 1000 bytes asked, 900 are enough; below 10 the tenth is 0 and the loop tries to fill
        // everything.
        while (count - done > count / 10) {
            int32_t rest = 0, restAfter = 0;
            ZelError error = GetRest(rest);
            // Coded bytes for the gap: 1000 wanted at a ratio of 9 make 111. A gap smaller than
            // the ratio gives 0 and ends the loop.
            const int32_t chunk = std::min((count - done) / data().expansionRatio, rest);
            if (error != ZelError::kOk || chunk == 0) return error;
            error = Inflate(chunk);
            if (error == ZelError::kOk) error = GetRest(restAfter);
            // Taken even after an error, so that what the pass did decode still reaches the
            // caller.
            const int32_t taken = block_.Take(into.subspan(static_cast<size_t>(done)));
            done += taken;
            // A pass that gave nothing and used no input would only repeat itself.
            if (error != ZelError::kOk || (taken == 0 && restAfter == rest)) return error;
        }
        return ZelError::kOk;
    }

    // One dictionary serves the whole run: the decompressor finds the size of each pass in it.
    ZelError Inflate(int32_t chunk) {
        ZelError error = parameters_ ? ZelError::kOk : ModletNewDict(host(), parameters_.Out());
        // The values are put in again before each pass, as the chunk size changes; the first
        // failure skips the rest.
        for (const auto& [key, number] : {std::pair<const char*, int32_t>{kZelKeyChunkSize, chunk},
                                          {kZelKeyChannelCount, format().channels},
                                          {kZelKeyVoxCodec, data().voxCodecClass}})
            if (error == ZelError::kOk)
                error = parameters_->Put(ZelDictType::kLong, &number, sizeof(number), key);
        // No sound is lost: Expand comes here only with room left, after taking all that waited.
        block_.Rewind();
        // Begins once in a run, and only after the dictionary is filled, because BeginInflate is
        // given it.
        if (error == ZelError::kOk && !hasBegun_) {
            error = decompressor_->BeginInflate(&file(), &block_, parameters_.get());
            hasBegun_ = error == ZelError::kOk;
        }
        if (error != ZelError::kOk) return error;
        error = decompressor_->DoInflate(&file(), &block_);
        // Neither answer is a failure here; Expand judges by the bytes that moved whether to go
        // on.
        return error == ZelError::kPassDone || error == ZelError::kNoMemory ? ZelError::kOk : error;
    }

    void EndDecoding() {
        // hasBegun_ is set only after a call through decompressor_, so the pointer is there when
        // EndInflate is due.
        if (std::exchange(hasBegun_, false)) (void)decompressor_->EndInflate(&file(), &block_);
        decompressor_ = {};
        block_.Rewind();
    }

    StagingBlock block_;
    ZelRef<IZelSoundDecompress> decompressor_;
    ZelRef<IZelDict> parameters_;
    bool hasBegun_ = false;
};

void Describe(RegistryWriter& registry) {
    DescribeSoundReader(registry, kVox);
    registry.Entry(kVox.classId, IZelWriter::kId)
        .Ids(kZelKeyProvidedReceptors, {IZelReceptorSoundBuffer::kId});
    registry.Entry(kVox.classId, IZelMMTerminator::kId);
}

}  // namespace

MODLET_FILE(
    ZelMakeClass<VoxFile, ModletRegister<Describe>, ModletAgent, SoundReader<kVox, VoxFile, ParseVoxStream>,
                 VoxStream, EmptyWriter<FirstOptions::kEmpty>, EmptyReceptor, VoiceCodecTerminator>(
        kVox.classId, 1))
