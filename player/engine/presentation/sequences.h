// Sequence numbers, 1 to 511, order what the icons display: an icon's number is below those of all icons that were
// entered after it, so the displays inside a container are a range. Numbers whose displays are gone are free, and
// when the counter reaches its end the numbers in use move together.
#pragma once

#include <cstdint>
#include <vector>

#include "player/store/records/record_id.h"

namespace player {

unsigned CurrentSequenceNumber();  // the counter
unsigned ComingSequenceNumber();   // the counter, renumbered if need be: what the next display is sure to get
unsigned NextSequenceNumber();     // the counter, which then moves on
void FreeSequenceRange(unsigned first, unsigned last);  // last 0: up to the counter, which is never free
// For an icon that is left: if it has shown nothing, the next icon gets its number.
void ForgetUnusedSequence(NodeId icon);
bool SequenceIsFree(unsigned number);   // 0 is free
unsigned GetIconSequence(NodeId icon);  // 0 when the icon shows nothing

// Of a framework's many pages only those entered lately can have a number: a page turn need not look at the others.
void NotePageEntered(NodeId page);
std::vector<NodeId> PagesWithSequence(NodeId framework);

void StartSequences();  // start-up: hands in their part of the run state

}  // namespace player
