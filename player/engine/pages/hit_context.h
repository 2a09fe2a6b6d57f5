// The words around the hits of the last search, for scripts and for the rows of the Find dialog. They are cut from the
// texts as those read now, which need not be as they were found.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "player/text/editing/text_edit.h"

namespace player {

struct HitContext {
    std::string text;
    int matchAt = 0;  // within the last line
};

// The text has a line for each hit from `first` to `last` that has a place in a text; together the lines have at most
// `length` characters. Empty unless all those hits exist.
HitContext HitContextText(int32_t first, int32_t last, int32_t length);
HitContext CutContext(std::string_view text, TextRange match, int budget);  // one such line

}  // namespace player
