// Symbols: names that scripts pass around as values (#red). Each name gets a number when it is first met, and
// keeps it while the player runs; letter case does not count, the first spelling stays. A dictionary can be saved
// as two blocks, so that a resumed run finds its symbols by name.
#pragma once

#include <string>
#include <string_view>

#include "player/core/grow_buf.h"
#include "player/core/hash_dict.h"
#include "player/script/values/value.h"

namespace player {

class SymbolDict {
 public:
    SymbolDict();
    uint32_t Intern(std::string_view name);       // its number, a new one when needed; 0 for an empty name
    uint32_t Find(std::string_view name) const;   // 0: none
    std::string_view GetName(uint32_t id) const;  // empty: none; valid until the next change

    struct Stored {
        Bytes image;
        Bytes names;
    };
    Stored Detach();             // the dictionary is empty then
    bool Attach(Stored stored);  // false for damaged blocks; the dictionary is empty then

 private:
    HashDict ids_;
    GrowBuf names_;
};

// In the player's own dictionary. With trim only a leading name counts: letters, digits and "_".
Symbol SymbolId(std::string_view text, bool trim = false);
std::string_view SymbolToString(Symbol symbol);  // without "#"
size_t ExprSymbolLength(std::string_view text);  // of the leading name

}  // namespace player
