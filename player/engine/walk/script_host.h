// What scripts see of the running piece: its variables (player/script/variables/variables_store.h), and whether they may go
// on.
#pragma once

#include "player/script/variables/variables_store.h"

namespace player {

VariablesStore& RunVariables();

void StartScriptHost();  // start-up: hands in the variables' part of the run state

}  // namespace player
