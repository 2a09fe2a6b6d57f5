/*
 * Turns a stored source into a viewer: it opens a stream for the source's kind, settles the
 * format, wraps both in a data object and has the viewer services make a viewer from that. A
 * source of the file kind is tried from the download cache first, then from its address or the
 * disk. The stream last handed over stays with the import, so that read-ahead and transfer
 * questions can be put to it until the next Acquire. Preload and Unload fill and empty the same
 * cache, under the same names that Acquire looks up.
 */
#include "player/media/import/media_import.h"

#include "platform/system/codepage.h"
#include "player/host/data/reader_finder.h"
#include "player/host/network/internet_stream.h"
#include "player/host/registry/instance.h"
#include "player/host/registry/session.h"
#include "player/host/runtime/error_map.h"
#include "player/host/services/viewer_host.h"
#include "player/media/import/media_streams.h"
#include "player/media/import/old_sound.h"
#include "player/media/internet/download.h"
#include "player/media/internet/download_cache.h"
#include "player/store/files/url_text.h"
#include "player/store/icons/node_world.h"
#include "player/store/pieces/library_links.h"
#include "player/store/pieces/piece_file.h"
#include "zel/reader.h"

namespace player {

namespace {

bool IsAddress(const FileSpec& spec) { return spec.kind() == FileSpec::Kind::kInternet; }

std::string PathOnDisk(const FileSpec& spec) {
    // A file that the search does not find keeps its own path, so the failure shows when it is
    // opened.
    return GetFileSpecFullPath(LocateFileOnSearchPath(spec).value_or(spec));
}

// The cache key: an address as it stands, a file by its full path. Acquire, Preload and Unload
// must all use it, or entries would not be found again. Unlike PathOnDisk it does not search.
std::string CacheName(const FileSpec& spec) {
    return IsAddress(spec) ? spec.Path() : GetFileSpecFullPath(spec);
}

// The viewer services must exist, which Acquire checks before any path leads here. The text
// written to the name buffer is not used.
ErrorCode AcquireViewer(IZelDataObject& object, ZelRef<IZelMMXAsset>& out) {
    char name[32];
    return ZelErrorToPlayer(
        ViewerServices()->TepAcquireViewerFromDataObject(&object, name, sizeof name, out.Out()));
}

template <typename Interface>
ZelRef<Interface> InterfaceOf(const ZelRef<IZelStream>& stream) {
    // An empty stream gives an empty interface, so callers need only test the result.
    return stream ? ZelQuery<Interface>(*stream) : ZelRef<Interface>();
}

bool FindFormatByExtension(std::string_view path, std::string& format) {
    // Three letters in lower case, looked for anywhere in a reader's patterns: "JPEG" becomes
    // "jpe", which is found in "*.jpeg".
    const std::string extension = platform::AnsiLower(FileSpec(path).GetExtension().substr(0, 3));
    if (extension.empty()) return false;
    for (const FoundReader& reader : FindReaders(*ZelGetRegistry(), nullptr, IZelReceptorViewer::kId)) {
        const std::string patterns = platform::AnsiLower(reader.description->GetText(kZelKeyFileExts));
        // Readers without a format number are passed over, since there would be no format to name.
        if (reader.format == 0 || patterns.find(extension) == patterns.npos) continue;
        format = FormatNameFromId(reader.format);
        return true;
    }
    return false;
}

// The format of the first reader that names the first three letters of the extension; kNothingToResolve for none.
ErrorCode FindFormatForFile(std::string_view path, std::string& format) {
    if (path.empty()) return ErrorCode::kInvalidArgument;
    if (ViewerServices() == nullptr) return ErrorCode::kNoPlugin;
    // "clip.wav?v=1.2" names its file before the query, "get?file=clip.wav" in it.
    const size_t query = IsUrl(path) ? path.find_first_of("?#") : path.npos;
    // A plain path has no query position, so it is tried once, whole. For an address with a query
    // the whole text is tried only after the part before the query gave nothing.
    const bool isFound = FindFormatByExtension(path.substr(0, query), format) ||
                         (query != path.npos && FindFormatByExtension(path, format));
    return isFound ? ErrorCode::kOk : ErrorCode::kNothingToResolve;
}

}  // namespace

MediaImport::MediaImport(NodeId icon, IconRecordList records, std::string format)
    : icon_(icon),
      source_{.kind = MediaKind::kCallback, .format = std::move(format)},
      records_(std::move(records)) {}

// A linked icon's record lies with the icon it links to, so the slot comes from there and the
// record number from the source.
RecordId MediaImport::record() const { return MakeId(SlotOf(ResolveIconLink(icon_)), source_.record); }

ErrorCode MediaImport::GetStream(ZelRef<IZelStream>& out) const {
    switch (source_.kind) {
        case MediaKind::kNone: return ErrorCode::kNothingToResolve;
        case MediaKind::kRecord: return ZelErrorToPlayer(NewRecordStream(record(), out));
        case MediaKind::kChunks: return ZelErrorToPlayer(NewRecordListStream(GetIconRecordList(icon_), out));
        // These records were handed over at construction; the case above reads the icon's own
        // list.
        case MediaKind::kCallback: return ZelErrorToPlayer(NewRecordListStream(records_, out));
        case MediaKind::kEmbedded: out = NewBytesStream(source_.data); return ErrorCode::kOk;
        // Files leave the switch, because their place must first be resolved.
        case MediaKind::kFile: break;
    }
    const std::optional<FileSpec> spec = file().Resolve();
    if (!spec) return ErrorCode::kNoSuchFile;
    return ZelErrorToPlayer(IsAddress(*spec) ? NewUrlStream(spec->Path(), out)
                                             : NewFileStream(PathOnDisk(*spec), out));
}

// --- Viewers ---

ErrorCode MediaImport::Acquire(ZelRef<IZelMMXAsset>& out) {
    // Dropped first, so that after a failure the questions about the stream do not speak of an
    // earlier medium.
    stream_ = {};
    keeper_ = nullptr;
    if (source_.kind == MediaKind::kNone) return ErrorCode::kNothingToResolve;
    if (ViewerServices() == nullptr) return ErrorCode::kNoPlugin;
    // Files take their own way because their format is not stored with the source but found from
    // the name or by the services.
    if (source_.kind == MediaKind::kFile) return AcquireFromFile(out);
    ZelRef<IZelStream> stream;
    const ErrorCode error = GetStream(stream);
    return error == ErrorCode::kOk ? AcquireFromStream(std::move(stream), source_.format, out) : error;
}

ErrorCode MediaImport::AcquireFromFile(ZelRef<IZelMMXAsset>& out) {
    const std::optional<FileSpec> spec = file().Resolve();
    if (!spec) return ErrorCode::kNoSuchFile;
    const std::string name = CacheName(*spec);
    ZelRef<IZelStream> stream;
    // Captures the stream by reference, so it uses whichever was opened last: the cached record or
    // the address.
    const auto acquireByName = [&] {
        std::string format;
        const ErrorCode error = FindFormatForFile(name, format);
        return error == ErrorCode::kOk ? AcquireFromStream(stream, format, out) : error;
    };
    // A cached copy that cannot be opened or yields no viewer is no error; the file itself is
    // tried next.
    if (const RecordId kept = FindDownloadCacheEntry(name);
        kept != 0 && NewRecordStream(kept, stream) == ZelError::kOk && acquireByName() == ErrorCode::kOk)
        return ErrorCode::kOk;
    if (IsAddress(*spec)) {
        // An address that ends without a file name is refused before a stream is made.
        if (spec->GetName().empty() || NewUrlStream(name, stream) != ZelError::kOk)
            return ErrorCode::kNoSuchFile;
        // Shares the stream under its cache name and stays until the next Acquire, so
        // HasTransferFailed can ask it whether a web page came.
        keeper_ = std::make_shared<DownloadKeeper>(name, InterfaceOf<IZelUrlStream>(stream));
        return acquireByName();
    }
    ZelRef<IZelDataObject> object;
    // A file on disk goes to the services by its path; this way sets no stream_.
    const ZelError error = ViewerServices()->TepDataObjectFromFile(PathOnDisk(*spec).c_str(), object.Out());
    return error == ZelError::kOk ? AcquireViewer(*object, out) : ZelErrorToPlayer(error);
}

ErrorCode MediaImport::AcquireFromStream(ZelRef<IZelStream> stream, std::string format,
                                         ZelRef<IZelMMXAsset>& out) {
    ZelError error = ZelError::kOk;
    if (format == kOldSoundFormat) {
        // The old sound is replaced by a wave stream in the same variable, so the format must
        // change with it.
        error = OldSoundAsWave(stream);
        format = kWaveFormat;
    }
    ZelRef<IZelDataObjectMaker> maker;
    ZelRef<IZelDataObject> object;
    // Each step runs only if those before it went well, so the first error is the one returned and
    // the object is used only when it is complete.
    if (error == ZelError::kOk)
        error =
            ZelCreateInstance(*ZelGetSession(), kZelDataServices, IZelDataObjectMaker::kId, maker.OutAny());
    if (error == ZelError::kOk) error = maker->NewDataObject(object.Out());
    if (error == ZelError::kOk)
        error = maker->PutStream(object.get(), {.format = FormatIdFromName(format)}, stream.get());
    // Kept after the maker has used the pointer, and kept on failure as well.
    stream_ = std::move(stream);
    return error == ZelError::kOk ? AcquireViewer(*object, out) : ZelErrorToPlayer(error);
}

void MediaImport::SetPreroll(int32_t bytes) const {
    // A stream that offers neither interface is left alone, and refusals are ignored: the
    // read-ahead is only a request.
    if (const auto address = InterfaceOf<IZelUrlStream>(stream_)) (void)address->SetUrlReadAhead(bytes);
    if (const auto records = InterfaceOf<IZelRecordSource>(stream_)) (void)records->SetReadAhead(bytes);
}

bool MediaImport::AwaitsData() const {
    const auto control = InterfaceOf<IZelStreamControl>(stream_);
    // A read-ahead other than 0 means that data is still awaited; without a stream the answer is
    // false.
    return control && control->GetReadAhead() != 0;
}

bool MediaImport::HasTransferFailed() const {
    const auto address = InterfaceOf<IZelUrlStream>(stream_);
    int32_t received = 0;
    if (!address) return false;
    // The status is asked first because it fills in the byte count that the next test needs. A
    // finished transfer with 0 bytes has failed, while 0 bytes in one still running has not.
    return address->GetStatus(&received) != ZelError::kOk ||
           (address->IsTransferComplete() && received == 0) || (keeper_ && keeper_->BroughtPage());
}

// --- Questions ---

std::string MediaImport::GetFormat() const {
    if (source_.kind != MediaKind::kFile) return source_.format;
    const std::optional<FileSpec> spec = file().Resolve();
    if (!spec || ZelGetRegistry() == nullptr) return "";
    // A file on disk is put to the registry; an address is judged by its name alone, so nothing is
    // fetched.
    if (!IsAddress(*spec)) return FormatNameFromId(FormatOfFile(*ZelGetRegistry(), spec->Path()));
    std::string format;
    (void)FindFormatForFile(spec->Path(), format);
    // Still empty if no reader fits, since the search writes the name only on success.
    return format;
}

int32_t MediaImport::GetDataLength() {
    ZelRef<IZelStream> stream;
    int32_t length = 0;
    if (GetStream(stream) != ErrorCode::kOk ||
        stream->Open(ZelStreamMode::kRead, ZelStreamAccess::kSeekable) != ZelError::kOk)
        return 0;
    // The stream is closed before the result is judged, so a failed question does not leave it
    // open. An empty medium and a failure both give 0.
    const ZelError error = stream->GetEnd(&length);
    (void)stream->Close();
    return error == ZelError::kOk ? length : 0;
}

// --- Ahead of use ---

ErrorCode MediaImport::Preload(bool whole) {
    // A failure to load the record is ignored here; the record stream is made anew at Acquire.
    if (source_.kind == MediaKind::kRecord && whole) (void)LoadRecord(record());
    if (source_.kind != MediaKind::kFile) return ErrorCode::kOk;
    const std::optional<FileSpec> spec = file().Resolve();
    if (!spec) return ErrorCode::kNoSuchFile;
    const std::string name = CacheName(*spec);
    // What the cache already holds is not fetched or read again.
    if (FindDownloadCacheEntry(name) != 0) return ErrorCode::kOk;
    if (IsAddress(*spec)) {
        const Download download = DownloadUrl(name);
        // A view into the download's block, copied into the cache entry below while the download
        // still exists.
        const std::span<const uint8_t> fetched = download.block.bytes();
        if (download.error != ErrorCode::kOk) return download.error;
        return AddDownloadCacheEntry(name, Bytes(fetched.begin(), fetched.end()));
    }
    if (!whole) return ErrorCode::kOk;
    // A file that is missing, or finds no room, is dealt with when its icon runs.
    if (auto bytes = platform::ReadWholeFile(PathOnDisk(*spec)))
        (void)AddDownloadCacheEntry(name, std::move(*bytes));
    return ErrorCode::kOk;
}

// The counterpart of Preload: the record is discarded, or the file's cache entry forgotten if its
// name still resolves.
void MediaImport::Unload() const {
    if (source_.kind == MediaKind::kRecord) DiscardRecord(record());
    if (source_.kind != MediaKind::kFile) return;
    if (const std::optional<FileSpec> spec = file().Resolve())
        (void)ForgetDownloadCacheEntry(CacheName(*spec));
}

IconRecordList GetIconRecordList(NodeId icon) {
    const NodeId holder = ResolveIconLink(icon);
    // List and head must both come from the resolved icon, as a linked one takes its records from
    // the library.
    IconRecordList list(WorldGetNodeItemPtr(holder, kRecordListItem));
    IconRecordListSetHead(list, holder);
    return list;
}

uint16_t FirstFileExpression(NodeId icon) {
    const TaggedItemList& items = WorldNodeDataPtr(ResolveIconLink(icon));
    // The walk goes on while the answer is true, so it ends at the first item whose number lies
    // within the range of file expressions, both ends included.
    return ItemListForEach(items, [](uint16_t id, std::span<const uint8_t>) {
        return id < kFileExpression || id > kLastFileExpression;
    });
}

// --- Formats by name ---

bool ExtensionNotInPatternList(const FileSpec& file, std::string_view patterns) {
    // Up to four letters in lower case, so the patterns must be in lower case too.
    const std::string pattern = "*." + platform::AnsiLower(file.GetExtension().substr(0, 4));
    // The closing mark makes the match exact: "a.mov" gives "*.mov|", found in "*.avi;*.mov|", so
    // the result is false, while "a.mo" gives "*.mo|" and "*.mo;", neither of which is there, so
    // it is true.
    return patterns.find(pattern + '|') == patterns.npos && patterns.find(pattern + ';') == patterns.npos;
}

}  // namespace player
