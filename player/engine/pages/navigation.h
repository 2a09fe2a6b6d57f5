// Carrying out links (hyperlinks.h), of navigate icons, hot text and the page dialogs. Only pages of frameworks are
// targets. A link that calls its page returns when that page's framework is left.
#pragma once

#include "player/engine/walk/executors.h"
#include "player/engine/walk/kernel.h"
#include "player/text/search/hyperlinks.h"

namespace player {

uint16_t ExecNavigateIcon(const IconExecMessage& message);
bool NavigateBy(const HotTextLink& link);                          // false: it leads nowhere now
void NavigateToPage(NodeId page, bool calls, uint16_t jumpFlags);  // those that concern pages

void NotePageShown(NodeId page, uint16_t jumpFlags);  // the walk has arrived there
// A call is over. The pages that were shown in it leave the history: a step back to one would be a jump, from which
// its framework no longer returns.
void ForgetPagesSince(const HistoryMark& call);

}  // namespace player
