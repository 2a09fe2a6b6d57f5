// The player's life: every module is started in one fixed order, the first piece opens, messages run until the
// end, and the modules are shut down in a second fixed order. Both orders are tables in life_cycle.cpp; a new
// module adds its lines there.
//
// An internal error from any depth unwinds to RunPlayer, which still shuts everything down.
#pragma once

#include <functional>
#include <string>

namespace player {

// Chooses the code page that the settings ask for, else that of the desktop's language. First of all: the command line is
// a text already.
void ReadCodePage();

// The whole command line is the path of the first piece; without one, or when it does not open, the player asks.
// Returns the exit code.
int RunPlayer(const std::string& commandLine);

// For tools, in place of RunPlayer: the same start and shutdown around other work. False after an internal error.
bool WithModulesStarted(const std::function<void()>& work);

}  // namespace player
