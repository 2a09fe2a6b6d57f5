// One plug-in file, or the player itself, which offers classes of its own through the same five functions.
// The file is loaded when something first needs its code; as long as its class list comes from the cache file
// and nobody makes an instance, that is never. Once loaded it stays, since objects of it may live anywhere.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "platform/system/modules.h"
#include "player/host/runtime/plain_object.h"
#include "zel/modlet.h"

namespace player {

class Dictionary;
class ZelSession;

struct EntryPoints {
    DllGetClassObjectProcedure getClassObject = nullptr;
    DllGetInterfaceProcedure getInterface = nullptr;
    DllGetClassFormProcedure getClassForm = nullptr;
    DllCanUnloadNowProcedure canUnloadNow = nullptr;
    DllGetClassInfoProcedure getClassInfo = nullptr;
};

class ModletLibrary final : public PlainObject<IUnknown> {
 public:
    ModletLibrary(ZelSession& session, std::string path) : session_(&session), path_(std::move(path)) {}
    ModletLibrary(ZelSession& session, const EntryPoints& builtIn)
        : session_(&session), entryPoints_(builtIn) {}

    // These load the file when they must. Its failures are their results.
    ZelError GetClassForm(const ZelID& classId, int32_t* size, ZelCreateProcedure* create,
                          ZelDestroyProcedure* destroy);
    ZelError GetClassObject(const ZelID& classId, const ZelID& interfaceId, void** out);
    ZelError GetInterface(ZelInstanceHeader* instance, const ZelID& classId, const ZelID& interfaceId,
                          void** out);

    // The file's class list without its end; empty when it can't be had. It comes from the Modlet's
    // dictionary when a cache file had it there, else from the file. It never changes afterwards: instances
    // and the class table point into it.
    std::span<const ModletGetClassInfoRec> GetClassInfo();
    void CacheClassInfo();  // puts it into the dictionary, for the cache file

    void SetLoadOptions(int32_t options);  // ZelLoadOptions
    // Nothing in the player uses this.
    ZelError CanUnload() const;
    void Lock() { ++locks_; }
    void Unlock() { --locks_; }

    // Null after the session, which objects that a plug-in never released outlive.
    ZelSession* session() const { return session_; }
    void LeaveSession() { session_ = nullptr; }
    const std::string& path() const { return path_; }  // empty: the player's own
    bool isLoaded() const { return isBuiltIn() || isLoaded_; }
    // The Modlet in the registry; null once its file is gone.
    Dictionary* modlet() const { return modlet_; }
    void setModlet(Dictionary* modlet) { modlet_ = modlet; }

 private:
    bool isBuiltIn() const { return path_.empty(); }
    ZelError Bind();
    bool TakeCachedClassInfo();
    void AskForClassInfo();

    ZelSession* session_;
    const std::string path_;
    platform::Module module_;
    bool isLoaded_ = false;  // also when an entry point is missing: it isn't tried again
    EntryPoints entryPoints_;
    int32_t locks_ = 0;
    int32_t loadOptions_ = 0;
    Dictionary* modlet_ = nullptr;
    std::vector<ModletGetClassInfoRec> classInfo_;
};

}  // namespace player
