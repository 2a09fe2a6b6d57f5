// The pages that the learner has seen, the last hundred of them, numbered one by one. Stepping back moves a position
// through them and adds nothing; the next page that is added goes behind the newest, wherever the position stood.
// A call knows where the history stood before it (kernel.h). The newer pages were shown in the call, and are forgotten
// when it is over.
#pragma once

#include "player/engine/walk/kernel.h"

namespace player {

constexpr int32_t kNoPage = -1'000'000'000;  // the number before all others
constexpr HistoryMark kNoCall{kNoPage, kNoPage};

HistoryMark GetHistoryMark();
bool HistoryAdd(NodeId page, const HistoryMark& call);  // false when it is the newest of the call already
// From the call's first page it leads to where the position stood before. 0 when no page is there.
NodeId HistoryBack(const HistoryMark& call);
bool HistoryCutBack(const HistoryMark& call);  // it is over; false when it has shown no page
NodeId HistoryGetEntry(int32_t n);             // 1 is the newest; 0 when there is none
int HistoryCount();
void ClearPageHistory();

void StartPageHistory();  // start-up: hands in its part of the run state

}  // namespace player
