// The pages that the learner has seen, the last hundred of them. Stepping back moves a position through them and adds
// nothing; the next page that is added goes behind the newest, wherever the position stood.
// Pages that were turned in a call are in it only until the call is over.
#pragma once

#include <cstdint>

#include "player/store/records/record_id.h"

namespace player {

bool HistoryAdd(NodeId page);             // false when it is the newest already
bool HistoryForgetNewestIn(NodeId icon);  // pages inside it; false when the newest lies elsewhere
NodeId HistoryGetEntry(int32_t n);        // 1 is the newest; 0 when there is none
int HistoryCount();
NodeId HistoryBack();  // 0 beyond the oldest
void ClearPageHistory();

void StartPageHistory();  // start-up: hands in its part of the run state

}  // namespace player
