/*
 * Shows sprites of plug-ins as objects of the display list. An opened icon gets an asset, a sprite
 * made from it and an object that holds the sprite; calls to draw, step or take input then reach
 * the actor, input and steps as events of the sorts it asked for. In the other direction, the
 * asset's calls for an update or a refresh come back through weak references and change what is
 * redrawn, whether the object animates and in which pass it lies. Saving writes the actor's state;
 * when the plug-in is missing at restoring, that state is kept for the next save.
 */
#include "player/engine/playing/sprite_object.h"

#include <utility>

#include "platform/windows/messages.h"
#include "player/core/geometry.h"
#include "player/display/drawing/draw_style.h"
#include "player/display/objects/display_list.h"
#include "player/display/objects/screen_pass.h"
#include "player/engine/presentation/presentation.h"
#include "player/engine/showing/animation.h"
#include "player/engine/showing/display_icon.h"
#include "player/engine/state/branch_data.h"
#include "player/engine/state/run_state.h"
#include "player/host/assets/external_assets.h"
#include "player/host/registry/object_state.h"
#include "player/host/registry/session.h"
#include "player/host/runtime/error_map.h"
#include "player/host/services/change_collector.h"
#include "player/store/icons/icon_items.h"

namespace player {
namespace {

using enum ZelMMXSpriteCaps::Events;
using Event = ZelSpriteEvent;

constexpr int32_t kDrawsDirect = 2;  // a value of ZelMMXSpriteCaps::layer and ::drawing
constexpr int32_t kIsStill = 1;      // a bit of ZelMMXSpriteCaps::changes

ZelInk InkOf(NodeId icon) {
    switch (static_cast<InkMode>(Setting(icon, kSpriteInk))) {
        case InkMode::kMatted: return ZelInk::kMatte;
        case InkMode::kTransparent: return ZelInk::kBackgroundTransparent;
        case InkMode::kInverse: return ZelInk::kReverse;
        case InkMode::kErase: return ZelInk::kGhost;
        case InkMode::kThroughAlpha: return ZelInk::kAlpha;
        default: return ZelInk::kCopy;
    }
}

// With fewer than three bytes stored, all three parts take the missing value: 0 gives black and
// 255 gives white.
ZelMMColorSpec ColorOf(NodeId icon, uint16_t item, uint8_t missing) {
    std::span<const uint8_t> stored = WorldGetNodeItemPtr(icon, item);
    return stored.size() < 3 ? ZelMMColorSpec{missing, missing, missing}
                             : ZelMMColorSpec{stored[0], stored[1], stored[2]};
}

std::optional<Point> PointOfItem(NodeId icon, uint16_t item) {
    ByteReader stored(WorldGetNodeItemPtr(icon, item));
    // Braces fix the order of reading, so the first stored number is x. An item that is missing or
    // too short gives no point.
    Point point = {stored.I16(), stored.I16()};
    return stored.ok() ? std::optional(point) : std::nullopt;
}

// An asset that does not tell its size has none.
Rect SpriteRectangle(ModletAssetRef& asset) {
    Rect own;
    if (asset.ModletGetBounds(own) != ZelError::kOk) own = {};
    // A stored size overrides the asset's own; without a stored position the corner is 0, 0.
    Point size = PointOfItem(asset.icon(), kShownSizeItem).value_or(Point{own.width(), own.height()});
    Point corner = PointOfItem(asset.icon(), kPositionItem).value_or(Point());
    // The vertical values come first: a corner at x 10, y 20 with a size of 100 by 50 gives 20,
    // 10, 70, 110. A negative size counts as 0.
    return RectFromZel(
        {corner.y, corner.x, corner.y + std::max<int>(size.y, 0), corner.x + std::max<int>(size.x, 0)});
}

// Arrows and Delete become characters: the left arrow gives 28 and Delete gives 127. Other keys
// keep their virtual code.
int32_t SpriteKeyOf(uint16_t virtualKey) {
    using namespace platform;
    constexpr std::pair<uint16_t, int32_t> kCharacters[] = {
        {kVkLeft, 28}, {kVkRight, 29}, {kVkUp, 30}, {kVkDown, 31}, {kVkDelete, 127}};
    for (auto [key, character] : kCharacters) {
        if (key == virtualKey) return character;
    }
    return virtualKey;
}

// The sprite is null after erasing and while its plug-in is missing, so a method that the display
// list calls must test it or go through Wants, which does.
class SpriteObject final : public DisplayObject {
 public:
    ~SpriteObject() override { LetGo(); }

    const ModletSpritePtr& sprite() const { return sprite_; }

    ZelError Open(NodeId icon) {
        ModletAssetPtr asset;
        ZelError error = FindOrCreateAsset(icon, asset);
        // The sprite must exist before the lines below, which read its caps to set opaque and
        // tracksPointer.
        if (error == ZelError::kOk) error = MakeSprite(asset);
        if (error != ZelError::kOk) return error;
        bounds = natural = SpriteRectangle(*asset);
        opaque = DrawsDirect();
        tracksPointer = Wants(kWantsMouse);
        return error;
    }
    bool Animates() const {
        return sprite_ &&
               (Wants(kWantsIdle) || Wants(kWantsSteps) || (sprite_->caps().changes & kIsStill) == 0);
    }
    // False also when the actor has no use for events of that sort.
    bool Send(ZelMMXSpriteCaps::Events sort, Event event, std::optional<Point> point = {}, int32_t key = 0) {
        return Wants(sort) && sprite_->SendEvent(event, point, key);
    }

    // --- Drawing ---
    void Draw(Canvas& canvas, DrawPasses) override {
        if (!sprite_ || !redrawSelf.SelectClip(bounds, canvas)) return;
        (void)sprite_->Draw(Info(), canvas, pass == kWindowPass ? ScreenWindow() : platform::kNoWindow);
        // What was drawn straight into the window stays there when the sprite moves. The old place
        // is kept until AddLateUpdates hands it over once for redrawing. At the first drawing it
        // is empty and adds nothing.
        if (Rect before = std::exchange(lastDrawn_, bounds); before != bounds && pass == kWindowPass)
            left_ = before;
    }
    void AddLateUpdates(RList& areas) override {
        if (!left_.empty()) areas.AddRect(std::exchange(left_, {}));
    }
    bool Step(bool tempoTick) override {
        if (tempoTick && sprite_) {
            // An actor that does not declare itself still may change without an event, so it is
            // asked at each tempo tick.
            if ((sprite_->caps().changes & kIsStill) == 0) CollectChanges();
            Send(kWantsSteps, Event::kStep);
            Send(kWantsIdle, Event::kIdle);
        }
        // A place held for a missing plug-in answers false too, although nothing animates there.
        return away_.icon == 0 && !Animates();
    }

    // --- Pointer and keys ---
    bool HitTest(Point point) override {
        // The actor is asked only about points within the bounds, and may still refuse one, for
        // instance where its picture has a gap.
        return sprite_ && bounds.Contains(point) && sprite_->ContainsPoint(Info(), point);
    }
    bool MouseDown(Point point, bool doubleClick) override {
        return Press(doubleClick ? Event::kDoubleClick : Event::kMouseDown, point);
    }
    void MouseUp(Point point) override { Release(Event::kMouseUp, Event::kMouseUpOutside, point); }
    void PressEnded(Point point) override { MouseUp(point); }
    bool OtherButtonDown(OtherButton button, Point point, bool doubleClick) override {
        return button == OtherButton::kRight &&
               Press(doubleClick ? Event::kRightDoubleClick : Event::kRightMouseDown, point);
    }
    void OtherButtonUp(OtherButton, Point point) override {
        Release(Event::kRightMouseUp, Event::kRightMouseUpOutside, point);
    }
    void PointerEntered(Point point) override { Send(kWantsMouse, Event::kPointerEntered, point); }
    void PointerMoved(Point point) override { Send(kWantsMouse, Event::kPointerMoved, point); }
    void PointerLeft(Point point) override { Send(kWantsMouse, Event::kPointerLeft, point); }
    bool Activate(bool active) override {
        return Send(kWantsKeys, active ? Event::kActivate : Event::kDeactivate);
    }

    // Keys that type something arrive as characters, the others as they go down.
    bool Key(const ObjectKey& key) override {
        bool types = key.virtualKey == 0;
        switch (key.kind) {
            case ObjectKey::Kind::kDown:
                if (types || !Wants(kWantsKeys)) return false;
                // With Shift, Control or Alt held, the key counts as taken but the actor gets no
                // event.
                return key.shift || key.control || key.alt ||
                       Send(kWantsKeys, Event::kKey, {}, SpriteKeyOf(key.virtualKey));
            case ObjectKey::Kind::kCharacter:
                return types && Send(kWantsKeys, Event::kKey, {}, key.character);
            default: return Send(kWantsKeys, Event::kKeyUp, {}, types ? key.character : key.virtualKey);
        }
    }

    // --- Life ---
    void Pause(bool paused) override { Send(kWantsPause, paused ? Event::kPause : Event::kResume); }
    void WindowShown() override { Send(kWantsWindow, Event::kWindowShown); }
    void WindowClosing() override {
        Send(kWantsPause, Event::kPause);
        Send(kWantsWindow, Event::kWindowClosing);
    }
    void Erase() override {
        DisplayObject::Erase();
        // The destructor calls this again, but finds no sprite then, so the actor is told only
        // once that it is gone.
        LetGo();
    }

    // --- The learner's records: u32 icon, u32 length, and what the actor wrote ---
    ObjectClass objectClass() const override { return ObjectClass::kSprite; }
    void Save(ByteWriter& out) const override {
        DisplayObject::Save(out);
        // Without a sprite, the bytes from the last restoring are written back under the same
        // icon, so the state survives a session without the plug-in.
        Bytes state = away_.state;  // an actor that cannot tell it begins anew
        // The extra reference keeps the sprite alive while the actor's own code runs.
        if (ModletSpritePtr held = sprite_) (void)SaveModletObject(*ZelGetSession(), held->actor(), state);
        out.U32(sprite_ ? sprite_->asset().icon() : away_.icon);
        out.U32(static_cast<uint32_t>(state.size()));
        out.Raw(state);
    }
    // A sprite whose plug-in has gone meanwhile shows nothing; the learner keeps the place. Once the plug-in is back,
    // so is the sprite, as it was.
    bool Restore(ByteReader& in) override {
        if (!DisplayObject::Restore(in)) return false;
        const NodeId icon = in.U32();
        std::span<const uint8_t> state = in.Span(in.U32());
        // A record that is cut short fails here, before an asset or sprite is made from it.
        if (!in.ok()) return false;
        ModletAssetPtr asset;
        if (NodeGetType(icon) == kSpriteIcon && FindOrCreateAsset(icon, asset) == ZelError::kOk &&
            MakeSprite(asset) == ZelError::kOk) {
            opaque = DrawsDirect();
            (void)LoadModletObject(*ZelGetSession(), sprite_->actor(), state);
            // Sent after the state is loaded, so the actor comes into view as it was saved.
            Send(kWantsShown, Event::kShown);
        } else {
            // Nothing is drawn without a sprite, so the object must not count as covering what
            // lies beneath it.
            opaque = false;
            away_ = {icon, {state.begin(), state.end()}};
        }
        return true;
    }

 private:
    bool Wants(ZelMMXSpriteCaps::Events sort) const { return sprite_ && sprite_->Wants(sort); }
    // Needs a sprite; callers use it only after MakeSprite has succeeded.
    bool DrawsDirect() const {
        return sprite_->caps().layer == kDrawsDirect || sprite_->caps().drawing == kDrawsDirect;
    }

    ZelError MakeSprite(const ModletAssetPtr& asset) {
        // Wraps a method so that the asset can call it without owning the object. Once the object
        // has gone or is not an icon's object, which is also so while it is being opened, the
        // answer is kNoSprite.
        auto whileShown = [weak = weak_from_this()](ZelError (SpriteObject::*answer)()) {
            return [weak, answer] {
                DisplayObjectPtr object = weak.lock();
                return object && IsIconObject(*object) ? (static_cast<SpriteObject&>(*object).*answer)()
                                                       : ZelError::kNoSprite;
            };
        };
        return ModletSprite::Create(
            asset,
            {whileShown(&SpriteObject::AssetObjectUpdate), whileShown(&SpriteObject::AssetObjectRefresh)},
            sprite_);
    }
    void LetGo() {
        // Emptied before the event goes out, so whatever the actor sets off finds no sprite here,
        // and a second call does nothing.
        ModletSpritePtr sprite = std::exchange(sprite_, nullptr);
        if (sprite && sprite->Wants(kWantsShown)) sprite->SendEvent(Event::kGone);
    }

    // Describes the sprite afresh for each drawing or question, so changes to the icon's ink,
    // colours or movability count at once. It needs a sprite.
    ZelMMXSpriteInfo Info() const {
        constexpr uint32_t kMovable = 4, kAlways = 0x40;
        NodeId icon = sprite_->asset().icon();
        // The layer is 2 when the object lies in the window pass and 1 otherwise; the flags are
        // 0x44 for a movable icon and 0x40 for another.
        return {.bounds = ZelRectFrom(bounds),
                .layer = static_cast<uint16_t>(pass == kWindowPass ? kDrawsDirect : 1),
                .flags = IconRunStateGet(icon, IconField::kMovable) != 0 ? kAlways | kMovable : kAlways,
                .ink = InkOf(icon),
                .foreground = ColorOf(icon, kSpriteForeColorItem, 0),
                .background = ColorOf(icon, kSpriteBackColorItem, 255)};
    }
    bool CollectChanges() {
        ModletSpritePtr held = sprite_;
        return CollectSpriteChanges(*this, held->actor(), Info());
    }

    ZelError AssetObjectUpdate() {
        // Actors of this type never say what has changed.
        if (!CollectChanges() && AssetTypeOf(TrailerOf(*this).icon) == "QuickTimeMedia")
            InvalidateDisplayObject(*this, bounds);
        return ZelError::kOk;
    }
    ZelError AssetObjectRefresh() {
        ModletSpritePtr held = sprite_;
        // The caps are asked anew first, because the animation, the opacity and the pass below all
        // follow from them.
        ZelError error = held->AskCaps();
        SetObjectAnimating(*this, Animates());
        opaque = (held->caps().layer & kDrawsDirect) != 0;
        // A sprite that draws into the window has to lie in the window pass, whatever its layer;
        // another one goes where its layer expression puts it.
        DrawPass wanted =
            opaque ? kWindowPass : PassOfLayer(IconPropInt(held->asset().icon(), kLayerExpression));
        if (wanted != pass) {
            SetPass(wanted);
            // Brings the change of pass onto the screen before the asset gets its answer.
            FlushDisplay();
        }
        return error;
    }

    bool Press(Event event, Point point) {
        // An actor that wants both pointer and keys becomes the active object before it hears of
        // the press, so the keys that follow can go to it.
        if (Wants(kWantsMouse) && Wants(kWantsKeys))
            SetActiveIconObject(ObjectKind::kDisplay, TrailerOf(*this).icon);
        return Send(kWantsMouse, event, point);
    }
    void Release(Event inside, Event outside, Point point) {
        if (Wants(kWantsMouse))
            Send(kWantsMouse, IconObjectAtPoint(point).get() == this ? inside : outside, point);
    }

    ModletSpritePtr sprite_;  // null once it is erased, and while its plug-in is missing
    struct {
        // 0 means that no state is being held.
        NodeId icon = 0;
        Bytes state;
    } away_;  // what the records hold of a sprite whose plug-in is missing
    Rect lastDrawn_;
    Rect left_;  // where it drew straight into the window before it moved
};

SpriteObject* AsSprite(DisplayObject* object) {
    // The class tag makes the cast valid: the objects of class kSprite are made as SpriteObject,
    // both here and by the maker for restoring.
    return object != nullptr && object->objectClass() == ObjectClass::kSprite
               ? static_cast<SpriteObject*>(object)
               : nullptr;
}

void ShowAgain(DisplayObject& object) {
    if (SpriteObject* const sprite = AsSprite(&object); sprite != nullptr && sprite->sprite()) {
        // Held for the whole loop, since the actor may cause the object to drop its sprite at the
        // first event.
        ModletSpritePtr held = sprite->sprite();
        for (Event event : {Event::kGone, Event::kShown}) held->SendEvent(event);
    }
}

// Makes the object and adds it; null after a message to the learner.
DisplayObjectPtr ModletMediaOpen(NodeId icon) {
    // Must be owned by a shared pointer before Open, which takes weak references to the object for
    // the asset's calls.
    auto object = std::make_shared<SpriteObject>();
    if (ZelError error = object->Open(icon); error != ZelError::kOk) {
        ShowIconAlertByType(icon, ZelErrorToPlayer(error));
        return nullptr;
    }
    int32_t layer = DisplayLayerOf(icon);
    if (!AddIconObject(object, ObjectKind::kDisplay, icon, object->opaque ? kWindowPass : PassOfLayer(layer),
                       layer))
        return nullptr;
    SetObjectAnimating(*object, object->Animates());
    // Sent only once the object is in the display list, so that calls the actor makes in return
    // find it there.
    object->Send(kWantsShown, Event::kShown);
    return object;
}

}  // namespace

// Null when the icon is not on display, is shown by another kind of object, or has lost its
// plug-in.
ModletSpritePtr SpriteOfIcon(NodeId icon) {
    SpriteObject* const object = AsSprite(FindIconObject(ObjectKind::kDisplay, icon).get());
    return object == nullptr ? nullptr : object->sprite();
}

void SendIdleToSprites() {
    // The loop goes over a snapshot, so an actor that adds or erases objects during the event does
    // not disturb it.
    for (const DisplayObjectPtr& object : PresentationDisplayList().Snapshot()) {
        if (SpriteObject* const sprite = AsSprite(object.get())) sprite->Send(kWantsIdle, Event::kIdle);
    }
}

void StartSpriteObjects() {
    SetSpriteDisplay({ModletMediaOpen, ShowAgain});
    // For restoring, the object is made empty; Restore then gives it the sprite or the held state.
    SetObjectMaker(ObjectClass::kSprite,
                   []() -> DisplayObjectPtr { return std::make_shared<SpriteObject>(); });
}

}  // namespace player
