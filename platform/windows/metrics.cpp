// The classic look in numbers and colours. Pieces were laid out by them, so they never follow the desktop.
#include <algorithm>
#include <array>

#include "platform/windows/screen.h"
#include "platform/windows/screen_palette.h"
#include "platform/windows/windows.h"

namespace platform {

int GetSystemMetrics(Metric metric) {
    switch (metric) {
        case Metric::kScreenWidth: return ScreenSurface().width();
        case Metric::kScreenHeight: return ScreenSurface().height();
        case Metric::kVScrollWidth:
        case Metric::kHScrollHeight: return 17;
        case Metric::kCaptionHeight: return 20;
        case Metric::kBorderWidth:
        case Metric::kBorderHeight: return 1;
        case Metric::kDlgFrameWidth:
        case Metric::kDlgFrameHeight: return 4;
        case Metric::kIconWidth:
        case Metric::kIconHeight:
        case Metric::kCursorWidth:
        case Metric::kCursorHeight: return 32;
        case Metric::kMenuHeight: return 18;
        case Metric::kMousePresent: return 1;
        case Metric::kDebug: return 0;
        case Metric::kMinimumWidth: return 100;
        case Metric::kMinimumHeight: return 28;
        case Metric::kSizeWidth:
        case Metric::kSizeHeight: return 18;
        case Metric::kFrameWidth:
        case Metric::kFrameHeight: return 4;
        case Metric::kDoubleClickWidth:
        case Metric::kDoubleClickHeight: return 4;
    }
    return 0;
}

Color GetSysColor(int number) {
    if (GetSystemPaletteUse() == PaletteUse::kTakesAllEntries) {
        constexpr int kWhiteOnes[] = {kColorScrollBar,      kColorBackground,   kColorInactiveCaption,
                                      kColorMenu,           kColorWindow,       kColorCaptionText,
                                      kColorInactiveBorder, kColorAppWorkspace, kColorHighlightText,
                                      kColorBtnFace,        kColorBtnHighlight};
        return std::ranges::find(kWhiteOnes, number) != std::end(kWhiteOnes) ? kWhite : kBlack;
    }
    constexpr Color kGrey = Rgb(192, 192, 192);
    constexpr Color kDarkGrey = Rgb(128, 128, 128);
    constexpr Color kNavy = Rgb(0, 0, 128);
    static constexpr std::array<Color, 21> kColors = {
        kGrey,      // scroll bar
        kGrey,      // the screen behind all windows
        kNavy,      // active caption
        kWhite,     // inactive caption
        kWhite,     // menu
        kWhite,     // window
        kBlack,     // window frame
        kBlack,     // menu text
        kBlack,     // window text
        kWhite,     // caption text
        kGrey,      // active border
        kGrey,      // inactive border
        kWhite,     // workspace
        kNavy,      // highlight
        kWhite,     // highlighted text
        kGrey,      // button face
        kDarkGrey,  // button shadow
        kDarkGrey,  // disabled text
        kBlack,     // button text
        kBlack,     // inactive caption text
        kWhite,     // button highlight
    };
    return number >= 0 && number < static_cast<int>(kColors.size()) ? kColors[static_cast<size_t>(number)]
                                                                    : kBlack;
}

}  // namespace platform
