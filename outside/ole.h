// What the player and the four libraries of OLE 2 say to each other (library.h tells what a library is). The player is
// a container: it loads embedded and linked objects, has them draw, runs their verbs, lets them become active in its
// window and saves them. No such libraries come with it: it looks for them in its own folder and in C:\WINDOWS[\SYSTEM],
// not beside the piece.
//
// The player does not draw an object that is active in place. The object shows itself, by kQ6CreateObject (requests.h),
// and hides its own window. Keys reach it once it has sent message 7 to FrameInfo.frame, behind SetActiveObject.
//
// An interface pointer leads to an object whose first field is the address of a table of methods, in the order in which
// they stand here; each takes the object first. That is what C++ makes of the structs below, which is why this header
// is C++. Of the objects' interfaces only those methods are declared that the player calls. Whoever hands out an
// interface has counted it, and the receiver releases it; one that comes as an argument is only lent.
//
// Memory handles are blocks of Q6Services. Rectangles are in the client area of the window that they come with.
#pragma once

#include "library.h"

// An object ends by its last Release, never by delete.
#define OLE_NEVER_DELETED(Interface) \
 protected:                          \
    ~Interface() = default

namespace ole {

using Result = int32_t;  // below 0: a failure
constexpr Result kOk = 0, kNo = 1;
constexpr Result kNotImplemented = INT32_MIN + 1, kNoInterface = INT32_MIN + 4, kFailed = INT32_MIN + 8;

struct Id {
    uint32_t first;
    uint16_t second, third;
    uint8_t rest[8];
};
constexpr Id StandardId(uint32_t first) { return {first, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}}; }

struct Size {
    int32_t width, height;
};

enum Aspect : uint32_t { kContent = 1, kIcon = 4 };

struct IUnknown {
    static constexpr Id kId = StandardId(0);
    virtual Result QueryInterface(const Id* id, void** found) = 0;
    virtual uint32_t AddRef() = 0;
    virtual uint32_t Release() = 0;
    OLE_NEVER_DELETED(IUnknown);
};

// --- Names and storage ---

struct IMoniker : IUnknown {
    OLE_NEVER_DELETED(IMoniker);
};
struct ILockBytes : IUnknown {
    OLE_NEVER_DELETED(ILockBytes);
};

constexpr uint32_t kCreateMode = 0x1012, kOpenMode = 0x10012;
struct IStorage : IUnknown {
    virtual Result CopyTo(IStorage* destination) = 0;
    virtual Result Commit() = 0;
    OLE_NEVER_DELETED(IStorage);
};

// --- The container's side ---

struct IParseDisplayName : IUnknown {
    static constexpr Id kId = StandardId(0x11A);
    virtual Result ParseDisplayName(IUnknown* context, const char* name, uint32_t* eaten,
                                    IMoniker** moniker) = 0;
    OLE_NEVER_DELETED(IParseDisplayName);
};
struct IOleContainer : IParseDisplayName {
    static constexpr Id kId = StandardId(0x11B);
    virtual Result EnumObjects(uint32_t flags, IUnknown** objects) = 0;
    virtual Result LockContainer(bool lock) = 0;
    OLE_NEVER_DELETED(IOleContainer);
};
struct IOleItemContainer : IOleContainer {
    static constexpr Id kId = StandardId(0x11C);
    virtual Result GetObject(const char* item, uint32_t speed, IUnknown* context, const Id* id,
                             void** object) = 0;
    virtual Result GetObjectStorage(const char* item, IUnknown* context, const Id* id, void** storage) = 0;
    virtual Result IsRunning(const char* item) = 0;
    OLE_NEVER_DELETED(IOleItemContainer);
};

enum MonikerAssignment : uint32_t { kOnlyIfThere = 1, kForceAssign = 2, kUnassign = 3, kTemporary = 4 };
enum WhichMoniker : uint32_t { kContainerMoniker = 1, kRelativeMoniker = 2, kFullMoniker = 3 };

struct IOleClientSite : IUnknown {
    static constexpr Id kId = StandardId(0x118);
    virtual Result SaveObject() = 0;
    virtual Result GetMoniker(uint32_t assignment, uint32_t which, IMoniker** moniker) = 0;
    virtual Result GetContainer(IOleContainer** container) = 0;
    virtual Result ShowObject() = 0;
    virtual Result OnShowWindow(bool shows) = 0;
    virtual Result RequestNewObjectLayout() = 0;
    OLE_NEVER_DELETED(IOleClientSite);
};

struct IAdviseSink : IUnknown {
    static constexpr Id kId = StandardId(0x10F);
    virtual void OnDataChange() = 0;
    virtual void OnViewChange(uint32_t aspect) = 0;
    virtual void OnRename(IMoniker* moniker) = 0;
    virtual void OnSave() = 0;
    virtual void OnClose() = 0;
    OLE_NEVER_DELETED(IAdviseSink);
};

// --- Activation in place ---

struct MenuItem {
    const char* text;  // null: a separator
    uint16_t command;  // comes to the active object's window as message 0x111
};
struct Menu {
    const char* title;
    const MenuItem* items;
    uint32_t count;
    bool isContainers;  // the container has put it in, and knows its items
};
// The object owns it. The container copies it when it is set.
struct SharedMenu {
    static constexpr uint32_t kMost = 16;
    uint32_t count;
    Menu menus[kMost];
};
struct MenuGroupWidths {
    int32_t widths[6];
};

struct Accelerator {
    uint16_t virtualKey;
    bool control;
    uint16_t command;
};
struct FrameInfo {
    bool isMdi;
    Q6Window frame;
    const Accelerator* accelerators;
    uint32_t acceleratorCount;
};
struct Message {
    Q6Window window;
    uint32_t message;
    uintptr_t wParam;
    intptr_t lParam;
};

struct IOleWindow : IUnknown {
    virtual Result GetWindow(Q6Window* window) = 0;
    virtual Result ContextSensitiveHelp(bool enters) = 0;
    OLE_NEVER_DELETED(IOleWindow);
};

struct IOleInPlaceUIWindow;
struct IOleInPlaceActiveObject : IOleWindow {
    virtual Result ResizeBorder(const Q6Rect* border, IOleInPlaceUIWindow* window, bool isFrame) = 0;
    OLE_NEVER_DELETED(IOleInPlaceActiveObject);
};
struct IOleInPlaceObject : IOleWindow {
    static constexpr Id kId = StandardId(0x113);
    virtual Result InPlaceDeactivate() = 0;
    virtual Result SetObjectRects(const Q6Rect* position, const Q6Rect* clip) = 0;
    OLE_NEVER_DELETED(IOleInPlaceObject);
};

struct IOleInPlaceUIWindow : IOleWindow {
    static constexpr Id kId = StandardId(0x115);
    virtual Result GetBorder(Q6Rect* border) = 0;
    virtual Result RequestBorderSpace(const Q6Rect* widths) = 0;
    virtual Result SetBorderSpace(const Q6Rect* widths) = 0;
    virtual Result SetActiveObject(IOleInPlaceActiveObject* object, const char* name) = 0;
    OLE_NEVER_DELETED(IOleInPlaceUIWindow);
};
struct IOleInPlaceFrame : IOleInPlaceUIWindow {
    static constexpr Id kId = StandardId(0x116);
    virtual Result InsertMenus(SharedMenu* menu, MenuGroupWidths* widths) = 0;
    virtual Result SetMenu(const SharedMenu* menu, void* descriptor, Q6Window active) = 0;
    virtual Result RemoveMenus(SharedMenu* menu) = 0;
    virtual Result SetStatusText(const char* text) = 0;
    virtual Result EnableModeless(bool enable) = 0;
    virtual Result TranslateAccelerator(const Message* message) = 0;
    OLE_NEVER_DELETED(IOleInPlaceFrame);
};
struct IOleInPlaceSite : IOleWindow {
    static constexpr Id kId = StandardId(0x119);
    virtual Result CanInPlaceActivate() = 0;
    virtual Result OnInPlaceActivate() = 0;
    virtual Result OnUIActivate() = 0;
    virtual Result GetWindowContext(IOleInPlaceFrame** frame, IOleInPlaceUIWindow** document,
                                    Q6Rect* position, Q6Rect* clip, FrameInfo* info) = 0;
    virtual Result Scroll(Size by) = 0;
    virtual Result OnUIDeactivate(bool undoable) = 0;
    virtual Result OnInPlaceDeactivate() = 0;
    virtual Result DiscardUndoState() = 0;
    virtual Result DeactivateAndUndo() = 0;
    virtual Result OnPosRectChange(const Q6Rect* position) = 0;
    OLE_NEVER_DELETED(IOleInPlaceSite);
};

// --- The object's side ---

constexpr int32_t kPrimaryVerb = 0, kShowVerb = -1, kDiscardUndoVerb = -6;
struct Verb {
    int32_t id;
    const char* name;  // lent until the next call
};
struct IEnumOLEVERB : IUnknown {
    virtual Result Next(Verb* verb) = 0;  // kNo when none is left
    virtual Result Reset() = 0;
    OLE_NEVER_DELETED(IEnumOLEVERB);
};

constexpr uint32_t kIsLink = 0x40;  // in the miscellaneous status
struct IOleObject : IUnknown {
    static constexpr Id kId = StandardId(0x112);
    virtual Result SetHostNames(const char* application, const char* document) = 0;
    virtual Result SetMoniker(uint32_t which, IMoniker* moniker) = 0;
    virtual Result DoVerb(int32_t verb, const Message* message, IOleClientSite* site, int32_t index,
                          Q6Window window, const Q6Rect* position) = 0;
    virtual Result EnumVerbs(IEnumOLEVERB** verbs) = 0;
    virtual Result Update() = 0;
    virtual Result GetExtent(uint32_t aspect, Size* hundredthsOfMillimetres) = 0;
    virtual Result Advise(IAdviseSink* sink, uint32_t* connection) = 0;
    virtual Result Unadvise(uint32_t connection) = 0;
    virtual Result GetMiscStatus(uint32_t aspect, uint32_t* status) = 0;
    OLE_NEVER_DELETED(IOleObject);
};

constexpr uint32_t kAdviseAtOnce = 2;
struct IViewObject : IUnknown {
    static constexpr Id kId = StandardId(0x10D);
    virtual Result SetAdvise(uint32_t aspect, uint32_t flags, IAdviseSink* sink) = 0;
    OLE_NEVER_DELETED(IViewObject);
};

struct IPersistStorage : IUnknown {
    static constexpr Id kId = StandardId(0x10A);
    OLE_NEVER_DELETED(IPersistStorage);
};

enum UpdateOption : uint32_t { kAutomatic = 1, kManual = 3 };
struct IOleLink : IUnknown {
    static constexpr Id kId = StandardId(0x11D);
    virtual Result SetUpdateOptions(uint32_t option) = 0;
    OLE_NEVER_DELETED(IOleLink);
};

// --- The entries that the player calls, with their ordinals. Those in the lists must be there too. ---

// OLE2.DLL
using Initialize = Result(void* reserved);                                                          // 2
using Uninitialize = void();                                                                        // 3
using Load = Result(IStorage* storage, const Id* id, IOleClientSite* site, void** object);          // 12
using Save = Result(IPersistStorage* object, IStorage* storage, bool sameAsLoad);                   // 13
using CreateItemMoniker = Result(const char* delimiter, const char* item, IMoniker** moniker);      // 27
using ComposeMonikers = Result(IMoniker* first, IMoniker* rest, IMoniker** composite);              // 29
using SetMenuDescriptor = Result(void* descriptor, Q6Window frame, Q6Window active, void*, void*);  // 41
using CreateLockBytes = Result(void* block, bool freesBlock, ILockBytes** bytes);  // 54; null: a new one
using GetBlockOfLockBytes = Result(ILockBytes* bytes, void** block);               // 55
using Draw = Result(IUnknown* object, uint32_t aspect, Q6Canvas* canvas, const Q6Rect* rect);  // 58
using SetContainedObject = Result(IUnknown* object, bool contained);                           // 86
constexpr int kOtherOleEntries[] = {8, 9, 10, 18, 23, 26, 28, 35, 36, 49, 50, 67, 68, 74, 88};

// STORAGE.DLL
using CreateCompoundFile = Result(ILockBytes* bytes, uint32_t mode, uint32_t, IStorage** storage);  // 2
using OpenCompoundFile = Result(ILockBytes* bytes, IStorage*, uint32_t mode, void*, uint32_t,
                                IStorage** storage);  // 4

// COMPOBJ.DLL
using IsEqualId = bool(const Id* one, const Id* other);  // 18
using IdFromText = Result(const char* text, Id* id);     // 20

// D6OZOD.DLL, the companion
using ExtentToPixels = void(Q6Canvas* canvas, const Size* extent, Size* pixels);  // 8
using AskForInterface = void*(IUnknown* object, const Id* id);                    // 16
using CreateTemporaryStorage = IStorage*(uint32_t inMemory, uint32_t mode);       // 23
using SwitchAspect = Result(IOleObject* object, uint32_t* aspect, uint32_t newAspect, void* iconPicture,
                            bool deletesOld, bool setsUpAdvise, IAdviseSink* sink, bool* mustUpdate);  // 29
using DrawShading = void(const Q6Rect* rect, Q6Canvas* canvas, uint32_t, uint32_t, uint32_t);          // 100
constexpr int kOtherCompanionEntries[] = {5,  7,  25, 27, 30, 31, 33, 34, 43, 53,
                                          56, 58, 59, 85, 90, 91, 92, 94, 113};

}  // namespace ole
