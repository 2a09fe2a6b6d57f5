// What lies under the pointer decides its shape: the topmost object there, else the area of a hot spot or hot object,
// else the piece's cursor shows. The same areas take the responses that wait for the pointer to enter them: once, and
// again only after it has left. The list of areas is part of the run state.
#pragma once

#include <optional>

#include "player/core/geometry.h"
#include "player/store/records/record_id.h"

namespace player {

// --- The pointer ---
// Gives the pointer the shape for what lies under it, or under the given point of the presentation. With `match` its
// leaving an entered area counts, with `commit` the response of a newly entered area is taken. True when it has entered
// one.
bool UpdateCursorAt(std::optional<Point> point = {}, bool match = false, bool commit = false);
void KeepPieceCursorShown();  // after every move: frames, typing and long work may have changed the pointer
void RefreshCursor();         // sets the shape anew, whatever is believed to show
void CursorReset();           // hides the pointer until it moves
// For a response that has run. True when it is taken by the pointer's entering it: its display is then erased when the
// pointer leaves.
bool KeepsDisplayByPointer(NodeId response);
void LeaveEnteredArea();  // erases that display; also before a session's last save, since the next session never would

// --- The areas of responses ---
enum CursorAreaFlags : uint16_t { kAreaHasCursor = 0x01, kAreaMatchesEntry = 0x02 };
// The area is switched on, and active while the response's condition holds, which is watched from now on. Positions
// count from 1.
void RegisterCursorArea(NodeId response, int position, unsigned flags);
void UnregisterCursorArea(NodeId response);
bool IsCursorAreaRegistered(NodeId response);
void SwitchCursorArea(NodeId response, bool on);        // as its interaction waits
void ActivateCursorArea(NodeId response, bool active);  // as its condition holds

void StartCursorAreas();  // start-up: hands in their part of the run state

}  // namespace player
