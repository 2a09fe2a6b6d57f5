/*
 * Times transfers on a clock that moves only when told to, then checks the sums, the log and what
 * a reset leaves. The sums are shared by the whole program, so the test clears them first.
 */
#include "player/core/net_profile.h"

#include <gtest/gtest.h>

#include "platform/system/clock.h"
#include "tests/platform/test_drives.h"

namespace player {
namespace {

TEST(NetProfile, TransfersAddUpAndAreLoggedNewestKindFirst) {
    constexpr NetProfKind kKind = NetProfKind::kUrlTransfer;
    TestDrives drives;
    platform::StartRehearsalClock(5000);
    NetProfClear();
    NetProfTimer(NetProfKind::kFileRead).Update(7);
    // No time has passed, so the rate is 0 and nothing is divided by zero.
    EXPECT_EQ(NetProfGetStat(NetProfKind::kFileRead, NetProfStat::kBandwidth), 0);

    NetProfTimer running(kKind);
    {
        NetProfTimer ended(kKind);
        platform::AdvanceRehearsalClock(100);
        ended.Update(400);
    }
    platform::AdvanceRehearsalClock(50);
    running.Update(600);
    NetProfTimer(NetProfKind::kUrlConnect).Update(1);
    NetProfTimer(NetProfKind{7}).Update(1);
    // Times of overlapping transfers are added: 400 bytes in 100 ms and 600 in 150 ms make 1000 in
    // 250 ms, or 4000 a second.
    EXPECT_EQ(NetProfGetStat(kKind, NetProfStat::kBandwidth), 4000);
    EXPECT_EQ(NetProfGetStat(kKind, NetProfStat{0x10001}), 0);

    // Logging depends on netprof.on in the given folder. The first NetProfLogAll writes nothing,
    // the next two the same lines.
    NetProfEnabled("D:\\");
    NetProfLogAll();
    ASSERT_TRUE(WriteText("D:\\netprof.on", ""));
    NetProfEnabled("D:\\");
    NetProfLogAll();
    NetProfLogAll();
    NetProfEnabled("C:\\");
    const std::string lines =
        "INET_URL_CONNECT      Connections = 1  Seconds = 0.000  Connections/second =   0.0\n"
        "INET_URL_TRANSFER     BytesRead = 1000    Seconds = 0.250  Bandwidth(bytes/sec) = 4000.0\n"
        "INET_READ_FILE        BytesRead = 7    Seconds = 0.000  Bandwidth(bytes/sec) =   0.0\n";
    EXPECT_EQ(TextOf("D:\\NETPROF.txt"), lines + lines);

    // A transfer that outlives a reset brings only what is new.
    NetProfResetKind(kKind);
    running.Update(5);
    EXPECT_EQ(NetProfGetStat(kKind, NetProfStat::kCount), 5);
    NetProfClear();
    running.Update(3);
    EXPECT_EQ(NetProfGetStat(kKind, NetProfStat::kCount), 3);
}

}  // namespace
}  // namespace player
