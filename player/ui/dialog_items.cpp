/*
 * Reaches the items of a dialog by their numbers and turns list rows that count from 1 into the
 * controls' own rows from 0 and back. Each list function builds a short-lived List, which looks up
 * the window, tells a combo box from a list box by its class and picks the message numbers to
 * match. A missing list answers -1 to whatever is sent, and the functions that give a row or data
 * turn that into 0.
 */
#include "player/ui/dialog_items.h"

#include <vector>

#include "platform/windows/cursors.h"
#include "player/core/geometry.h"
#include "player/core/resources.h"
#include "player/core/str.h"
#include "player/ui/player_window.h"

namespace player {

using namespace platform;

namespace {

// The two kinds of lists know the same messages by different numbers.
struct ListMessages {
    MessageNumber addString;
    MessageNumber setItemData;
    MessageNumber getItemData;
    MessageNumber getCount;
    MessageNumber getSelection;
    MessageNumber setSelection;
    MessageNumber reset;
};
constexpr ListMessages kListBox = {kLbAddString, kLbSetItemData, kLbGetItemData, kLbGetCount,
                                   kLbGetCurSel, kLbSetCurSel,   kLbResetContent};
constexpr ListMessages kComboBox = {kCbAddString, kCbSetItemData, kCbGetItemData, kCbGetCount,
                                    kCbGetCurSel, kCbSetCurSel,   kCbResetContent};

// Members are initialised in the order of their declaration. The class name is asked of `window`,
// and `messages` is picked by `isCombo`, so these three fields must stay in this order.
struct List {
    List(WindowId dialog, int id)
        : window(GetDlgItem(dialog, id)),
          isCombo(StrCompareNoCase(GetClassName(window), "combobox") == 0),
          messages(isCombo ? kComboBox : kListBox) {}

    LResult Send(MessageNumber message, WParam wParam = 0, LParam lParam = 0) const {
        return window == kNoWindow ? -1 : SendMessage(window, message, wParam, lParam);
    }

    WindowId window;
    bool isCombo;
    const ListMessages& messages;
};

}  // namespace

bool RegisterPlayerClass(std::string_view name, WindowProc procedure, uint32_t style) {
    // A class that exists is left as it is, since registering the same name a second time fails.
    return FindClass(name) != nullptr || RegisterClass({.name = std::string(name),
                                                        .procedure = procedure,
                                                        .style = style,
                                                        .cursor = kCursorArrow,
                                                        .background = kColorWindow});
}

intptr_t RunModalDialog(int templateId, DialogProc procedure, LParam parameter, WindowId owner) {
    const DialogTemplate* form = FindDialogTemplate(templateId);
    if (form == nullptr) return -1;
    return DialogBoxParam(*form, owner != kNoWindow ? owner : GetMainWindow(), procedure, parameter);
}

Rect GetDialogItemRect(WindowId dialog, int id) {
    WindowId item = GetDlgItem(dialog, id);
    return item == kNoWindow ? Rect() : GetWindowRectInParent(item);
}

void MoveDialogItem(WindowId dialog, int id, const Rect& place) {
    MoveWindow(GetDlgItem(dialog, id), {place.left, place.top, place.width(), place.height()}, true);
}

int AddListString(WindowId dialog, int id, std::string_view text, intptr_t data) {
    List list(dialog, id);
    LResult row = list.Send(list.messages.addString, 0, TextIn(text));
    if (row < 0) return 0;
    // A sorted list puts the text where it belongs, so the data goes to the row that the list
    // answered, not to the last one.
    list.Send(list.messages.setItemData, static_cast<WParam>(row), data);
    return static_cast<int>(row) + 1;
}

intptr_t GetListItemData(WindowId dialog, int id, int row) {
    List list(dialog, id);
    // A control answers -1 for a bad row, which could as well be real data, so the range is
    // checked first. With 3 rows, 1 to 3 pass and are asked for as 0 to 2.
    if (row < 1 || row > list.Send(list.messages.getCount)) return 0;
    return list.Send(list.messages.getItemData, static_cast<WParam>(row - 1));
}

int GetListSelection(WindowId dialog, int id) {
    List list(dialog, id);
    // The same style bits have other meanings for a combo box, so they are looked at for list
    // boxes only.
    bool severalChoices =
        !list.isCombo && (GetWindowStyle(list.window) & (kLbsMultipleSel | kLbsExtendedSel)) != 0;
    if (severalChoices) {
        std::vector<int> rows;
        // Two rows are enough to tell one choice from several.
        list.Send(kLbGetSelItems, 2, reinterpret_cast<LParam>(&rows));
        return rows.size() == 1 ? rows[0] + 1 : 0;
    }
    return static_cast<int>(list.Send(list.messages.getSelection)) + 1;
}

void SetListSelection(WindowId dialog, int id, int row) {
    List list(dialog, id);
    // Row 0 becomes -1, which takes the selection away.
    list.Send(list.messages.setSelection, static_cast<WParam>(row - 1));
}

void ResetList(WindowId dialog, int id) {
    List list(dialog, id);
    list.Send(list.messages.reset);
}

void SetListRedraw(WindowId dialog, int id, bool redraw) {
    List list(dialog, id);
    list.Send(kWmSetRedraw, redraw);
    if (!redraw || list.window == kNoWindow) return;
    // Switching drawing on paints nothing by itself. The window test above matters here: on
    // Windows this call without a window redraws every window there is.
    InvalidateRect(list.window, nullptr, true);
    UpdateWindow(list.window);
}

}  // namespace player
