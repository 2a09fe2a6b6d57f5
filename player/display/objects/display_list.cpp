/*
 * Keeps display objects in drawing order and runs both halves of a screen pass over them. From the
 * top down, it gathers the areas to be composed anew from what the objects have noted; from the
 * bottom up, the objects then draw, each handing its areas to the next. A shared ObjectNews counts
 * the changed objects, so that walks over a group's members can begin at the lowest of them. Adopt
 * and Leave keep that count right as objects come and go.
 */
#include "player/display/objects/display_list.h"

#include <algorithm>
#include <ranges>
#include <utility>

namespace player {

namespace {

// One counter serves all lists, so that an id is unique across the presentation and its groups. It
// is raised before use: the first id given is 1.
uint32_t lastId = 0;

// Inverting ink and the soft edges of letters change when they are drawn over themselves. So where an object is to be
// drawn under others, these get their ground anew.
void RecomposeUnder(const Rect& above, DisplayObject& object, RList& running) {
    if (object.CoversFrame()) return;
    // Only the part under higher objects matters: a noted area from (0,0) to (10,10) under an
    // `above` from (5,5) to (30,30) adds (5,5) to (10,10).
    for (const Rect& rect : object.redrawSelf.rects()) running.AddRect(Intersect(rect, above));
    if (DisplayList* members = object.members();
        members != nullptr && !Intersect(object.PaintedArea(), above).empty()) {
        for (const DisplayObjectPtr& member : members->FromLowestChanged())
            RecomposeUnder(above, *member, running);
    }
}

using Objects = std::vector<DisplayObjectPtr>;  // a snapshot

void Collect(const Objects& objects, RList& running, DrawPasses passes) {
    Rect above;
    for (const DisplayObjectPtr& object : objects | std::views::reverse) {
        if ((object->pass & passes) == 0) continue;
        if (object->pass != kWindowPass) RecomposeUnder(above, *object, running);
        object->CollectUpdates(running, passes);
        // Grows only after the object's own turn, so that it holds what lies over the next one. A
        // hidden object covers nothing, but has still handed over the places that it left.
        if (object->visible) above = Union(above, object->PaintedArea());
    }
}

void DrawEach(const Objects& objects, RList& running, DrawPasses passes, Canvas& canvas) {
    for (const DisplayObjectPtr& object : objects) {
        if ((object->pass & passes) != 0) DrawInTurn(*object, running, passes, canvas);
    }
}

}  // namespace

size_t DisplayList::PlaceOf(const DisplayObject* object) const {
    if (object == nullptr) return objects_.size();
    return static_cast<size_t>(std::ranges::find(objects_, object, &DisplayObjectPtr::get) -
                               objects_.begin());
}

void DisplayList::Adopt(DisplayObject& object) const {
    object.news_ = news_;
    news_->changed += object.isChanged_;
    news_->anyErased |= object.erased;
}

void DisplayList::Leave(DisplayObject& object) const {
    // Its share goes and the link is cut together: others may still hold the object, and what it
    // notes later must not reach this count.
    news_->changed -= object.isChanged_;
    object.news_.reset();
}

uint32_t DisplayList::Insert(DisplayObjectPtr object, const DisplayObject* before) {
    Adopt(*object);
    object->id = ++lastId;
    objects_.insert(objects_.begin() + static_cast<ptrdiff_t>(PlaceOf(before)), std::move(object));
    return lastId;
}

void DisplayList::AppendRestored(DisplayObjectPtr object) {
    Adopt(*object);
    // New ids must stay clear of restored ones: with lastId at 5, a restored 9 makes the next new
    // id 10.
    lastId = std::max(lastId, object->id);
    objects_.push_back(std::move(object));
}

void DisplayList::MoveDisplayObject(DisplayObject& object, const DisplayObject* before) {
    auto from = objects_.begin() + static_cast<ptrdiff_t>(PlaceOf(&object));
    auto to = objects_.begin() + static_cast<ptrdiff_t>(PlaceOf(before));
    if (from == objects_.end()) return;
    // Only the objects that it passes change their order against it. In A B C D, moving A before D
    // passes B and C and gives B C A D; moving D before B gives A D B C.
    std::span passed = from < to ? std::span(from + 1, to) : std::span(to, from);
    bool overlaps = std::ranges::any_of(passed, [frame = object.Frame()](const DisplayObjectPtr& other) {
        return !Intersect(frame, other->Frame()).empty();
    });
    if (from < to) {
        std::rotate(from, from + 1, to);
    } else {
        std::rotate(to, from, from + 1);
    }
    if (!overlaps) return;
    object.InvalidateSelf();
    if (!object.CoversFrame()) object.InvalidateBelow();
}

void DisplayList::Remove(const DisplayObject& object) {
    const auto place = objects_.begin() + static_cast<ptrdiff_t>(PlaceOf(&object));
    if (place == objects_.end()) return;
    Leave(**place);
    objects_.erase(place);
}

bool DisplayList::PurgeErasedObjects(bool forwards) {
    // The snapshot keeps erased objects alive, so that no destructor runs inside erase_if.
    // `forwards` orders both the BeforePurge calls, which survivors get too, and the release.
    std::vector<DisplayObjectPtr> all = Snapshot();
    if (!forwards) std::ranges::reverse(all);
    for (const DisplayObjectPtr& object : all) object->BeforePurge();
    size_t gone = std::erase_if(objects_, [this](const DisplayObjectPtr& object) {
        if (object->erased) Leave(*object);
        return object->erased;
    });
    news_->anyErased = false;
    // Destructors find a list that is whole.
    for (DisplayObjectPtr& object : all) object.reset();
    return gone != 0;
}

void DisplayList::Clear() {
    for (const DisplayObjectPtr& object : objects_) Leave(*object);
    std::exchange(objects_, {}).clear();
}

DisplayObjectPtr DisplayList::FindDisplayObjectIf(const std::function<bool(DisplayObject&)>& accept) const {
    for (const DisplayObjectPtr& object : Snapshot()) {
        if (accept(*object)) return object;
        if (object->members() == nullptr) continue;
        if (DisplayObjectPtr member = object->members()->FindDisplayObjectIf(accept)) return member;
    }
    return nullptr;
}

DisplayObjectPtr DisplayList::Find(uint32_t id) const {
    return FindDisplayObjectIf([id](const DisplayObject& object) { return object.id == id; });
}

std::span<const DisplayObjectPtr> DisplayList::FromLowestChanged() const {
    size_t from = objects_.size();
    // Walks down from the top until all changed objects are met. If 1 and 3 of the objects 0 to 4
    // have changed, it answers 1 to 4; if none has, an empty span.
    for (size_t left = news_->changed; left > 0 && from > 0;) left -= objects_[--from]->isChanged_;
    return objects().subspan(from);
}

void DisplayList::CollectLayerUpdates(RList& running, DrawPasses passes) const {
    Collect(Snapshot(), running, passes);
}

void DisplayList::CollectMemberUpdates(RList& running) const {
    const auto changed = FromLowestChanged();
    Collect({changed.begin(), changed.end()}, running, kAllPasses);
}

// Only pictures: movies and sprites in the window's pass look after their own pixels.
RList DisplayList::DirectAreasUnderOthers() const {
    RList areas;
    Rect above;
    for (const DisplayObjectPtr& object : objects_ | std::views::reverse) {
        if (object->pass != kWindowPass || !object->visible) continue;
        if (object->members() != nullptr) RecomposeUnder(above, *object, areas);
        above = Union(above, object->PaintedArea());
    }
    return areas;
}

void DisplayList::DrawLayerObjects(RList& running, DrawPasses passes, Canvas& canvas) const {
    DrawEach(Snapshot(), running, passes, canvas);
}

void DisplayList::DrawMembers(RList& running, DrawPasses passes, Canvas& canvas) const {
    // Areas from outside may touch any member, so all take part. Without them, the members below
    // the lowest changed one have nothing to draw.
    const auto drawn = running.empty() ? FromLowestChanged() : objects();
    DrawEach({drawn.begin(), drawn.end()}, running, passes, canvas);
}

void DrawInTurn(DisplayObject& object, RList& running, DrawPasses passes, Canvas& canvas) {
    // With R1 running and R2 noted here, the object draws over both, and both go on to the next.
    // They must be taken back before ClearUpdates, which would drop them.
    object.redrawSelf.MoveFrom(running);
    if (object.visible) object.Draw(canvas, passes);
    running.MoveFrom(object.redrawSelf);
    object.ClearUpdates();
}

DisplayList& PresentationDisplayList() {
    static DisplayList list;
    return list;
}

}  // namespace player
