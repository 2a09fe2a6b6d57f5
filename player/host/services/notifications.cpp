/*
 * Keeps the list of clients that want to be notified, and calls those whose type matches when
 * something is sent. Clients may register, unregister or send again from inside a call, so removal
 * during a walk just marks the entry, and the outermost walk clears the marked ones at its end. A
 * count for each of the five known types lets a broadcast return at once when nobody listens.
 * Timer clients are also held to their own interval, from which the sleeping loop learns how long
 * it may rest.
 */
#include "player/host/services/notifications.h"

#include <algorithm>
#include <array>
#include <limits>
#include <vector>

#include "platform/system/clock.h"

namespace player {
namespace {

constexpr int kUnitShift = 4;                // intervals are in units of 16 ms
constexpr int32_t kUsualTimerInterval = 12;  // when a client of the timer names none

// The type and interval are kept as pointers and read again at each notice, so what they point to
// must outlive the registration. A plug-in can change its interval in place.
struct Client {
    ZelRef<IZelNotifyClient> client;
    const ZelID* type = nullptr;
    const int32_t* interval = nullptr;
    intptr_t refcon = 0;
    uint32_t last = 0;
    bool isRemoved = false;
};

std::vector<Client> clients;
int walks = 0;  // broadcasts under way; while there are any, removed clients only get their mark

constexpr const ZelID* kTypes[] = {&kZelNotifyTimer, &kZelNotifyAnimationStep, &kZelNotifyPalette,
                                   &kZelNotifyWindowShown, &kZelNotifyWindowHidden};
// Runs parallel to kTypes. Marked clients are already subtracted, so a count can be lower than the
// number of entries in the list.
std::array<int32_t, std::size(kTypes)> counts;  // of clients, by type

int32_t* CountOf(const ZelID& type) {
    for (size_t i = 0; i < counts.size(); ++i)
        if (*kTypes[i] == type) return &counts[i];
    return nullptr;
}

bool IsForTimer(const Client& client) { return !client.isRemoved && *client.type == kZelNotifyTimer; }

void RemoveMarked() {
    if (walks > 0) return;
    std::vector<Client> removed;  // released last: a client may register others as it ends
    std::erase_if(clients, [&](Client& client) {
        if (client.isRemoved) removed.push_back(std::move(client));
        return client.isRemoved;
    });
}

}  // namespace

ZelError ZelRegisterNotifyClient(IZelNotifyClient* client, const ZelID* type, const int32_t* interval,
                                 intptr_t refcon) {
    if (type == nullptr) return ZelError::kBadArgument;
    if (client == nullptr) return ZelError::kMissingObject;
    // The clock starts at registration, so a client with an interval waits for it in full before
    // its first notice. Registering twice makes two entries.
    clients.push_back({ZelRef<IZelNotifyClient>::Share(client), type, interval, refcon, platform::ClockMs()});
    if (int32_t* const count = CountOf(*type)) ++*count;
    return ZelError::kOk;
}

ZelError ZelUnregisterNotifyClient(IZelNotifyClient* client, const ZelID* type, const int32_t* interval) {
    if (type == nullptr) return ZelError::kBadArgument;
    // Takes back the newest matching entry and no more. The interval must be the same pointer, not
    // just an equal number; when nothing matches, the answer is still kOk.
    for (size_t i = clients.size(); i-- > 0;) {
        Client& known = clients[i];
        if (known.isRemoved || known.client.get() != client || known.interval != interval ||
            *known.type != *type)
            continue;
        known.isRemoved = true;
        if (int32_t* const count = CountOf(*type)) --*count;
        RemoveMarked();
        break;
    }
    return ZelError::kOk;
}

ZelError ZelBroadcastNotification(const ZelID& type) {
    const int32_t* const count = CountOf(type);
    if (count == nullptr) return ZelError::kBadArgument;
    if (*count > 0) ZelSendNotification(type, nullptr);
    return ZelError::kOk;
}

bool ZelHasNotifyClients(const ZelID& type) {
    const int32_t* const count = CountOf(type);
    return count != nullptr && *count > 0;
}

void ZelSendNotification(const ZelID& type, const int32_t* parameter) {
    const bool isTimer = type == kZelNotifyTimer;
    const uint32_t now = isTimer ? platform::ClockMs() : 0;
    ++walks;
    // Going backwards by index survives growth of the list, as additions land behind the current
    // place.
    for (size_t i = clients.size(); i-- > 0;) {  // those that register meanwhile come behind
        if (clients[i].isRemoved || *clients[i].type != type) continue;
        // In units of 16 ms, rounded down: with an interval of 12, 191 ms give 11 and the client
        // waits, while 192 ms give 12 and it is called.
        const int32_t elapsed = static_cast<int32_t>(now - clients[i].last) >> kUnitShift;
        if (isTimer) {
            if (clients[i].interval != nullptr && *clients[i].interval > elapsed) continue;
            clients[i].last = now;
        }
        const Client called = clients[i];  // the list may grow and move during the call
        (void)called.client->Notify(called.type, isTimer ? &elapsed : parameter, called.refcon);
    }
    --walks;
    RemoveMarked();
}

uint32_t ZelTimerNotifyDelay(bool early) {
    constexpr int32_t kEarlier = 2;
    uint32_t shortest = std::numeric_limits<uint32_t>::max();
    if (*CountOf(kZelNotifyTimer) == 0) return shortest;
    const uint32_t now = platform::ClockMs();
    for (const Client& client : clients) {
        if (!IsForTimer(client)) continue;
        const int32_t interval = client.interval == nullptr ? kUsualTimerInterval : *client.interval;
        const uint32_t due = client.last + (static_cast<uint32_t>(interval) << kUnitShift);
        // The signed difference turns an overdue client negative, which becomes 0 below. With last
        // 1000, interval 12 and now 1100, due is 1192 and 92 ms remain, or 90 when early.
        const int32_t remaining = static_cast<int32_t>(due - now) - (early ? kEarlier : 0);
        shortest = std::min(shortest, static_cast<uint32_t>(std::max(remaining, 0)));
    }
    return shortest;
}

void ZelNotifyReleaseAll() {
    // Marked first and counted as none, so a client that unregisters while being released finds no
    // entry and lowers no count a second time.
    for (Client& client : clients) client.isRemoved = true;
    counts.fill(0);
    RemoveMarked();
}

}  // namespace player
