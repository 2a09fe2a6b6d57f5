//   +-+----------------+    The frame is 1 pixel wide, or 4 when the windoid can be sized. The caption strip lies
//   |-|     Title      |    inside it and shares its lines; the close box is the square at the strip's left end.
//   +-+----------------+
#include "player/ui/windoid.h"

#include <string>

#include "platform/windows/frames.h"
#include "player/core/str.h"
#include "player/ui/builtin_font.h"

namespace player {

using namespace platform;

namespace {

constexpr int kCaptionFont = 8;
constexpr std::string_view kWindoid = "Windoid";
constexpr std::string_view kActive = "Active";  // the caption's look
constexpr std::string_view kHidden =
    "Hidden";  // closed by the learner, so that it does not come back by itself
constexpr size_t kLongestTitle = 64;

bool CanBeSized(WindowId window) { return (GetWindowStyle(window) & kWsThickFrame) != 0; }

// --- Where things are, in coordinates whose origin is the window's corner ---

struct FrameLayout {
    Rect window;
    Rect caption;   // with the lines around it
    Rect closeBox;  // with the lines around it
};

// Adjoining parts share a line: with a frame of 4 the caption starts at 3, on the innermost line
// of the frame, and the close box is a square as high as the caption. Without sizing everything
// starts at 0.
FrameLayout LayOut(WindowId window) {
    Rect frame = GetWindowRect(window);
    frame = frame.Offset(-frame.left, -frame.top);
    int border = CanBeSized(window) ? GetSystemMetrics(Metric::kFrameWidth) - 1 : 0;
    Rect inner = frame.Inset(border, border);
    int height = WindoidCaptionHeight();
    return {frame,
            {inner.left, inner.top, inner.right, inner.top + height},
            {inner.left, inner.top, inner.left + height, inner.top + height}};
}

// Has to agree with LayOut: for a frame of 4 and a caption of 11, the caption takes rows 3 to 13,
// and the client starts at 4 + 11 - 1 = 14.
void CalculateClient(WindowId window, Rect& rect) {
    int border = CanBeSized(window) ? GetSystemMetrics(Metric::kFrameWidth) : 1;
    rect = rect.Inset(border, border);
    rect.top = static_cast<int16_t>(rect.top + WindoidCaptionHeight() - 1);
}

int HitTest(WindowId window, Point screen) {
    Rect frame = GetWindowRect(window);
    Rect client = frame;
    CalculateClient(window, client);
    if (!frame.Contains(screen) || client.Contains(screen)) return kHtClient;
    // The lines around the caption are left out. The close box answers as caption too;
    // WindoidFrameMessage tells it apart when the button is pressed.
    if (LayOut(window).caption.Inset(1, 1).Contains(screen - frame.origin())) return kHtCaption;
    if (!CanBeSized(window)) return kHtBorder;

    // A frame of 4 and a caption of 11 give 13, so the first 13 pixels from each end of a side
    // belong to the corner. The line under the caption lies at row 13, just past the top row, and
    // gets the plain border from the middle of the table.
    int corner = GetSystemMetrics(Metric::kFrameWidth) + WindoidCaptionHeight() - 2;
    int column = screen.x < frame.left + corner ? 0 : screen.x < frame.right - corner ? 1 : 2;
    int row = screen.y < frame.top + corner ? 0 : screen.y < frame.bottom - corner ? 1 : 2;
    constexpr int kHits[3][3] = {{kHtTopLeft, kHtTop, kHtTopRight},
                                 {kHtLeft, kHtBorder, kHtRight},
                                 {kHtBottomLeft, kHtBottom, kHtBottomRight}};
    return kHits[row][column];
}

// --- Drawing ---

void DrawSizingBorder(Canvas& canvas, const Rect& window, bool active) {
    // The outermost line is left to DrawFrame. For a width of 4, rings 1 and 2 get the border
    // colour and ring 3 is the inner line.
    int width = GetSystemMetrics(Metric::kFrameWidth);
    Color line = GetSysColor(kColorWindowFrame);
    for (int i = 1; i < width - 1; ++i) {
        canvas.FrameRect(window.Inset(i, i), GetSysColor(active ? kColorActiveBorder : kColorInactiveBorder));
    }
    canvas.FrameRect(window.Inset(width - 1, width - 1), line);
    // The same distance as in HitTest, so that the marks show where sizing by a corner begins.
    int corner = width + WindoidCaptionHeight() - 2;
    for (int x : {window.left + corner, window.right - corner - 1}) {
        canvas.FillRect({x, window.top, x + 1, window.top + width}, line);
        canvas.FillRect({x, window.bottom - width, x + 1, window.bottom}, line);
    }
    for (int y : {window.top + corner, window.bottom - corner - 1}) {
        canvas.FillRect({window.left, y, window.left + width, y + 1}, line);
        canvas.FillRect({window.right - width, y, window.right, y + 1}, line);
    }
}

void DrawCloseBox(Canvas& canvas, const Rect& box, bool pressed) {
    DrawRaisedBox(canvas, box.Inset(1, 1), pressed);
    constexpr Size kBar = {7, 3};
    int shift = pressed ? 1 : 0;
    // In a box of 11 the bar of 7 starts 2 from the left; pressed, it moves by 1 to the right and
    // down, along with its shadow.
    int left = box.left + (box.width() - kBar.width) / 2 + shift;
    int top = box.top + (box.height() - kBar.height) / 2 + shift;
    Rect bar(left, top, left + kBar.width, top + kBar.height);
    canvas.FillRect(bar.Offset(1, 1), GetSysColor(kColorBtnShadow));
    canvas.FillRect(bar, kWhite);
    canvas.FrameRect(bar, kBlack);
}

// Takes characters off the end until the text and "..." fit.
std::string ShortenTitle(const Font& font, std::string title, int width) {
    // At 6 pixels a character and a width of 40, "Glossary" (48) becomes "Glo..." (36), since
    // "Glos..." would take 42. When not even one character fits together with the dots, the result
    // is empty.
    if (font.TextWidth(title) <= width) return title;
    std::string shown;
    do {
        // Steps back by a whole character, so that a double-byte one is not split.
        title.resize(StrPrevChar(title, title.size()));
        shown = title.empty() ? std::string() : title + "...";
    } while (!title.empty() && font.TextWidth(shown) > width);
    return shown;
}

void DrawTitle(Canvas& canvas, const Rect& strip, std::string title, bool active) {
    std::shared_ptr<const Font> font = GetBuiltinFont(kCaptionFont);
    title = ShortenTitle(*font, title.substr(0, kLongestTitle), strip.width() - 2);
    canvas.state.font = font;
    canvas.state.backMode = BackMode::kTransparent;
    canvas.state.textColor = GetSysColor(active ? kColorCaptionText : kColorInactiveCaptionText);
    int x = strip.left + (strip.width() - font->TextWidth(title)) / 2;
    // The offset goes with the language's addition in WindoidCaptionHeight; whatever rises above
    // the strip is cut off by the clip.
    int y = strip.top + (GetStrSettings().language == 'J' ? 1 : -1);
    // The clip stays on the canvas, so the title has to be drawn last.
    canvas.IntersectClip(strip);
    canvas.TextOut({x, y}, title);
}

void DrawFrame(WindowId window) {
    if (!IsWindowVisible(window)) return;
    Canvas canvas = WholeWindowCanvas(window);
    FrameLayout layout = LayOut(window);
    bool active = GetProp(window, kActive) != 0;
    if (CanBeSized(window)) DrawSizingBorder(canvas, layout.window, active);
    canvas.FrameRect(layout.window, GetSysColor(kColorWindowFrame));
    canvas.FrameRect(layout.caption, GetSysColor(kColorWindowFrame));
    canvas.FrameRect(layout.closeBox, GetSysColor(kColorWindowFrame));
    DrawCloseBox(canvas, layout.closeBox, false);
    const Rect& caption = layout.caption;
    // Starts right of the close box and inside the caption's lines, so that filling leaves them
    // standing.
    Rect strip(layout.closeBox.right, caption.top + 1, caption.right - 1, caption.bottom - 1);
    canvas.FillRect(strip, GetSysColor(active ? kColorActiveCaption : kColorInactiveCaption));
    DrawTitle(canvas, strip, GetWindowText(window), active);
}

// --- The close box ---

// Until the button goes up or somebody else takes the mouse; whether it went up inside the box. All other
// messages go on meanwhile.
bool TrackCloseBox(WindowId window) {
    // Measured from the window's corner, so it stays valid if the window moves; the loop takes the
    // corner anew for each mouse message.
    Rect box = LayOut(window).closeBox;
    auto show = [&](bool pressed) {
        Canvas canvas = WholeWindowCanvas(window);
        DrawCloseBox(canvas, box, pressed);
    };
    bool inside = true;
    show(true);
    SetCapture(window);
    Message message;
    while (GetCapture() == window) {
        if (!GetMessage(message)) {
            // GetMessage has already taken the quit message, so it is posted again for the outer
            // loop to end on.
            PostQuitMessage(static_cast<int>(message.wParam));
            ReleaseCapture();
            return false;
        }
        // Mouse messages stay in this loop; the others are dispatched, and handling them may move
        // the capture or even destroy this window.
        if (message.message < kWmMouseMove || message.message > kWmMButtonDblClk) {
            DispatchMessage(message);
            continue;
        }
        bool nowInside = box.Contains(message.point - GetWindowRect(window).origin());
        if (nowInside != inside) show(nowInside);
        inside = nowInside;
        if (message.message == kWmLButtonUp) {
            ReleaseCapture();
            if (inside) show(false);
            return inside;
        }
    }
    // The capture is gone, perhaps together with the window, and the press counts as given up.
    if (IsWindow(window)) show(false);
    return false;
}

bool IsOnCloseBox(WindowId window, Point screen) {
    return LayOut(window).closeBox.Contains(screen - GetWindowRect(window).origin());
}

// Hides a visible windoid when the player loses the screen, and on return brings back those that
// the learner has not closed.
void FollowPlayer(WindowId window, bool playerIsActive) {
    WindowId owner = GetParent(window);
    if (playerIsActive) {
        if (GetProp(window, kHidden) == 0 && !IsMinimized(owner)) ShowWindow(window, Show::kShowNoActivate);
    } else if (IsWindowVisible(window)) {
        ShowWindow(window, Show::kHide);
        // The owner may still show an active caption because of WindoidNcActivateRule; this turns
        // it off.
        SendMessage(owner, kWmNcActivate, 0, 0);
    }
}

bool IsWindoid(WindowId window) { return GetProp(window, kWindoid) != 0; }

}  // namespace

int WindoidCaptionHeight() {
    // Worked out once, so font and language have to be settled before the first call.
    static const int height =
        GetBuiltinFont(kCaptionFont)->metrics().height + (GetStrSettings().language == 'J' ? 3 : 1);
    return height;
}

bool WindoidNcActivateRule(WParam active) { return active == 0 && IsWindoid(GetActiveWindow()); }

std::optional<LResult> WindoidFrameMessage(WindowId window, MessageNumber message, WParam wParam,
                                           LParam lParam) {
    switch (message) {
        case kWmNcCreate:
            SetProp(window, kWindoid, 1);
            SetProp(window, kActive, 1);
            // No answer, so that the caller lets the creation go on as usual.
            return std::nullopt;
        case kWmNcCalcSize: CalculateClient(window, reinterpret_cast<NcCalcSize*>(lParam)->rect); return 0;
        case kWmNcHitTest: return HitTest(window, PointOf(lParam));
        case kWmNcPaint: DrawFrame(window); return 0;
        case kWmSetText: {
            // The text has to be stored first, as DrawFrame reads it back from the window.
            LResult answer = DefWindowProc(window, message, wParam, lParam);
            DrawFrame(window);
            return answer;
        }
        case kWmNcActivate:
            SetProp(window, kActive, wParam != 0);
            DrawFrame(window);
            return 1;
        case kWmNcLButtonDown:
        case kWmNcLButtonDblClk:  // a second press soon after the first
            // Presses elsewhere on the caption stay unanswered and so reach the usual handling,
            // such as moving.
            if (wParam != kHtCaption || !IsOnCloseBox(window, PointOf(lParam))) return std::nullopt;
            if (TrackCloseBox(window)) SendMessage(window, kWmSysCommand, kScClose, 0);
            return 0;
        default: return std::nullopt;
    }
}

LResult WindoidWndProc(WindowId window, MessageNumber message, WParam wParam, LParam lParam) {
    // Standing before WindoidFrameMessage, this keeps kActive at the 1 set in kWmNcCreate.
    if (message == kWmNcActivate) return 1;  // a plain windoid looks active as long as it can be seen
    if (std::optional<LResult> answer = WindoidFrameMessage(window, message, wParam, lParam)) return *answer;
    switch (message) {
        case kWmShowWindow:
            // Whoever shows the windoid lifts the learner's closing, so that it follows the player
            // again.
            if (wParam != 0) RemoveProp(window, kHidden);
            break;
        case kWmSysCommand:
            if (SystemCommandOf(wParam) == kScClose) {
                ShowWindow(window, Show::kHide);
                SetProp(window, kHidden, 1);
            }
            break;
        case kWmActivateApp: FollowPlayer(window, wParam != 0); break;
        default: break;
    }
    return DefWindowProc(window, message, wParam, lParam);
}

}  // namespace player
