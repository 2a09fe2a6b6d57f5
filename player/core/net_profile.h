// The bandwidth profile: for each kind of transfer, how many bytes it moved in how many milliseconds. The figures are
// always kept, since scripts may ask for them. While a file NETPROF.on lies beside the player, they are also appended
// to NETPROF.txt there whenever a piece asks to quit.
#pragma once

#include <cstdint>
#include <string_view>

namespace player {

// Scripts name kinds and figures by these numbers, and may name any other.
enum class NetProfKind : int32_t { kFileRead = 0, kUrlTransfer = 1, kPluginTransfer = 2, kUrlConnect = 4 };
enum class NetProfStat : int32_t { kBandwidth = 0, kCount = 1, kMilliseconds = 2 };

// Times one transfer from its construction on. What it has added stays in the totals when it goes.
class NetProfTimer {
 public:
    explicit NetProfTimer(NetProfKind kind);
    void Update(uint32_t count);  // adds bytes or connections, and the time since the last update

 private:
    uint32_t Now() const;

    NetProfKind kind_;
    uint32_t last_;
};

// The bandwidth is per second; 0 for what is unknown.
int32_t NetProfGetStat(NetProfKind kind, NetProfStat what);
void NetProfResetKind(NetProfKind kind);
void NetProfClear();

// At start-up: looks for NETPROF.on. The folder ends with a backslash.
void NetProfEnabled(std::string_view folder);
void NetProfLogAll();

}  // namespace player
