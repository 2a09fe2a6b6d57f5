// Where the presentation stands. Its author chose a size (a preset or one of its own), a place, whether the
// window keeps its caption and whether it has a menu bar; here these settings become the place, size and style
// of the main window. A presentation as high as the screen covers it: whatever frame it has lies outside.
//
// A window that shall have no caption is first made higher by one, which SetPresentationCaption then takes away.
#pragma once

#include <optional>

#include "platform/windows/windows.h"
#include "player/store/records/record_id.h"

namespace player {

constexpr int kLargestWindow = 4096;  // for width and height

struct PresentationPlace {
    int x = 0;
    int y = 0;
    int width = 0;
    int height = 0;
    bool hasPlace = false;  // the author left it there; else it is centred
};
bool IsFullScreenSize();
platform::Size GetPresentationSize();  // as the author chose it, a caption that stays included
int GetMenuBarHeight();
platform::Size AdjustForMenuBar();  // the client area without the menu bar

// Before a piece sizes it, the window is parked outside the screen.
void PlacePresentationWindow(platform::WindowId window);
// When a piece has opened, and when the window comes back from being an icon. With keepPlace it stays where it is,
// unless it is out of sight there.
void ApplyPresentationWindowStyle(platform::WindowId window, bool keepPlace);
// The screen holds the presentation when it is placed. After a change of its size it does so by this call, unless a
// script has moved the window out of sight.
void HoldPresentationOnScreen();
bool PieceKeepsCaption();
void SetPresentationCaption(bool show);
void PresentationMinMaxInfo(platform::MinMaxInfo& info);  // answers kWmGetMinMaxInfo

// A rectangle among an icon's items; `toParent` moves its first corner, and with `bothCorners` the second one as
// well, from the client area to where the main window's frame is measured from.
std::optional<platform::Rect> ReadIconRect(NodeId icon, uint16_t item, bool toParent, bool bothCorners);

void SetMenuBarShower(void (*showBar)(bool visible, bool overlay));  // start-up: the engine owns the bar

}  // namespace player
