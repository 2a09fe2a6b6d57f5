// The text of an edit field with its selection, as values: what typing, deleting, moving and undoing do to
// it. The window around it (control_edit.cpp) knows fonts and keys.
//
// Places count bytes from 0 and lie between characters. The selection reaches from the anchor, where it
// began, to the caret, on either side of it.
#pragma once

#include <algorithm>
#include <string>
#include <string_view>

#include "platform/system/codepage.h"

namespace platform {

class EditText {
 public:
    const std::string& text() const { return text_; }
    int size() const { return static_cast<int>(text_.size()); }
    int caret() const { return caret_; }
    int start() const { return std::min(anchor_, caret_); }
    int end() const { return std::max(anchor_, caret_); }
    bool HasSelection() const { return anchor_ != caret_; }
    std::string_view Selected() const;

    void SetText(std::string_view text);  // forgets what could be undone
    void Select(int anchor, int caret);   // places outside the text count as its ends
    void MoveCaret(int to, bool extend) { Select(extend ? anchor_ : to, to); }

    int Next(int place) const {
        return place + static_cast<int>(AnsiCharLength(text_, static_cast<size_t>(place)));
    }
    int Previous(int place) const {
        return static_cast<int>(AnsiPrevious(text_, static_cast<size_t>(place)));
    }
    int NextWord(int place) const;
    int PreviousWord(int place) const;

    // Puts a text in place of the selection and the caret behind it. Characters typed one after another are
    // undone together.
    void Replace(std::string_view with, bool isTyping);
    void Undo();  // a second time brings the change back

 private:
    bool IsBlank(int place) const;

    std::string text_;
    int anchor_ = 0;
    int caret_ = 0;

    std::string before_;  // the text before the last change, for Undo
    int anchorBefore_ = 0;
    int caretBefore_ = 0;
    int typedUpTo_ = -1;  // where the last typing ended, -1 after anything else
};

}  // namespace platform
