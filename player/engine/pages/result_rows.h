// The rows of the Find dialog: a page's title and, in the form with a row for every hit, the words around the hit with
// the found one in bold.
#pragma once

#include "player/engine/pages/hit_context.h"
#include "player/engine/pages/page_search.h"
#include "player/ui/dialog_form.h"

namespace player {

int ResultLineHeight();
// The columns are measured from the row's left edge. With a contextX of 0 there is no context.
void DrawResultItem(const FormRow& row, const SearchHit& hit, int titleX, int contextX);

// Cuts the context to a width, at whichever side of the found word has more. Gives how much is left of that word.
int FitHitContext(HitContext& context, int wordLength, const platform::Font& font, int width);

}  // namespace player
