// The Erase icon: it erases the objects that it lists, all others, or everything.
#include <algorithm>
#include <vector>

#include "player/display/objects/display_list.h"
#include "player/display/objects/screen_pass.h"
#include "player/engine/presentation/presentation.h"
#include "player/engine/responses/menus.h"
#include "player/engine/state/timing.h"
#include "player/engine/walk/clocks.h"
#include "player/engine/walk/erasing.h"
#include "player/engine/walk/executors.h"
#include "player/store/icons/icon_items.h"

namespace player {

std::vector<IconObjectRef> ListedObjects(NodeId icon, uint16_t item) {
    constexpr size_t kEntrySize = 4;
    std::vector<IconObjectRef> listed;
    for (ByteReader in(WorldGetNodeItemPtr(icon, item)); in.left() >= kEntrySize;) {
        listed.push_back({MakeId(SlotOf(icon), in.U16()), static_cast<ObjectKind>(in.U16())});
    }
    return listed;
}

namespace {

// Menus are no objects, and a clock runs whether or not it has a face.
void Erase(IconObjectRef object) {
    if (object.kind == ObjectKind::kMenu) return RemoveInteractionMenu(object.icon);
    if (object.kind == ObjectKind::kClock) ClockErase(object.icon);
    EraseIconObject(object.icon, object.kind);
}

void EraseChosen(NodeId icon) {
    std::vector<IconObjectRef> listed = ListedObjects(icon, kEraseListItem);
    switch (Setting(icon, kEraseChoice)) {
        case EraseChoice::kListed:
            for (IconObjectRef object : listed) {
                if (NodeIsValid(object.icon)) Erase(object);
            }
            return;
        case EraseChoice::kAllButListed:
            // Menus stay, as they do when everything is erased: one goes only by being listed.
            // Not by ForEachIconObject, during which a zoom could not be seen.
            for (const DisplayObjectPtr& object : PresentationDisplayList().Snapshot()) {
                if (!IsIconObject(*object)) continue;
                IconObjectRef ref = TrailerOf(*object).ref();
                if (std::ranges::find(listed, ref) == listed.end()) Erase(ref);
            }
            for (NodeId owner : IconsWithClocks()) {
                IconObjectRef ref{owner, ObjectKind::kClock};
                if (std::ranges::find(listed, ref) == listed.end()) Erase(ref);
            }
            return;
        case EraseChoice::kEverything: return EraseAllIconObjects();
    }
}

uint16_t ExecEraseIcon(const IconExecMessage& message) {
    if (message.code != kMsgStart) return 0;
    NodeId icon = message.icon;
    bool updatesScreen = Setting(icon, kEraseUpdatesScreen);
    if (updatesScreen) FlushDisplay();
    if (IsZoom(GetPendingTransition().kind)) ClearDisplayTransition();
    SetDisplayTransition(Setting(icon, kEraseTransition), icon, kTransitionTitleItem);
    EraseChosen(icon);
    if (!UpdatePending()) {
        ClearDisplayTransition();
        for (MeasureMode mode : {kMeasureFromStart, kMeasureFromEnd}) StopPerfTiming(mode, kEraseIcon, icon);
    }
    if (updatesScreen) FlushDisplay();
    return 0;
}

}  // namespace

void StartEraseIcons() { SetIconExecutor(kEraseIcon, ExecEraseIcon); }

}  // namespace player
