// Assets and actors. An asset is media (or a transition) that a plug-in keeps for an icon of the piece: it
// has properties that scripts read and set, and stores them and its media with the piece. To be seen, an
// asset makes an actor: a sprite actor draws itself, answers hit tests and takes events; a transition actor
// leads from one picture to the next.
#pragma once

#include <array>
#include <cstdint>

#include "zel/graphics.h"
#include "zel/object.h"
#include "zel/registry.h"
#include "zel/stream.h"
#include "zel/values.h"

struct IZelMMAssetCallback;
struct IZelMMSpriteCallback;
struct IZelMMChangeCollector;

// Properties are named by symbols (IZelHostValue::SymbolFromString); kUnknownProperty for others. Media and
// properties are each written, read and freed on their own.
struct IZelMMXAsset : IUnknown {
    static constexpr ZelID kId = "AC401E5C-0001-A855-0000-0800072C6326";
    virtual ZelError GetProp(int32_t symbol, ZelMMValue* out) = 0;
    virtual ZelError SetProp(int32_t symbol, const ZelMMValue* value) = 0;
    virtual ZelError CallFunction(int32_t symbol, int32_t count, const ZelMMValue* arguments,
                                  ZelMMValue* result) = 0;  // the first of the arguments is empty
    virtual ZelError SetCallback(IZelMMAssetCallback* callback) = 0;
    virtual ZelError Notify(int32_t code, void* data) = 0;
    virtual ZelError GetDefaultRect(ZelRect* out) = 0;
    virtual ZelError PrepareNewContent(int32_t flags) = 0;
    virtual ZelError StreamOutMedia(IZelStream* stream) = 0;
    virtual ZelError StreamInMedia(IZelStream* stream) = 0;
    virtual ZelError FreeMedia() = 0;
    virtual ZelError GetInMemMediaSize(int32_t* size) = 0;
    virtual ZelError GetStreamOutMediaSize(int32_t* size) = 0;  // 0: nothing to store; -1: not known yet
    virtual ZelError StreamOutProps(IZelStream* stream) = 0;
    virtual ZelError StreamInProps(IZelStream* stream) = 0;
    virtual ZelError FreeProps() = 0;
    virtual ZelError GetInMemPropsSize(int32_t* size) = 0;
    virtual ZelError GetStreamOutPropsSize(int32_t* size) = 0;
    // An IZelMMXSpriteActor or IZelMMTransitionActor, as the asset's registry entry says.
    virtual ZelError NewXActor(void** actor) = 0;
    virtual ZelError InvokeMediaEditor(int32_t* changed) = 0;
    virtual ZelError InvokePropsEditor() = 0;
    virtual ZelError FinishPropsEditor(int32_t keep, int32_t* changed) = 0;
    virtual ZelError InvokeAboutBox() = 0;
    virtual ZelError ImageStaticThumb(IZelMMGC* context, const ZelRect& rect) = 0;
    virtual ZelError BeginImageAnimThumb(IZelMMGC* context, const ZelRect& rect) = 0;
    virtual ZelError ServiceImageAnimThumb(IZelMMGC* context, const ZelRect& rect) = 0;
    virtual ZelError EndImageAnimThumb(IZelMMGC* context, const ZelRect& rect) = 0;

 protected:
    ~IZelMMXAsset() = default;
};

// An object whose state is kept with the piece or the learner's records.
struct IZelModletPersist : IUnknown {
    static constexpr ZelID kId = "18DBCCF2-3671-11D0-82A3-080007F78FBF";
    virtual ZelError GetSaveSize(int32_t* size) = 0;  // 0: nothing to keep
    virtual ZelError Save(IZelStream* stream) = 0;
    virtual ZelError Load(IZelStream* stream) = 0;

 protected:
    ~IZelModletPersist() = default;
};

// --- Sprites ---

// How the player shows the sprite. Valid during the call that gets it.
struct ZelMMXSpriteInfo {
    ZelRect bounds;
    uint16_t layer = 1;  // 2: draws straight to the screen, above the others
    uint16_t reserved = 0;
    uint32_t flags = 0;
    ZelInk ink = ZelInk::kCopy;
    ZelMMColorSpec foreground;
    ZelMMColorSpec background;
    const ZelRect* source = nullptr;  // part of the image; null or empty: all of it
};

// Which events an actor wants and how it draws.
struct ZelMMXSpriteCaps {
    enum Events : int32_t {
        kWantsIdle = 0x01,
        kWantsMouse = 0x02,
        kWantsKeys = 0x04,  // also kActivate and kDeactivate
        kWantsWindow = 0x10,
        kWantsPause = 0x20,
        kWantsShown = 0x40,  // kShown and kGone
        kWantsSteps = 0x80,
    };
    int32_t events = 0;
    int32_t changes = 0;  // bit 0: don't ask for changes at each step
    int32_t layer = 0;    // 2: draws straight to the screen
    int32_t drawing = 0;  // 2: the same
};

// Actors ignore what they don't know.
enum class ZelSpriteEvent : int32_t {
    kIdle = 0,
    kMouseDown = 1,
    kDoubleClick = 2,
    kMouseUp = 3,  // over the sprite
    kMouseUpOutside = 4,
    kRightMouseDown = 5,
    kRightDoubleClick = 6,
    kRightMouseUp = 7,
    kRightMouseUpOutside = 8,
    kKey = 9,  // a character; 28 to 31 are left, right, up and down, 127 is Delete
    kKeyUp = 10,
    kActivate = 11,
    kDeactivate = 12,
    kStep = 13,
    kShown = 14,
    kGone = 15,
    kResume = 16,
    kPause = 17,
    kWindowShown = 18,
    kWindowClosing = 19,
    kAssetChanged = 22,
    kPointerEntered = 23,
    kPointerLeft = 24,
    kPointerMoved = 25,
};

struct ZelMMEventInfo {
    ZelSpriteEvent event = ZelSpriteEvent::kIdle;
    ZelPoint cursor;  // in the piece's window
    uint32_t ticks = 0;
    int32_t key = 0;
    IZelMMGC* context = nullptr;  // of the piece's window, with kIdle
    int32_t modifiers = 0;        // 1 Shift, 4 Alt, 10 Ctrl
};

struct ZelMMPlayerStateInfo {
    int32_t isShown = 0;  // the piece's window is there and not suspended
    int32_t reserved = 1;
};

struct IZelMMXSpriteActor : IUnknown {
    static constexpr ZelID kId = "AC401E76-0001-AEA7-0000-0800072C6326";
    virtual ZelError GetProp(int32_t symbol, ZelMMValue* out) = 0;
    virtual ZelError SetProp(int32_t symbol, const ZelMMValue* value) = 0;
    virtual ZelError CallFunction(int32_t symbol, int32_t count, const ZelMMValue* arguments,
                                  ZelMMValue* result) = 0;
    virtual ZelError SetCallback(IZelMMSpriteCallback* callback) = 0;
    virtual ZelError Notify(int32_t code, void* data) = 0;
    virtual ZelError GetCaps(ZelMMXSpriteCaps* caps) = 0;
    virtual ZelError CollectChanges(const ZelMMXSpriteInfo& info, IZelMMChangeCollector* collector) = 0;
    virtual ZelError ContainsPoint(const ZelMMXSpriteInfo& info, const ZelPoint& point, int32_t* hit) = 0;
    virtual ZelError Image(const ZelMMXSpriteInfo& info, const ZelMMPlayerStateInfo& state,
                           IZelMMGC* context) = 0;
    virtual ZelError Event(const ZelMMEventInfo& event, const ZelMMPlayerStateInfo& state,
                           int32_t* handled) = 0;

 protected:
    ~IZelMMXSpriteActor() = default;
};

// --- What the player gives to assets and actors ---

constexpr ZelID kZelAssetCallback = "7643527E-D128-11CF-93B4-0800076F51A0";

struct IZelMMAssetCallback : IUnknown {
    static constexpr ZelID kId = "5B0D82A6-3257-11D0-A222-00A02453444C";
    virtual ZelError GetCaps(int32_t* caps) = 0;                        // "assetCaps" of the asset's entry
    virtual ZelError AssetChanged(int16_t bits, int16_t moreBits) = 0;  // bit 0: media, bit 1: properties
    // Calls Notify of each of its sprite actors.
    virtual ZelError SendToListeners(int32_t code, void* data) = 0;
    virtual ZelError InvalidateBounds() = 0;
    virtual ZelError ReloadMedia() = 0;
    virtual ZelError UnloadMedia() = 0;

 protected:
    ~IZelMMAssetCallback() = default;
};

// The first four operations of IZelMMAssetCallback, under an older id.
struct IZelMMAssetCallbackOld : IUnknown {
    static constexpr ZelID kId = "ACC33D03-0136-8B39-0000-080007FC20C1";
    virtual ZelError GetCaps(int32_t* caps) = 0;
    virtual ZelError AssetChanged(int16_t bits, int16_t moreBits) = 0;
    virtual ZelError SendToListeners(int32_t code, void* data) = 0;
    virtual ZelError InvalidateBounds() = 0;

 protected:
    ~IZelMMAssetCallbackOld() = default;
};

struct IZelAssetCallbackInit : IUnknown {
    static constexpr ZelID kId = "0E1FF891-5451-11D0-85EB-00C04FD44677";
    // The player calls it, with its own wrapper of the asset.
    virtual ZelError SetAssetOwner(void* owner) = 0;

 protected:
    ~IZelAssetCallbackInit() = default;
};

// The icon that an asset belongs to, and values kept with it under the numbers 1 to 100.
struct IZelAssetIcon : IUnknown {
    static constexpr ZelID kId = "91432B40-3DCE-11D0-8151-00AA005F3C08";
    virtual ZelError GetIconRef(int32_t* icon) = 0;
    virtual ZelError Reserved4() = 0;
    virtual ZelError Reserved5() = 0;
    virtual ZelError Reserved6() = 0;
    virtual ZelError Reserved7() = 0;
    virtual ZelError GetIconValue(int32_t number, ZelMMValue* out) = 0;
    // Sets the value. From now on the asset's Notify gets the number and a ZelMMValue whenever the value changes.
    virtual ZelError SetIconValue(int32_t number, const ZelMMValue* value) = 0;
    virtual ZelError RescanIconValue(int32_t number) = 0;  // ends these calls of Notify

 protected:
    ~IZelAssetIcon() = default;
};

// Objects of the plug-in's that give and take a path. The player calls only the operations that have a name.
struct IZelPathSource : IUnknown {
    virtual ZelError Reserved3() = 0;
    virtual ZelError Reserved4() = 0;
    virtual ZelError Reserved5() = 0;
    virtual ZelError Reserved6() = 0;
    virtual ZelError Reserved7() = 0;
    virtual ZelError Reserved8() = 0;
    virtual ZelError Reserved9() = 0;
    virtual ZelError Reserved10() = 0;
    virtual ZelError Reserved11() = 0;
    virtual ZelError Reserved12() = 0;
    virtual ZelError Reserved13() = 0;
    virtual ZelError Reserved14() = 0;
    virtual ZelError Reserved15() = 0;
    virtual ZelError Reserved16() = 0;
    virtual ZelError Reserved17() = 0;
    virtual ZelError GetPathLength(int32_t* length) = 0;
    virtual ZelError GetPath(char* buffer, int32_t size) = 0;

 protected:
    ~IZelPathSource() = default;
};

struct IZelPathTarget : IUnknown {
    enum Kind : int32_t { kAnyPath = -1, kAddress = 4 };
    virtual ZelError SetPath(const char* path, Kind kind, int32_t reserved1, int32_t reserved2) = 0;
    virtual ZelError Reserved4() = 0;
    virtual ZelError Forwarded(int32_t argument) = 0;

 protected:
    ~IZelPathTarget() = default;
};

// The file that an asset's icon is linked to.
struct IZelAssetFile : IUnknown {
    static constexpr ZelID kId = "1C292400-1A7C-11D2-A718-00A0C98B9FF5";
    virtual ZelError CopyPath(IZelPathSource* source, int32_t reserved, IZelPathTarget* target) = 0;
    virtual ZelError SetIconFile(IZelPathSource* source) = 0;
    virtual ZelError OpenIconFile(IZelPathTarget* target) = 0;
    virtual ZelError ForwardCall(IZelPathTarget* object, int32_t argument) = 0;
    virtual ZelError Reserved7(int32_t) = 0;
    virtual int32_t HasIconFile() = 0;
    virtual ZelError OpenIconStream(IZelStream** out) = 0;
    virtual ZelError Reserved10() = 0;
    virtual ZelError SetExternalFlag(int32_t on) = 0;
    virtual int32_t GetExternalFlag() = 0;

 protected:
    ~IZelAssetFile() = default;
};

constexpr ZelID kZelSpriteCallback = "84E8B62A-D128-11CF-93B4-0800076F51A0";

struct IZelMMSpriteCallback : IUnknown {
    static constexpr ZelID kId = "8F274464-D126-11CF-B70A-0800076F51A0";
    virtual ZelError UpdateSprite() = 0;   // its image has changed: draws what CollectChanges then reports
    virtual ZelError RefreshSprite() = 0;  // its capabilities have changed
    virtual ZelError SpriteNotify(int32_t code, void* data) = 0;  // calls Notify of the asset
    virtual ZelError SetSpriteAsset(IZelMMXAsset* asset) = 0;     // these two are called by the player
    virtual ZelError SetSpriteMedia(int32_t object) = 0;

 protected:
    ~IZelMMSpriteCallback() = default;
};

// Events that a sprite sends to the piece (see scripting.h).
struct IZelSpriteEvents : IUnknown {
    static constexpr ZelID kId = "50A45060-473C-11D0-8151-00AA005F3C08";
    virtual ZelError NewPieceObject(void** out) = 0;  // an IZelPiece
    virtual ZelError SendEvent(int32_t name, int32_t count, const ZelMMValue* arguments) = 0;
    virtual ZelError SendEventWithReply(int32_t name, int32_t count, const ZelMMValue* arguments,
                                        int32_t replyRefcon) = 0;

 protected:
    ~IZelSpriteEvents() = default;
};

constexpr ZelID kZelChangeCollector = "D581007A-51B6-11CF-9634-080007EF5449";

// What has changed in a sprite's picture and must be drawn again.
struct IZelMMChangeCollector : IUnknown {
    static constexpr ZelID kId = "AC96CF79-0045-551B-0000-0040105023FB";
    // `rect` may also point to a ZelMMXSpriteInfo, which begins with a rectangle.
    virtual ZelError AddChangedRect(const ZelRect* rect) = 0;
    virtual ZelError AddChangedRectA(const ZelRect* rect) = 0;  // what lies below needs no drawing

 protected:
    ~IZelMMChangeCollector() = default;
};

struct IZelChangeCollectorInit : IUnknown {
    static constexpr ZelID kId = "7B40B32E-51CC-11CF-9D58-080007EF5449";
    virtual ZelError SetTarget(void* object) = 0;  // a display object of the player's, or null

 protected:
    ~IZelChangeCollectorInit() = default;
};

// --- Transitions ---

struct TransitionParams {
    int32_t chunk = 0;     // granularity in pixels, or smoothness up to 128
    int32_t duration = 0;  // milliseconds, up to 30000
    int32_t area = 1;      // only the changed area
    int32_t elapsed = 0;   // since the start; the player writes it before each call
    int32_t reserved = 0;
};

// Cue makes the first step. Continue is called until it sets `done`, or the user interrupts; then Finish,
// which leaves the whole new picture in the destination. After a failed Cue neither is called.
struct IZelMMTransitionActor : IUnknown {
    static constexpr ZelID kId = "AC401E9C-0001-B768-0000-0800072C6326";
    virtual ZelError Notify(int32_t code, void* data) = 0;
    virtual ZelError Cue(IZelMMGC* destination, IZelMMGC* source, const ZelRect& rect,
                         const TransitionParams& params) = 0;
    virtual ZelError Continue(IZelMMGC* destination, IZelMMGC* source, const ZelRect& rect,
                              const TransitionParams& params, int32_t* done) = 0;
    virtual ZelError Finish(IZelMMGC* destination, IZelMMGC* source, const ZelRect& rect,
                            const TransitionParams& params) = 0;

 protected:
    ~IZelMMTransitionActor() = default;
};
