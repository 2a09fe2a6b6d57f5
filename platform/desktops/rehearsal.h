// A rehearsal plays a piece without a display, sound card or waiting, and always gives the same pixels. Its
// steps come from a text file, one a line; '#' starts a comment (behind `type`, `answer` and `file` it is part
// of the text). A place is `X,Y` in the main window's client area or `@X,Y` on the whole screen:
//
//   wait 500            let 500 ms pass
//   click 120,80        also: double, press, move, release
//   key Enter           a key by its name: CtrlA, F1, ShiftTab
//   type cat            characters, one after another
//   answer Continue     the next message or dialog gets this button (its text, without &)
//   file C:\A.Q6R       the next file dialog gets this file
//   shot main.png       the main window's client area as PNG
//   screen all.png      the whole screen as PNG
//   close               the main window's close box; the end of the steps does the same
//
// A modal dialog takes the answer that is already waiting. Without one it stays open as long as the steps to
// come are for it: waits that lead to an `answer`, `file` or `screen`, those steps themselves, and clicks
// at a place (`@X,Y`) inside it with the keys and characters that follow them. Otherwise it gets its default
// button (a file dialog is cancelled), and the steps go on behind it. A step that cannot be done ends the run
// with status 3.
//
// A step comes when the player sleeps, or after a moment when it looks for input without sleeping. After the
// last one the close box is pressed until the player ends; one that goes on for a minute (of the rehearsal's
// own time) is ended with status 3.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "platform/windows/desktop.h"

namespace platform {

std::unique_ptr<Desktop> MakeRehearsal(const std::string& stepsFile);  // host path

bool IsRehearsal();

// How key names are read: handed in by the player. Plain places and `shot` mean GetMainWindow().
struct RehearsalKey {
    int virtualKey = 0;
    bool shift = false, control = false, alt = false;
};
void SetRehearsalKeyParser(std::function<std::optional<RehearsalKey>(std::string_view name)> parser);

// Asked by the loop of a modal dialog whenever no message is left: what the steps say to it.
struct ModalAnswer {
    enum Kind { kNotYet, kDefault, kButton, kFile };
    Kind kind = kNotYet;
    std::string text;  // the button's text without '&', or the file's path
};
ModalAnswer AskRehearsal(WindowId dialog, bool isFileDialog);

// Ends the run with status 3: a step that cannot be done, such as an answer that names no button.
[[noreturn]] void FailRehearsal(std::string_view why);

// One line (text of the player's own code page) on standard output for everything a learner would have
// noticed: messages and sounds. Nothing outside a rehearsal.
void ReportToRehearsal(std::string_view line);

}  // namespace platform
