/*
 * Asks a question in a modal box and returns the index of the chosen button. AskQuestion builds a
 * template from text and labels, and DialogBoxParam runs it with QuestionProc. The icon and last
 * button's number reach it through a Question on AskQuestion's stack, read during kWmInitDialog.
 * Results travel as index plus one; anything outside the buttons' range counts as the last button.
 */
#include "platform/controls/dialog_question.h"

#include <algorithm>

#include "platform/controls/control_paint.h"
#include "platform/controls/dialog_state.h"
#include "platform/system/prompter.h"

namespace platform {

namespace {

constexpr int kText = 100;
constexpr int kIcon = 101;
constexpr int kFirstButton = 200;  // their numbers go up from here
constexpr int kTextWidth = 190;    // all in dialog units
constexpr int kButtonWidth = 44;
constexpr int kButtonGap = 6;

struct Question {
    BoxIcon icon;
    int lastButton;
};

LResult QuestionProc(WindowId dialog, MessageNumber message, WParam wParam, LParam lParam) {
    switch (message) {
        case kWmInitDialog: {
            const Question& question = *reinterpret_cast<const Question*>(lParam);
            // Kept on the window for later commands, whose lParam no longer points to the
            // Question.
            SetProp(dialog, "last button", question.lastButton);
            SendDlgItemMessage(dialog, kIcon, kStmSetIcon, static_cast<WParam>(question.icon), 0);
            CentreWindow(dialog);
            // Returning 0 keeps CreateDialogParam from choosing the first tab stop instead.
            FindDialogState(dialog)->lastFocus = GetDlgItem(dialog, question.lastButton);
            return 0;
        }
        case kWmCommand: {
            int id = static_cast<int>(wParam);
            // Esc or Cancel answers as the last button: with two buttons 200 becomes 201, result
            // 2.
            if (id == kIdCancel) id = static_cast<int>(GetProp(dialog, "last button"));
            if (id >= kFirstButton) EndDialog(dialog, id - kFirstButton + 1);
            return 1;
        }
        default: return 0;
    }
}

}  // namespace

// Needs at least one label, because the last one is the fallback answer.
int AskQuestion(WindowId owner, std::string_view caption, BoxIcon icon, std::string_view text,
                std::initializer_list<std::string_view> buttons) {
    DialogTemplate form;
    form.caption = caption;
    form.style = kWsPopup | kWsCaption | kWsSysMenu | kDsModalFrame;
    form.face = "Helv";
    form.pointSize = 8;

    std::shared_ptr<const Font> font = FontOfDialog(form);
    int pixels = kTextWidth * BaseUnitsOf(*font).width / 4;
    int lines = static_cast<int>(BreakLines(*font, text, pixels).size());
    // Eight units a line: three lines need 28, while one would need 12 and gets the icon's 20.
    int textHeight = std::max(20, lines * 8 + 4);
    int count = static_cast<int>(buttons.size());
    form.width = kTextWidth + 50;
    form.height = textHeight + 38;
    form.items.push_back({"static", "", kIcon, kSsIcon, 10, 8, 20, 20});
    form.items.push_back({"static", std::string(text), kText, kSsNoPrefix, 40, 10, kTextWidth, textHeight});
    // Centres the row: two buttons start at (240 - 88 - 6) / 2 = 73, the second at 123.
    int x = (form.width - count * kButtonWidth - (count - 1) * kButtonGap) / 2;
    int id = kFirstButton;
    for (std::string_view label : buttons) {
        bool isLast = id == kFirstButton + count - 1;
        uint32_t style = (isLast ? kBsDefPushButton : kBsPushButton) | kWsTabStop;
        form.items.push_back(
            {"button", std::string(label), id, style, x, form.height - 20, kButtonWidth, 14});
        x += kButtonWidth + kButtonGap;
        ++id;
    }

    MessageBeep(icon);
    Question question{icon, id - 1};
    intptr_t pressed = DialogBoxParam(form, owner, QuestionProc, reinterpret_cast<LParam>(&question));
    // 0 when the program ends meanwhile: nothing is agreed to.
    bool isButton = pressed > 0 && pressed <= count;
    int answer = isButton ? static_cast<int>(pressed) - 1 : count - 1;
    ReportToRehearsal("message \"" + std::string(text) + "\" -> " + WithoutMarks(buttons.begin()[answer]));
    return answer;
}

}  // namespace platform
