// Data objects: media on its way to a reader, whatever it lies in. A data object offers its data in one or
// more formats, each named by a text ("kZelCfFormat_JPEG") that stands for a number for the length of a run.
// Readers do not care whether the data is a file or a stream: they ask the data services for a stream over
// it.
//
// The data services are one class of the player with an interface for each task.
#pragma once

#include <cstdint>

#include "zel/dictionary.h"
#include "zel/object.h"
#include "zel/stream.h"

enum ZelMediumKind : int32_t { kZelMediumFile = 2, kZelMediumStream = 4, kZelMediumAny = 0x7FFFFFFF };

// What is asked for or offered.
struct ZelFormatRecord {
    uint16_t format = 0;
    void* device = nullptr;
    int32_t aspect = 1;
    int32_t index = -1;
    int32_t media = kZelMediumAny;  // kinds that the caller takes
};

// What holds the data: a path or an IZelStream, which ReleaseMedium gives back.
struct ZelStorageMedium {
    int32_t kind = 0;
    void* reference = nullptr;
};

struct IZelEnumFormats : IUnknown {
    static constexpr ZelID kId = "5D0B8E41-7A33-4C5E-9F16-2B6E1D90A7C1";
    // One record at a time (count 1); fails behind the last. `fetched` may be null.
    virtual ZelError Next(int32_t count, ZelFormatRecord* record, int32_t* fetched) = 0;
    virtual ZelError Skip(int32_t count) = 0;
    virtual ZelError Reset() = 0;

 protected:
    ~IZelEnumFormats() = default;
};

struct IZelDataObject : IUnknown {
    static constexpr ZelID kId = "5D0B8E42-7A33-4C5E-9F16-2B6E1D90A7C1";
    virtual ZelError GetData(const ZelFormatRecord& format, ZelStorageMedium* medium) = 0;
    virtual ZelError Reserved4() = 0;
    virtual ZelError Reserved5() = 0;
    virtual ZelError Reserved6() = 0;
    // Offers a copy of the path, or the stream with a reference; in place of older data of that format.
    virtual ZelError SetData(const ZelFormatRecord& format, const ZelStorageMedium& medium) = 0;
    virtual ZelError EnumFormats(int32_t direction, IZelEnumFormats** out) = 0;  // direction 1: to be read

 protected:
    ~IZelDataObject() = default;
};

// --- The data services ---

constexpr ZelID kZelDataServices = "F3C0E046-33C0-11CF-B96E-080007160DC3";

struct IZelDictMaker : IUnknown {
    static constexpr ZelID kId = "45F459C4-4B54-11CF-9244-080007160DC3";
    virtual ZelError NewDict(IZelDict** out) = 0;

 protected:
    ~IZelDictMaker() = default;
};

struct IZelFormatTable : IUnknown {
    static constexpr ZelID kId = "0DC991D2-CA88-11CF-AD29-080007160DC3";
    virtual ZelError FormatIdFromName(const char* name, uint16_t* format) = 0;
    virtual ZelError FormatNameFromId(int32_t format, char* buffer, int32_t size) = 0;
    virtual ZelError Reserved5() = 0;
    virtual ZelError Reserved6() = 0;
    // By the extension, as the installed readers name them. kBadArgument, or `found` 0: none.
    virtual ZelError FormatIdOfFile(const char* path, int32_t fileType, int32_t reserved, int32_t* found,
                                    uint16_t* format) = 0;

 protected:
    ~IZelFormatTable() = default;
};

struct IZelDataObjectMaker : IUnknown {
    static constexpr ZelID kId = "2253DDA6-CA88-11CF-AD29-080007160DC3";
    virtual ZelError NewDataObject(IZelDataObject** out) = 0;  // empty
    virtual ZelError Reserved4() = 0;
    virtual ZelError PutFile(IZelDataObject* object, const ZelFormatRecord& format, const char* path,
                             int32_t reserved) = 0;
    virtual ZelError PutStream(IZelDataObject* object, const ZelFormatRecord& format, IZelStream* stream) = 0;
    virtual ZelError Reserved7() = 0;
    virtual ZelError Reserved8() = 0;
    // The very stream that was put, or a new one over the file; not yet opened.
    virtual ZelError StreamFromDataObject(IZelDataObject* object, const ZelFormatRecord& format,
                                          IZelStream** out) = 0;
    virtual ZelError StreamFromMedium(const ZelStorageMedium& medium, IZelStream** out) = 0;
    virtual ZelError ReleaseMedium(ZelStorageMedium* medium) = 0;
    virtual ZelError Reserved12() = 0;
    virtual ZelError Reserved13() = 0;
    virtual ZelError PathFromMedium(const void* reference, int32_t size, char* buffer) = 0;

 protected:
    ~IZelDataObjectMaker() = default;
};

struct IZelHandleStreamMaker : IUnknown {
    static constexpr ZelID kId = "0D191616-421C-11D0-920F-080007160DC3";
    virtual ZelError Reserved3() = 0;
    // Streams over one handle share its bytes: what a decompressor writes into the first (flags 0, 0, 1, 0),
    // a sound stream reads back from the second (1, 1, 0, 0).
    virtual ZelError StreamOverHandle(int32_t handle, int32_t flag1, int32_t flag2, int32_t flag3,
                                      int32_t flag4, IZelStream** out) = 0;

 protected:
    ~IZelHandleStreamMaker() = default;
};

// --- Finding a reader for a data object ---

struct IZelReader;

struct IZelTepAgentInfo : IUnknown {
    static constexpr ZelID kId = "5D0B8E43-7A33-4C5E-9F16-2B6E1D90A7C1";
    virtual ZelError GetName(int32_t size, char* buffer) = 0;
    virtual ZelError GetFormat(uint16_t* format, IUnknown** object) = 0;  // `object` may come back null
    virtual ZelError Reserved5() = 0;
    virtual ZelError GetReader(IZelDataObject* object, IZelReader** out) = 0;  // with its data source set
    virtual ZelError Reserved7() = 0;
    virtual ZelError GetEntry(IZelDict** entry, int32_t* reserved) = 0;  // "Name", "Format", "FileExts" ...

 protected:
    ~IZelTepAgentInfo() = default;
};

struct IZelEnumTepAgentInfo : IUnknown {
    static constexpr ZelID kId = "5D0B8E44-7A33-4C5E-9F16-2B6E1D90A7C1";
    // kNoReader at the end.
    virtual ZelError Next(int32_t count, IZelTepAgentInfo** out, int32_t* fetched) = 0;
    virtual ZelError Skip(int32_t count) = 0;
    virtual ZelError Reset() = 0;

 protected:
    ~IZelEnumTepAgentInfo() = default;
};

struct IZelReaderFinder : IUnknown {
    static constexpr ZelID kId = "D4E7A8D2-4B54-11CF-8304-080007160DC3";
    virtual ZelError Reserved3() = 0;
    // The installed readers that can feed a receptor and, with a data object, know one of its formats.
    virtual ZelError FindReaders(IZelDataObject* object, int32_t flag, const ZelID& receptorId,
                                 IZelEnumTepAgentInfo** out) = 0;

 protected:
    ~IZelReaderFinder() = default;
};
