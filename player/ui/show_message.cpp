/*
 * Looks up a numbered message, builds its text in two stages and shows it in a modal dialog. The
 * sub-texts go in first and use up the leading arguments; those left over then fill the ordinary
 * format signs. The dialog hides its three buttons, brings back those that have a label and lays
 * them out. A button's number is both its control id and the answer, while its place on screen is
 * separate. When nothing can be shown, message 207 takes over.
 */
#include "player/ui/show_message.h"

#include <algorithm>
#include <array>
#include <string>
#include <vector>

#include "platform/controls/menus.h"
#include "platform/system/prompter.h"
#include "player/core/internal_error.h"
#include "player/core/resources.h"
#include "player/core/str.h"
#include "player/ui/dialog_items.h"
#include "player/ui/player_window.h"

namespace player {

namespace {

using namespace platform;

constexpr int kMessageDialog = 229;
constexpr int kTextControl = 100;
constexpr int kIconControl = 101;
constexpr int kMissingMessage = 207;
constexpr int kQuitButton = 2;          // of message 207
constexpr size_t kExpandedLimit = 299;  // text with its sub-texts, ending zero included
constexpr size_t kTextLimit = 300;      // the same with its arguments

std::function<void()> stopSound;

// Puts the sub-texts in place of "%m"; each takes the next argument, and may hold "%m" itself.
class SubTextExpander {
 public:
    // The span is held by reference: each "%m" shortens the caller's own span, which MessageText
    // then hands to the formatter.
    SubTextExpander(const MessageResource& message, std::span<const FormatArgument>& arguments)
        : message_(message), arguments_(arguments) {}

    std::string Expand() {
        Append(message_.text);
        return StrCopyBounded(text_, kExpandedLimit);
    }

 private:
    void Append(const std::string& source) {
        // Stops at the limit as well as at the end of the source. Each "%m" that leads deeper uses
        // up an argument, so a sub-text that names itself cannot recurse for ever.
        for (size_t at = 0; at < source.size() && text_.size() < kExpandedLimit;) {
            if (source.compare(at, 2, "%m") == 0) {
                at += 2;
                if (arguments_.empty()) continue;
                // Only the low 16 bits count, and 0 is taken as 1. A number beyond the last
                // sub-text uses up its argument and adds nothing.
                size_t number = std::max<size_t>(arguments_.front().number() & 0xFFFF, 1);
                arguments_ = arguments_.subspan(1);
                if (number <= message_.subTexts.size()) Append(message_.subTexts[number - 1]);
            } else {
                // Goes by whole characters, so that no later byte of one is compared with "%m",
                // and by at least one byte, so that the loop moves on.
                size_t length = std::max<size_t>(StrCharLength(source, at), 1);
                text_.append(source, at, length);
                at += length;
            }
        }
    }

    const MessageResource& message_;
    std::span<const FormatArgument>& arguments_;
    std::string text_;
};

// --- The row of buttons ---

struct Button {
    int number = 0;  // 1 to 3, also the control's id
    int place = 0;   // 1 to 3 from the left
    std::string label;
    int textWidth = 0;
    Rect slot;
};

// A leading digit gives the place and is cut off the label: "3&Cancel" as the first label becomes
// number 1, place 3, "&Cancel". Without a digit the place equals the number; an empty label means
// no button.
std::vector<Button> VisibleButtons(const MessageResource& message) {
    std::vector<Button> buttons;
    for (int number = 1; number <= 3; ++number) {
        const std::string& stored = message.buttons[static_cast<size_t>(number - 1)];
        if (stored.empty()) continue;
        bool placed = stored[0] >= '1' && stored[0] <= '9';
        buttons.push_back({number, placed ? stored[0] - '0' : number, stored.substr(placed ? 1 : 0), 0, {}});
    }
    return buttons;
}

Rect CenteredOn(int x, int width, const Rect& rect) {
    int left = x - width / 2;
    return {left, rect.top, left + width, rect.bottom};
}

// One button in the middle; two at the thirds of the width, or side by side when they would come too close.
void PlaceFewButtons(std::vector<Rect>& slots, size_t count, int clientWidth, int gap) {
    if (count == 1) {
        slots[0] = CenteredOn(clientWidth / 2, slots[0].width(), slots[0]);
    } else if (count == 2) {
        int third = clientWidth / 3;
        int first = slots[0].width();
        int second = slots[1].width();
        // With a width of 300, a gap of 12 and buttons of 80, this compares 152 with 160, so the
        // thirds at 100 and 200 are used. With buttons of 90 it compares 157 with 155, and the
        // pair closes up around a gap from 144 to 156.
        if (third + first / 2 + gap < 2 * third - second / 2) {
            slots[0] = CenteredOn(third, first, slots[0]);
            slots[1] = CenteredOn(2 * third, first, slots[1]);
        } else {
            slots[0] = slots[0].Offset((clientWidth - gap) / 2 - slots[0].right, 0);
            slots[1] = slots[1].Offset((clientWidth + gap) / 2 - slots[1].left, 0);
        }
    }
}

// Labels too wide for the template's slots: each button as wide as it needs, the dialog wider when they do not
// fit. Returns by how much.
int PlaceWideButtons(std::vector<Button>& buttons, int clientWidth, int unit) {
    // A unit of 8 gives a margin of 24 and a gap of 12. Labels of 170 and 60 in a width of 300
    // need 36 + 194 + 84 = 314, so free is -14, the dialog grows by 14 and the first button starts
    // at 12.
    int margin = 3 * unit;
    int gap = margin / 2;
    int free = clientWidth - gap * (static_cast<int>(buttons.size()) + 1);
    for (const Button& button : buttons) free -= std::max(button.textWidth, 6 * unit) + margin;
    int start = free / 2;
    int wider = 0;
    if (start < 0) {
        wider = -2 * start;
        start = 0;
    }
    int x = start + gap;
    for (Button& button : buttons) {
        // The same width as counted for free, since 6 units and the margin of 3 make 9; the two
        // lines have to change together.
        int width = std::max(button.textWidth + margin, 9 * unit);
        button.slot = {x, button.slot.top, x + width, button.slot.bottom};
        x += width + gap;
    }
    return wider;
}

void LayOutButtons(WindowId dialog, const MessageResource& message) {
    std::vector<Button> buttons = VisibleButtons(message);
    std::vector<Rect> slots;
    for (int id = 1; id <= 3; ++id) slots.push_back(GetDialogItemRect(dialog, id));

    int unit = GetDialogBaseUnits().width;
    int clientWidth = GetClientRect(dialog).width();
    PlaceFewButtons(slots, buttons.size(), clientWidth, 3 * unit / 2);

    // From here on the order is left to right, which PlaceWideButtons and the Tab order below
    // build on.
    std::sort(buttons.begin(), buttons.end(),
              [](const Button& a, const Button& b) { return a.place < b.place; });
    std::shared_ptr<const Font> font = GetWindowFont(dialog);
    bool tooNarrow = false;
    for (Button& button : buttons) {
        button.textWidth = font->TextWidth(button.label);
        button.slot = slots[static_cast<size_t>(std::clamp(button.place, 1, 3) - 1)];
        if (button.slot.width() < button.textWidth + 3 * unit) tooNarrow = true;
    }
    if (tooNarrow) {
        int wider = PlaceWideButtons(buttons, clientWidth, unit);
        Rect frame = GetWindowRect(dialog);
        MoveWindow(dialog, {frame.left - wider / 2, frame.top, frame.width() + wider, frame.height()}, false);
    }
    // Tab goes by the order of the windows, so the rightmost comes to the top first.
    for (auto button = buttons.rbegin(); button != buttons.rend(); ++button) {
        const Rect& slot = button->slot;
        SetWindowPos(GetDlgItem(dialog, button->number), kInsertAtTop,
                     {slot.left, slot.top, slot.width(), slot.height()}, kSwpNoActivate);
    }
}

// --- The dialog ---

struct ShownMessage {
    // Not owned; the struct itself lives in ShowMessageV while the dialog runs.
    const MessageResource* resource;
    std::string text;
};

void SetUpDialog(WindowId dialog, const ShownMessage& message) {
    SendDlgItemMessage(dialog, kIconControl, kStmSetIcon, static_cast<WParam>(message.resource->kind), 0);
    SetDlgItemText(dialog, kTextControl, message.text);
    // Visibility is more than looks here: MessageDialogProc accepts a command only from a button
    // that can be seen.
    for (int id = 1; id <= 3; ++id) ShowWindow(GetDlgItem(dialog, id), Show::kHide);
    for (const Button& button : VisibleButtons(*message.resource)) {
        SetDlgItemText(dialog, button.number, button.label);
        ShowWindow(GetDlgItem(dialog, button.number), Show::kShow);
    }
    // Comes before the centring, because it may widen the dialog.
    LayOutButtons(dialog, *message.resource);
    if (std::shared_ptr<Menu> menu = GetSystemMenu(dialog)) {
        std::erase_if(menu->items, [](const MenuItem& item) { return item.id == kScClose; });
    }
    CentreOnScreen(dialog);
}

LResult MessageDialogProc(WindowId dialog, MessageNumber message, WParam wParam, LParam lParam) {
    if (message == kWmInitDialog) {
        SetUpDialog(dialog, *reinterpret_cast<const ShownMessage*>(lParam));
        return 1;
    }
    if (message == kWmCommand) {
        int id = static_cast<int>(wParam);
        // Esc is command 2: it counts only for a message that has such a button.
        if (id >= 1 && id <= 3 && IsWindowVisible(GetDlgItem(dialog, id))) EndDialog(dialog, id);
    }
    return 0;
}

std::string PlainLabel(const MessageResource& message, int number) {
    std::string label;
    for (const Button& button : VisibleButtons(message)) {
        if (button.number == number) label = button.label;
    }
    std::erase(label, '&');
    return label;
}

void StopSoundAndBeep(BoxIcon kind) {
    if (stopSound) stopSound();
    MessageBeep(kind);
}

}  // namespace

void SetSoundStopper(std::function<void()> stop) { stopSound = std::move(stop); }

// Empty for an unknown number. The order of the two steps matters: Expand removes the arguments of
// "%m" from the span, and FormatStringV has to start at the first one after them.
std::string MessageText(int number, std::span<const FormatArgument> arguments) {
    const MessageResource* message = FindMessageResource(number);
    if (message == nullptr) return {};
    std::string expanded = SubTextExpander(*message, arguments).Expand();
    return FormatStringV(kTextLimit, expanded, arguments);
}

int ShowMessageV(int number, std::span<const FormatArgument> arguments) {
    if (const MessageResource* resource = FindMessageResource(number)) {
        ShownMessage message{resource, MessageText(number, arguments)};
        StopSoundAndBeep(resource->kind);
        intptr_t button =
            RunModalDialog(kMessageDialog, MessageDialogProc, reinterpret_cast<LParam>(&message));
        // -1 means that the dialog could not be run; it then goes the way of a missing message.
        if (button != -1) {
            int pressed = static_cast<int>(button);
            ReportToRehearsal("message " + std::to_string(number) + " \"" + message.text + "\" -> " +
                              PlainLabel(*resource, pressed));
            return pressed;
        }
    }
    // The test for 207 comes first, so that a missing message 207 is reported at once instead of
    // calling itself again without end.
    if (number == kMissingMessage || ShowMessage(kMissingMessage, number) == kQuitButton) {
        ReportInternalError("message", 284);
    }
    return 1;
}

}  // namespace player
