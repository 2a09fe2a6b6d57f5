// Functions and variables whose handlers no room has handed in. The player has none: it checks so at start-up, and
// reaching one is an internal error. Tools and tests that start only some rooms refuse the others' rows instead.
#pragma once

#include <string>
#include <vector>

namespace player {

// A line for each: "function 31051 Beep", "variable 8204 Tries".
std::vector<std::string> UnservedRows();

// From now on a script that uses one of them fails with kUnknownFunction or kUnknownVariable. A room that starts
// later still gets its rows.
void RefuseUnservedRows();

}  // namespace player
