/*
 * Collects what is drawn for an icon in one group object that is made on the first drawing.
 * AddToFunctionPicture finds or makes the group, drops an earlier twin of the new member, puts the
 * member on top and brings the group's sequence number up to date. The group passes mouse, step
 * and window calls on to its members, and remembers the pressed one so that dragging and release
 * reach the same member.
 */
#include "player/engine/showing/function_picture.h"

#include <algorithm>
#include <ranges>

#include "player/display/objects/shape_objects.h"
#include "player/engine/presentation/icon_objects.h"
#include "player/engine/presentation/presentation.h"
#include "player/engine/presentation/sequences.h"
#include "player/store/icons/icon_items.h"
#include "player/store/icons/node_record.h"

namespace player {

namespace {

constexpr ObjectKind kKind = ObjectKind::kFunctionPicture;

class FunctionPictureObject final : public GroupObject {
 public:
    // Only the topmost member under the pointer is asked.
    bool MouseDown(Point point, bool doubleClick) override {
        // Without this, a press that no member takes would leave the drag and release to the
        // member of an earlier press.
        pressed_.reset();
        for (const DisplayObjectPtr& member : FromTop()) {
            if (!member->HitTest(point)) continue;
            if (!member->MouseDown(point, doubleClick)) return false;
            pressed_ = member;
            return true;
        }
        return false;
    }
    void MouseDragged(Point point) override {
        if (DisplayObjectPtr member = pressed_.lock()) member->MouseDragged(point);
    }
    void MouseUp(Point point) override {
        if (DisplayObjectPtr member = pressed_.lock()) member->MouseUp(point);
    }

    bool Step(bool tempoTick) override {
        bool allOver = true;
        // The &= does not stop at the first member that is still busy, as && would, so each member
        // gets its step.
        for (const DisplayObjectPtr& member : FromTop()) allOver &= member->Step(tempoTick);
        return allOver;
    }
    void WindowShown() override {
        for (const DisplayObjectPtr& member : FromTop()) member->WindowShown();
    }
    void WindowClosing() override {
        for (const DisplayObjectPtr& member : FromTop()) member->WindowClosing();
    }
    void BeforePurge() override {
        if (members()->hasErasedObjects()) members()->PurgeErasedObjects(false);
    }

    ObjectClass objectClass() const override { return ObjectClass::kFunctionPicture; }

 private:
    // The copy holds its own references, so a member may add or remove members while it is being
    // called.
    std::vector<DisplayObjectPtr> FromTop() {
        auto reversed = members()->objects() | std::views::reverse;
        return {reversed.begin(), reversed.end()};
    }

    // A weak reference, so a member removed between press and release can go; lock then gives null
    // and the call is dropped.
    std::weak_ptr<DisplayObject> pressed_;
};

// A script that follows the pointer draws the same few shapes over and over while that rests, and the hands of a clock
// come round. The new shape covers the one before it exactly, so only the new one is kept.
void DropRepeated(DisplayList& members, const DisplayObject& shape) {
    constexpr size_t kLately = 1000;
    // This bounds the search, and last must not be asked for more than there is. Of 1500 members,
    // the 500 oldest are not compared, so a twin among them stays.
    const auto latest = members.objects().last(std::min(members.objects().size(), kLately));
    const auto repeated = std::ranges::find_if(
        latest, [&shape](const DisplayObjectPtr& member) { return IsSameShape(*member, shape); });
    if (repeated != latest.end()) members.Remove(**repeated);
}

// Makes the function picture when the icon has none, and moves it when it lies in another layer. Null only for icon 0.
std::shared_ptr<GroupObject> FunctionPictureFind(NodeId icon, DrawPass pass, int32_t layer) {
    if (auto found = std::dynamic_pointer_cast<GroupObject>(FindIconObject(kKind, icon))) {
        if (int32_t before = TrailerOf(*found).layer; before != layer) {
            SetIconObjectLayer(kKind, icon, layer, LayerPlace::kAbove);
            if (pass != PassOfLayer(before)) found->SetPass(pass);
        }
        return found;
    }
    auto picture = std::make_shared<FunctionPictureObject>();
    if (!AddIconObject(picture, kKind, icon, pass, layer)) return nullptr;
    TrailerOf(*picture).autoErase = !Setting(icon, kIconNeverErased);
    return picture;
}

}  // namespace

bool AddToFunctionPicture(NodeId icon, const DisplayObjectPtr& member, DrawPass pass, int32_t layer) {
    ClearDisplayTransition();
    std::shared_ptr<GroupObject> picture = FunctionPictureFind(icon, pass, layer);
    if (!picture) return false;
    // This must come before AddMember: a shape without an earlier twin would otherwise find itself
    // in the list and be removed.
    DropRepeated(*picture->members(), *member);
    picture->AddMember(member);
    member->InvalidateSelf();
    unsigned sequence = TrailerOf(*picture).sequence = GetIconSequence(icon);
    // When an icon that is no container draws under the current number, the counter moves on, so
    // that the number is not shared with what comes after.
    if (!NodeIsContainerType(NodeGetType(icon)) && sequence == CurrentSequenceNumber()) NextSequenceNumber();
    return true;
}

void StartFunctionPictures() {
    SetObjectMaker(ObjectClass::kFunctionPicture,
                   []() -> DisplayObjectPtr { return std::make_shared<FunctionPictureObject>(); });
}

}  // namespace player
