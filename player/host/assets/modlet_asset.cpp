/*
 * Wraps the two objects a plug-in supplies: an asset, and an actor for each sprite that shows it.
 * Attach connects the asset to its callback; ModletSprite::Create loads the media, has the asset
 * make an actor and connects that too. Callbacks find their way back through liveAssets and
 * liveSprites, by address or number, and get null for what has ended. A change reported by the
 * asset travels through Listeners to its sprites as an event. Events, drawing and hit tests hold
 * the sprite while plug-in code runs, since that code may let go of it.
 */
#include "player/host/assets/modlet_asset.h"

#include <map>
#include <set>

#include "platform/system/clock.h"
#include "platform/windows/messages.h"
#include "platform/windows/windows.h"
#include "player/display/objects/screen_pass.h"
#include "player/host/registry/session.h"
#include "player/host/scripting/script_modlets.h"
#include "player/host/services/change_collector.h"
#include "player/host/services/graphics_context.h"
#include "player/host/services/zel_values.h"

namespace player {
namespace {

// Those that live now. Callbacks name their owners through these, since a plug-in may keep a callback for longer.
// They are never destroyed: objects of other files end after this file's own.
std::set<const void*>& liveAssets = *new std::set<const void*>;
// Plain pointers that own nothing. A sprite removes itself when it ends, and users lock it before
// they touch it.
std::map<int32_t, ModletSprite*>& liveSprites = *new std::map<int32_t, ModletSprite*>;
// Raised before use, so the first sprite is 1 and 0 can stand for none.
int32_t lastSpriteNumber = 0;

// A key that is down sets the top bit, which makes the state negative. The Ctrl value sets two
// bits, 8 and 2, so Shift with Ctrl gives 11.
int32_t GetModifierKeys() {
    constexpr int32_t kShift = 1, kAlt = 4, kCtrl = 10;
    const auto isDown = [](int key) { return platform::GetAsyncKeyState(key) < 0; };
    return (isDown(platform::kVkShift) ? kShift : 0) | (isDown(platform::kVkMenu) ? kAlt : 0) |
           (isDown(platform::kVkControl) ? kCtrl : 0);
}

ZelMMPlayerStateInfo PlayerState() {
    return {.isShown = ScreenWindow() != platform::kNoWindow && !platform::IsMinimized(ScreenWindow())};
}

// What a plug-in has handed out is released even when it answers with a failure.
ZelError TakeResult(ZelError error, ZelMMValue& cell, ScriptValue& out) {
    // A result that cannot be converted counts as a failure too, and leaves the caller with an
    // empty value.
    if (error == ZelError::kOk) error = ZelValueToVar(cell, out);
    if (error != ZelError::kOk) out.Clear();
    ZelValueClear(cell);
    return error;
}

}  // namespace

// --- Assets ---

ModletAssetRef::ModletAssetRef() { liveAssets.insert(this); }

ModletAssetRef::~ModletAssetRef() { liveAssets.erase(this); }

ModletAssetPtr ModletAssetRef::FromAddress(const void* address) {
    // The address may belong to an asset that has ended, so it is compared with the live ones
    // before it is used as a pointer. Locking then gives null for one that is just being
    // destroyed.
    if (!liveAssets.contains(address)) return nullptr;
    return const_cast<ModletAssetRef*>(static_cast<const ModletAssetRef*>(address))->weak_from_this().lock();
}

ZelError ModletAssetRef::Attach(ZelRef<IZelMMXAsset> asset, int32_t assetCaps) {
    if (!asset) return ZelError::kMissingObject;
    asset_ = std::move(asset);
    caps = assetCaps;
    ZelRef<IZelAssetCallbackInit> init;
    ZelRef<IZelMMAssetCallback> callback;
    ZelError error = ZelCreateAndQuery(kZelAssetCallback, IZelAssetCallbackInit::kId, init.OutAny(),
                                       IZelMMAssetCallback::kId, callback.OutAny());
    // Owner and caps are set before the asset receives the callback, because it may use it at
    // once.
    if (error == ZelError::kOk) error = init->SetAssetOwner(this);
    if (error == ZelError::kOk) error = asset_->SetCallback(callback.get());
    if (error == ZelError::kOk) return error;
    if (init) (void)init->SetAssetOwner(nullptr);  // the asset may call back while it ends
    // Released after the owner has been cleared, so that late calls get kWrongState instead of
    // reaching this object.
    asset_ = {};
    return error;
}

// The plug-in is asked once and the answer kept until the bounds are invalidated. A failure is not
// kept, so the next call asks again.
ZelError ModletAssetRef::ModletGetBounds(Rect& out) {
    if (!bounds_) {
        ZelRect rect;
        if (const ZelError error = asset_->GetDefaultRect(&rect); error != ZelError::kOk) return error;
        bounds_ = RectFromZel(rect);
    }
    out = *bounds_;
    return ZelError::kOk;
}

ZelError ModletAssetRef::LoadMedia() {
    if (mediaLoaded_) return ZelError::kOk;
    const ZelError error = ReadMedia();
    if (error != ZelError::kOk) return error;
    mediaLoaded_ = true;
    // What is in memory now matches what is stored; other change bits stay.
    dirty_ &= ~kMediaChanged;
    MediaStateChanged();
    return error;
}

// If reading fails the asset stays marked as not loaded, and the next LoadMedia tries again.
ZelError ModletAssetRef::ReloadMedia() {
    mediaLoaded_ = false;
    return LoadMedia();
}

ZelError ModletAssetRef::UnloadMedia() {
    // Cleared even if the plug-in reports a failure, so the media are read again before the next
    // sprite is made.
    mediaLoaded_ = false;
    const ZelError error = asset_->FreeMedia();
    MediaStateChanged();
    return error;
}

// Newest sprite first. The list holds the sprites, so callers can go on through it when plug-in
// code lets one go.
std::vector<ModletSpritePtr> ModletAssetRef::Listeners() const {
    std::vector<ModletSpritePtr> listeners;
    for (auto each = liveSprites.rbegin(); each != liveSprites.rend(); ++each) {
        ModletSpritePtr sprite = each->second->weak_from_this().lock();
        if (sprite && &sprite->asset() == this) listeners.push_back(std::move(sprite));
    }
    return listeners;
}

void ModletAssetRef::AssetChanged(int16_t bits) {
    dirty_ |= bits;
    // The size is asked for again before the sprites hear of the change, as changed media may take
    // more or less memory.
    MediaStateChanged();
    for (const ModletSpritePtr& sprite : Listeners()) sprite->SendEvent(ZelSpriteEvent::kAssetChanged);
}

void ModletAssetRef::SendToListeners(int32_t code, void* data) {
    for (const ModletSpritePtr& sprite : Listeners()) (void)sprite->actor().Notify(code, data);
}

// --- Sprites ---

ModletSprite::ModletSprite(ModletAssetPtr asset) : asset_(std::move(asset)), number_(++lastSpriteNumber) {
    // Counted from construction, before Create loads the media.
    ++asset_->locks_;
}

ModletSprite::~ModletSprite() {
    // The number goes first, so that callbacks made while the actor ends find no sprite. The actor
    // is released before the lock is given up, and the last step marks the asset as just used,
    // which puts it at the end of the purge order.
    liveSprites.erase(number_);
    actor_ = {};
    --asset_->locks_;
    asset_->MediaStateChanged();
}

// The result is set at the very end. On an early return the local pointer is the last one, and the
// destructor undoes whatever has been done so far.
ZelError ModletSprite::Create(const ModletAssetPtr& asset, View view, ModletSpritePtr& out) {
    const ModletSpritePtr sprite(new ModletSprite(asset));
    out = nullptr;
    ZelError error = asset->LoadMedia();
    if (error != ZelError::kOk) return error;
    void* actor = nullptr;
    error = asset->asset().NewXActor(&actor);
    if (error != ZelError::kOk) return error;
    if (actor == nullptr) return ZelError::kMissingObject;
    sprite->actor_ = ZelRef(static_cast<IZelMMXSpriteActor*>(actor));
    // Entered before the actor gets its callback, so that a call made from within SetCallback
    // already finds the sprite.
    liveSprites[sprite->number_] = sprite.get();

    ZelRef<IZelMMSpriteCallback> callback;
    ZelRef<IZelSpriteEvents> events;
    error = ZelCreateAndQuery(kZelSpriteCallback, IZelMMSpriteCallback::kId, callback.OutAny(),
                              IZelSpriteEvents::kId, events.OutAny());
    if (error == ZelError::kOk) error = callback->SetSpriteMedia(sprite->number_);
    if (error == ZelError::kOk) error = sprite->actor_->SetCallback(callback.get());
    if (error != ZelError::kOk) return error;
    (void)sprite->AskCaps();
    // Until now requests to update or refresh have been answered with kNoSprite, as there was no
    // view to pass them to.
    sprite->view = std::move(view);
    out = sprite;
    return error;
}

ModletSpritePtr ModletSprite::FromNumber(int32_t number) {
    const auto found = liveSprites.find(number);
    return found == liveSprites.end() ? nullptr : found->second->weak_from_this().lock();
}

ZelError ModletSprite::AskCaps() { return actor_->GetCaps(&caps_); }

// Tells whether the plug-in handled the event; a failure counts as not handled. Without a point
// the mouse position is used.
bool ModletSprite::SendEvent(ZelSpriteEvent event, std::optional<Point> point, int32_t key) {
    const ModletSpritePtr held = shared_from_this();
    if (!point)
        point = ScreenToDisplayPoint(platform::ScreenToClient(ScreenWindow(), platform::GetCursorPos()));
    // The plug-in's points have the vertical part first: x 30, y 20 is passed as {20, 30}.
    ZelMMEventInfo info = {event, {point->y, point->x}, platform::ClockMs(), key, nullptr, GetModifierKeys()};
    std::optional<Canvas> canvas = event == ZelSpriteEvent::kIdle ? ScreenGetDC() : std::nullopt;
    // Declared after the canvas and so destroyed before it; both last until the plug-in has
    // returned.
    std::optional<LentContext> context;
    if (canvas) info.context = context.emplace(*canvas, ScreenWindow()).get();
    // An idle event needs a context to draw in and is dropped without one. Other events go out
    // with a null context.
    if (event == ZelSpriteEvent::kIdle && info.context == nullptr) return false;
    int32_t handled = 0;
    return actor_->Event(info, PlayerState(), &handled) == ZelError::kOk && handled != 0;
}

ZelError ModletSprite::Draw(const ZelMMXSpriteInfo& info, Canvas& canvas, platform::WindowId window) {
    const ModletSpritePtr held = shared_from_this();
    Canvas::State state = canvas.state;  // whatever the plug-in leaves behind
    const LentContext context(canvas, window);
    const ZelError error =
        context.get() ? actor_->Image(info, PlayerState(), context.get()) : ZelError::kNoMemory;
    // Put back on failure as well, so that later drawing on the canvas does not inherit the
    // plug-in's settings.
    canvas.state = std::move(state);
    return error;
}

bool ModletSprite::ContainsPoint(const ZelMMXSpriteInfo& info, Point point) {
    const ModletSpritePtr held = shared_from_this();
    int32_t hit = 0;
    // A plug-in that fails is taken as not hit.
    return actor_->ContainsPoint(info, {point.y, point.x}, &hit) == ZelError::kOk && hit != 0;
}

// --- Properties and functions ---

template <typename Target>
ZelError ModletGetProperty(Target& target, int32_t symbol, ScriptValue& out) {
    ZelMMValue cell;
    return TakeResult(target.GetProp(symbol, &cell), cell, out);
}

template <typename Target>
ZelError ModletSetProperty(Target& target, int32_t symbol, const ScriptValue& value) {
    ArgumentCells cell(1);
    const ZelError error = ZelValueFromVar(value, cell[0]);
    return error != ZelError::kOk ? error : target.SetProp(symbol, cell.data());
}

template <typename Target>
ZelError ModletCallFunction(Target& target, int32_t symbol, std::span<const ScriptValue> arguments,
                            ScriptValue& result) {
    // Arguments start at cell 1, and cell 0 is not filled here: two arguments need three cells.
    ArgumentCells cells(arguments.size() + 1);
    ZelMMValue cell;
    ZelError error = ZelError::kOk;
    // Stops at the first argument that cannot be converted. The function is then not called, but
    // TakeResult still runs and empties the result.
    for (size_t i = 0; i < arguments.size() && error == ZelError::kOk; ++i)
        error = ZelValueFromVar(arguments[i], cells[i + 1]);
    if (error == ZelError::kOk) error = target.CallFunction(symbol, cells.count(), cells.data(), &cell);
    return TakeResult(error, cell, result);
}

// The templates are defined in this file alone, so other files can use them just for the targets
// listed here; a further one needs its own lines.
template ZelError ModletGetProperty(IZelMMXAsset&, int32_t, ScriptValue&);
template ZelError ModletGetProperty(IZelMMXSpriteActor&, int32_t, ScriptValue&);
template ZelError ModletSetProperty(IZelMMXAsset&, int32_t, const ScriptValue&);
template ZelError ModletSetProperty(IZelMMXSpriteActor&, int32_t, const ScriptValue&);
template ZelError ModletCallFunction(IZelMMXAsset&, int32_t, std::span<const ScriptValue>, ScriptValue&);
template ZelError ModletCallFunction(IZelMMXSpriteActor&, int32_t, std::span<const ScriptValue>,
                                     ScriptValue&);

}  // namespace player
