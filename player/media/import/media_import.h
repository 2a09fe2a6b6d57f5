// From where a medium lies to a viewer that holds it. An import knows the icon and the stored source; it finds the
// file, records or bytes, and has the viewer services choose a reader by their format. Nothing here draws or plays.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "player/store/icons/icon_file_spec.h"
#include "player/store/records/media_record.h"
#include "player/store/records/record_items.h"
#include "zel/assets.h"

namespace player {

class DownloadKeeper;

class MediaImport {
 public:
    MediaImport() = default;
    MediaImport(NodeId icon, MediaSource source) : icon_(icon), source_(std::move(source)) {}
    MediaImport(NodeId icon, IconRecordList records, std::string format);  // of kind kCallback

    NodeId icon() const { return icon_; }
    const MediaSource& source() const { return source_; }
    IconFileSpec file() const { return IconFileSpec(icon_, source_.property); }

    // A viewer that has not read its media yet. kNoSuchFile for a file that is nowhere.
    ErrorCode Acquire(ZelRef<IZelMMXAsset>& out);
    std::string GetFormat() const;  // empty when no reader knows the file
    int32_t GetDataLength();        // 0 when it cannot be had

    // --- Of the stream that the last viewer got ---
    void SetPreroll(int32_t bytes) const;  // to be there before a sound starts
    bool AwaitsData() const;
    bool HasTransferFailed() const;  // or brought nothing or a web page, fell silent, or was given up

    // --- Ahead of use. Addresses are always fetched; files and records only with `whole`. ---
    ErrorCode Preload(bool whole);
    void Unload() const;

 private:
    ErrorCode GetStream(ZelRef<IZelStream>& out) const;
    ErrorCode AcquireFromFile(ZelRef<IZelMMXAsset>& out);
    ErrorCode AcquireFromStream(ZelRef<IZelStream> stream, std::string format, ZelRef<IZelMMXAsset>& out);
    RecordId record() const;

    NodeId icon_ = 0;
    MediaSource source_;
    IconRecordList records_;
    ZelRef<IZelStream> stream_;
    std::shared_ptr<DownloadKeeper> keeper_;  // of that stream, when it is over an address
};

IconRecordList GetIconRecordList(NodeId icon);  // of the library's icon, for one that is linked
uint16_t FirstFileExpression(NodeId icon);      // likewise; 0 when it names no file

// Patterns are like "*.avi;*.mov|", each with its ";" or "|".
bool ExtensionNotInPatternList(const FileSpec& file, std::string_view patterns);

}  // namespace player
