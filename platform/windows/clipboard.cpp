/*
 * Carries text between the desktop's clipboard, which holds UTF-8, and the program, which uses the
 * ANSI code page; line ends become CR LF on the way in and LF on the way out.
 */
#include "platform/windows/clipboard.h"

#include "platform/system/codepage.h"
#include "platform/windows/screen.h"

namespace platform {

namespace {

// Every line end becomes the given one.
std::string WithLineEnds(std::string_view text, std::string_view lineEnd) {
    std::string result;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] != '\r' && text[i] != '\n') {
            result += text[i];
            continue;
        }
        // A pair is one line end, so its LF is skipped; a lone CR or LF counts as well.
        if (text[i] == '\r' && i + 1 < text.size() && text[i + 1] == '\n') ++i;
        result += lineEnd;
    }
    return result;
}

}  // namespace

std::optional<std::string> GetClipboardText() {
    std::optional<std::string> text = TheDesktop().ClipboardText();
    if (!text) return {};
    return WithLineEnds(AnsiFromUtf8(*text), "\r\n");
}

bool SetClipboardText(std::string_view text) {
    TheDesktop().SetClipboardText(WithLineEnds(Utf8FromAnsi(text), "\n"));
    return true;
}

}  // namespace platform
