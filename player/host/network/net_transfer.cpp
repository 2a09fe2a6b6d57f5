/*
 * Runs one download into memory. Start builds the session and the collector, Pump moves the
 * transfer on, and Finish ends it and gives the block away. The destructor and a failed Start go
 * through Finish too, so it copes with members that were not made.
 */
#include "player/host/network/net_transfer.h"

#include "platform/windows/messages.h"

namespace player {

NetWaitHooks netWaitHooks;

ZelError NetTransfer::Start(IZelHostCallback& host, const char* url, IZelNetSink& sink) {
    constexpr int32_t kGrowing = 0, kIncrement = 1024;
    ZelError error = host.CreateInstance(kZelNetSession, IZelNetSession::kId, session_.OutAny());
    if (error == ZelError::kOk)
        error = host.CreateInstance(kZelHandleStream, IZelHandleControl::kId, collector_.OutAny());
    if (error == ZelError::kOk) error = collector_->QueryInterface(IZelStreamAlt::kId, target_.OutAny());
    if (error == ZelError::kOk)
        error = collector_->AttachMemory(kGrowing, ZelStreamMode::kReadWrite, nullptr, 0, kIncrement);
    // Opened here, before the session sees it: the session closes only a target that it opened
    // itself, and the collector must stay readable after the end.
    if (error == ZelError::kOk) error = target_->Open(ZelStreamMode::kReadWrite, ZelStreamAccess::kRandom);
    if (error == ZelError::kOk) error = session_->Start(url, target_.get(), &sink);
    if (error == ZelError::kOk) {
        pump_ = ZelQuery<IZelNetPump>(*session_);
    } else {
        Finish();
    }
    return error;
}

void NetTransfer::Pump() {
    using namespace platform;
    constexpr MessageNumber kTransferNotice = kWmUser + 1;  // which a session may post to a window of its own
    if (pump_) (void)pump_->Pump();
    if (Message notice; PeekMessage(notice, kNoWindow, kTransferNotice, kTransferNotice, Peek::kRemove))
        DispatchMessage(notice);
}

void NetTransfer::Stop(ZelError reason) { (void)session_->Stop(reason, 0); }

std::span<uint8_t> NetTransfer::collected() const {
    void* block = nullptr;
    int32_t length = 0;
    // Either failure gives an empty span.
    if (collector_->GetBlock(&block) != ZelError::kOk || target_->GetEnd(&length) != ZelError::kOk)
        length = 0;
    return {static_cast<uint8_t*>(block), static_cast<size_t>(length)};
}

NetBlock NetTransfer::Finish() {
    if (session_) Stop(ZelError::kInputOutput);
    void* block = nullptr;
    int32_t length = 0;
    // Detached before the collector is released, so that the block passes to the NetBlock, which
    // frees it; without a collector it stays null with length 0.
    if (collector_) (void)collector_->DetachMemory(&block, &length);
    pump_ = {};
    session_ = {};
    target_ = {};
    collector_ = {};
    return {{static_cast<uint8_t*>(block), {}}, static_cast<size_t>(length)};
}

}  // namespace player
