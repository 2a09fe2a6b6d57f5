/*
 * Gathers plug-in libraries and files into a session, starts it and takes it down again.
 * AddBuiltIn and AddFolder come first; Start then builds the class table, after which both refuse,
 * creates the player's services and lets Modlets register. Interrogate follows, and the destructor
 * makes the matching Terminate calls and writes the cache. The free functions at the end work on a
 * single session held in playerSession, and those that look something up cope with its being null.
 */
#include "player/host/registry/session.h"

#include "modlets/common/file_class.h"
#include "platform/system/clock.h"
#include "platform/system/modules.h"
#include "platform/system/paths.h"
#include "player/core/resources.h"
#include "player/core/settings.h"
#include "player/host/registry/folder_scan.h"
#include "player/host/registry/instance.h"
#include "player/host/registry/player_classes.h"
#include "player/ui/show_message.h"
#include "zel/services.h"

namespace player {
namespace {

constexpr int kFolderDepth = 5;
constexpr int kModletFolderText = 7867, kCacheFileText = 7868;
constexpr int kCacheFolderText = 6808;
constexpr int kModletMessage = 23, kDuplicateText = 1, kFailureText = 2;

ZelSession* playerSession = nullptr;

// The stored names begin with a backslash.
std::string PathIn(std::string_view folder, int nameText) {
    return JoinPath(folder, LoadResString(nameText).substr(1));
}

std::string ModletFolder() { return PathIn(platform::ProgramFolder(), kModletFolderText); }

std::string CacheFile() {
    const std::string folder = ReadFolderSetting(LoadResString(kCacheFolderText));
    return PathIn(folder.empty() ? platform::WindowsFolder() : folder, kCacheFileText);
}

// Calls the one operation of every entry's class that has this interface, once in a run.
template <typename Interface>
void CallOnce(ZelSession& session, bool RegistryEntry::*done, void (Interface::*operation)()) {
    for (const ModletRegistry::Place& place : session.registry().AllEntries()) {
        RegistryEntry& entry = *place.entry;
        if (entry.*done || entry.GetId(kZelKeyInterfaceId) != Interface::kId) continue;
        const auto object = ZelCreate<Interface>(session, entry.GetId(kZelKeyClassId));
        // An entry is marked only after its call, so one whose class could not be created is tried
        // again by the next CallOnce for the same mark.
        if (!object) continue;
        ((*object).*operation)();
        entry.*done = true;
    }
}

}  // namespace

// An empty cacheFile gives a session that neither reads nor writes a cache.
ZelSession::ZelSession(std::string cacheFile, bool showsProgress)
    : allocator_(new HostAllocator),
      callback_(new HostCallback(*this)),
      registry_(new ModletRegistry(*this)),
      cacheFile_(std::move(cacheFile)),
      showsProgress_(showsProgress) {
    // A missing or damaged file leaves the registry empty, and every plug-in registers again.
    if (!cacheFile_.empty()) (void)registry_->ReadCache(cacheFile_.c_str());
}

// The order matters: Terminate needs the classes and the registry still in place, and WriteCache
// must come before LeaveSession, which empties the tree. A session that was never started writes
// nothing, so its unfinished tree does not replace the stored one.
ZelSession::~ZelSession() {
    if (wasInterrogated_) CallOnce(*this, &RegistryEntry::wasTerminated, &IZelMMTerminator::Terminate);
    if (!cacheFile_.empty() && classes_) (void)registry_->WriteCache(cacheFile_.c_str());
    registry_->LeaveSession();
    callback_->LeaveSession();
    for (const auto& library : libraries_) library->LeaveSession();
}

ZelError ZelSession::AddBuiltIn(const EntryPoints& entryPoints) {
    if (classes_) return ZelError::kWrongState;
    const ZelRef<ModletLibrary> library(new ModletLibrary(*this, entryPoints));
    // New libraries go to the front, so BuildClassTable takes them from the newest to the oldest.
    libraries_.insert(libraries_.begin(), library);
    IZelDict* file = nullptr;
    IZelDict* modlet = nullptr;
    const ZelError error = registry_->AddFile(nullptr, {}, 0, &file);
    return error != ZelError::kOk ? error : registry_->AddModlet(file, library.get(), &modlet);
}

ZelError ZelSession::AddFolder(std::string_view folder, int depth) {
    if (classes_) return ZelError::kWrongState;
    for (const ScannedFile& scanned : ZelScanFolder(folder, depth)) {
        IZelDict* file = nullptr;
        const ZelError error = registry_->AddFile(scanned.path.c_str(), scanned.date, 0, &file);
        if (error != ZelError::kOk) return error;
    }
    return ZelError::kOk;
}

ZelRef<ModletLibrary> ZelSession::AddLibrary(const std::string& path) {
    const ZelRef<ModletLibrary> library(new ModletLibrary(*this, path));
    libraries_.insert(libraries_.begin(), library);
    return library;
}

// Goes on after a failure and returns the first error: if Refresh and CreatePlayerServices both
// fail, the caller gets that of Refresh. The table has to be built before RegisterClasses, which
// walks it.
ZelError ZelSession::Start() {
    if (classes_) return ZelError::kWrongState;
    ZelError error = registry_->Refresh();
    BuildClassTable();
    const ZelError services = CreatePlayerServices();
    if (error == ZelError::kOk) error = services;
    const ZelError registered = RegisterClasses();
    if (error == ZelError::kOk) error = registered;
    (void)registry_->ApplyLoadOptions();
    return error;
}

void ZelSession::BuildClassTable() {
    classes_.emplace();
    for (const auto& library : libraries_)
        for (const ModletGetClassInfoRec& record : library->GetClassInfo())
            classes_->Add(record, library.get());
}

ZelError ZelSession::CreatePlayerServices() {
    ZelRef<IUnknown> services = ZelCreate<IUnknown>(*this, kZelPlayerCallback);
    if (!services || !ZelQuery<IZelHostMemory>(*services)) return ZelError::kMissingObject;
    callback_->SetPlayer(std::move(services));
    return ZelError::kOk;
}

ZelError ZelSession::RegisterClasses() {
    struct Candidate {
        RegisteredModlet* modlet;
        ZelID classId;
    };
    // Gathered before the first call, which gives the total for the progress display and fixes the
    // choice: a Modlet with two such classes gets both calls, whatever the first does to
    // needsRegistration.
    std::vector<Candidate> candidates;
    classes_->ForEach([&](const ModletGetClassInfoRec& record, ModletLibrary* library) {
        auto* const modlet = static_cast<RegisteredModlet*>(library->modlet());
        if (record.interfaceId == IZelRegister::kId && modlet != nullptr && modlet->needsRegistration)
            candidates.push_back({modlet, record.classId});
        return true;
    });
    if (candidates.empty()) return ZelError::kOk;

    // A dialog that was opened stays until it could be read, so it comes only when this has taken long already.
    constexpr uint32_t kPatienceMs = 500;
    const uint32_t started = platform::WorkClockMs();
    ZelRef<IZelHostProgress> progress;
    ZelError first = ZelError::kOk;
    for (size_t i = 0; i < candidates.size(); ++i) {
        // The unsigned difference survives a wrap of the clock: started at 0xFFFFFF00 and now at
        // 0x100 gives 512 ms, over the 500. The test runs only between classes, and a dialog that
        // fails to open is tried again before the next one.
        if (showsProgress_ && !progress && platform::WorkClockMs() - started > kPatienceMs) {
            progress = ZelCreate<IZelHostProgress>(*this, kZelPlayerCallback);
            if (progress && progress->ProgressOpen(0) != ZelError::kOk) progress = {};
        }
        if (progress)
            (void)progress->ProgressSetPos(static_cast<int32_t>(i), static_cast<int32_t>(candidates.size()));
        const ZelError error = registry_->RegisterClass(candidates[i].modlet, candidates[i].classId);
        if (first == ZelError::kOk) first = error;
    }
    if (progress) (void)progress->ProgressClose();
    return first;
}

// The flag tells the destructor that Terminate is due. Called again, this reaches only entries not
// yet marked.
void ZelSession::Interrogate() {
    wasInterrogated_ = true;
    CallOnce(*this, &RegistryEntry::wasInterrogated, &IZelMMInterrogator::Interrogate);
}

// --- The player's one session ---

void OpenPlayerSession() {
    // The pointer is set before anything is added or started, so that whatever Start calls can
    // find the session. A failed addition skips the later ones, yet Start and Interrogate still
    // run with what is there.
    playerSession = new ZelSession(CacheFile(), true);
    ZelSession& session = *playerSession;
    ZelError error = session.AddBuiltIn(PlayerEntryPoints());
    if (error == ZelError::kOk) error = session.AddBuiltIn(DataEntryPoints());
    if (error == ZelError::kOk) error = session.AddFolder(ModletFolder(), kFolderDepth);
    const ZelError started = session.Start();
    if (error == ZelError::kOk) error = started;
    session.Interrogate();
    if (session.hasDuplicates()) ShowMessage(kModletMessage, kDuplicateText);
    if (error != ZelError::kOk) ShowMessage(kModletMessage, kFailureText);
}

void ClosePlayerSession() {
    delete playerSession;  // plug-ins that end may still reach it
    playerSession = nullptr;
}

ZelSession* ZelGetSession() { return playerSession; }

ModletRegistry* ZelGetRegistry() { return playerSession ? &playerSession->registry() : nullptr; }

void ZelForEachFolderEntry(ZelFolderEntryCallback callback, void* refcon) {
    // The same folder and depth as in OpenPlayerSession; without a session the callback is not
    // called.
    if (playerSession)
        (void)playerSession->registry().EnumFolderEntries(ModletFolder().c_str(), kFolderDepth, callback,
                                                          refcon);
}

// Gives both interfaces or neither. On success the caller owns a reference through each pointer;
// if the second is refused, first lets go of its reference on return.
ZelError ZelCreateAndQuery(const ZelID& classId, const ZelID& interfaceId, void** out,
                           const ZelID& secondInterfaceId, void** second) {
    *out = nullptr;
    *second = nullptr;
    if (!playerSession) return ZelError::kWrongState;
    ZelRef<IUnknown> first;
    ZelError error = ZelCreateInstance(*playerSession, classId, interfaceId, first.OutAny());
    if (error != ZelError::kOk) return error;
    error = first->QueryInterface(secondInterfaceId, second);
    if (error == ZelError::kOk) {
        *out = first.Detach();
    } else {
        *second = nullptr;
    }
    return error;
}

}  // namespace player
