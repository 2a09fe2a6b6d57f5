// The registry of plug-in files (zel/registry.h tells what it is for). Its tree is made of dictionaries:
// folders have files, files have Modlets, Modlets have entries. What plug-ins and the cache file see are the
// values in the dictionaries; what holds for this run only are fields beside them.
//
// Walks go over a copy of the tree's list, since whoever is called may add and remove entries.
#pragma once

#include <functional>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "player/host/registry/modlet_library.h"
#include "player/host/runtime/dictionary.h"
#include "zel/registry.h"

namespace player {

class ZelSession;

struct RegistryEntry final : Dictionary {
    using Dictionary::Dictionary;
    ZelRef<IUnknown> savedInstance;
    bool wasInterrogated = false;
    bool wasTerminated = false;
};

struct RegisteredModlet final : Dictionary {
    using Dictionary::Dictionary;
    ZelRef<ModletLibrary> library;
    bool needsRegistration = false;
    bool calledRegister = false;                 // successfully, in this run
    std::vector<ZelRef<RegistryEntry>> entries;  // the newest first, as all lists here
};

struct RegisteredFile final : Dictionary {
    using Dictionary::Dictionary;
    std::string path;      // empty: the player itself
    bool isThere = false;  // found by this run's scan; without that nothing of it is ever loaded
    std::vector<ZelRef<RegisteredModlet>> modlets;
};

struct RegisteredFolder final : Dictionary {
    using Dictionary::Dictionary;
    std::vector<ZelRef<RegisteredFile>> files;
};

class ModletRegistry final : public PlainObject<IZelCache> {
 public:
    explicit ModletRegistry(ZelSession& session) : session_(&session) {}

    ZelError EnumFiles(ZelFileCallback callback, void* refcon) override;
    ZelError EnumModlets(ZelModletCallback callback, void* refcon) override;
    ZelError EnumEntries(ZelEntryCallback callback, void* refcon) override;
    ZelError SetAlwaysCallRegister(IZelDict* modlet) override;
    ZelError AddEntry(IZelDict* modlet, const ZelID& classId, const ZelID& interfaceId,
                      IZelDict** entry) override;
    ZelError GetSavedInstance(IZelDict* entry, const ZelID* interfaceId, void** out) override;
    ZelError CreateFromEntry(IZelDict* entry, const ZelID* interfaceId, void** out) override;
    ZelError EnumFolderEntries(const char* folder, int32_t depth, ZelFolderEntryCallback callback,
                               void* refcon) override;
    ZelError GetFilePath(IZelDict* file, char* buffer, int32_t size) override;
    ZelError ReadCache(const char* path) override;
    ZelError WriteCache(const char* path) override;
    ZelError RebuildIndex() override;
    ZelError AddFile(const char* path, const ZelFileDate& date, int32_t osType, IZelDict** file) override;
    ZelError RemoveFile(const char* path) override;
    ZelError AddModlet(IZelDict* file, IUnknown* library, IZelDict** modlet) override;
    ZelError Refresh() override;
    ZelError RegisterClass(IZelDict* modlet, const ZelID& classId) override;
    ZelError ApplyLoadOptions() override;

    struct Place {
        ZelRef<RegisteredFile> file;
        ZelRef<RegisteredModlet> modlet;
        ZelRef<RegistryEntry> entry;
    };
    std::vector<Place> AllEntries() const;

    // Without a copy, for those who call no plug-in meanwhile.
    template <typename Visit>
    void VisitEntries(Visit visit) const {
        for (const auto& folder : folders_)
            for (const auto& file : folder->files)
                for (const auto& modlet : file->modlets)
                    for (const auto& entry : modlet->entries) visit(*entry);
    }

    void LeaveSession();  // for those who keep it longer: it is empty from now on

 private:
    void Clear();  // lets go of everything, objects of plug-ins included
    ~ModletRegistry() override { Clear(); }
    static void DropModlets(RegisteredFile& file);
    static void DropEntries(RegisteredModlet& modlet);
    RegisteredFile* FindFile(const IZelDict* file) const;
    RegisteredModlet* FindModlet(const IZelDict* modlet) const;
    RegisteredFolder& FolderOf(std::string_view path);

    ZelSession* session_;
    std::vector<ZelRef<RegisteredFolder>> folders_;
    std::unordered_map<std::string, RegisteredFile*> byPath_;
};

}  // namespace player
