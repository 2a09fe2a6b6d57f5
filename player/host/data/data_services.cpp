// The data services (zel/data.h): five small interfaces of one class.
#include <algorithm>
#include <cstring>

#include "player/host/data/data_object.h"
#include "player/host/data/reader_finder.h"
#include "player/host/registry/player_classes.h"
#include "player/host/registry/session.h"
#include "player/host/runtime/dictionary.h"
#include "zel/data.h"
#include "zel/file.h"
#include "zel/stream_base.h"
#include "zel/text.h"

namespace player {
namespace {

// Null after the session has ended.
ZelSession* SessionOf(const ZelInstanceHeader& instance) {
    return static_cast<ModletLibrary*>(instance.library)->session();
}

class DictMaker final : public ZelInterface<DictMaker, IZelDictMaker, ZelNoData> {
 public:
    using ZelInterface::ZelInterface;
    ZelError NewDict(IZelDict** out) override {
        ZelSession* const session = SessionOf(*instance());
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
        return name.empty() ? ZelError::kBadArgument : ZelCopyText(name, buffer, size, ZelError::kWrongSize);
    }
    ZelError Reserved5() override { return ZelError::kNotOffered; }
    ZelError Reserved6() override { return ZelError::kNotOffered; }
    ZelError FormatIdOfFile(const char* path, int32_t, int32_t, int32_t* found, uint16_t* format) override {
        ZelSession* const session = SessionOf(*instance());
        if (path == nullptr || format == nullptr || session == nullptr) return ZelError::kBadArgument;
        *format = FormatOfFile(session->registry(), path);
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
        return ZelCopyText(static_cast<const char*>(reference), buffer, size, ZelError::kWrongSize);
    }
};

class ReaderFinder final : public ZelInterface<ReaderFinder, IZelReaderFinder, ZelNoData> {
 public:
    using ZelInterface::ZelInterface;
    ZelError Reserved3() override { return ZelError::kNotOffered; }
    ZelError FindReaders(IZelDataObject* object, int32_t, const ZelID& receptorId,
                         IZelEnumTepAgentInfo** out) override {
        *out = nullptr;
        ZelSession* const session = SessionOf(*instance());
        if (session == nullptr) return ZelError::kWrongState;
        *out = NewReaderEnumerator(player::FindReaders(session->registry(), object, receptorId), host());
        return ZelError::kOk;
    }
};

// Over the bytes of a memory handle, which others may change or move meanwhile: fetched again for each call.
class HandleBytes final : public ZelStreamBase<PlainObject<IZelStream>> {
 public:
    HandleBytes(ZelRef<IZelHostMemory> memory, int32_t handle)
        : memory_(std::move(memory)), handle_(handle) {}

 private:
    ZelStreamState& state() override { return state_; }
    ZelError ReadAt(int32_t position, std::span<uint8_t> into, int32_t& done) override {
        done =
            ZelReadFromMemory(memory_->LockHandle(handle_), memory_->GetHandleSize(handle_), position, into);
        return ZelError::kOk;
    }
    ZelError WriteAt(int32_t position, std::span<const uint8_t> bytes, int32_t& done) override {
        const int32_t end = position + static_cast<int32_t>(bytes.size());
        if (end > Length() && memory_->SetHandleSize(handle_, end) == 0) return ZelError::kNoMemory;
        auto* const block = static_cast<uint8_t*>(memory_->LockHandle(handle_));
        if (block == nullptr) return ZelError::kNotReady;
        std::ranges::copy(bytes, block + position);
        done = end - position;
        return ZelError::kOk;
    }
    int64_t Length() override { return memory_->GetHandleSize(handle_); }
    bool MayGoTo(int32_t position) override { return position <= Length(); }

    const ZelRef<IZelHostMemory> memory_;
    const int32_t handle_;
    ZelStreamState state_;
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
