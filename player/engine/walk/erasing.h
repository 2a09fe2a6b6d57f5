// Automatic erasing. Each icon says how long its display stays, its erase level:
//
//     0  until its container goes on    1  until a jump    2  until the container is left    3  until it is erased
//
// A container remembers in its branch data which levels were displayed inside (eraseMask) and, for displays that
// are not those of its children, a list of `level | sequence number << 2`. What a call has left there is only in the list,
// where an entry of level 3 tells its end.
#pragma once

#include <vector>

#include "player/engine/presentation/icon_objects.h"

namespace player {

constexpr int kLevelBranch = 0, kLevelJump = 1, kLevelLeave = 2, kLevelNever = 3;

int EraseLevel(NodeId icon);
int EraseLevelOfShown(NodeId icon);  // 0 when nothing is left that it has displayed, or icons after it
void MarkContainerErase(NodeId container, NodeId icon);  // the icon, which hangs on the container, was left
void RecordDisplayInContainer(NodeId container, NodeId icon);  // it belongs to that one from now on
void AddContainerEraseEntry(NodeId container, unsigned sequence, int level);
// A call has returned to the container, or into it, where the called icon's display may stay for now. What the container
// itself displays goes as it would without the call; from now on that has the numbers from `next` on.
void RecordReturnedDisplay(NodeId container, NodeId icon, unsigned next, int levelOfNext);
// What the framework's pane has displayed stays up to this level. If that is nothing, what follows has its number.
void MarkPaneErase(NodeId framework, int list, int level);
void EraseContainerLevel(NodeId container, int level);  // levels up to this one
// Erases the displays with these numbers, which are free again.
void EraseSequenceRange(unsigned first, unsigned last);
void EraseIconAndMedia(NodeId icon);  // its display, and the sound and the video that play inside it
// Erases what the interaction's last response has displayed, when the current container keeps it until a jump.
void EraseLastBranchDisplay(NodeId interaction);

// The icon, or the one around it, that hangs on the container; 0 when the icon lies elsewhere.
NodeId ChildOnPath(NodeId container, NodeId icon);

// The first icon with branches, from the current one upwards and on through the calls; 0 at the root. `child` hangs on it,
// or was called from it, and has the walk inside; 0 when the walk is at the container itself.
struct WalkedContainer {
    NodeId icon = 0;
    NodeId child = 0;
};
WalkedContainer CurrentContainer();

// The objects that an item of the icon names, as that of an Erase icon does (written in showing/erase_icon.cpp).
std::vector<IconObjectRef> ListedObjects(NodeId icon, uint16_t item);

void StartEraseIcons();  // start-up: hands in the executor of Erase icons (erase_icon.cpp)

}  // namespace player
