// Fetching all that an address names while the caller waits. The flowline stands still meanwhile, but sound, motion
// and the screen go on. Esc, Ctrl+Break and the desktop's close box give up; other keys that are struck meanwhile are
// lost, and clicks wait. Nothing is shown but the busy cursor: callers have messages of their own.
#pragma once

#include <cstdint>
#include <string>

#include "player/core/error_code.h"
#include "player/host/network/net_transfer.h"

namespace player {

struct DownloadOptions {
    uint32_t timeout = 0;    // milliseconds for the whole; 0: until 30 seconds of silence
    bool probes = false;     // only finds out whether there is any data
    size_t most = SIZE_MAX;  // bytes that are wanted; the rest is not fetched
};

struct Download {
    ErrorCode error = ErrorCode::kNoSuchFile;  // the one code for all failures; no data at all is one of them
    bool isCancelled = false;                  // by the learner or by a time-out
    NetBlock block;
};

Download DownloadUrl(const std::string& url, DownloadOptions options = {});

// Start-up and exit: the download cache, and addresses for the scripts that read texts.
void InitInternetAccess();
void ShutdownInternetAccess();

}  // namespace player
