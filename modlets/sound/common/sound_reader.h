// What all sound readers share: the talk with the receptor (zel/sound.h). A format says what it is called, how its
// header is read and what it offers; its class must offer an IZelSoundStream too (sound_stream.h).
#pragma once

#include <array>

#include "modlets/framework/media_stream.h"
#include "modlets/framework/reader.h"
#include "modlets/sound/common/sound_stream.h"

struct SoundFileKind {
    ZelID classId;
    const char* name;
    const char* formatName;
    const char* creator;
    const char* fileType;
    const char* patterns;
    ZelError canRead;                 // the answer for any medium
    std::array<ZelID, 2> containers;  // best first
    // Whether the stream can undo the file's coding. It then offers the stored bytes first and the coding second,
    // and a receptor's buffers end with the one that holds as much as the stream is long.
    bool expands;
};

inline void DescribeSoundReader(RegistryWriter& registry, const SoundFileKind& kind) {
    DescribeAgent(registry, kind.classId,
                  {.name = kind.name,
                   .formatName = kind.formatName,
                   .patterns = kind.patterns,
                   .fileTypes = kind.fileType,
                   .creator = kind.creator});
    registry.Entry(kind.classId, IZelReader::kId)
        .Ids(kZelKeyUnderstoodReceptors, {IZelReceptorSoundBuffer::kId, IZelReceptorSoundStream::kId});
}

// `parse` reads the header of an open file into the class's data, with positions in the file.
template <const SoundFileKind& kind, typename Data, ZelError (*parse)(IZelStream& file, Data& data)>
class SoundReader final : public ModletStrictReader<SoundReader<kind, Data, parse>, Data,
                                                    IZelReceptorSoundBuffer, IZelReceptorSoundStream> {
 public:
    using SoundReader::ModletStrictReader::ModletStrictReader;

    ZelError CanRead(const ZelStorageMedium&, int32_t) override { return kind.canRead; }
    ZelError SetReaderDataSource(IZelDataObject* object) override {
        DropSound();
        return SoundReader::ModletStrictReader::SetReaderDataSource(object);
    }

    ZelError Read(IZelReceptor* receptor, const ZelID& receptorId) override {
        const bool takesStream = receptorId == IZelReceptorSoundStream::kId;
        if (receptor == nullptr || (!takesStream && receptorId != IZelReceptorSoundBuffer::kId))
            return ZelError::kBadArgument;
        if (!sound_) {
            const ZelError error = DeliverFormat(static_cast<IZelReceptorSound&>(*receptor));
            if (error != ZelError::kOk) return error;
        }
        if (!takesStream) return FillBuffer(static_cast<IZelReceptorSoundBuffer&>(*receptor));
        const ZelError error = sound_->SetPosition(0);
        if (error != ZelError::kOk) return error;
        return static_cast<IZelReceptorSoundStream&>(*receptor).SetStream(sound_.get());
    }

 private:
    void DropSound() { sound_ = {}; }

    ZelError DeliverFormat(IZelReceptorSound& receptor) {
        ZelRef<IZelStream> file;
        ZelRef<IZelSoundStream> sound;
        ZelError error = StreamOfMedia(this->host(), this->source().get(), kind.formatName, file);
        if (error == ZelError::kOk) error = this->QueryInterface(IZelSoundStream::kId, sound.OutAny());
        if (error == ZelError::kOk) error = sound->SetStream(file.get());
        if (error == ZelError::kOk) error = sound->Open(ZelStreamMode::kRead, ZelStreamAccess::kRandom);
        Data found;
        if (error == ZelError::kOk) error = parse(*file, found);
        if (error == ZelError::kOk) error = Agree(receptor, found);
        if (error != ZelError::kOk) return error;

        this->data() = found;
        error = receptor.SetFormat(found.soundFormat);
        if (error == ZelError::kOk) error = sound->SetReader(this);
        if (error == ZelError::kOk) sound_ = std::move(sound);
        delivered_ = 0;
        return error;
    }

    static ZelError Agree(IZelReceptorSound& receptor, SoundFile& found) {
        ZelSoundFormat& format = found.soundFormat;
        int32_t rate = format.sampleRate, bits = format.bitsPerSample;
        std::array containers = kind.containers;
        std::array codings = {kind.expands ? kZelNullID : format.compressionId, format.compressionId};
        const ZelError error =
            receptor.InquireFormat(1, &rate, 0, 1, &bits, containers.size(), containers.data(),
                                   kind.expands ? 2 : 1, codings.data());
        format.containerId = containers[0];
        format.compressionId = codings[0];
        found.dataBase = format.dataOffset;
        found.dataLength = format.dataSize;
        found.hasFilePositions = format.containerId != kZelNullID;
        if (!found.hasFilePositions) {
            format.dataOffset = format.startPosition = 0;
            format.endPosition = format.dataSize;
        }
        return error;
    }

    ZelError FillBuffer(IZelReceptorSoundBuffer& receptor) {
        const ZelRef<IZelSoundStream> sound = sound_;  // the receptor may give us another source meanwhile
        int32_t wanted = this->data().dataLength, size = 0, count = 0;
        void* buffer = nullptr;
        ZelError error = kind.expands ? sound->GetEnd(&wanted) : ZelError::kOk;
        if (error == ZelError::kOk) error = receptor.GetBuffer(wanted, &buffer, &size);
        // Expanded bytes say nothing about the position among the coded ones.
        const bool isExpanding = kind.expands && this->data().IsCoded();
        if (error == ZelError::kOk && !(isExpanding && delivered_ > 0))
            error = sound->SetPosition(static_cast<int32_t>(delivered_));
        if (error != ZelError::kOk) return error;

        const ZelError reading = sound->Read(buffer, size, &count);
        delivered_ += count;
        error = receptor.BufferFilled(buffer, count);
        if (reading != ZelError::kOk && reading != ZelError::kEndOfData) return reading;
        if (error != ZelError::kOk && error != ZelError::kEndOfData) return error;
        const bool isShort = isExpanding ? count == 0 : count < size;  // expanding seldom fills a buffer
        const bool isWhole = kind.expands && count == wanted;
        if (reading == ZelError::kOk && error == ZelError::kOk && !isShort && !isWhole)
            return ZelError::kMoreFollows;
        (void)sound->Close();
        DropSound();
        return ZelError::kOk;
    }

    ZelRef<IZelSoundStream> sound_;  // from the delivery of the format on
    int64_t delivered_ = 0;          // bytes, into buffers
};
