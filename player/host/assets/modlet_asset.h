// The player's hold on a plug-in's asset (zel/assets.h) and on the sprites that show it.
//
//     auto asset = std::make_shared<ModletAssetRef>();
//     if (asset->Attach(std::move(viewer)) == ZelError::kOk) (void)ModletSprite::Create(asset, {}, sprite);
//
// Both are held by shared pointers: a sprite keeps its asset, and whoever calls a plug-in keeps what he calls, since the
// plug-in may run a script that erases it. The callback objects that plug-ins get know their owner only while it lives.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "platform/system/types.h"
#include "player/script/values/value.h"
#include "player/store/records/record_id.h"
#include "zel/assets.h"

namespace player {

class ModletSprite;

// As it stands it serves an asset that finds its own media, a viewer; ExternalAsset keeps them with an icon.
class ModletAssetRef : public std::enable_shared_from_this<ModletAssetRef> {
 public:
    enum Caps : int32_t { kExternalFlag = 0x4000, kIgnoresLinkedFile = 0x8000 };
    enum Changes : int16_t { kMediaChanged = 1, kPropertiesChanged = 2 };

    ModletAssetRef();
    ModletAssetRef(const ModletAssetRef&) = delete;
    ModletAssetRef& operator=(const ModletAssetRef&) = delete;
    virtual ~ModletAssetRef();

    // Gives the asset its callback. After a failure there is no asset, and nothing below may be called.
    ZelError Attach(ZelRef<IZelMMXAsset> asset, int32_t assetCaps = 0);
    IZelMMXAsset& asset() const { return *asset_; }
    ZelError ModletGetBounds(platform::Rect& out);  // the plug-in is asked once

    virtual NodeId icon() const { return 0; }
    ZelError LoadMedia();  // unless they are there
    ZelError ReloadMedia();
    ZelError UnloadMedia();

    // --- For the callback object ---
    static std::shared_ptr<ModletAssetRef> FromAddress(const void* address);  // null unless one lives there
    void AssetChanged(int16_t bits);
    void SendToListeners(int32_t code, void* data);
    void InvalidateBounds() { bounds_.reset(); }
    int32_t caps = 0;
    bool hasSprites() const { return locks_ > 0; }

 protected:
    virtual ZelError ReadMedia() { return ZelError::kOk; }
    virtual void MediaStateChanged() {}  // their size, or whether they may be purged

    int16_t dirty_ = 0;  // Changes that are not saved
    bool mediaLoaded_ = false;

 private:
    friend class ModletSprite;
    std::vector<std::shared_ptr<ModletSprite>> Listeners() const;  // the newest first

    ZelRef<IZelMMXAsset> asset_;
    std::optional<platform::Rect> bounds_;
    int locks_ = 0;
};
using ModletAssetPtr = std::shared_ptr<ModletAssetRef>;

// One sprite actor of an asset, with its callback. The actor is released with it.
class ModletSprite : public std::enable_shared_from_this<ModletSprite> {
 public:
    // What the actor may ask of whatever shows it. Where one is empty the actor is told kNoSprite.
    struct View {
        std::function<ZelError()> update;   // its image has changed
        std::function<ZelError()> refresh;  // its capabilities have
    };

    // Loads the media, makes the actor, gives it its callback and asks for its capabilities. It sends no event.
    static ZelError Create(const ModletAssetPtr& asset, View view, std::shared_ptr<ModletSprite>& out);
    ModletSprite(const ModletSprite&) = delete;
    ModletSprite& operator=(const ModletSprite&) = delete;
    ~ModletSprite();

    IZelMMXSpriteActor& actor() const { return *actor_; }
    ModletAssetRef& asset() const { return *asset_; }
    const ZelMMXSpriteCaps& caps() const { return caps_; }
    bool Wants(ZelMMXSpriteCaps::Events events) const { return (caps_.events & events) != 0; }
    ZelError AskCaps();

    // True when the actor has handled it. Without a point the pointer's place is sent; kIdle comes with a context of
    // the presentation window.
    bool SendEvent(ZelSpriteEvent event, std::optional<platform::Point> point = {}, int32_t key = 0);
    // `window` is the one that the canvas draws in, else kNoWindow.
    ZelError Draw(const ZelMMXSpriteInfo& info, platform::Canvas& canvas, platform::WindowId window);
    bool ContainsPoint(const ZelMMXSpriteInfo& info, platform::Point point);

    // For the callback object; null when it is gone.
    static std::shared_ptr<ModletSprite> FromNumber(int32_t number);
    View view;

 private:
    explicit ModletSprite(ModletAssetPtr asset);

    const ModletAssetPtr asset_;
    const int32_t number_;
    ZelRef<IZelMMXSpriteActor> actor_;
    ZelMMXSpriteCaps caps_;
};
using ModletSpritePtr = std::shared_ptr<ModletSprite>;

// --- Properties and functions, by symbol. `Target` is IZelMMXAsset or IZelMMXSpriteActor. Values are copied; one that
// is handed out is cleared after a failure. ---
template <typename Target>
ZelError ModletGetProperty(Target& target, int32_t symbol, ScriptValue& out);
template <typename Target>
ZelError ModletSetProperty(Target& target, int32_t symbol, const ScriptValue& value);
template <typename Target>
ZelError ModletCallFunction(Target& target, int32_t symbol, std::span<const ScriptValue> arguments,
                            ScriptValue& result);

}  // namespace player
