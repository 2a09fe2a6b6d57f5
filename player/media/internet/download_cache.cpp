#include "player/media/internet/download_cache.h"

#include <algorithm>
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
    const size_t hostEnd = std::min(platform::AnsiFind(url, "/\\", colon + 3), url.size());
    lower(url.find_last_of("/@", hostEnd - 1) + 1, hostEnd);  // not a user's name and password
    return key;
}

// Many servers answer with one, and no error, for a file that is gone.
bool IsWebPage(std::span<const uint8_t> bytes) {
    constexpr std::string_view kBlanks = " \t\r\n";
    const auto first = std::ranges::find_if(
        bytes, [&](uint8_t byte) { return kBlanks.find(static_cast<char>(byte)) == kBlanks.npos; });
    return first != bytes.end() && *first == '<';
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
    if (bytes.empty() || IsWebPage(bytes) || FindDownloadCacheEntry(url) != 0) return ErrorCode::kOk;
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

std::span<const uint8_t> DownloadKeeper::Received() const {
    void* block = nullptr;
    int32_t length = 0;
    (void)stream_->GetStatus(&length);
    if (stream_->GetDataPointer(&block) != ZelError::kOk) return {};
    return {static_cast<const uint8_t*>(block), static_cast<size_t>(length)};
}

bool DownloadKeeper::BroughtPage() const {
    (void)stream_->StopTransfer();  // only then does the block hold all that was reported
    return IsWebPage(Received());
}

DownloadKeeper::~DownloadKeeper() {
    if (!stream_->IsTransferComplete()) return;
    const std::span<const uint8_t> bytes = Received();
    // A copy: a reader may still hold the stream.
    (void)AddDownloadCacheEntry(url_, Bytes(bytes.begin(), bytes.end()));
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
