// A rehearsal plays a piece without a display, sound card or waiting, and always gives the same pixels. Its
// steps come from a text file, one a line; '#' starts a comment (behind `type`, `copy`, `answer` and `file`
// it is part of the text). A place is `X,Y` in the main window's client area or `@X,Y` on the whole screen:
//
//   wait 500            let 500 ms pass
//   click 120,80        also: double, press, move, release; right, middle (a click with that button)
//   key Enter           a key by its name: CtrlA, F1, ShiftTab
//   hold Shift          the key (also Ctrl, Alt or any other) stays down until: let Shift
//   focus off           the desktop gives the keyboard to another program; focus on, or a press, brings it back
//   type cat            characters, one after another
//   answer Continue     the next message or dialog gets this button (its text, without &)
//   file C:\A.Q6R       the next file dialog gets this file
//   shot main.png       the main window's client area as PNG
//   screen all.png      the whole screen as PNG
//   listen heard        each sound from now on is written to heard-1.wav, heard-2.wav ...: 16-bit samples at
//                       its own rate, as far as it was played
//   copy cat            another program puts this text on the clipboard
//   clipboard           prints what is there: `clipboard "cat"`, with blanks for line ends
//   disk A=/folder      another disk is in the drive: what the host's folder holds
//   close               the main window's close box; the end of the steps does the same
//   logout              the desktop's session ends
//
// These wait until the player rests. `after` brings one at a set time instead, busy or not, while the steps behind it
// go on; a click or key then takes as long as ever:
//
//   after 300 click 9,9 300 ms from here on; any step but `wait`
//
// A modal dialog takes the answer that is already waiting. Without one it stays open as long as the steps to
// come are for it: waits that lead to an `answer`, `file`, `disk`, `screen` or `logout`, those steps themselves,
// and clicks at a place (`@X,Y`) inside it with the keys, characters and clipboard steps that follow them.
// Otherwise it gets its default button (a file dialog is cancelled), and the steps go on behind it. While a step with a
// set time is still to come, it stays open too. A step that cannot be done ends the run with status 3.
//
// Standard output carries one line for each message (`message 15 "The file ..." -> Cancel`) and one as each
// sound begins (`sound 11025 Hz mono`, with ` -> heard-1.wav` behind it while listening). Printed pages are
// written beside the steps (`page -> page-1.pdf`).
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

#include "platform/system/prompter.h"
#include "platform/windows/desktop.h"

namespace platform {

std::unique_ptr<Desktop> MakeRehearsal(const std::string& stepsFile);  // host path

// How key names are read: handed in by the player. Plain places and `shot` mean GetMainWindow().
struct RehearsalKey {
    int virtualKey = 0;
    bool shift = false, control = false, alt = false;
};
void SetRehearsalKeyParser(std::function<std::optional<RehearsalKey>(std::string_view name)> parser);

}  // namespace platform
