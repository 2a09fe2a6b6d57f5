/*
 * Lets a sprite's actor report its changed rectangles during one call and tells whether it
 * reported any. CollectSpriteChanges makes one object with two interfaces over the same
 * CollectorData: the init side sets the target, and the collector side, which the actor gets,
 * invalidates parts of it. The result travels through a variable of the whole file, so the call
 * saves and restores it.
 */
#include "player/host/services/change_collector.h"

#include <algorithm>
#include <utility>

#include "player/host/registry/player_classes.h"
#include "player/host/registry/session.h"

namespace player {
namespace {

bool changesCollected = false;

struct CollectorData {
    DisplayObject* target =
        nullptr;  // only while its sprite is asked; a plug-in may keep the collector longer
};

// Both ways of reporting go through Add and differ in the invalidating function they pass. A null
// rectangle gives kBadArgument, and a call outside CollectChanges finds no target and gives
// kWrongState.
class Collector final : public ZelInterface<Collector, IZelMMChangeCollector, CollectorData> {
 public:
    using ZelInterface::ZelInterface;
    ZelError AddChangedRect(const ZelRect* rect) override { return Add(rect, InvalidateDisplayObject); }
    ZelError AddChangedRectA(const ZelRect* rect) override { return Add(rect, InvalidateDisplayObjectA); }

 private:
    ZelError Add(const ZelRect* rect, void (*invalidate)(DisplayObject&, const Rect&)) {
        if (rect == nullptr) return ZelError::kBadArgument;
        if (data().target == nullptr) return ZelError::kWrongState;
        invalidate(*data().target, RectFromZel(*rect));
        changesCollected = true;
        return ZelError::kOk;
    }
};

class CollectorInit final : public ZelInterface<CollectorInit, IZelChangeCollectorInit, CollectorData> {
 public:
    using ZelInterface::ZelInterface;
    ZelError SetTarget(void* object) override {
        data().target = static_cast<DisplayObject*>(object);
        return ZelError::kOk;
    }
};

}  // namespace

bool CollectSpriteChanges(DisplayObject& object, IZelMMXSpriteActor& actor, const ZelMMXSpriteInfo& info) {
    ZelRef<IZelMMChangeCollector> collector;
    ZelRef<IZelChangeCollectorInit> init;
    if (ZelCreateAndQuery(kZelChangeCollector, IZelMMChangeCollector::kId, collector.OutAny(),
                          IZelChangeCollectorInit::kId, init.OutAny()) != ZelError::kOk)
        return false;
    // An actor may cause another sprite to be asked before it returns. The outer call's flag is
    // therefore put aside here and put back on return, so that neither call sees the other's
    // reports.
    const bool outer = std::exchange(changesCollected, false);
    (void)init->SetTarget(&object);
    (void)actor.CollectChanges(info, collector.get());
    (void)init->SetTarget(nullptr);
    return std::exchange(changesCollected, outer);
}

Rect RectFromZel(const ZelRect& rect) {
    // A plain cast to 16 bits would wrap: 40000 would become -25536, while here it becomes 32767.
    const auto held = [](int32_t coordinate) {
        return std::clamp<int32_t>(coordinate, INT16_MIN, INT16_MAX);
    };
    return {held(rect.left), held(rect.top), held(rect.right), held(rect.bottom)};
}

// The two types order their fields differently: ZelRect begins with the top, Rect with the left.
ZelRect ZelRectFrom(const Rect& rect) { return {rect.top, rect.left, rect.bottom, rect.right}; }

ZelClass ChangeCollectorClass() {
    return ZelMakeClass<CollectorData, Collector, CollectorInit>(kZelChangeCollector, 1);
}

}  // namespace player
