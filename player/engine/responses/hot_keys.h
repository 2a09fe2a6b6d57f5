// The keys that responses wait for. A response names them in a text: "a|CtrlS | F2 -- a comment", with "?" for any key
// and a backslash before a character that stands for itself. Two sets say whether a key is worth judging at all: that of
// the waiting interaction, and that of all perpetual responses that were ever armed. Both are part of the run state.
#pragma once

#include <string>

#include "player/core/id_set.h"
#include "player/core/keys.h"
#include "player/store/records/record_id.h"

namespace player {

using KeySet = LongArray;

std::string KeyNamesOf(NodeId icon);  // of a response, or the end keys of an interaction's field
void ParseKeyNames(NodeId icon, KeySet& keys);
bool KeyInList(KeyCode key, const KeySet& keys);
bool KeypressMatches(KeyCode key, NodeId response);

bool IsHotKey(KeyCode key);
bool JudgeHotKey(KeyCode key);  // true when it has taken a response
void RebuildHotKeys(NodeId interaction);
void ClearHotKeys();  // not the perpetual ones

void StartHotKeys();  // start-up: hands in their part of the run state

}  // namespace player
