#include "player/host/registry/registry.h"

#include <algorithm>
#include <cstring>

#include "platform/system/codepage.h"
#include "platform/system/files.h"
#include "player/host/registry/folder_scan.h"
#include "player/host/registry/host_callback.h"
#include "player/host/registry/registry_cache.h"
#include "player/host/registry/session.h"
#include "zel/text.h"

namespace player {
namespace {

constexpr char kKeyFolder[] = "DirSpec";
constexpr char kKeyFileName[] = "FileName";
constexpr char kKeyDate[] = "Date";
constexpr char kKeyOsType[] = "OsType";
constexpr char kKeyModletsAdded[] = "FileHasModletEntriesAdded";
constexpr char kKeyAlwaysRegister[] = "AlwaysCallRegister";

template <typename Node>
Node* AddFirst(std::vector<ZelRef<Node>>& list, ZelStringPool& keys) {
    list.insert(list.begin(), ZelRef<Node>(new Node(keys)));
    return list.front().get();
}

ZelFileDate DateOf(const Dictionary& file) {
    ZelFileDate date;
    const Dictionary::Entry* const stored = file.Find(kKeyDate);
    if (stored != nullptr && stored->bytes.size() == sizeof(date))
        std::memcpy(&date, stored->bytes.data(), sizeof(date));
    return date;
}

bool IsOlder(const ZelFileDate& a, const ZelFileDate& b) {
    return a.date != b.date ? a.date < b.date : a.time < b.time;
}

bool HoldsModlet(std::string_view path) { return path.ends_with(".k16") || path.ends_with(".K16"); }

const char* PathOrNull(const RegisteredFile& file) { return file.path.empty() ? nullptr : file.path.c_str(); }

std::string FolderPartOf(std::string_view path) {
    return std::string(path.substr(0, platform::AnsiFindLast(path, "\\") + 1));
}

}  // namespace

// --- Walks ---

std::vector<ModletRegistry::Place> ModletRegistry::AllEntries() const {
    std::vector<Place> all;
    for (const auto& folder : folders_)
        for (const auto& file : folder->files)
            for (const auto& modlet : file->modlets)
                for (const auto& entry : modlet->entries) all.push_back({file, modlet, entry});
    return all;
}

ZelError ModletRegistry::EnumFiles(ZelFileCallback callback, void* refcon) {
    std::vector<ZelRef<RegisteredFile>> all;
    for (const auto& folder : folders_) all.insert(all.end(), folder->files.begin(), folder->files.end());
    for (const auto& file : all) {
        const ZelFileDate date = file->path.empty() ? ZelFileDate() : DateOf(*file);
        const ZelError answer =
            callback(file.get(), PathOrNull(*file), date.time, date.date, file->GetLong(kKeyOsType), refcon);
        if (answer != ZelError::kOk) return answer;
    }
    return ZelError::kOk;
}

ZelError ModletRegistry::EnumModlets(ZelModletCallback callback, void* refcon) {
    std::vector<ZelRef<RegisteredModlet>> all;
    for (const auto& folder : folders_)
        for (const auto& file : folder->files)
            all.insert(all.end(), file->modlets.begin(), file->modlets.end());
    for (const auto& modlet : all)
        if (const ZelError answer = callback(modlet.get(), refcon); answer != ZelError::kOk) return answer;
    return ZelError::kOk;
}

ZelError ModletRegistry::EnumEntries(ZelEntryCallback callback, void* refcon) {
    for (const Place& place : AllEntries()) {
        const ZelID classId = place.entry->GetId(kZelKeyClassId);
        const ZelID interfaceId = place.entry->GetId(kZelKeyInterfaceId);
        const ZelError answer = callback(place.entry.get(), &classId, &interfaceId, refcon);
        if (answer != ZelError::kOk) return answer;
    }
    return ZelError::kOk;
}

ZelError ModletRegistry::EnumFolderEntries(const char* folder, int32_t depth, ZelFolderEntryCallback callback,
                                           void* refcon) {
    if (folder == nullptr) return ZelError::kBadArgument;
    for (const ScannedFile& scanned : ZelScanFolder(folder, depth)) {
        const auto known = byPath_.find(scanned.path);
        if (known == byPath_.end()) return ZelError::kNotFound;
        const auto file = ZelRef<RegisteredFile>::Share(known->second);
        std::vector<Place> places;
        for (const auto& modlet : file->modlets)
            for (const auto& entry : modlet->entries) places.push_back({file, modlet, entry});
        for (const Place& place : places) {
            const ZelID classId = place.entry->GetId(kZelKeyClassId);
            const ZelID interfaceId = place.entry->GetId(kZelKeyInterfaceId);
            const ZelError answer = callback(file.get(), file->path.c_str(), scanned.date.time,
                                             scanned.date.date, file->GetLong(kKeyOsType), place.modlet.get(),
                                             place.entry.get(), &classId, &interfaceId, refcon);
            if (answer != ZelError::kOk) return answer;
        }
    }
    return ZelError::kOk;
}

RegisteredFile* ModletRegistry::FindFile(const IZelDict* file) const {
    for (const auto& folder : folders_)
        for (const auto& candidate : folder->files)
            if (candidate.get() == file) return candidate.get();
    return nullptr;
}

RegisteredModlet* ModletRegistry::FindModlet(const IZelDict* modlet) const {
    for (const auto& folder : folders_)
        for (const auto& file : folder->files)
            for (const auto& candidate : file->modlets)
                if (candidate.get() == modlet) return candidate.get();
    return nullptr;
}

// --- Entries and the objects made from them ---

ZelError ModletRegistry::SetAlwaysCallRegister(IZelDict* modlet) {
    RegisteredModlet* const known = FindModlet(modlet);
    if (known == nullptr || !known->library) return ZelError::kBadArgument;
    known->PutFlag(kKeyAlwaysRegister, true);
    return ZelError::kOk;
}

ZelError ModletRegistry::AddEntry(IZelDict* modlet, const ZelID& classId, const ZelID& interfaceId,
                                  IZelDict** entry) {
    *entry = nullptr;
    RegisteredModlet* const known = FindModlet(modlet);
    if (known == nullptr || !known->library) return ZelError::kBadArgument;
    RegistryEntry* const made = AddFirst(known->entries, known->keys());
    made->PutId(kZelKeyClassId, classId);
    made->PutId(kZelKeyInterfaceId, interfaceId);
    *entry = made;
    return ZelError::kOk;
}

ZelError ModletRegistry::CreateFromEntry(IZelDict* entry, const ZelID* interfaceId, void** out) {
    *out = nullptr;
    if (entry == nullptr) return ZelError::kBadArgument;
    if (session_ == nullptr) return ZelError::kWrongState;
    ZelID classId, ownInterface;
    ZelError error = entry->Get(ZelDictType::kId, &classId, sizeof(classId), kZelKeyClassId);
    if (error == ZelError::kOk)
        error = entry->Get(ZelDictType::kId, &ownInterface, sizeof(ownInterface), kZelKeyInterfaceId);
    if (error != ZelError::kOk) return error;
    ZelRef<IUnknown> made;
    error = session_->callback().CreateInstance(classId, interfaceId == nullptr ? ownInterface : *interfaceId,
                                                made.OutAny());
    if (error != ZelError::kOk) return error;
    if (const auto initial = ZelQuery<IZelInitFromDict>(*made)) error = initial->InitFromDict(entry);
    if (error == ZelError::kOk) *out = made.Detach();
    return error;
}

ZelError ModletRegistry::GetSavedInstance(IZelDict* entry, const ZelID* interfaceId, void** out) {
    *out = nullptr;
    ZelRef<RegistryEntry> known;
    VisitEntries([&](RegistryEntry& candidate) {
        if (&candidate == entry) known = ZelRef<RegistryEntry>::Share(&candidate);
    });
    if (!known) return ZelError::kBadArgument;
    if (known->savedInstance) {
        const ZelID own = known->GetId(kZelKeyInterfaceId);
        return known->savedInstance->QueryInterface(interfaceId == nullptr ? own : *interfaceId, out);
    }
    const ZelError error = CreateFromEntry(entry, interfaceId, out);
    if (error == ZelError::kOk) known->savedInstance = ZelQuery<IUnknown>(*static_cast<IUnknown*>(*out));
    return error;
}

ZelError ModletRegistry::RegisterClass(IZelDict* modlet, const ZelID& classId) {
    const auto known = ZelRef<RegisteredModlet>::Share(FindModlet(modlet));
    if (!known || !known->needsRegistration) return ZelError::kOk;
    ZelRef<IZelRegister> registering;
    const ZelError error =
        session_->callback().CreateInstance(classId, IZelRegister::kId, registering.OutAny());
    if (error != ZelError::kOk) return error;
    if (registering->Register(this, known.get()) == ZelError::kOk) {
        known->calledRegister = true;
    } else {
        DropEntries(*known);
    }
    return ZelError::kOk;
}

ZelError ModletRegistry::ApplyLoadOptions() {
    for (const Place& place : AllEntries())
        if (place.modlet->library && place.entry->GetId(kZelKeyInterfaceId) == kZelLoadControl)
            place.modlet->library->SetLoadOptions(place.entry->GetLong(kZelKeyLoadOptions));
    return ZelError::kOk;
}

// --- Files ---

ZelError ModletRegistry::GetFilePath(IZelDict* file, char* buffer, int32_t size) {
    const RegisteredFile* const known = FindFile(file);
    if (known == nullptr || buffer == nullptr) return ZelError::kBadArgument;
    if (known->path.empty()) return static_cast<ZelError>(-1);
    return ZelCopyText(known->path, buffer, size, ZelError::kWrongSize);
}

RegisteredFolder& ModletRegistry::FolderOf(std::string_view path) {
    const std::string spec = FolderPartOf(path);
    for (const auto& folder : folders_)
        if (folder->GetText(kKeyFolder) == spec) return *folder;
    RegisteredFolder* const made = AddFirst(folders_, session_->keys());
    (void)made->Put(ZelDictType::kRaw, spec.c_str(), static_cast<int32_t>(spec.size() + 1), kKeyFolder);
    return *made;
}

ZelError ModletRegistry::AddFile(const char* path, const ZelFileDate& date, int32_t osType, IZelDict** file) {
    if (session_ == nullptr) return ZelError::kWrongState;
    const std::string name = path == nullptr ? "" : path;
    const auto indexed = byPath_.find(name);
    RegisteredFile* known = name.empty() || indexed == byPath_.end() ? nullptr : indexed->second;
    const bool isNew = known == nullptr;
    if (isNew) {
        known = AddFirst(FolderOf(name).files, session_->keys());
        known->path = name;
        if (!name.empty()) byPath_[name] = known;
    }
    if (isNew || IsOlder(DateOf(*known), date)) {
        DropModlets(*known);
        if (!name.empty()) {
            known->PutText(kKeyFileName, name.substr(platform::AnsiFindLast(name, "\\") + 1));
            (void)known->Put(ZelDictType::kBytes8, &date, sizeof(date), kKeyDate);
        }
        known->PutLong(kKeyOsType, osType);
    }
    known->isThere = true;
    *file = known;
    return ZelError::kOk;
}

ZelError ModletRegistry::RemoveFile(const char* path) {
    const auto indexed = path == nullptr ? byPath_.end() : byPath_.find(path);
    if (indexed == byPath_.end()) return ZelError::kNotFound;
    const auto file = ZelRef<RegisteredFile>::Share(indexed->second);
    byPath_.erase(indexed);
    for (const auto& folder : folders_)
        std::erase_if(folder->files, [&](const auto& candidate) { return candidate.get() == file.get(); });
    DropModlets(*file);
    return ZelError::kOk;
}

ZelError ModletRegistry::AddModlet(IZelDict* file, IUnknown* library, IZelDict** modlet) {
    *modlet = nullptr;
    RegisteredFile* const known = FindFile(file);
    if (known == nullptr) return ZelError::kBadArgument;
    RegisteredModlet* const made = AddFirst(known->modlets, known->keys());
    if (library != nullptr) {
        made->library = ZelRef<ModletLibrary>::Share(static_cast<ModletLibrary*>(library));
        made->library->setModlet(made);
    }
    *modlet = made;
    return ZelError::kOk;
}

ZelError ModletRegistry::RebuildIndex() {
    byPath_.clear();
    for (const auto& folder : folders_) {
        const std::string spec = folder->GetText(kKeyFolder);
        if (spec.empty()) continue;
        for (const auto& file : folder->files) {
            file->path = spec + file->GetText(kKeyFileName);
            byPath_[file->path] = file.get();
        }
    }
    return ZelError::kOk;
}

// After the scan: files that are gone leave, Modlets get their library, and those without entries are marked
// for registration.
ZelError ModletRegistry::Refresh() {
    for (const auto& folder : folders_) {
        std::vector<ZelRef<RegisteredFile>> gone;
        std::erase_if(folder->files, [&](const auto& file) {
            if (!file->isThere) gone.push_back(file);
            return !file->isThere;
        });
        for (const auto& file : gone) {
            byPath_.erase(file->path);
            DropModlets(*file);
        }
        for (const auto& file : folder->files) {
            if (file->modlets.empty() && HoldsModlet(file->path)) AddFirst(file->modlets, file->keys());
            file->PutFlag(kKeyModletsAdded, true);
            for (const auto& modlet : file->modlets) {
                if (!modlet->library && !file->path.empty()) {
                    modlet->library = session_->AddLibrary(file->path);
                    modlet->library->setModlet(modlet.get());
                }
                if (modlet->GetFlag(kKeyAlwaysRegister) && !modlet->calledRegister) DropEntries(*modlet);
                modlet->needsRegistration = modlet->entries.empty();
            }
        }
    }
    return ZelError::kOk;
}

// --- Letting go. Objects of plug-ins may call back while they end, so they go last. ---

void ModletRegistry::DropEntries(RegisteredModlet& modlet) {
    const auto entries = std::exchange(modlet.entries, {});
    for (const auto& entry : entries) {
        const auto instance = std::exchange(entry->savedInstance, {});
        entry->RemoveObjects();
    }
}

void ModletRegistry::DropModlets(RegisteredFile& file) {
    const auto modlets = std::exchange(file.modlets, {});
    file.Clear();
    for (const auto& modlet : modlets) {
        DropEntries(*modlet);
        modlet->RemoveObjects();
        if (modlet->library) modlet->library->setModlet(nullptr);
        modlet->library = {};
    }
}

void ModletRegistry::LeaveSession() {
    Clear();
    session_ = nullptr;
}

void ModletRegistry::Clear() {
    byPath_.clear();
    const auto folders = std::exchange(folders_, {});
    for (const auto& folder : folders)
        for (const auto& file : folder->files) DropModlets(*file);
}

// --- The cache file ---

ZelError ModletRegistry::ReadCache(const char* path) {
    if (session_ == nullptr) return ZelError::kWrongState;
    Clear();
    const auto bytes = platform::ReadWholeFile(path);
    if (!bytes) return ZelError::kInputOutput;
    const ZelError error = DecodeRegistry(*bytes, session_->keys(), folders_);
    if (error != ZelError::kOk) folders_.clear();
    (void)RebuildIndex();
    return error;
}

ZelError ModletRegistry::WriteCache(const char* path) {
    if (session_ == nullptr) return ZelError::kWrongState;
    for (const auto& folder : folders_)
        for (const auto& file : folder->files)
            for (const auto& modlet : file->modlets)
                if (modlet->library) modlet->library->CacheClassInfo();
    const Bytes bytes = EncodeRegistry(folders_, session_->keys());
    if (const auto old = platform::ReadWholeFile(path); old && *old == bytes) return ZelError::kOk;
    const platform::FileError error = platform::ReplaceFile(path, bytes);
    return error == platform::FileError::kNone ? ZelError::kOk : ZelError::kInputOutput;
}

}  // namespace player
