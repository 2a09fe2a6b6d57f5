// Stems of English words, so that the word index knows "runs", "running" and "ran" as one. A stem need not be a word
// ("loved" gives "lofe"); it must only be the one that was hashed when the piece was packaged. Irregular forms stand
// in resources/irregular_forms.txt, which is read when first needed.
#pragma once

#include <string>
#include <string_view>

namespace player {

std::string StemWord(std::string_view word);

}  // namespace player
