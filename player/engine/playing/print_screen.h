// The function PrintScreen: the learner sets up the printer, then the window, or the whole screen when the presentation
// is as tall as that, goes onto one page in 16 colours. The settings are kept while the printer stays the same.
#pragma once

namespace player {

void StartPrinting();

// Tells the learner and the log when this machine has no print command; whether that was so.
bool TellOfMissingPrintCommand();

}  // namespace player
