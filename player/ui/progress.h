// How long operations keep the learner informed: the progress dialog, a bar with two texts and a button that stops
// the operation, and the wait cursor, which appears only when a wait turns out to be long. The operation itself
// drives both from its loop. There is one progress dialog at a time.
#pragma once

#include <string_view>

#include "player/core/format.h"

namespace player {

bool RegisterProgressClass();  // start-up: the bar, a control of its own class

enum class ProgressForm : int {
    kPlugins = 230,  // "Progress" with a Stop button
    kPlayer = 227,   // with a Cancel button
};

// False when one is open already. Its owner, the active window, is disabled until the dialog closes.
bool ShowProgressDialog(std::string_view text, int minimum, int maximum, bool withStopButton,
                        ProgressForm form);
void CloseProgressDialog();  // not before it could be read

// Lets all windows live; true, once for each press, when the learner wants to stop.
bool PumpProgressMessages();

void SetProgressPos(int position);
void SetProgressText(std::string_view text);  // the second text, below the one that the dialog opened with
void SetProgressTitle(std::string_view text);

template <class... Arguments>
void SetProgressTextF(std::string_view format, const Arguments&... arguments) {
    SetProgressText(FormatString(format, arguments...));
}

// --- The wait cursor. Sections may lie inside each other; the arrow comes back when the outermost ends. ---

void BeginWaitCursor();
void AnimateWaitCursor();  // to be called again and again during the wait
void EndWaitCursor();

}  // namespace player
