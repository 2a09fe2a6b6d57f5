// The data services (zel/data.h): five small interfaces of one class.
#include <algorithm>
#include <cstring>

#include "player/host/data/data_object.h"
#include "player/host/runtime/dictionary.h"
#include "player/host/services/player_classes.h"
#include "player/host/data/reader_finder.h"
#include "player/host/registry/session.h"
#include "zel/data.h"
#include "zel/file.h"

namespace player {
namespace {

ZelError CopyText(std::string_view text, char* buffer, int32_t size) {
    if (buffer == nullptr || size < 1) return ZelError::kBadArgument;
    if (text.size() >= static_cast<size_t>(size)) return ZelError::kWrongSize;
    buffer[text.copy(buffer, text.size())] = '\0';
    return ZelError::kOk;
}

class DictMaker final : public ZelInterface<DictMaker, IZelDictMaker, ZelNoData> {
 public:
    using ZelInterface::ZelInterface;
    ZelError NewDict(IZelDict** out) override {
        ZelSession* const session = static_cast<ModletLibrary*>(instance()->library)->session();
        *out = session == nullptr ? nullptr : new Dictionary(session->keys());
        return session == nullptr ? ZelError::kWrongState : ZelError::kOk;
    }
};

class FormatTable final : public ZelInterface<FormatTable, IZelFormatTable, ZelNoData> {
 public:
    using ZelInterface::ZelInterface;
    ZelError FormatIdFromName(const char* name, uint16_t* format) override {
        if (name == nullptr || format == nullptr) return ZelError::kBadArgument;
        *format = player::FormatIdFromName(name);
        return ZelError::kOk;
    }
    ZelError FormatNameFromId(int32_t format, char* buffer, int32_t size) override {
        const std::string name = player::FormatNameFromId(static_cast<uint16_t>(format));
        return name.empty() ? ZelError::kBadArgument : CopyText(name, buffer, size);
    }
    ZelError Reserved5() override { return ZelError::kNotOffered; }
    ZelError Reserved6() override { return ZelError::kNotOffered; }
    ZelError FormatIdOfFile(const char* path, int32_t, int32_t, int32_t* found, uint16_t* format) override {
        const ZelRef<IZelCache> registry(host().GetCache());
        if (path == nullptr || format == nullptr || !registry) return ZelError::kBadArgument;
        *format = FormatOfFile(*registry, path);
        if (found != nullptr) *found = *format != 0;
        return *format != 0 ? ZelError::kOk : ZelError::kBadArgument;
    }
};

class DataObjectMaker final : public ZelInterface<DataObjectMaker, IZelDataObjectMaker, ZelNoData> {
 public:
    using ZelInterface::ZelInterface;
    ZelError NewDataObject(IZelDataObject** out) override {
        *out = new DataObject;
        return ZelError::kOk;
    }
    ZelError Reserved4() override { return ZelError::kNotOffered; }
    ZelError PutFile(IZelDataObject* object, const ZelFormatRecord& format, const char* path,
                     int32_t) override {
        if (object == nullptr || path == nullptr) return ZelError::kBadArgument;
        return object->SetData(format, {kZelMediumFile, const_cast<char*>(path)});
    }
    ZelError PutStream(IZelDataObject* object, const ZelFormatRecord& format, IZelStream* stream) override {
        if (object == nullptr || stream == nullptr) return ZelError::kBadArgument;
        return object->SetData(format, {kZelMediumStream, stream});
    }
    ZelError Reserved7() override { return ZelError::kNotOffered; }
    ZelError Reserved8() override { return ZelError::kNotOffered; }
    ZelError StreamFromDataObject(IZelDataObject* object, const ZelFormatRecord& format,
                                  IZelStream** out) override {
        *out = nullptr;
        if (object == nullptr) return ZelError::kBadArgument;
        ZelStorageMedium medium;
        ZelError error = object->GetData(format, &medium);
        if (error != ZelError::kOk) return error;
        error = StreamFromMedium(medium, out);
        ReleaseZelMedium(medium);
        return error;
    }
    ZelError StreamFromMedium(const ZelStorageMedium& medium, IZelStream** out) override {
        *out = nullptr;
        if (medium.reference == nullptr) return ZelError::kBadArgument;
        if (medium.kind == kZelMediumStream) {
            *out = ZelRef<IZelStream>::Share(static_cast<IZelStream*>(medium.reference)).Detach();
            return ZelError::kOk;
        }
        if (medium.kind != kZelMediumFile) return ZelError::kBadArgument;
        void* made = nullptr;
        ZelError error = host().CreateInstance(kZelFileObject, IZelFileObject::kId, &made);
        const ZelRef<IZelFileObject> file(static_cast<IZelFileObject*>(made));
        if (error == ZelError::kOk) error = file->SetSysSpec(static_cast<const char*>(medium.reference), 0);
        return error == ZelError::kOk ? file->GetStream(0, out) : error;
    }
    ZelError ReleaseMedium(ZelStorageMedium* medium) override {
        if (medium != nullptr) ReleaseZelMedium(*medium);
        return ZelError::kOk;
    }
    ZelError Reserved12() override { return ZelError::kNotOffered; }
    ZelError Reserved13() override { return ZelError::kNotOffered; }
    ZelError PathFromMedium(const void* reference, int32_t size, char* buffer) override {
        if (reference == nullptr) return ZelError::kBadArgument;
        return CopyText(static_cast<const char*>(reference), buffer, size);
    }
};

class ReaderFinder final : public ZelInterface<ReaderFinder, IZelReaderFinder, ZelNoData> {
 public:
    using ZelInterface::ZelInterface;
    ZelError Reserved3() override { return ZelError::kNotOffered; }
    ZelError FindReaders(IZelDataObject* object, int32_t, const ZelID& receptorId,
                         IZelEnumTepAgentInfo** out) override {
        *out = nullptr;
        const ZelRef<IZelCache> registry(host().GetCache());
        if (!registry) return ZelError::kWrongState;
        *out = NewReaderEnumerator(player::FindReaders(*registry, object, receptorId), host());
        return ZelError::kOk;
    }
};

// Over the bytes of a memory handle, which others may change or move meanwhile: fetched again for each call.
class HandleBytes final : public PlainObject<IZelStream> {
 public:
    HandleBytes(ZelRef<IZelHostMemory> memory, int32_t handle)
        : memory_(std::move(memory)), handle_(handle) {}

    ZelError Open(ZelStreamMode mode, ZelStreamAccess access) override {
        if (isOpen_) return ZelError::kAlreadyOpen;
        mode_ = mode;
        access_ = access;
        position_ = 0;
        isOpen_ = true;
        return ZelError::kOk;
    }
    ZelError Close() override {
        if (!isOpen_) return ZelError::kNotOpen;
        isOpen_ = false;
        return ZelError::kOk;
    }
    ZelError Read(void* buffer, int32_t count, int32_t* done) override {
        int32_t read = 0;
        const ZelError error = ReadAhead(buffer, count, &read);
        position_ += read;
        if (done != nullptr) *done = read;
        return error;
    }
    ZelError ReadAhead(void* buffer, int32_t count, int32_t* done) override {
        if (done != nullptr) *done = 0;
        if (!isOpen_) return ZelError::kNotOpen;
        if (count < 0) return ZelError::kBadMode;
        const auto* const bytes = static_cast<const char*>(memory_->LockHandle(handle_));
        const int32_t there =
            bytes == nullptr ? 0 : std::clamp(memory_->GetHandleSize(handle_) - position_, 0, count);
        if (there > 0) std::memcpy(buffer, bytes + position_, static_cast<size_t>(there));
        if (done != nullptr) *done = there;
        return there < count ? ZelError::kEndOfData : ZelError::kOk;
    }
    ZelError Write(const void* buffer, int32_t count, int32_t* done) override {
        if (done != nullptr) *done = 0;
        if (!isOpen_) return ZelError::kNotOpen;
        if (mode_ == ZelStreamMode::kRead) return ZelError::kNotAllowed;
        if (count < 0) return ZelError::kBadMode;
        if (count > INT32_MAX - position_) return ZelError::kStreamFull;
        const int32_t end = position_ + count;
        if (end > memory_->GetHandleSize(handle_) && memory_->SetHandleSize(handle_, end) == 0)
            return ZelError::kNoMemory;
        auto* const bytes = static_cast<char*>(memory_->LockHandle(handle_));
        if (bytes == nullptr) return ZelError::kNotReady;
        if (count > 0) std::memcpy(bytes + position_, buffer, static_cast<size_t>(count));
        position_ = end;
        if (done != nullptr) *done = count;
        return ZelError::kOk;
    }
    ZelError GetPosition(int32_t* position) override {
        *position = position_;
        return isOpen_ ? ZelError::kOk : ZelError::kNotOpen;
    }
    ZelError SetPosition(int32_t position) override {
        if (!isOpen_) return ZelError::kNotOpen;
        if (position < 0 || position > memory_->GetHandleSize(handle_)) return ZelError::kBadPosition;
        position_ = position;
        return ZelError::kOk;
    }
    ZelError GetEnd(int32_t* length) override {
        *length = memory_->GetHandleSize(handle_);
        return isOpen_ ? ZelError::kOk : ZelError::kNotOpen;
    }
    ZelError Flush() override { return ZelError::kOk; }
    ZelError GetModes(ZelStreamMode* mode, ZelStreamAccess* access) override {
        *mode = mode_;
        *access = access_;
        return isOpen_ ? ZelError::kOk : ZelError::kNotOpen;
    }

 private:
    const ZelRef<IZelHostMemory> memory_;
    const int32_t handle_;
    bool isOpen_ = false;
    ZelStreamMode mode_ = ZelStreamMode::kRead;
    ZelStreamAccess access_ = ZelStreamAccess::kSequential;
    int32_t position_ = 0;
};

class HandleStreamMaker final : public ZelInterface<HandleStreamMaker, IZelHandleStreamMaker, ZelNoData> {
 public:
    using ZelInterface::ZelInterface;
    ZelError Reserved3() override { return ZelError::kNotOffered; }
    ZelError StreamOverHandle(int32_t handle, int32_t, int32_t, int32_t, int32_t, IZelStream** out) override {
        *out = nullptr;
        auto memory = ZelQuery<IZelHostMemory>(host());
        if (!memory) return ZelError::kWrongState;
        if (memory->LockHandle(handle) == nullptr) return ZelError::kBadArgument;
        *out = new HandleBytes(std::move(memory), handle);
        return ZelError::kOk;
    }
};

}  // namespace

ZelClass DataServicesClass() {
    return ZelMakeClass<ZelNoData, DictMaker, FormatTable, DataObjectMaker, ReaderFinder, HandleStreamMaker>(
        kZelDataServices, 1);
}

}  // namespace player
