// What the streams of all sound readers share. A sound stream lies over the stream of the whole file and counts
// its positions as the receptor has chosen: as the file does, or from the first sample. The reader's instance
// holds what was found in the file and what was chosen, so a stream needs nothing of the reader's interface, which
// is usually gone before the sound is played.
#pragma once

#include <algorithm>
#include <span>
#include <utility>

#include "modlets/framework/reader.h"
#include "zel/sound.h"

// The data of a sound reader's class, or the beginning of it.
struct SoundFile {
    ZelSoundFormat soundFormat;  // as the receptor was told
    int32_t dataBase = 0;        // of the first sample, in the file
    int32_t dataLength = 0;
    bool hasFilePositions = false;

    bool IsCoded() const { return soundFormat.compressionId != kZelNullID; }
};

template <typename Self, typename Data>
class SoundStream : public ZelInterface<Self, IZelSoundStream, Data> {
 public:
    using ZelInterface<Self, IZelSoundStream, Data>::ZelInterface;

    ZelError SetStream(IZelStream* stream) override {
        auto kept = ZelRef<IZelStream>::Share(stream);
        (void)Close();
        file_ = std::move(kept);
        return ZelError::kOk;
    }
    ZelError SetReader(IZelReader*) override { return ZelError::kOk; }

    ZelError Open(ZelStreamMode mode, ZelStreamAccess access) override {
        if (isOpen_) return ZelError::kOk;
        const ZelError error = Pass(&IZelStream::Open, mode, access);
        isOpen_ = error == ZelError::kOk;
        return error;
    }
    ZelError Close() override {
        if (!file_) return ZelError::kNotReady;
        return std::exchange(isOpen_, false) ? file_->Close() : ZelError::kOk;
    }

    ZelError Read(void* buffer, int32_t count, int32_t* done) final {
        int32_t read = 0;
        ZelError error = ZelError::kNotReady;
        if (count < 0 || (buffer == nullptr && count > 0))
            error = ZelError::kBadArgument;
        else if (file_)
            error = ReadSound({static_cast<uint8_t*>(buffer), static_cast<size_t>(count)}, read);
        if (done != nullptr) *done = read;
        return error;
    }
    ZelError ReadAhead(void* buffer, int32_t count, int32_t* done) final {
        return Pass(&IZelStream::ReadAhead, buffer, count, done);
    }
    ZelError Write(const void* buffer, int32_t count, int32_t* done) override {
        return Pass(&IZelStream::Write, buffer, count, done);
    }
    ZelError Flush() final { return Pass(&IZelStream::Flush); }
    ZelError GetModes(ZelStreamMode* mode, ZelStreamAccess* access) final {
        return Pass(&IZelStream::GetModes, mode, access);
    }

    ZelError GetPosition(int32_t* position) final {
        const ZelError error = Pass(&IZelStream::GetPosition, position);
        if (error == ZelError::kOk) *position -= Origin();
        return error;
    }
    ZelError SetPosition(int32_t position) override { return MoveFileTo(int64_t{position} + Origin()); }
    ZelError GetEnd(int32_t* end) override {
        if (!file_) return ZelError::kNotReady;
        *end = this->data().dataBase - Origin() + this->data().dataLength;
        return ZelError::kOk;
    }

    ZelError GetPositionToDict(IZelDict**) override { return ZelError::kOk; }
    ZelError SetPositionFromDict(IZelDict*) override { return ZelError::kOk; }
    ZelError BestChunkSize(int32_t* size) final {
        if (size == nullptr) return ZelError::kBadArgument;
        *size = 65536;
        return ZelError::kOk;
    }

 protected:
    // A file that lies in the piece is one stream for all its readers, and cannot be opened twice.
    ~SoundStream() { (void)SoundStream::Close(); }

    // There is a file, and `done` is 0.
    virtual ZelError ReadSound(std::span<uint8_t> into, int32_t& done) = 0;

    bool HasFile() const { return static_cast<bool>(file_); }
    IZelStream& file() const { return *file_; }
    template <typename Operation, typename... Arguments>
    ZelError Pass(Operation operation, Arguments... arguments) const {
        return file_ ? (file().*operation)(arguments...) : ZelError::kNotReady;
    }
    ZelError MoveFileTo(int64_t position) {
        if (position < 0 || position > INT32_MAX) return ZelError::kBadPosition;
        return Pass(&IZelStream::SetPosition, static_cast<int32_t>(position));
    }
    // The bytes between the position and the end.
    ZelError GetRest(int32_t& rest) {
        int32_t position = 0, end = 0;
        ZelError error = GetPosition(&position);
        if (error == ZelError::kOk) error = GetEnd(&end);
        rest = static_cast<int32_t>(std::clamp<int64_t>(int64_t{end} - position, 0, INT32_MAX));
        return error;
    }

 private:
    int32_t Origin() const { return this->data().hasFilePositions ? 0 : this->data().dataBase; }

    ZelRef<IZelStream> file_;
    bool isOpen_ = false;
};

// A stream that can expand its data. Positions stay those of the coded bytes.
template <typename Self, typename Data>
class CodedSoundStream : public SoundStream<Self, Data> {
 public:
    using SoundStream<Self, Data>::SoundStream;

    ZelError GetEnd(int32_t* end) final {
        return this->data().hasFilePositions ? this->Pass(&IZelStream::GetEnd, end)
                                             : SoundStream<Self, Data>::GetEnd(end);
    }

    ZelError GetPositionToDict(IZelDict** anchor) final {
        if (anchor == nullptr) return ZelError::kBadArgument;
        int32_t position = 0;
        ZelRef<IZelDict> made;
        ZelError error = this->Pass(&IZelStream::GetPosition, &position);
        if (error == ZelError::kOk) error = ModletNewDict(this->host(), made.Out());
        const int32_t rate = format().bytesPerSecond;
        const double seconds = rate > 0 ? position / rate : 0;  // whole ones
        if (error == ZelError::kOk)
            error = made->Put(ZelDictType::kDouble, &seconds, sizeof(seconds), kZelKeyAnchorTime);
        *anchor = error == ZelError::kOk ? made.Detach() : nullptr;
        return error;
    }
    ZelError SetPositionFromDict(IZelDict* anchor) final {
        if (anchor == nullptr) return ZelError::kBadArgument;
        double seconds = 0;
        int32_t frame = 0;
        if (anchor->Get(ZelDictType::kDouble, &seconds, sizeof(seconds), kZelKeyAnchorTime) ==
            ZelError::kOk) {
            const double frames = seconds * format().sampleRate;
            if (!(frames >= 0 && frames <= INT32_MAX)) return ZelError::kBadPosition;
            frame = static_cast<int32_t>(frames);
        } else if (anchor->Get(ZelDictType::kLong, &frame, sizeof(frame), kZelKeyAnchorFrame) !=
                   ZelError::kOk) {
            return ZelError::kBadArgument;
        }
        return this->MoveFileTo(this->data().dataBase + int64_t{frame} * format().blockAlign);
    }

 protected:
    ~CodedSoundStream() = default;
    const ZelSoundFormat& format() const { return this->data().soundFormat; }
};
