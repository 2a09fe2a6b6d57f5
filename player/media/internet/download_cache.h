// What has been downloaded or preloaded, by address or full path. The bytes are records of a store without a file, so
// they count against the memory ceiling and are forgotten like any unused record when room is needed; an entry whose
// record has gone is as if it had never been. Of an address, scheme and host match in any letter case.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <utility>

#include "player/core/bytes.h"
#include "player/core/error_code.h"
#include "player/store/records/record_id.h"
#include "zel/stream.h"

namespace player {

RecordId FindDownloadCacheEntry(std::string_view url);  // 0: none
// An entry that is there stays as it is, and a web page is not kept. kNothingToResolve while the cache is closed.
ErrorCode AddDownloadCacheEntry(std::string_view url, Bytes bytes);
ErrorCode ForgetDownloadCacheEntry(std::string_view url);  // kNothingToResolve while somebody reads it

// When it goes, it enters what an internet stream has fetched, if that is whole.
class DownloadKeeper {
 public:
    DownloadKeeper(std::string url, ZelRef<IZelUrlStream> stream)
        : url_(std::move(url)), stream_(std::move(stream)) {}
    ~DownloadKeeper();
    DownloadKeeper(const DownloadKeeper&) = delete;
    DownloadKeeper& operator=(const DownloadKeeper&) = delete;

    // A web page, in place of a medium that the server has no more. Ends the transfer.
    bool BroughtPage() const;

 private:
    std::span<const uint8_t> Received() const;

    std::string url_;
    ZelRef<IZelUrlStream> stream_;
};

void DownloadCacheOpen();  // empty
void DownloadCacheClose();

}  // namespace player
