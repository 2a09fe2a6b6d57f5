// Reports to a course-management system. The player knows none: each of the 59 commands goes to the global handler of a
// scripting plug-in that has the command's name, "CMI..." or else "QV...". Scripts give commands through the functions of
// those names and the CMI variables; the engine reports interactions, a time-out and the piece's end.
//
// Without such a plug-in a command gives the empty value and a message, until the learner wants no more of them.
#pragma once

namespace player {

void CallCMISetTimedOut();
void FinishTracking();  // sends what the piece's settings ask for at its end, once
// For a piece that the learner or the desktop closes. No message that a plug-in is missing may hold up a log-out.
void FinishTrackingOnClose();

void StartTracking();

}  // namespace player
