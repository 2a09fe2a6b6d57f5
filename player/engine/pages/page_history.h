// The pages that the learner has seen, the last hundred of them. Stepping back moves a position through them and adds
// nothing; the next page that is added goes behind the newest, wherever the position stood.
// Pages that were shown in a call are in it only until the call is over. Then the position is where it was before.
#pragma once

#include <cstdint>

#include "player/store/records/record_id.h"

namespace player {

// In a call, `container` is what the called icon hangs on. False when the page is the newest already.
bool HistoryAdd(NodeId page, NodeId container);
bool HistoryStaysInCall(NodeId container);  // whether a step back leads to another of its pages
bool HistoryForgetCall(NodeId container);   // it is over; false when it has shown no page
NodeId HistoryGetEntry(int32_t n);          // 1 is the newest; 0 when there is none
int HistoryCount();
NodeId HistoryBack();  // 0 beyond the oldest
void ClearPageHistory();

void StartPageHistory();  // start-up: hands in its part of the run state

}  // namespace player
