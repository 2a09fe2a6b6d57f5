// Display objects in drawing order, the lowest first: those of the presentation, or the members of a group.
//
// Whoever calls the objects walks over a `Snapshot`, since any call may add, move or purge objects.
#pragma once

#include <functional>
#include <span>
#include <vector>

#include "player/display/objects/display_object.h"

namespace player {

class DisplayList {
 public:
    // Both give the object its id, which no other object has, and answer it. They invalidate nothing.
    uint32_t Append(DisplayObjectPtr object) { return Insert(std::move(object), nullptr); }
    uint32_t Insert(DisplayObjectPtr object, const DisplayObject* before);  // null: on top
    void AppendRestored(DisplayObjectPtr object);                           // it keeps its id
    // Another place in the drawing order; what changes by that is noted for the next pass.
    void MoveDisplayObject(DisplayObject& object, const DisplayObject* before);
    void Remove(const DisplayObject& object);       // at once; invalidates nothing
    bool PurgeErasedObjects(bool forwards = true);  // whether any went
    void Clear();

    bool hasErasedObjects() const { return news_->anyErased; }

    bool empty() const { return objects_.empty(); }
    std::span<const DisplayObjectPtr> objects() const { return objects_; }  // for walks that only look
    std::vector<DisplayObjectPtr> Snapshot() const { return objects_; }
    std::span<const DisplayObjectPtr> FromLowestChanged() const;  // the others have noted nothing
    // These two also look into groups. Null when there is none.
    DisplayObjectPtr FindDisplayObjectIf(const std::function<bool(DisplayObject&)>& accept) const;
    DisplayObjectPtr Find(uint32_t id) const;

    // Calls a function of every object, the lowest first: list.Broadcast(&DisplayObject::Pause, true).
    template <class Function, class... Arguments>
    void Broadcast(Function function, Arguments&&... arguments) const {
        for (const DisplayObjectPtr& object : Snapshot()) std::invoke(function, *object, arguments...);
    }

    // --- The two halves of a pass over the objects in `passes` ---
    // Adds the areas whose ground must be laid anew.
    void CollectLayerUpdates(RList& running, DrawPasses passes) const;
    // More such areas of the window's pass. They are kept apart, since no transition must run for their sake.
    RList DirectAreasUnderOthers() const;
    // Draws over the running areas and each object's own, which join them.
    void DrawLayerObjects(RList& running, DrawPasses passes, Canvas& canvas) const;
    // The same for the members of a group, which are in one pass and no groups themselves.
    void CollectMemberUpdates(RList& running) const;
    void DrawMembers(RList& running, DrawPasses passes, Canvas& canvas) const;

 private:
    size_t PlaceOf(const DisplayObject* object) const;  // the size when it is not here
    void Adopt(DisplayObject& object) const;            // its news are the list's
    void Leave(DisplayObject& object) const;

    std::vector<DisplayObjectPtr> objects_;
    std::shared_ptr<ObjectNews> news_ = std::make_shared<ObjectNews>();
};

DisplayList& PresentationDisplayList();

// One object's part in DrawLayerObjects, for a group that draws its members among other things.
void DrawInTurn(DisplayObject& object, RList& running, DrawPasses passes, Canvas& canvas);

}  // namespace player
