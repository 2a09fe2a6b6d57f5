// The internet session class: the machine's Fetch behind the interfaces of zel/network.h. It works only when it is
// pumped, and tells its sink of the connection, of each portion of data and, once, of the end.
#include <memory>
#include <utility>

#include "platform/system/network.h"
#include "player/host/registry/player_classes.h"
#include "zel/network.h"

namespace player {
namespace {

ZelError StatusOf(platform::FetchEnd end) {
    switch (end) {
        case platform::FetchEnd::kWhole: return ZelError::kOk;
        case platform::FetchEnd::kNotFound: return ZelError::kNotFound;
        case platform::FetchEnd::kBadAddress: return ZelError::kBadPath;
        case platform::FetchEnd::kTooLarge: return ZelError::kNoMemory;
        default: return ZelError::kInputOutput;
    }
}

struct SessionData {
    // Each transfer ends here once: fetch goes first, so a nested call from Close or the sink
    // returns at once. The sink is moved out before it is told, which lets its OnFinish start the
    // next transfer without having those new fields cleared.
    void End(ZelError status) {
        if (!fetch) return;
        fetch.reset();
        if (closesTarget) (void)target->Close();
        target = {};
        (void)std::exchange(sink, {})->OnFinish(status, number);
    }

    std::unique_ptr<platform::Fetch> fetch;  // null: no transfer runs
    ZelRef<IZelStreamAlt> target;
    ZelRef<IZelNetSink> sink;
    int32_t number = 0;
    bool closesTarget = false;
    bool hasConnected = false;
};

class NetSession final : public ZelInterface<NetSession, IZelNetSession, SessionData> {
 public:
    using ZelInterface::ZelInterface;

    ZelError Start(const char* url, IZelStreamAlt* target, IZelNetSink* sink) override {
        // Counted over all sessions, so a transfer started from within a callback has another
        // number than the one that Pump is still handling.
        static int32_t lastNumber = 0;
        if (url == nullptr || target == nullptr || sink == nullptr) return ZelError::kBadArgument;
        if (data().fetch) return ZelError::kInUse;
        const ZelError opening = target->Open(ZelStreamMode::kWrite, ZelStreamAccess::kSequential);
        // A target that was open already stays open at the end; NetTransfer opens its own
        // beforehand and reads it afterwards.
        if (opening != ZelError::kOk && opening != ZelError::kAlreadyOpen) return opening;
        // Replacing the whole struct also sets hasConnected back to false, so the new transfer
        // gets its own OnStart.
        data() = {.fetch = platform::Fetch::Start(url),
                  .target = ZelRef<IZelStreamAlt>::Share(target),
                  .sink = ZelRef<IZelNetSink>::Share(sink),
                  .number = ++lastNumber,
                  .closesTarget = opening == ZelError::kOk};
        return ZelError::kOk;
    }
    ZelError Reserved4() override { return ZelError::kNotOffered; }
    ZelError Reserved5() override { return ZelError::kNotOffered; }
    ZelError Stop(ZelError reason, int32_t) override {
        data().End(reason == ZelError::kOk ? ZelError::kInputOutput : reason);  // a part is never a success
        return ZelError::kOk;
    }
};

class NetPump final : public ZelInterface<NetPump, IZelNetPump, SessionData> {
 public:
    using ZelInterface::ZelInterface;

    ZelError Reserved3() override { return ZelError::kNotOffered; }
    ZelError Pump() override {
        SessionData& session = data();
        if (!session.fetch) return ZelError::kOk;
        // The sink may stop the transfer, or start the next, in any of its calls.
        const int32_t number = session.number;
        // Both checks are needed: a stop leaves fetch null, while a stop and a new start leave a
        // fetch with another number, say 8 instead of 7.
        const auto goesOn = [&] { return session.fetch && session.number == number; };
        // A reference of its own, because End gives up the session's.
        const ZelRef<IZelNetSink> sink = session.sink;

        const platform::FetchNews news = session.fetch->Poll();
        if (news.isConnected && !std::exchange(session.hasConnected, true))
            (void)sink->OnStart(ZelError::kOk, number);
        if (const auto count = static_cast<int32_t>(news.bytes.size()); count > 0 && goesOn()) {
            // Written before it is reported, so the sink finds the bytes it is told of in the
            // target. A failed write ends the transfer with its error, and goesOn then keeps a
            // second end away.
            const ZelError error = session.target->Write(news.bytes.data(), count, nullptr);
            if (error == ZelError::kOk) {
                (void)sink->OnData(ZelError::kOk, number, 0, news.total, 0, count);
            } else {
                session.End(error);
            }
        }
        // Comes last, as the end can arrive together with the final bytes.
        if (news.end && goesOn()) session.End(StatusOf(*news.end));
        return ZelError::kOk;
    }
};

}  // namespace

ZelClass NetSessionClass() { return ZelMakeClass<SessionData, NetSession, NetPump>(kZelNetSession, 1); }

}  // namespace player
