// Sound files made of bytes, and receptors that keep what a reader gives them.
#pragma once

#include <gmock/gmock.h>

#include "tests/modlets/file_bytes.h"
#include "tests/modlets/modlet_fixture.h"
#include "zel/sound.h"

// The size counts only `bytes`, not the eight bytes of name and size before them. An odd count
// gets no pad byte; a test that wants one adds it itself.
inline std::string Chunk(const char* name, const std::string& bytes) {
    return name + Little(static_cast<uint32_t>(bytes.size()), 4) + bytes;
}
inline std::string FormatChunk(uint32_t tag, uint32_t channels, uint32_t rate, uint32_t bits,
                               const std::string& more = "") {
    // The division drops fractions: two channels of 4 bits make a block of 2 * 4 / 8 = 1 byte.
    // What `more` holds follows the 16 fixed bytes and must bring its own length field.
    const uint32_t block = channels * bits / 8;
    return Chunk("fmt ", Little(tag, 2) + Little(channels, 2) + Little(rate, 4) + Little(rate * block, 4) +
                             Little(block, 2) + Little(bits, 2) + more);
}
inline std::string Wave(const std::string& chunks) { return Chunk("RIFF", "WAVE" + chunks); }

// Small letters, without a short period.
inline std::string Letters(int count) {
    std::string letters;
    // Each row of 26 starts one letter later, so "yz" is followed by "bcd" and the text repeats
    // only after 26 * 26 = 676 letters. A read from a wrong place then shows.
    for (int i = 0; i < count; ++i) letters += static_cast<char>('a' + (i + i / 26) % 26);
    return letters;
}
inline std::string EachRepeated(const std::string& bytes, size_t count) {
    std::string all;
    for (const char byte : bytes) all.append(count, byte);
    return all;
}

// Places in the reader's lists.
struct Choice {
    int container = 0, coding = 0;
};

template <typename Interface>
class Chooser : public player::PlainObject<Interface> {
 public:
    explicit Chooser(Choice choice) : choice_(choice) {}
    ZelError SetRefCon(void*) override { return ZelError::kOk; }
    ZelError SetStatus(void*) override { return ZelError::kOk; }
    ZelError InquireFormat(int32_t, int32_t*, int32_t, int32_t, int32_t*, int32_t, ZelID* containers, int32_t,
                           ZelID* codings) override {
        // The answer goes back by copying the chosen entries to the front of the reader's own
        // lists. Their lengths are not looked at, so a choice must lie within what the reader
        // offers.
        containers[0] = containers[choice_.container];
        codings[0] = codings[choice_.coding];
        return ZelError::kOk;
    }
    ZelError SetFormat(const ZelSoundFormat& given) override {
        format = given;
        return ZelError::kOk;
    }
    ZelSoundFormat format;

 private:
    const Choice choice_;
};

struct StreamKeeper final : Chooser<IZelReceptorSoundStream> {
    using Chooser::Chooser;
    ZelError SetStream(IZelSoundStream* given) override {
        stream = ZelRef<IZelSoundStream>::Share(given);
        return ZelError::kOk;
    }
    ZelRef<IZelSoundStream> stream;
};

struct BufferKeeper final : Chooser<IZelReceptorSoundBuffer> {
    using Chooser::Chooser;
    // The pointer has to serve only until the next request, as a growing vector may move its
    // strings.
    ZelError GetBuffer(int32_t wanted, void** buffer, int32_t* size) override {
        *size = std::min(wanted, largest);
        *buffer = buffers.emplace_back(static_cast<size_t>(*size), '\0').data();
        return ZelError::kOk;
    }
    // Trims the newest buffer whatever pointer comes back, so a reader must report one buffer
    // before it asks for the next.
    ZelError BufferFilled(void*, int32_t count) override {
        buffers.back().resize(static_cast<size_t>(count));
        return ZelError::kOk;
    }
    int32_t largest = INT32_MAX;
    std::vector<std::string> buffers;
};

// A sound is written to one path and opened by a new reader. Acquire leaves stream and format in
// kept_, where the helpers below look, so these need an Acquire that succeeded. Buffers has a
// receptor of its own.
class SoundTest : public ModletTest {
 protected:
    using enum ZelError;
    SoundTest(const ZelID& readerId, const char* path) : readerId_(readerId), path_(path) {}

    ZelRef<IZelReader> ReaderOf(const std::string& bytes) {
        // Lets go of the stream over the previous file before that path is written anew.
        kept_ = {};
        EXPECT_TRUE(WriteText(path_, bytes));
        auto reader = Create<IZelReader>(readerId_);
        EXPECT_EQ(reader->SetReaderDataSource(DataOf(path_).get()), kOk);
        return reader;
    }
    // The reader is gone afterwards, as it is when a sound plays.
    ZelError Acquire(const std::string& bytes, Choice choice = {}) {
        const auto reader = ReaderOf(bytes);
        // Set before the read, so that after a refusal a test can still see that no stream came.
        kept_ = ZelRef(new StreamKeeper(choice));
        return reader->Read(kept_.get(), IZelReceptorSoundStream::kId);
    }
    // What each buffer held, until the reader said that it was the last.
    std::vector<std::string> Buffers(const std::string& bytes, Choice choice, int32_t largest) {
        const auto reader = ReaderOf(bytes);
        const ZelRef receptor(new BufferKeeper(choice));
        receptor->largest = largest;
        ZelError error = kMoreFollows;
        // The limit stops a reader that never reports its last buffer; the error is then still
        // kMoreFollows and the check below fails.
        for (int i = 0; i < 100 && error == kMoreFollows; ++i)
            error = reader->Read(receptor.get(), IZelReceptorSoundBuffer::kId);
        EXPECT_EQ(error, kOk);
        return receptor->buffers;
    }

    IZelSoundStream& stream() { return *kept_->stream; }
    const ZelSoundFormat& format() { return kept_->format; }
    std::vector<int32_t> Places() {
        int32_t end = -1;
        EXPECT_EQ(stream().GetEnd(&end), kOk);
        return {format().dataOffset, format().dataSize, format().startPosition, format().endPosition, end};
    }
    int32_t Position() {
        int32_t position = -1;
        EXPECT_EQ(stream().GetPosition(&position), kOk);
        return position;
    }
    std::string Read(int32_t count) {
        std::string bytes(static_cast<size_t>(count), '\0');
        // `count` goes in as the size wanted and comes back as the size read. The error is kept
        // aside, since bytes may come together with one.
        result_ = stream().Read(bytes.data(), count, &count);
        return bytes.substr(0, static_cast<size_t>(count));
    }
    std::string ReadToEnd(int32_t atOnce) {
        std::string all;
        for (std::string some; !(some = Read(atOnce)).empty();) all += some;
        return all;
    }

    ZelRef<StreamKeeper> kept_;
    ZelError result_ = kOk;  // of the last Read

 private:
    const ZelID readerId_;
    const char* const path_;
};
