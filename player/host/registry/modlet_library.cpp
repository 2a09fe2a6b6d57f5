#include "player/host/registry/modlet_library.h"

#include <cstring>

#include "player/core/internal_error.h"
#include "player/host/registry/session.h"
#include "player/host/runtime/allocator.h"
#include "player/host/runtime/dictionary.h"

namespace player {
namespace {

constexpr char kKeyClassInfo[] = "ModletClassInfo";
constexpr size_t kRecordSize = sizeof(ModletGetClassInfoRec);

// Out arguments are null after a failure, whatever a plug-in file has left there.
ZelError Checked(ZelError error, void** out) {
    if (error != ZelError::kOk) *out = nullptr;
    return error;
}

}  // namespace

ZelError ModletLibrary::Bind() {
    if (isLoaded()) return ZelError::kOk;
    std::string failure;
    module_ = platform::Module::Load(path_, &failure);
    if (!module_) {
        WriteErrorLog("Modlet", path_ + " cannot be loaded: " + failure);
        return ZelError::kNotLoadable;
    }
    isLoaded_ = true;
    const auto bind = [this]<typename Procedure>(const char* name, Procedure& procedure) {
        procedure = reinterpret_cast<Procedure>(module_.Symbol(name));
        if (procedure == nullptr) WriteErrorLog("Modlet", path_ + " has no " + name);
        return procedure != nullptr;
    };
    const bool isWhole = bind("DllGetClassObject", entryPoints_.getClassObject) &&
                         bind("DllGetInterface", entryPoints_.getInterface) &&
                         bind("DllGetClassForm", entryPoints_.getClassForm) &&
                         bind("DllCanUnloadNow", entryPoints_.canUnloadNow) &&
                         bind("DllGetClassInfo", entryPoints_.getClassInfo);
    return isWhole ? ZelError::kOk : ZelError::kNotOffered;
}

ZelError ModletLibrary::GetClassForm(const ZelID& classId, int32_t* size, ZelCreateProcedure* create,
                                     ZelDestroyProcedure* destroy) {
    if (const ZelError error = Bind(); error != ZelError::kOk) return error;
    if (entryPoints_.getClassForm == nullptr) return ZelError::kNotReady;
    return entryPoints_.getClassForm(classId, size, create, destroy);
}

ZelError ModletLibrary::GetClassObject(const ZelID& classId, const ZelID& interfaceId, void** out) {
    *out = nullptr;
    if (const ZelError error = Bind(); error != ZelError::kOk) return error;
    if (entryPoints_.getClassObject == nullptr) return ZelError::kNotReady;
    return Checked(entryPoints_.getClassObject(classId, interfaceId, out), out);
}

ZelError ModletLibrary::GetInterface(ZelInstanceHeader* instance, const ZelID& classId,
                                     const ZelID& interfaceId, void** out) {
    *out = nullptr;
    if (const ZelError error = Bind(); error != ZelError::kOk) return error;
    if (entryPoints_.getInterface == nullptr) return ZelError::kNotReady;
    return Checked(entryPoints_.getInterface(instance, classId, interfaceId, out), out);
}

std::span<const ModletGetClassInfoRec> ModletLibrary::GetClassInfo() {
    if (classInfo_.empty() && !TakeCachedClassInfo()) AskForClassInfo();
    if (classInfo_.empty()) return {};
    return std::span(classInfo_).first(classInfo_.size() - 1);
}

// A list that does not end as it must is dropped, and the file asked instead.
bool ModletLibrary::TakeCachedClassInfo() {
    const Dictionary::Entry* const cached = modlet_ == nullptr ? nullptr : modlet_->Find(kKeyClassInfo);
    if (cached == nullptr) return false;
    const std::string bytes = cached->bytes;
    const bool isRaw = cached->type == ZelDictType::kRaw;
    (void)modlet_->Remove(kKeyClassInfo);
    if (!isRaw || bytes.empty() || bytes.size() % kRecordSize != 0) return false;
    std::vector<ModletGetClassInfoRec> records(bytes.size() / kRecordSize);
    std::memcpy(static_cast<void*>(records.data()), bytes.data(), bytes.size());
    if (records.back().classId != kZelNullID) return false;
    classInfo_ = std::move(records);
    return true;
}

void ModletLibrary::AskForClassInfo() {
    if (Bind() != ZelError::kOk || entryPoints_.getClassInfo == nullptr || session_ == nullptr) return;
    ModletGetClassInfoRec* list = nullptr;
    if (entryPoints_.getClassInfo(&session_->allocator(), &list) != ZelError::kOk || list == nullptr) return;
    const size_t most = static_cast<size_t>(HostAllocator::SizeOf(list)) / kRecordSize;
    size_t count = 0;
    while (count < most && list[count].classId != kZelNullID) ++count;
    classInfo_.assign(list, list + count);
    classInfo_.emplace_back();
    session_->allocator().Free(list);
}

void ModletLibrary::CacheClassInfo() {
    if (modlet_ == nullptr || classInfo_.empty()) return;
    (void)modlet_->Put(ZelDictType::kRaw, classInfo_.data(),
                       static_cast<int32_t>(classInfo_.size() * kRecordSize), kKeyClassInfo);
}

void ModletLibrary::SetLoadOptions(int32_t options) {
    loadOptions_ = options;
    if (options & kZelLoadAtStart) (void)Bind();
}

ZelError ModletLibrary::CanUnload() const {
    if (locks_ > 0) return ZelError::kInUse;
    if (!isLoaded()) return ZelError::kOk;
    if ((loadOptions_ & kZelNeverUnload) || entryPoints_.canUnloadNow == nullptr) return ZelError::kInUse;
    return entryPoints_.canUnloadNow();
}

}  // namespace player
