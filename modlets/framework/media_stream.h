// The bytes that a reader is given, whatever they lie in: a stream that is open from here on, and closed and
// given back at the end.
#pragma once

#include "zel/data.h"
#include "zel/modlet.h"
#include "zel/stream.h"

class MediaStream {
 public:
    MediaStream() = default;
    ~MediaStream() { Close(); }
    MediaStream(const MediaStream&) = delete;
    MediaStream& operator=(const MediaStream&) = delete;

    // For CanRead.
    ZelError Open(IZelHostCallback& host, const ZelStorageMedium& medium);
    // For Read: the object's data in the format of that name ("kZelCfFormat_JPEG").
    ZelError Open(IZelHostCallback& host, IZelDataObject* object, const char* formatName);

    IZelStream& operator*() const { return *stream_; }
    IZelStream* operator->() const { return stream_.get(); }

 private:
    ZelError OpenStream(ZelRef<IZelStream> stream);
    void Close();

    ZelRef<IZelStream> stream_;
};

// The same stream, not yet opened: for a reader whose stream outlives its Read.
ZelError StreamOfMedia(IZelHostCallback& host, IZelDataObject* object, const char* formatName,
                       ZelRef<IZelStream>& stream);
