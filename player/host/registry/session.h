// The running plug-in host. It finds the plug-in files in the player's MODLETS folder, knows from its cache
// file what those offer that have not changed, lets the others register, and makes objects of all classes. A
// file that is broken, missing or there twice is left aside; the player runs with what remains.
//
//     session.AddBuiltIn(...);   the player's own classes
//     session.AddFolder(...);
//     session.Start();           from here on classes can be created
//     session.Interrogate();
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "player/host/registry/host_callback.h"
#include "player/host/registry/modlet_library.h"
#include "player/host/registry/registry.h"
#include "player/host/runtime/allocator.h"
#include "player/host/runtime/class_table.h"
#include "player/host/runtime/string_pool.h"

namespace player {

class ZelSession {
 public:
    // An empty cache path: nothing is kept. Progress is shown only while plug-ins take long to register.
    explicit ZelSession(std::string cacheFile, bool showsProgress = false);
    ~ZelSession();  // lets plug-ins terminate and writes the cache file
    ZelSession(const ZelSession&) = delete;
    ZelSession& operator=(const ZelSession&) = delete;

    // Both only before Start, else kWrongState.
    ZelError AddBuiltIn(const EntryPoints& entryPoints);
    ZelError AddFolder(std::string_view folder, int depth);

    // The first failure of a class that should have registered; all others are registered all the same.
    ZelError Start();
    bool hasDuplicates() const { return classes_ && classes_->hasDuplicates(); }
    void Interrogate();

    HostAllocator& allocator() { return *allocator_; }
    HostCallback& callback() { return *callback_; }
    ModletRegistry& registry() { return *registry_; }
    ZelStringPool& keys() { return *keys_; }
    const ClassTable* classTable() const { return classes_ ? &*classes_ : nullptr; }  // null before Start
    std::span<const ZelRef<ModletLibrary>> libraries() const { return libraries_; }

    ZelRef<ModletLibrary> AddLibrary(const std::string& path);

 private:
    void BuildClassTable();
    ZelError CreatePlayerServices();
    ZelError RegisterClasses();

    const std::shared_ptr<ZelStringPool> keys_ = std::make_shared<ZelStringPool>();
    ZelRef<HostAllocator> allocator_;
    ZelRef<HostCallback> callback_;
    ZelRef<ModletRegistry> registry_;
    std::vector<ZelRef<ModletLibrary>> libraries_;  // the newest first
    std::optional<ClassTable> classes_;
    const std::string cacheFile_;
    const bool showsProgress_;
    bool wasInterrogated_ = false;
};

// --- The player's one session ---

void OpenPlayerSession();  // whatever is wrong with plug-ins is shown and does not stop the player
void ClosePlayerSession();
ZelSession* ZelGetSession();       // null before and after
ModletRegistry* ZelGetRegistry();  // likewise

// Each entry of the files that lie in the MODLETS folder now.
void ZelForEachFolderEntry(ZelFolderEntryCallback callback, void* refcon);

// Creates an object and asks it for a second interface; both or none.
ZelError ZelCreateAndQuery(const ZelID& classId, const ZelID& interfaceId, void** out,
                           const ZelID& secondInterfaceId, void** second);

}  // namespace player
