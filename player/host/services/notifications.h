// What plug-ins are told as it happens: the palette has changed, the animation has moved, time has passed.
// They register through IZelHostNotify (zel/services.h); the rooms above broadcast. With no client of a type,
// which is the usual case, a broadcast costs next to nothing.
#pragma once

#include <cstdint>

#include "zel/services.h"

namespace player {

ZelError ZelRegisterNotifyClient(IZelNotifyClient* client, const ZelID* type, const int32_t* interval,
                                 intptr_t refcon);
ZelError ZelUnregisterNotifyClient(IZelNotifyClient* client, const ZelID* type, const int32_t* interval);

// Of one of the five types in zel/services.h; kBadArgument for others, which only SendNotification reaches.
ZelError ZelBroadcastNotification(const ZelID& type);
bool ZelHasNotifyClients(const ZelID& type);
void ZelSendNotification(const ZelID& type, const int32_t* parameter);

// Milliseconds until the next client of the timer is due, for the loop that sleeps; 0xFFFFFFFF when there is
// none. `early`: 2 ms less, so that the loop is awake in time.
uint32_t ZelTimerNotifyDelay(bool early);

void ZelNotifyReleaseAll();  // at the end, while plug-ins still work

}  // namespace player
