// What opening and closing a piece needs of the screen: the wait cursor, questions and messages to the learner, and
// the main window, which becomes the piece's presentation.
#pragma once

namespace player {

void InitPieceHost();  // start-up

// Saves, closes the piece and with it the main window; the message loop then ends.
void ClosePresentation();

}  // namespace player
