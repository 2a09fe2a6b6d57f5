// One transfer as the player runs it: a session object, and the stream in memory that collects what it brings. Both
// the internet stream and the blocking download stand on this. Whoever waits pumps, looks at the sink, and sleeps in
// platform::WaitForNetwork while nothing comes. The session holds its sink, so a sink must not hold the transfer's
// owner.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <functional>
#include <memory>
#include <span>

#include "zel/modlet.h"
#include "zel/network.h"

namespace player {

constexpr uint32_t kNetNap = 10;  // milliseconds that a wait sleeps before it looks at the keys again

// For sinks, which any plug-in may call with any count.
constexpr int32_t AddedBytes(int32_t received, int32_t count) {
    return received + std::clamp(count, 0, INT32_MAX - received);
}

// Memory of the C library, as streams hand it out.
struct NetBlock {
    struct Free {
        void operator()(uint8_t* block) const { std::free(block); }
    };
    std::unique_ptr<uint8_t, Free> data;
    size_t length = 0;

    std::span<uint8_t> bytes() const { return {data.get(), length}; }
};

class NetTransfer {
 public:
    NetTransfer() = default;
    NetTransfer(const NetTransfer&) = delete;
    NetTransfer& operator=(const NetTransfer&) = delete;
    ~NetTransfer() { Finish(); }

    ZelError Start(IZelHostCallback& host, const char* url, IZelNetSink& sink);  // a failure leaves nothing
    bool exists() const { return static_cast<bool>(session_); }                  // from Start to Finish

    // --- Only while it exists ---
    void Pump();                           // never waits
    void Stop(ZelError reason);            // a sink that has not heard of the end gets this status
    std::span<uint8_t> collected() const;  // until the next Pump

    NetBlock Finish();  // stops it if need be, and hands over what has come

 private:
    ZelRef<IZelNetSession> session_;
    ZelRef<IZelNetPump> pump_;
    ZelRef<IZelHandleControl> collector_;
    ZelRef<IZelStreamAlt> target_;
};

// What waiting for the network needs of a running piece; the engine fills it in.
struct NetWaitHooks {
    using Undo = std::function<void()>;
    Undo (*showBusyCursor)() = [] { return Undo([] {}); };
    void (*restorePieceCursor)() = [] {};
    void (*keepPieceAlive)() = [] {};  // runs due tasks and shows what they changed
};
extern NetWaitHooks netWaitHooks;

}  // namespace player
