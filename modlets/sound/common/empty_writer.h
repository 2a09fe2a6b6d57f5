// The writer that the WAV and VOX classes offer. It takes a source and has it read into a receptor that keeps
// nothing: no byte is ever written, and the answer is that more would follow.
#pragma once

#include "modlets/framework/reader.h"
#include "modlets/framework/writer.h"
#include "zel/sound.h"

// Lets a source run through a read while its sound goes nowhere. The writer holds on to a reader
// and, when told to write, passes it the IZelReceptorSoundBuffer that a query on the writer itself
// yields; the receptor agrees to any format and hands out a buffer of no bytes. A source must be
// set first, or WriteToZelStream and GetMaxWriteSize answer kBadArgument. Options are kept and
// given back, but no write looks at them.
class EmptyReceptor final : public ZelInterface<EmptyReceptor, IZelReceptorSoundBuffer, ZelNoData> {
 public:
    using ZelInterface::ZelInterface;

    ZelError SetRefCon(void*) override { return ZelError::kOk; }
    ZelError SetStatus(void*) override { return ZelError::kOk; }
    // The arrays stay as they came, so a SoundReader goes on with its own first choices,
    // containers[0] and codings[0].
    ZelError InquireFormat(int32_t, int32_t*, int32_t, int32_t, int32_t*, int32_t, ZelID*, int32_t,
                           ZelID*) override {
        return ZelError::kOk;
    }
    ZelError SetFormat(const ZelSoundFormat&) override { return ZelError::kOk; }
    // SoundStream::Read accepts the null buffer because the count is 0. For uncoded sound,
    // SoundReader then finds 0 < 0 false, so the buffer does not count as short and the read does
    // not end there.
    ZelError GetBuffer(int32_t, void** buffer, int32_t* size) override {
        *buffer = nullptr;
        *size = 0;
        return ZelError::kOk;
    }
    ZelError BufferFilled(void*, int32_t) override { return ZelError::kOk; }
};

enum class FirstOptions { kNone, kEmpty };

template <FirstOptions firstOptions>
class EmptyWriter final : public ModletWriter<EmptyWriter<firstOptions>, ZelNoData, IZelReceptorSoundBuffer> {
 public:
    using EmptyWriter::ModletWriter::ModletWriter;
    ZelError Prepare() {
        // With kNone the options stay null until SetWriterOptions gives some.
        return firstOptions == FirstOptions::kEmpty ? GetDefaultWriterOptions(options_.Out()) : ZelError::kOk;
    }

    ZelError SetWriterDataSource(IZelReader* reader) override {
        if (reader == nullptr) return ZelError::kBadArgument;
        ZelID id;
        // The loop has no bound of its own: it relies on the reader to fail past its last
        // receptor. The earlier source stays in place then.
        for (int32_t i = 0; id != IZelReceptorSoundBuffer::kId; ++i)
            if (reader->GetNthUnderstoodReceptorID(i, &id) != ZelError::kOk) return ZelError::kDamagedMedia;
        source_ = ZelRef<IZelReader>::Share(reader);
        return ZelError::kOk;
    }

    ZelError SetWriterOptions(IZelDict* options) override {
        options_ = ZelRef<IZelDict>::Share(options);
        return ZelError::kOk;
    }
    ZelError GetWriterOptions(IZelDict** options) override {
        if (options == nullptr) return ZelError::kBadArgument;
        *options = ZelRef(options_).Detach();
        return ZelError::kOk;
    }
    ZelError GetDefaultWriterOptions(IZelDict** options) override {
        return ModletNewDict(this->host(), options);
    }
    ZelError GetWriterOptionsFromUser(ZelWindow, IZelDict** options) override {
        if (options != nullptr) *options = nullptr;
        return ZelError::kBadArgument;
    }
    ZelError GetMaxWriteSize(int32_t* size) override {
        if (!source_ || size == nullptr) return ZelError::kBadArgument;
        *size = -1;  // no limit
        return ZelError::kOk;
    }

    ZelError WriteToZelStorageMedium(const ZelStorageMedium& medium) override {
        ZelRef<IZelDataObjectMaker> services;
        ZelRef<IZelStream> stream;
        ZelError error = ModletCreate(this->host(), kZelDataServices, services);
        if (error == ZelError::kOk) error = services->StreamFromMedium(medium, stream.Out());
        if (error == ZelError::kOk) error = stream->Open(ZelStreamMode::kWrite, ZelStreamAccess::kSequential);
        if (error != ZelError::kOk) return error;
        error = WriteToZelStream(stream.get());
        // kMoreFollows is not kOk, so it skips the flush and reaches the caller. The stream is
        // closed either way, and a failure to close shows only if nothing failed before.
        if (error == ZelError::kOk) error = stream->Flush();
        const ZelError closing = stream->Close();
        return error != ZelError::kOk ? error : closing;
    }
    ZelError WriteToZelStream(IZelStream*) override {
        if (!source_) return ZelError::kBadArgument;
        const auto receptor = ZelQuery<IZelReceptorSoundBuffer>(*this);
        return receptor ? source_->Read(receptor.get(), IZelReceptorSoundBuffer::kId) : ZelError::kNoMemory;
    }

 private:
    ZelRef<IZelReader> source_;
    ZelRef<IZelDict> options_;
};
