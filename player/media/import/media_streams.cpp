#include "player/media/import/media_streams.h"

#include "player/host/registry/instance.h"
#include "player/host/registry/session.h"
#include "player/host/runtime/plain_object.h"
#include "player/store/records/record_types.h"
#include "zel/file.h"
#include "zel/stream_base.h"

namespace player {

namespace {

class BytesStream final : public ZelStreamBase<PlainObject<IZelStream>> {
 public:
    explicit BytesStream(SharedBytes bytes) : bytes_(std::move(bytes)) {}

 private:
    ZelStreamState& state() override { return state_; }
    ZelError ReadAt(int32_t position, std::span<uint8_t> into, int32_t& done) override {
        done = ZelReadFromMemory(bytes_->data(), static_cast<int32_t>(bytes_->size()), position, into);
        return ZelError::kOk;
    }
    int64_t Length() override { return std::ssize(*bytes_); }

    const SharedBytes bytes_;
    ZelStreamState state_;
};

template <typename Setup>
ZelError NewStream(const ZelID& classId, ZelRef<Setup>& setup, ZelRef<IZelStream>& out) {
    return ZelCreateAndQuery(classId, Setup::kId, setup.OutAny(), IZelStream::kId, out.OutAny());
}

}  // namespace

ZelRef<IZelStream> NewBytesStream(SharedBytes bytes) {
    return ZelRef<IZelStream>(new BytesStream(std::move(bytes)));
}

ZelError NewRecordStream(RecordId record, ZelRef<IZelStream>& out) {
    ZelRef<IZelHandleControl> setup;
    RecordRef reference = {.valid = true, .type = kImportedMediaRecord, .id = record};
    const ZelError error = NewStream(kZelHandleStream, setup, out);
    return error == ZelError::kOk ? setup->AttachRecord(&reference) : error;
}

ZelError NewRecordListStream(IconRecordList records, ZelRef<IZelStream>& out) {
    ZelRef<IZelRecordSource> setup;
    const ZelError error = NewStream(kZelCallbackStream, setup, out);
    return error == ZelError::kOk ? setup->SetRecordList(&records) : error;
}

ZelError NewFileStream(const std::string& path, ZelRef<IZelStream>& out) {
    constexpr int32_t kBufferSize = 1024;
    ZelSession* const session = ZelGetSession();
    const auto file =
        session ? ZelCreate<IZelFileObject>(*session, kZelFileObject) : ZelRef<IZelFileObject>();
    const ZelError error = file ? file->SetSysSpec(path.c_str(), 1) : ZelError::kNoClass;
    return error == ZelError::kOk ? file->GetStream(kBufferSize, out.Out()) : error;
}

ZelError ReadStreamStart(IZelStream& stream, size_t most, Bytes& out) {
    ZelError error = stream.Open(ZelStreamMode::kRead, ZelStreamAccess::kSeekable);
    if (error != ZelError::kOk) return error;
    int32_t length = 0;
    error = stream.GetEnd(&length);
    out.resize(std::min(most, static_cast<size_t>(length)));
    if (error == ZelError::kOk) error = stream.Read(out.data(), static_cast<int32_t>(out.size()), nullptr);
    (void)stream.Close();
    return error;
}

}  // namespace player
