// The sink of a blocking download: it keeps what the session reports and notices when a transfer stalls.
#include "platform/system/clock.h"
#include "player/host/network/net_transfer.h"
#include "player/host/registry/player_classes.h"

namespace player {
namespace {

struct StatusData {
    // The cast suits positive timeouts only; both callers check for that first.
    bool IsStalled() const { return platform::ClockMs() - lastActivity >= static_cast<uint32_t>(timeout); }
    void NoteActivity() { lastActivity = platform::ClockMs(); }

    ZelError status = ZelError::kOk;
    bool isDone = false;
    int16_t timeout = 10000;
    uint32_t lastActivity = platform::ClockMs();
    int32_t received = 0;
    int32_t total = 0;
};

class StatusSink final : public ZelInterface<StatusSink, IZelNetSink, StatusData> {
 public:
    using ZelInterface::ZelInterface;

    ZelError OnStart(ZelError status, int32_t) override {
        data().NoteActivity();
        return SetStatus(status);
    }
    // Borrows OnStart for the activity and the status, so anything that OnStart may come to reset
    // would be reset at the end as well.
    ZelError OnFinish(ZelError status, int32_t transfer) override {
        data().isDone = true;
        return OnStart(status, transfer);
    }
    ZelError OnData(ZelError status, int32_t, int32_t, int32_t total, int32_t, int32_t count) override {
        data().total = total;
        data().received = AddedBytes(data().received, count);
        // A stall sticks: with 10000 ms allowed and data after 12000, the time is not renewed and
        // IsStalled stays true until OnStart, OnFinish or SetTimeout renews it. A count of 0 is no
        // sign of life.
        if (count != 0 && data().timeout > 0 && !data().IsStalled()) data().NoteActivity();
        return SetStatus(status);
    }
    ZelError SetStatus(ZelError status) override {
        data().status = status;
        return ZelError::kOk;
    }
};

class NetStatus final : public ZelInterface<NetStatus, IZelNetStatus, StatusData> {
 public:
    using ZelInterface::ZelInterface;

    // Zero or less turns the stall check off. Each call restarts the time, which also ends a
    // stall.
    ZelError SetTimeout(int16_t milliseconds) override {
        data().timeout = milliseconds;
        data().NoteActivity();
        return ZelError::kOk;
    }
    ZelError GetStatus(ZelError* status, int32_t* received, int32_t* total, uint8_t* stalled,
                       uint8_t* done) override {
        if (status != nullptr) *status = data().status;
        if (received != nullptr) *received = data().received;
        if (total != nullptr) *total = data().total;
        // With the check off, stalled is left as it was, so the caller must set it beforehand.
        if (stalled != nullptr && data().timeout > 0) *stalled = data().IsStalled();
        if (done != nullptr) *done = data().isDone;
        return ZelError::kOk;
    }
};

}  // namespace

ZelClass NetStatusClass() { return ZelMakeClass<StatusData, StatusSink, NetStatus>(kZelNetStatus, 1); }

}  // namespace player
