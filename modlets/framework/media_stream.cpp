#include "modlets/framework/media_stream.h"

#include <utility>

#include "modlets/framework/modlet.h"

ZelError MediaStream::Open(IZelHostCallback& host, const ZelStorageMedium& medium) {
    ZelRef<IZelDataObjectMaker> services;
    ZelRef<IZelStream> stream;
    ZelError error = ModletCreate(host, kZelDataServices, services);
    if (error == ZelError::kOk) error = services->StreamFromMedium(medium, stream.Out());
    return error == ZelError::kOk ? OpenStream(std::move(stream)) : error;
}

ZelError MediaStream::Open(IZelHostCallback& host, IZelDataObject* object, const char* formatName) {
    ZelRef<IZelFormatTable> formats;
    ZelRef<IZelDataObjectMaker> services;
    ZelRef<IZelStream> stream;
    ZelFormatRecord format;
    ZelError error = ModletCreate(host, kZelDataServices, formats);
    if (error == ZelError::kOk) error = ModletCreate(host, kZelDataServices, services);
    if (error == ZelError::kOk) error = formats->FormatIdFromName(formatName, &format.format);
    if (error == ZelError::kOk) error = services->StreamFromDataObject(object, format, stream.Out());
    return error == ZelError::kOk ? OpenStream(std::move(stream)) : error;
}

ZelError MediaStream::OpenStream(ZelRef<IZelStream> stream) {
    Close();
    const ZelError error = stream->Open(ZelStreamMode::kRead, ZelStreamAccess::kRandom);
    if (error == ZelError::kOk) stream_ = std::move(stream);
    return error;
}

void MediaStream::Close() {
    if (stream_) (void)stream_->Close();
    stream_ = {};
}
