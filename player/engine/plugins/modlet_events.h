// Events that plug-ins send to the piece. Each becomes a script value, a list of properties:
//
//     __Sender  __SenderModletName  [__SenderIconId]  __EventName  __NumArgs  its arguments  [__ReplyRefcon]
//
// and waits in a queue, which scripts see and may change as EventQueue. Before each step of the walk the first one is
// offered to the armed Event responses; when none takes it, it is gone. __Sender is a number under which the sender is
// held for a reply, for as long as the event lives.
#pragma once

#include "player/host/services/player_services.h"

namespace player {

void EventQueueDispatch();
bool EventQueueHasDeliverable();

void SetEventListener(NodeId response, bool listens);

// A branch may hold events back from its start to its end.
void EventSetSuspendedFromIcon(NodeId branch);
void EventResetSuspended(NodeId branch);

void ModletEventsShutdown();  // the run is released or reset; lets go of all senders
void StartModletEvents();

}  // namespace player
