// Starting the flowline engine: every module hands in its row of the tables of icon executors, run-state modules,
// tasks, triggers, functions and variables. All of them are listed in engine.cpp.
#pragma once

namespace player {

void StartEngine();
void StopEngine();

}  // namespace player
