// The reader and writer of Targa images, one class. The writer has its source read into the class's own receptor,
// which writes the rows as they come.
#include <algorithm>
#include <optional>

#include "modlets/framework/media_stream.h"
#include "modlets/framework/reader.h"
#include "modlets/framework/writer.h"
#include "modlets/image/targa/targa_decoder.h"
#include "modlets/image/targa/targa_dialog.h"
#include "modlets/image/targa/targa_encoder.h"
#include "zel/file.h"

namespace {

using enum ZelPixelType;

constexpr ZelID kTargaCodec = "4AE4FFFF-703F-11CF-A1BA-00AA0060CAA5";
constexpr char kFormatName[] = "kZelCfFormat_TGA";
constexpr char kKeyDepth[] = "PixelFormat_BitsPerPixel", kKeyCompression[] = "PixelFormat_Compression";

// What there is only while the source is read.
struct Writing {
    IZelStream& stream;
    ZelRowOrder order = ZelRowOrder::kTopFirst;
    // The number of the row that must come next. Both stay 0 until BeginPixels.
    int32_t nextRow = 0, height = 0;
    // Empty until BeginPixels, because the encoder needs the format.
    std::optional<TargaEncoder> encoder = {};
};

// State shared by the reader, the writer and the receptor, which are interfaces of one object. The
// writer leaves its options and `writing` here, and the receptor finds them when the source calls
// it.
struct TargaCodecState : ReaderData {
    IZelReader* writerSource = nullptr;  // the caller keeps it alive
    TargaOptions options;
    bool isDepthAutomatic = true;  // the next image decides, once
    // Points to a local variable of WriteToZelStream and is null outside that call.
    Writing* writing = nullptr;
};

class TargaReader final : public ModletReader<TargaReader, TargaCodecState, IZelReceptorPixels> {
 public:
    using ModletReader::ModletReader;

    ZelError GetNthUserSelector(int32_t, char*, IZelDict**) override { return ZelError::kOk; }
    ZelError SetCurrentSelector(IZelDict*) override { return ZelError::kOk; }

    ZelError CanRead(const ZelStorageMedium& medium, int32_t) override {
        MediaStream stream;
        const ZelError error = stream.Open(host(), medium);
        // The probe is stricter than Read: a side of 9000 pixels is turned down here, though
        // DeliverTarga sets no such limit.
        return error == ZelError::kOk ? ProbeTarga(*stream) : error;
    }

    ZelError Read(IZelReceptor* receptor, const ZelID& receptorId) override {
        if (receptor == nullptr || receptorId != IZelReceptorPixels::kId) return ZelError::kBadArgument;
        MediaStream stream;
        const ZelError error = stream.Open(host(), source().get(), kFormatName);
        return error == ZelError::kOk ? DeliverTarga(*stream, static_cast<IZelReceptorPixels&>(*receptor))
                                      : error;
    }
};

// The receiving end of a write. The source calls InquireFormat, then BeginPixels, then SetPixels
// for each row in the agreed order. Without a `writing` the calls that need the stream are
// refused.
class TargaReceptor final : public ZelInterface<TargaReceptor, IZelReceptorPixels, TargaCodecState> {
 public:
    using ZelInterface::ZelInterface;

    ZelError SetRefCon(void*) override { return ZelError::kOk; }
    ZelError SetStatus(void*) override { return ZelError::kOk; }

    ZelError InquireFormat(int32_t typeCount, ZelPixelType* types, int32_t, ZelImageSize*, int32_t,
                           int32_t orderCount, ZelRowOrder* orders) override {
        if (typeCount < 1 || orderCount < 1) return ZelError::kBadArgument;
        const std::optional<ZelPixelType> type = Choose({types, static_cast<size_t>(typeCount)});
        if (!type) return ZelError::kBadArgument;
        types[0] = *type;
        // Packed images are written bottom row first only, so a source that cannot deliver in that
        // order is refused. Otherwise the first order it offers is taken.
        if (data().options.isPacked) {
            if (std::count(orders, orders + orderCount, ZelRowOrder::kBottomFirst) == 0)
                return ZelError::kBadArgument;
            orders[0] = ZelRowOrder::kBottomFirst;
        }
        // An inquiry outside a write gets its answer, but there is nowhere to keep the order.
        if (data().writing != nullptr) data().writing->order = orders[0];
        return ZelError::kOk;
    }

    ZelError BeginPixels(const ZelPixelFormat& format) override {
        Writing* const writing = data().writing;
        if (writing == nullptr || !TargaEncoder::Takes(format)) return ZelError::kBadArgument;
        const bool isBottomFirst = writing->order == ZelRowOrder::kBottomFirst;
        // Catches a source that never inquired: the order is then still kTopFirst, which packing
        // does not allow.
        if (data().options.isPacked && !isBottomFirst) return ZelError::kBadArgument;
        writing->height = format.height;
        writing->nextRow = isBottomFirst ? format.height - 1 : 0;
        // The options are passed only now because Choose may have set the depth during the
        // inquiry.
        const bool isWritten =
            writing->encoder.emplace(writing->stream, format, data().options).WriteHeader();
        return isWritten ? ZelError::kOk : ZelError::kBadArgument;
    }

    ZelError SetPixels(int32_t row, const void* pixels, int32_t count) override {
        Writing* const writing = data().writing;
        // Rows are written as they arrive, so none may be skipped, repeated or out of turn. Before
        // BeginPixels the height is 0 and every row is refused, so the encoder exists wherever it
        // is used below.
        if (writing == nullptr || row != writing->nextRow || row < 0 || row >= writing->height || count < 0)
            return ZelError::kBadArgument;
        // Three rows from the bottom are expected as 2, 1, 0; after that -1 matches no valid row.
        // The step is taken before writing, so a row that failed cannot be sent again.
        writing->nextRow += writing->order == ZelRowOrder::kBottomFirst ? -1 : 1;
        const std::span given(static_cast<const uint8_t*>(pixels), static_cast<size_t>(count));
        return writing->encoder->WriteRow(row, given) ? ZelError::kOk : ZelError::kBadArgument;
    }

    ZelError EndPixels() override { return ZelError::kOk; }

 private:
    std::optional<ZelPixelType> Choose(std::span<const ZelPixelType> offer) {
        int32_t& depth = data().options.depth;
        if (data().isDepthAutomatic) {
            // The source's order decides, not that of the array: an offer of kRgb before kIndexed
            // gives kRgb and a depth of 24.
            const auto first = std::ranges::find_first_of(offer, std::array{kIndexed, kRgba, kRgb});
            if (first == offer.end()) return {};
            depth = 8 * ChannelsOf(*first);
            // The depth found is kept for later images too, until SetWriterOptions asks for an
            // automatic one again.
            data().isDepthAutomatic = false;
        }
        // A depth of 16 also asks for kRgb. If the type for the depth is not on offer, kRgb is the
        // fallback, and the depth stays as it was.
        for (const ZelPixelType wanted : {depth == 8 ? kIndexed : depth == 32 ? kRgba : kRgb, kRgb})
            if (std::ranges::count(offer, wanted) > 0) return wanted;
        return {};
    }
};

class TargaWriter final : public ModletWriter<TargaWriter, TargaCodecState, IZelReceptorPixels> {
 public:
    using ModletWriter::ModletWriter;

    ZelError SetWriterDataSource(IZelReader* reader) override {
        data().writerSource = reader;
        return ZelError::kOk;
    }
    ZelError GetMaxWriteSize(int32_t* size) override {
        if (size != nullptr) *size = 0;
        return ZelError::kOk;
    }

    ZelError SetWriterOptions(IZelDict* options) override {
        if (options == nullptr) return ZelError::kBadArgument;
        // Both values are read into locals first, so a dictionary that lacks one of the keys
        // changes nothing.
        int32_t depth = 0, compression = 0;
        ZelError error = options->Get(ZelDictType::kLong, &depth, sizeof(depth), kKeyDepth);
        if (error == ZelError::kOk)
            error = options->Get(ZelDictType::kLong, &compression, sizeof(compression), kKeyCompression);
        if (error != ZelError::kOk) return error;
        // Any other depth, such as 0, means automatic. The old depth then stays in the options
        // until Choose replaces it.
        data().isDepthAutomatic = depth != 8 && depth != 16 && depth != 24 && depth != 32;
        if (!data().isDepthAutomatic) data().options.depth = depth;
        data().options.isPacked = compression == 1;
        return ZelError::kOk;
    }
    ZelError GetWriterOptions(IZelDict** options) override { return NewOptions(data().options, options); }
    ZelError GetDefaultWriterOptions(IZelDict** options) override { return NewOptions({}, options); }
    // Fills the caller's dictionary, or makes one.
    ZelError GetWriterOptionsFromUser(ZelWindow owner, IZelDict** options) override {
        if (options == nullptr) return ZelError::kBadArgument;
        if (!AskTargaOptions(owner, data().options)) return ZelError::kCancelled;
        // The caller's pointer decides: null asks for a new dictionary, anything else is taken as
        // one to fill.
        return *options == nullptr ? GetWriterOptions(options) : PutOptions(data().options, **options);
    }

    // The image is written beside the file and takes its place only when it is whole.
    ZelError WriteToZelStorageMedium(const ZelStorageMedium& medium) override {
        // The reference is used as a path below, which only a file medium provides.
        if (medium.kind != kZelMediumFile || medium.reference == nullptr) return ZelError::kBadArgument;
        ZelRef<IZelFileObject> target, fresh;
        ZelError error = ModletCreate(host(), kZelFileObject, target);
        if (error == ZelError::kOk) error = ModletCreate(host(), kZelFileObject, fresh);
        if (error != ZelError::kOk) return error;
        if (target->SetPathnameSpec(static_cast<const char*>(medium.reference), 0) != ZelError::kOk ||
            !CreateBeside(*target, *fresh))
            return ZelError::kNotFound;
        // If this fails there is no swap, and the target keeps its old content.
        error = WriteToFile(*fresh);
        if (error == ZelError::kOk) error = fresh->SwapFile(target.get());
        (void)fresh->Delete();  // the old file by now, or the failed one
        return error;
    }

    ZelError WriteToZelStream(IZelStream* stream) override {
        if (stream == nullptr || data().writerSource == nullptr) return ZelError::kBadArgument;
        // Asks this very object for its receptor side, so the source's calls end up in
        // TargaReceptor with the same data.
        const auto receptor = ZelQuery<IZelReceptorPixels>(*this);
        if (!receptor) return ZelError::kNoMemory;
        Writing writing = {*stream};
        // Must be set before Read, since BeginPixels refuses a null one, and cleared after it,
        // since it points into this call's stack.
        data().writing = &writing;
        const ZelError error = data().writerSource->Read(receptor.get(), IZelReceptorPixels::kId);
        data().writing = nullptr;
        return error;
    }

 private:
    static ZelError PutOptions(const TargaOptions& options, IZelDict& into) {
        // The dictionary takes the address of a 32-bit number, which a bool is not. True becomes
        // 1, the value that SetWriterOptions takes as packed.
        const int32_t compression = options.isPacked;
        const ZelError error = into.Put(ZelDictType::kLong, &options.depth, sizeof(options.depth), kKeyDepth);
        if (error != ZelError::kOk) return error;
        return into.Put(ZelDictType::kLong, &compression, sizeof(compression), kKeyCompression);
    }
    ZelError NewOptions(const TargaOptions& options, IZelDict** out) {
        if (out == nullptr) return ZelError::kBadArgument;
        // Owns the dictionary until it is filled. Only then does Detach pass it to the caller;
        // after a failure it is released and the caller gets null.
        ZelRef<IZelDict> made;
        ZelError error = ModletNewDict(host(), made.Out());
        if (error == ZelError::kOk) error = PutOptions(options, *made);
        *out = error == ZelError::kOk ? made.Detach() : nullptr;
        return error;
    }

    // Not beside a folder or a protected file, whose place must not be taken.
    static bool CreateBeside(IZelFile& target, IZelFile& fresh) {
        constexpr int32_t kReadOnly = 1;
        int32_t access = 0;
        ZelRef<IZelFile> folder;
        // The tests run in this order and stop at the first that fails, so the file is created
        // only after all others passed. A target whose access cannot be learned is allowed; only a
        // known read-only one is refused.
        return target.IsDirectory() != ZelError::kOk &&
               (target.GetAccess(&access) != ZelError::kOk || access != kReadOnly) &&
               target.GetDirectory(folder.Out()) == ZelError::kOk &&
               fresh.SetNewTempSpec(folder.get()) == ZelError::kOk && fresh.CreateFile() == ZelError::kOk;
    }
    ZelError WriteToFile(IZelFile& file) {
        ZelRef<IZelStream> stream;
        if (file.GetStream(0, stream.Out()) != ZelError::kOk) return ZelError::kNotFound;
        ZelError error = stream->Open(ZelStreamMode::kWrite, ZelStreamAccess::kRandom);
        if (error != ZelError::kOk) return error;
        error = WriteToZelStream(stream.get());
        // Closes after a failed write too, but the first error is the one reported. A failed close
        // counts as well, and keeps WriteToZelStorageMedium from swapping in the new file.
        const ZelError closing = stream->Close();
        return error != ZelError::kOk ? error : closing;
    }
};

void Describe(RegistryWriter& registry) {
    DescribeAgent(registry, kTargaCodec,
                  {.name = "Targa",
                   .formatName = kFormatName,
                   .patterns = "*.tga",
                   .fileTypes = "TPIC",
                   .mimeType = "image/tga"});
    // One class id has an entry for each role. Only the writer claims a user interface, the
    // question put by GetWriterOptionsFromUser.
    registry.Entry(kTargaCodec, IZelWriter::kId)
        .Ids(kZelKeyProvidedReceptors, {IZelReceptorPixels::kId})
        .Flag(kZelKeyHasUI, true);
    registry.Entry(kTargaCodec, IZelReader::kId)
        .Ids(kZelKeyUnderstoodReceptors, {IZelReceptorPixels::kId})
        .Flag(kZelKeyHasUI, false);
}

}  // namespace

// Writer and receptor must stay in one class: WriteToZelStream queries its own object for the
// receptor, and the two meet in TargaCodecState.
MODLET_FILE(ZelMakeClass<TargaCodecState, ModletAgent, TargaWriter, TargaReceptor, TargaReader,
                         ModletRegister<Describe>>(kTargaCodec, 1))
