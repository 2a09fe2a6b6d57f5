#include "player/media/internet/download_cache.h"

#include <map>
#include <string>

#include "platform/system/codepage.h"
#include "player/store/files/url_text.h"
#include "player/store/records/record_store.h"
#include "player/store/records/record_types.h"

namespace player {
namespace {

using Entries = std::map<std::string, RecordId>;
Entries entries;

std::string KeyOf(std::string_view url) {
    std::string key(url);
    if (!IsUrl(url)) return key;
    const auto lower = [&](size_t from, size_t to) {
        key.replace(from, to - from, platform::AnsiLower(url.substr(from, to - from)));
    };
    const size_t colon = url.find(':');
    lower(0, colon);
    if (!url.substr(colon).starts_with("://")) return key;
    const size_t hostEnd = std::min(url.find_first_of("/\\", colon + 3), url.size());
    lower(url.find_last_of("/@", hostEnd - 1) + 1, hostEnd);  // not a user's name and password
    return key;
}

void FreeDownloadEntry(Entries::iterator entry) {
    (void)DeleteRecord(entry->second);
    entries.erase(entry);
}

}  // namespace

RecordId FindDownloadCacheEntry(std::string_view url) {
    const auto entry = entries.find(KeyOf(url));
    if (entry == entries.end()) return 0;
    if (IsRecordAvailable(entry->second) && LoadRecord(entry->second)) return entry->second;
    FreeDownloadEntry(entry);
    return 0;
}

ErrorCode AddDownloadCacheEntry(std::string_view url, Bytes bytes) {
    if (GetRecordFile(kDownloadSlot) == nullptr) return ErrorCode::kNothingToResolve;
    if (bytes.empty() || FindDownloadCacheEntry(url) != 0) return ErrorCode::kOk;
    RecordRef record = {
        .valid = true, .type = kImportedMediaRecord, .id = MakeId(kDownloadSlot, kNewRecordNumber)};
    const ErrorCode error = StoreRecordByRef(record, std::move(bytes));
    if (error == ErrorCode::kOk) entries[KeyOf(url)] = record.id;
    return error;
}

ErrorCode ForgetDownloadCacheEntry(std::string_view url) {
    const RecordId record = FindDownloadCacheEntry(url);
    if (record == 0) return ErrorCode::kOk;
    if (!DiscardRecord(record)) return ErrorCode::kNothingToResolve;
    FreeDownloadEntry(entries.find(KeyOf(url)));
    return ErrorCode::kOk;
}

DownloadKeeper::~DownloadKeeper() {
    void* block = nullptr;
    int32_t length = 0;
    (void)stream_->GetStatus(&length);
    if (!stream_->IsTransferComplete() || stream_->GetDataPointer(&block) != ZelError::kOk) return;
    // A copy: a reader may still hold the stream.
    const auto* const bytes = static_cast<const uint8_t*>(block);
    (void)AddDownloadCacheEntry(url_, Bytes(bytes, bytes + length));
}

void DownloadCacheOpen() {
    DownloadCacheClose();
    RecordStoreOpenParams params;
    params.slot = kDownloadSlot;
    params.writable = params.allowNew = params.mayForget = true;
    (void)OpenRecordStore(std::move(params));
}

void DownloadCacheClose() {
    entries.clear();
    CloseRecordStore(kDownloadSlot);
}

}  // namespace player
