/*
 * Adds a separator and the About item to the main window's system menu, greys the items that the
 * window's style and state rule out, and draws the system box as a picture. The greying reflects
 * the window at the moment of the call and is not kept up afterwards.
 */
#include "player/ui/system_menu.h"

#include "platform/windows/frames.h"
#include "platform/windows/windows.h"
#include "player/core/resources.h"

namespace player {

using namespace platform;

namespace {

constexpr int kAboutText = 6700;

bool CanDo(unsigned command, WindowId window) {
    uint32_t style = GetWindowStyle(window);
    bool minimized = IsMinimized(window);
    bool maximized = IsMaximized(window);
    // Given the style bits, a minimized window can be restored, maximized and moved, but not
    // sized.
    switch (command) {
        case kScSize: return (style & kWsThickFrame) != 0 && !minimized && !maximized;
        case kScMinimize: return (style & kWsMinimizeBox) != 0 && !minimized;
        case kScMaximize: return (style & kWsMaximizeBox) != 0 && !maximized;
        case kScMove: return !maximized;
        case kScRestore: return minimized || maximized;
        // Any other command, the About item's included, stays available.
        default: return true;
    }
}

}  // namespace

bool InitSystemMenu() {
    std::shared_ptr<Menu> menu = GetSystemMenu(GetMainWindow());
    if (menu == nullptr) return false;
    // A second call finds the item and adds nothing.
    if (menu->Find(kAboutCommand) != nullptr) return true;
    MenuItem separator;
    separator.separator = true;
    menu->items.push_back(separator);
    MenuItem about;
    about.id = kAboutCommand;
    about.text = LoadResString(kAboutText);
    menu->items.push_back(about);
    return true;
}

void EnableSystemMenuItems(Menu& menu) {
    for (MenuItem& item : menu.items) item.grayed = !CanDo(item.id, GetMainWindow());
}

std::shared_ptr<const Surface> SystemMenuPicture() {
    constexpr Size kBox = {18, 18};
    auto picture =
        std::make_shared<Surface>(kBox.width + 1, kBox.height, 32);  // with the line behind the box
    Canvas canvas(*picture);
    DrawSystemBox(canvas, {0, 0, kBox.width, kBox.height});
    return picture;
}

}  // namespace player
