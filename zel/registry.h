// The registry: what the host knows about the files in its MODLETS folder. It is a tree: a file has Modlets
// (one for each .k16 file), a Modlet has entries. A class writes entries when its Register is called, which
// happens for new and changed files only: everything else comes from the host's cache file.
//
// An entry is a dictionary about one class and one interface. The player searches entries to find readers,
// viewers, transitions and scripting objects, without loading the files that offer them.
#pragma once

#include <cstdint>

#include "zel/dictionary.h"
#include "zel/object.h"

// When a file was last written, in the old packed form: hours, minutes and seconds / 2; years since 1980,
// months and days.
struct ZelFileDate {
    uint32_t time = 0;
    uint32_t date = 0;
};

// Called for each file, Modlet or entry. Any answer but kOk ends the walk and becomes its result.
using ZelFileCallback = ZelError (*)(IZelDict* file, const char* path, uint32_t time, uint32_t date,
                                     int32_t osType, void* refcon);
using ZelModletCallback = ZelError (*)(IZelDict* modlet, void* refcon);
using ZelEntryCallback = ZelError (*)(IZelDict* entry, const ZelID* classId, const ZelID* interfaceId,
                                      void* refcon);
using ZelFolderEntryCallback = ZelError (*)(IZelDict* file, const char* path, uint32_t time, uint32_t date,
                                            int32_t osType, IZelDict* modlet, IZelDict* entry,
                                            const ZelID* classId, const ZelID* interfaceId, void* refcon);
constexpr ZelError kZelStopWalk = static_cast<ZelError>(1);  // enough seen; no failure

struct IZelCache : IUnknown {
    static constexpr ZelID kId = "AC3E7803-0002-8FE3-0000-080007160DC3";
    virtual ZelError EnumFiles(ZelFileCallback callback, void* refcon) = 0;  // path null: the player itself
    virtual ZelError EnumModlets(ZelModletCallback callback, void* refcon) = 0;
    virtual ZelError EnumEntries(ZelEntryCallback callback, void* refcon) = 0;
    // From now on Register of this Modlet's classes runs at every start.
    virtual ZelError SetAlwaysCallRegister(IZelDict* modlet) = 0;
    // A new entry, which belongs to the registry: the caller fills it and does not release it.
    virtual ZelError AddEntry(IZelDict* modlet, const ZelID& classId, const ZelID& interfaceId,
                              IZelDict** entry) = 0;
    // An instance of the entry's class, with the entry's interface unless another is named. The first one
    // makes the instance once and then answers the same again; the second makes a new one each time.
    virtual ZelError GetSavedInstance(IZelDict* entry, const ZelID* interfaceId, void** out) = 0;
    virtual ZelError CreateFromEntry(IZelDict* entry, const ZelID* interfaceId, void** out) = 0;
    // The entries of the files that lie in a folder now, subfolders to the given depth included.
    virtual ZelError EnumFolderEntries(const char* folder, int32_t depth, ZelFolderEntryCallback callback,
                                       void* refcon) = 0;
    virtual ZelError GetFilePath(IZelDict* file, char* buffer, int32_t size) = 0;

    // How the host itself keeps the registry; nothing for plug-ins.
    virtual ZelError ReadCache(const char* path) = 0;
    virtual ZelError WriteCache(const char* path) = 0;
    virtual ZelError RebuildIndex() = 0;
    virtual ZelError AddFile(const char* path, const ZelFileDate& date, int32_t osType, IZelDict** file) = 0;
    virtual ZelError RemoveFile(const char* path) = 0;
    virtual ZelError AddModlet(IZelDict* file, IUnknown* library, IZelDict** modlet) = 0;
    virtual ZelError Refresh() = 0;
    virtual ZelError RegisterClass(IZelDict* modlet, const ZelID& classId) = 0;
    virtual ZelError ApplyLoadOptions() = 0;

 protected:
    ~IZelCache() = default;
};

// A class that writes registry entries, its own or those of other classes in its file. When Register fails,
// all entries of the Modlet are dropped.
struct IZelRegister : IUnknown {
    static constexpr ZelID kId = "AC3E7803-0002-8FE5-0000-080007160DC3";
    virtual ZelError Register(IZelCache* registry, IZelDict* modlet) = 0;

 protected:
    ~IZelRegister() = default;
};

// Registers what depends on other files. This player never calls it: it calls Interrogate (below) instead.
struct IZelXRegister : IUnknown {
    static constexpr ZelID kId = "883EE6C4-DC1C-11CF-96B3-0800076F51A0";
    virtual ZelError RegisterOthers() = 0;

 protected:
    ~IZelXRegister() = default;
};

// A class of which one stands for many things (52 transitions, say) learns from its entry which it is.
struct IZelInitFromDict : IUnknown {
    static constexpr ZelID kId = "AC416431-000D-7D16-0000-080007160DC3";
    virtual ZelError InitFromDict(IZelDict* entry) = 0;

 protected:
    ~IZelInitFromDict() = default;
};

// Classes with an entry for one of these are called once when everything is registered, and once before the
// player ends.
struct IZelMMInterrogator : IUnknown {
    static constexpr ZelID kId = "AA3E3B1E-4773-11CF-824E-00009403C70F";
    virtual void Interrogate() = 0;

 protected:
    ~IZelMMInterrogator() = default;
};

struct IZelMMTerminator : IUnknown {
    static constexpr ZelID kId = "D74E09F4-4773-11CF-824E-00009403C70F";
    virtual void Terminate() = 0;

 protected:
    ~IZelMMTerminator() = default;
};

// Keys of an entry that more than one kind of plug-in uses. The host writes the first two.
inline constexpr char kZelKeyClassId[] = "ClassID";                          // kId
inline constexpr char kZelKeyInterfaceId[] = "InterfaceID";                  // kId
inline constexpr char kZelKeyName[] = "Name";                                // kText, shown to people
inline constexpr char kZelKeyFormat[] = "Format";                            // kText, "kZelCfFormat_TIFF"
inline constexpr char kZelKeyFileCreator[] = "FileCreator";                  // kText, four characters, "????"
inline constexpr char kZelKeyFileTypes[] = "FileTypes";                      // kText, four characters each
inline constexpr char kZelKeyMacScrapTypes[] = "MacScrapTypes";              // kText, likewise
inline constexpr char kZelKeyFileExts[] = "FileExts";                        // kText, "*.tif;*.tiff"
inline constexpr char kZelKeyMimeType[] = "MimeType";                        // kText
inline constexpr char kZelKeyFormatCategory[] = "FormatCategory";            // kText, "Image" or "Sound"
inline constexpr char kZelKeyFormatPlatforms[] = "FormatPlatforms";          // kText, "AllPlatforms"
inline constexpr char kZelKeyUnderstoodReceptors[] = "UnderstoodReceptors";  // kRaw, ids
inline constexpr char kZelKeyProvidedReceptors[] = "ProvidedReceptors";      // kRaw, ids
inline constexpr char kZelKeyHasUI[] = "HasUI";                              // kByte
inline constexpr char kZelKeyAgentAnimation[] = "Agent_Animation";           // kByte
inline constexpr char kZelKeyActorType[] = "actorType";                      // kLong: 1 sprite, 2 transition
inline constexpr char kZelKeySymbolString[] = "symbolString";                // kText, names an asset's class
inline constexpr char kZelKeyAssetCaps[] = "assetCaps";                      // kRaw, 4 bytes
inline constexpr char kZelKeyMsgTable[] = "msgTable";                        // kText, see scripting.h
constexpr int32_t kZelSpriteActorType = 1, kZelTransitionActorType = 2;

// An entry with this interface id tells how to load its file: under "ModletLoadControlOptions" a kLong of
// these bits.
enum ZelLoadOptions : int32_t { kZelLoadAtStart = 1, kZelNeverUnload = 2 };
constexpr ZelID kZelLoadControl = "70D7CCF4-615F-11CF-B48D-080007160DC3";
inline constexpr char kZelKeyLoadOptions[] = "ModletLoadControlOptions";
