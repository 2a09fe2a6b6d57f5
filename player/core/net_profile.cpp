/*
 * Adds up counts and milliseconds by kind in one shared list, from which both the queries and the
 * log lines are made. A timer enters its kind when it is constructed, and each update adds to that
 * entry. Logging does nothing until NetProfEnabled has found the switch file, and it leaves the
 * totals as they are.
 */
#include "player/core/net_profile.h"

#include <algorithm>
#include <cstdio>
#include <string>
#include <vector>

#include "platform/system/clock.h"
#include "platform/system/files.h"

namespace player {
namespace {

struct NetProfTotal {
    NetProfKind kind;
    uint64_t count = 0;
    uint32_t milliseconds = 0;
};
std::vector<NetProfTotal> totals;  // of the kinds in use, the oldest first
std::string logPath;               // empty: no log

struct LogLine {
    NetProfKind kind;
    // A printf format with exactly one %llu, which LineOf fills with the count.
    const char* head;
    const char* rate;
};
constexpr LogLine kLogLines[] = {
    {NetProfKind::kFileRead, "INET_READ_FILE        BytesRead = %llu  ", "Bandwidth(bytes/sec)"},
    {NetProfKind::kUrlTransfer, "INET_URL_TRANSFER     BytesRead = %llu  ", "Bandwidth(bytes/sec)"},
    {NetProfKind::kPluginTransfer, "NETPROF_INET_TRANSFER BytesRead = %llu  ", "Bandwidth(bytes/sec)"},
    {NetProfKind::kUrlConnect, "INET_URL_CONNECT      Connections = %llu", "Connections/second"},
};

NetProfTotal* Find(NetProfKind kind) {
    const auto found = std::ranges::find(totals, kind, &NetProfTotal::kind);
    return found != totals.end() ? &*found : nullptr;
}

// The reference points into the vector, so it holds only until another kind is added or the list
// is cleared.
NetProfTotal& FindOrAdd(NetProfKind kind) {
    NetProfTotal* const found = Find(kind);
    return found != nullptr ? *found : totals.emplace_back(NetProfTotal{kind});
}

// Today's disks are faster than a script's integer can say.
int32_t Limited(uint64_t figure) { return static_cast<int32_t>(std::min<uint64_t>(figure, INT32_MAX)); }

// A kind without a row in kLogLines gives no text. 500000 bytes in 250 ms give 0.250 seconds and a
// rate of 2000000.0; with no time measured the rate is 0.
std::string LineOf(const NetProfTotal& total) {
    const LogLine* const line = std::ranges::find(kLogLines, total.kind, &LogLine::kind);
    if (line == std::end(kLogLines)) return "";
    const double seconds = total.milliseconds * 0.001;
    char head[80], rest[120];
    std::snprintf(head, sizeof head, line->head, static_cast<unsigned long long>(total.count));
    std::snprintf(rest, sizeof rest, "  Seconds = %5.3f  %s = %5.1f\n", seconds, line->rate,
                  seconds > 0 ? static_cast<double>(total.count) / seconds : 0);
    return std::string(head) + rest;
}

}  // namespace

NetProfTimer::NetProfTimer(NetProfKind kind) : kind_(kind), last_(Now()) { FindOrAdd(kind); }

// Reading a file is work; the other kinds wait for somebody else.
uint32_t NetProfTimer::Now() const {
    return kind_ == NetProfKind::kFileRead ? platform::WorkClockMs() : platform::ClockMs();
}

void NetProfTimer::Update(uint32_t count) {
    const uint32_t now = Now();
    // Looked up anew at each update, since NetProfClear may have removed the entry in the
    // meantime.
    NetProfTotal& total = FindOrAdd(kind_);
    total.count += count;
    // Unsigned subtraction stays right when the clock wraps: from 0xFFFFFFF0 to 0x10 is 32 ms.
    total.milliseconds += now - last_;
    last_ = now;
}

int32_t NetProfGetStat(NetProfKind kind, NetProfStat what) {
    const NetProfTotal* const total = Find(kind);
    if (total == nullptr) return 0;
    switch (what) {
        case NetProfStat::kBandwidth:
            // Multiplying first keeps the precision: 1500 bytes in 400 ms give 3750 per second.
            return total->milliseconds == 0 ? 0 : Limited(total->count * 1000 / total->milliseconds);
        case NetProfStat::kCount: return Limited(total->count);
        case NetProfStat::kMilliseconds: return Limited(total->milliseconds);
    }
    // Reached when the number passed in is none of the named figures.
    return 0;
}

// The entry keeps its place in the list with zero figures; a kind not listed is not added.
void NetProfResetKind(NetProfKind kind) {
    if (NetProfTotal* const total = Find(kind)) *total = {kind};
}

void NetProfClear() { totals.clear(); }

void NetProfEnabled(std::string_view folder) {
    const std::string stem = std::string(folder) + "NETPROF.";
    logPath = platform::File::Open(stem + "on", platform::Access::kRead) ? stem + "txt" : "";
}

void NetProfLogAll() {
    using namespace platform;
    if (logPath.empty() || totals.empty()) return;
    std::string text;
    // Inserting at the front puts the newest kind on top.
    for (const NetProfTotal& total : totals) text.insert(0, LineOf(total));
    auto file = File::Open(logPath, Access::kWrite, Share::kAny,
                           GetFileInfo(logPath) ? Create::kNever : Create::kNew);
    // Writing at the current size appends to what earlier calls left.
    if (file) (void)file->WriteAt(file->size(), {reinterpret_cast<const uint8_t*>(text.data()), text.size()});
}

}  // namespace player
