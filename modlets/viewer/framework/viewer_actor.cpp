// The sprite actor: it passes drawing, hits and playing on to the viewer of its asset.
#include "modlets/viewer/framework/viewer_file.h"
#include "modlets/viewer/geometry.h"

namespace {

struct ActorData {
    ZelRef<IZelMMSpriteCallback> callback;
    ZelRef<IZelMMXAsset> asset;
    ZelRef<IZelViewer> viewer;
    ZelRef<IZelPlayerViewer> player;  // these two as far as the viewer has them
    ZelRef<IZelImageViewer> image;
};

// Without a usable source, the sprite's own size, moved to the origin, is taken, so the picture is
// not scaled. Bounds with top 20, left 10, bottom 70 and right 110 give {0, 0, 50, 100}, in that
// order of edges.
ZelRect SourceRect(const ZelMMXSpriteInfo& info) {
    if (info.source != nullptr && Width(*info.source) > 0 && Height(*info.source) > 0) return *info.source;
    return {0, 0, static_cast<int32_t>(Height(info.bounds)), static_cast<int32_t>(Width(info.bounds))};
}

class Actor final : public ZelInterface<Actor, IZelMMXSpriteActor, ActorData> {
 public:
    using ZelInterface::ZelInterface;

    // Properties belong to the asset, so setting one through a sprite changes it for the asset's
    // other sprites too. Before kHereIsAsset arrives there is nothing to ask.
    ZelError GetProp(int32_t symbol, ZelMMValue* out) override {
        return data().asset ? data().asset->GetProp(symbol, out) : ZelError::kUnknownProperty;
    }
    ZelError SetProp(int32_t symbol, const ZelMMValue* value) override {
        return data().asset ? data().asset->SetProp(symbol, value) : ZelError::kUnknownProperty;
    }
    ZelError CallFunction(int32_t, int32_t, const ZelMMValue*, ZelMMValue*) override {
        return ZelError::kNoFunction;
    }
    ZelError SetCallback(IZelMMSpriteCallback* callback) override {
        data().callback = ZelRef<IZelMMSpriteCallback>::Share(callback);
        return ZelError::kOk;
    }

    ZelError Notify(int32_t code, void* argument) override {
        ActorData& actor = data();
        switch (code) {
            case kHereIsAsset:
                actor.asset = ZelRef<IZelMMXAsset>::Share(static_cast<IZelMMXAsset*>(argument));
                break;
            case kHereIsViewer:
                if (argument == nullptr) return ZelError::kBadArgument;
                actor.viewer = ZelRef<IZelViewer>::Share(static_cast<IZelViewer*>(argument));
                // Either query may come back empty, for a viewer that lacks the interface; the
                // uses of player and image test for that.
                actor.player = ZelQuery<IZelPlayerViewer>(*actor.viewer);
                actor.image = ZelQuery<IZelImageViewer>(*actor.viewer);
                break;
            // Stops the player and leaves kToBeResumed in it as a message to kMediaHasChanged,
            // which then starts it again. A kGone event in between overwrites the mark with
            // kStopped, and the player stays stopped.
            case kMediaWillChange: Become(ViewerPlayState::kToBeResumed); break;
            case kMediaHasChanged:
                if (actor.callback) (void)actor.callback->UpdateSprite();
                if (actor.player && actor.player->GetPlayState() == ViewerPlayState::kToBeResumed)
                    Become(ViewerPlayState::kPlaying);
                break;
            case kNewPlayRate:
                if (actor.player && argument != nullptr)
                    (void)actor.player->SetPlayRate(*static_cast<int32_t*>(argument));
                break;
        }
        return ZelError::kOk;
    }

    ZelError GetCaps(ZelMMXSpriteCaps* caps) override {
        using enum ZelMMXSpriteCaps::Events;
        *caps = {.events = kWantsMouse | kWantsPause | kWantsShown | kWantsSteps, .drawing = 1};
        return ZelError::kOk;
    }
    ZelError CollectChanges(const ZelMMXSpriteInfo& info, IZelMMChangeCollector* collector) override {
        if (collector != nullptr) (void)collector->AddChangedRect(&info.bounds);
        return ZelError::kOk;
    }

    // All four edges count as inside, and a click may miss the picture by a little.
    ZelError ContainsPoint(const ZelMMXSpriteInfo& info, const ZelPoint& point, int32_t* hit) override {
        constexpr int32_t kReach = 2;
        const ZelRect& bounds = info.bounds;
        *hit = point.x >= bounds.left && point.x <= bounds.right && point.y >= bounds.top &&
               point.y <= bounds.bottom;
        // Outside the bounds the answer is final, and a viewer without an image is hit anywhere
        // inside them. Otherwise the viewer overwrites hit with its own finding.
        if (*hit == 0 || !data().image) return ZelError::kOk;
        // A click at x 50, y 30 gives {28, 48, 32, 52}, which is then mapped from the sprite's
        // bounds to pixels of the source.
        const ZelRect probe = {point.y - kReach, point.x - kReach, point.y + kReach, point.x + kReach};
        ZelRect part = MappedRect(probe, bounds, SourceRect(info));
        // Of a picture that is much enlarged, the probe covers less than a pixel.
        if (Width(part) == 0 && part.right < INT32_MAX) ++part.right;
        // If 10 source rows are drawn 1000 high, the probe's 4 rows are 0.04 of a pixel and can
        // map to height 0. One more row gives the viewer something to test. An edge at INT32_MAX
        // stays, since incrementing it would overflow.
        if (Height(part) == 0 && part.bottom < INT32_MAX) ++part.bottom;
        return data().image->HitTest(part, info.ink, hit);
    }

    ZelError Image(const ZelMMXSpriteInfo& info, const ZelMMPlayerStateInfo&, IZelMMGC* context) override {
        if (!data().image) return ZelError::kOk;
        return data().image->Draw(context, SourceRect(info), info.bounds, info.ink, &info.foreground,
                                  &info.background);
    }

    ZelError Event(const ZelMMEventInfo& event, const ZelMMPlayerStateInfo&, int32_t* handled) override {
        // No event is reported as handled, not even those acted on below.
        if (handled != nullptr) *handled = 0;
        if (event.event == ZelSpriteEvent::kIdle && data().player) (void)data().player->Idle();
        if (event.event == ZelSpriteEvent::kShown) Become(ViewerPlayState::kPlaying);
        if (event.event == ZelSpriteEvent::kGone) Become(ViewerPlayState::kStopped);
        return ZelError::kOk;
    }

 private:
    // kStopped and kToBeResumed both stop the player and differ only in the state left behind,
    // which is set last, whatever Play or Stop returned. The local reference holds the player in
    // case either call leads back to a kHereIsViewer that replaces the actor's own.
    void Become(ViewerPlayState state) {
        const ZelRef<IZelPlayerViewer> player = data().player;
        if (!player) return;
        (void)(state == ViewerPlayState::kPlaying ? player->Play() : player->Stop());
        player->SetPlayState(state);
    }
};

}  // namespace

ZelClass ViewerActorClass() { return ZelMakeClass<ActorData, Actor>(kViewerFile.actor, 1); }
