// Frameworks and what moves among their pages. A framework runs its entry pane, then a page, and holds the walk there
// until a link (navigation.h) leads elsewhere; its exit pane runs whenever it is left. Its branch data keep the
// current page.
#pragma once

namespace player {

// Start-up: the executors of frameworks and navigate icons, both parts of the run state, the dialogs' handlers and what
// scripts may ask.
void StartPages();

}  // namespace player
