#include "player/media/internet/download.h"

#include "platform/system/clock.h"
#include "platform/system/network.h"
#include "player/host/registry/session.h"
#include "player/media/internet/download_cache.h"
#include "player/script/functions/functions.h"
#include "player/ui/input_polling.h"
#include "player/ui/progress.h"

namespace player {
namespace {

constexpr int16_t kLongestSilence = 30000;

struct Progress {
    ZelError status = ZelError::kOk;
    int32_t received = 0;
    int32_t total = 0;
    uint8_t isStalled = 0;
    uint8_t isDone = 0;
};

// False when it was cancelled.
bool Await(NetTransfer& transfer, IZelNetStatus& reports, DownloadOptions options, Progress& progress) {
    const uint32_t start = platform::ClockMs();
    (void)reports.SetTimeout(options.timeout == 0 ? kLongestSilence : 0);
    for (;;) {
        const int32_t before = progress.received;
        transfer.Pump();
        (void)reports.GetStatus(&progress.status, &progress.received, &progress.total, &progress.isStalled,
                                &progress.isDone);
        if (progress.isDone || progress.status != ZelError::kOk) return true;
        if (options.probes && (progress.received > 0 || progress.total > 0)) return true;
        if (static_cast<size_t>(progress.received) >= options.most) return true;
        if (progress.isStalled || LearnerGivesUp()) return false;
        if (options.timeout != 0 && platform::ClockMs() - start > options.timeout) return false;
        if (progress.received > before) {
            AnimateWaitCursor();
        } else {
            platform::WaitForNetwork(kNetNap);
        }
        netWaitHooks.keepPieceAlive();
    }
}

Download Transfer(const std::string& url, DownloadOptions options) {
    ZelRef<IZelNetSink> sink;
    ZelRef<IZelNetStatus> reports;
    NetTransfer transfer;
    if (ZelCreateAndQuery(kZelNetStatus, IZelNetSink::kId, sink.OutAny(), IZelNetStatus::kId,
                          reports.OutAny()) != ZelError::kOk ||
        transfer.Start(ZelGetSession()->callback(), url.c_str(), *sink) != ZelError::kOk)
        return {};

    Download download;
    Progress progress;
    BeginWaitCursor();
    download.isCancelled = !Await(transfer, *reports, options, progress);
    EndWaitCursor();
    NetBlock block = transfer.Finish();
    block.length = std::min({block.length, static_cast<size_t>(progress.received), options.most});
    if (download.isCancelled || progress.status != ZelError::kOk || block.length == 0) return download;
    download.error = ErrorCode::kOk;
    if (!options.probes) download.block = std::move(block);
    return download;
}

std::optional<std::string> ReadAddress(const std::string& address, size_t most) {
    const Download download = DownloadUrl(address, {.most = most});
    if (download.error != ErrorCode::kOk) return {};
    return std::string(reinterpret_cast<const char*>(download.block.data.get()), download.block.length);
}

}  // namespace

Download DownloadUrl(const std::string& url, DownloadOptions options) {
    if (url.empty()) return {};
    const NetWaitHooks::Undo restoreCursor = netWaitHooks.showBusyCursor();
    Download download = Transfer(url, options);
    restoreCursor();
    return download;
}

void InitInternetAccess() {
    DownloadCacheOpen();
    SetAddressReader(ReadAddress);
}

void ShutdownInternetAccess() {
    SetAddressReader(nullptr);
    DownloadCacheClose();
}

}  // namespace player
