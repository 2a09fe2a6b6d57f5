/*
 * Carries out edits on a text and its selection and keeps one earlier state to undo to. Changes
 * run through Replace, which first saves text, anchor and caret unless it continues a run of
 * typing; Undo swaps the saved state with the present one. SetText and Undo both end such a run.
 */
#include "platform/controls/control_edit_text.h"

namespace platform {

std::string_view EditText::Selected() const {
    return std::string_view(text_).substr(static_cast<size_t>(start()), static_cast<size_t>(end() - start()));
}

void EditText::SetText(std::string_view text) {
    text_ = text;
    before_ = text_;
    anchor_ = caret_ = anchorBefore_ = caretBefore_ = 0;
    typedUpTo_ = -1;
}

void EditText::Select(int anchor, int caret) {
    anchor_ = std::clamp(anchor, 0, size());
    caret_ = std::clamp(caret, 0, size());
}

bool EditText::IsBlank(int place) const {
    return static_cast<unsigned char>(text_[static_cast<size_t>(place)]) <= ' ';
}

int EditText::NextWord(int place) const {
    while (place < size() && !IsBlank(place)) ++place;
    while (place < size() && IsBlank(place)) ++place;
    return place;
}

int EditText::PreviousWord(int place) const {
    while (place > 0 && IsBlank(place - 1)) --place;
    while (place > 0 && !IsBlank(place - 1)) --place;
    return place;
}

void EditText::Replace(std::string_view with, bool isTyping) {
    // Typing "a" and then "b" at the start saves only before "a", as typedUpTo_ and the caret are
    // both 1 at the "b". A caret elsewhere starts a new step.
    if (!isTyping || typedUpTo_ != caret_ || HasSelection()) {
        before_ = text_;
        anchorBefore_ = anchor_;
        caretBefore_ = caret_;
    }
    int from = start();
    text_.replace(static_cast<size_t>(from), static_cast<size_t>(end() - from), with);
    anchor_ = caret_ = from + static_cast<int>(with.size());
    typedUpTo_ = isTyping ? caret_ : -1;
}

void EditText::Undo() {
    std::swap(text_, before_);
    std::swap(anchor_, anchorBefore_);
    std::swap(caret_, caretBefore_);
    typedUpTo_ = -1;
}

}  // namespace platform
