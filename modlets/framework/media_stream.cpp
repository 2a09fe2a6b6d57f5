/*
 * Gets a stream over media from the host's data services and holds it open for reading at any
 * position. Each step runs only if the one before succeeded, and the first error goes back to the
 * caller.
 */
#include "modlets/framework/media_stream.h"

#include <utility>

#include "modlets/framework/modlet.h"

ZelError StreamOfMedia(IZelHostCallback& host, IZelDataObject* object, const char* formatName,
                       ZelRef<IZelStream>& stream) {
    ZelRef<IZelFormatTable> formats;
    ZelRef<IZelDataObjectMaker> services;
    ZelFormatRecord format;
    // Two interfaces are asked of the same class: one turns the format's name into its number, the
    // other makes the stream.
    ZelError error = ModletCreate(host, kZelDataServices, formats);
    if (error == ZelError::kOk) error = ModletCreate(host, kZelDataServices, services);
    if (error == ZelError::kOk) error = formats->FormatIdFromName(formatName, &format.format);
    return error == ZelError::kOk ? services->StreamFromDataObject(object, format, stream.Out()) : error;
}

ZelError MediaStream::Open(IZelHostCallback& host, const ZelStorageMedium& medium) {
    ZelRef<IZelDataObjectMaker> services;
    ZelRef<IZelStream> stream;
    ZelError error = ModletCreate(host, kZelDataServices, services);
    if (error == ZelError::kOk) error = services->StreamFromMedium(medium, stream.Out());
    return error == ZelError::kOk ? OpenStream(std::move(stream)) : error;
}

ZelError MediaStream::Open(IZelHostCallback& host, IZelDataObject* object, const char* formatName) {
    ZelRef<IZelStream> stream;
    const ZelError error = StreamOfMedia(host, object, formatName, stream);
    return error == ZelError::kOk ? OpenStream(std::move(stream)) : error;
}

ZelError MediaStream::OpenStream(ZelRef<IZelStream> stream) {
    // The old stream goes first, so a failed open leaves none, and then * and -> must not be used.
    // An error before this point leaves the old stream in place.
    Close();
    const ZelError error = stream->Open(ZelStreamMode::kRead, ZelStreamAccess::kRandom);
    if (error == ZelError::kOk) stream_ = std::move(stream);
    return error;
}

void MediaStream::Close() {
    // The test lets Close run repeatedly, as it does before each open and in the destructor.
    if (stream_) (void)stream_->Close();
    stream_ = {};
}
