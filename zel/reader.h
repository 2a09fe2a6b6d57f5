// Readers bring media in. A reader knows one file format; it is given a data object and told to Read, and
// puts what it decodes into a receptor: an object of the caller's with one of the receptor interfaces
// (images: pixels.h; sounds: sound.h; viewers: below). The receptor's interface id says which. A writer goes
// the other way: it takes a reader as its source and offers its own receptor to it.
#pragma once

#include <cstdint>

#include "zel/data.h"
#include "zel/dictionary.h"
#include "zel/object.h"
#include "zel/stream.h"

struct IZelMMXAsset;

// What all receptors begin with.
struct IZelReceptor : IUnknown {
    static constexpr ZelID kId = kZelNullID;  // nobody asks for it
    virtual ZelError SetRefCon(void* refcon) = 0;
    virtual ZelError SetStatus(void* status) = 0;

 protected:
    ~IZelReceptor() = default;
};

struct IZelReader : IUnknown {
    static constexpr ZelID kId = "573C95EA-8C6B-11CF-8B95-080007160DC3";
    virtual ZelError CountUnderstoodReceptorIDs(int32_t* count) = 0;
    virtual ZelError GetNthUnderstoodReceptorID(int32_t index, ZelID* id) = 0;  // the index counts from 0
    virtual ZelError SetReaderDataSource(IZelDataObject* object) = 0;  // null: lets go of the last one
    // Options and selectors may be null: the reader has none.
    virtual ZelError SetReaderOptions(IZelDict* options) = 0;
    virtual ZelError GetReaderOptions(IZelDict** options) = 0;
    virtual ZelError GetDefaultReaderOptions(IZelDict** options) = 0;
    virtual ZelError GetReaderOptionsFromUser(ZelWindow owner, IZelDict** options) = 0;
    // kOk, kNotThisFormat, or an error when the medium can't be read.
    virtual ZelError CanRead(const ZelStorageMedium& medium, int32_t reserved) = 0;
    virtual ZelError CountUserSelectors(int32_t* count) = 0;  // frames, pages
    virtual ZelError GetNthUserSelector(int32_t index, char* name, IZelDict** selector) = 0;
    virtual ZelError SetCurrentSelector(IZelDict* selector) = 0;
    // `receptor` is the interface that `receptorId` names. It is called only before Read returns, but for
    // sound streams, which it keeps.
    virtual ZelError Read(IZelReceptor* receptor, const ZelID& receptorId) = 0;

 protected:
    ~IZelReader() = default;
};

struct IZelWriter : IUnknown {
    static constexpr ZelID kId = "B8B0D2C4-7356-11CF-895C-080007160DC3";
    virtual ZelError CountProvidedReceptorIDs(int32_t* count) = 0;
    virtual ZelError GetNthProvidedReceptorID(int32_t index, ZelID* id) = 0;
    virtual ZelError SetWriterDataSource(IZelReader* reader) = 0;  // held without a reference
    virtual ZelError SetWriterOptions(IZelDict* options) = 0;
    virtual ZelError GetWriterOptions(IZelDict** options) = 0;
    virtual ZelError GetDefaultWriterOptions(IZelDict** options) = 0;
    virtual ZelError GetWriterOptionsFromUser(ZelWindow owner, IZelDict** options) = 0;
    virtual ZelError GetMaxWriteSize(int32_t* size) = 0;  // 0: no estimate
    virtual ZelError WriteToZelStorageMedium(const ZelStorageMedium& medium) = 0;
    virtual ZelError WriteToZelStream(IZelStream* stream) = 0;

 protected:
    ~IZelWriter() = default;
};

// Marks a class that imports or exports a format. Its registry entry describes the format.
struct IZelAgent : IUnknown {
    static constexpr ZelID kId = "0FA45856-33C1-11CF-B96E-080007160DC3";

 protected:
    ~IZelAgent() = default;
};

struct IZelErrorSystem : IUnknown {
    static constexpr ZelID kId = "4AE48BE9-703F-11CF-A1BA-00AA0060CAA5";
    virtual ZelError GetErrorString(void* error, char* buffer) = 0;  // the buffer has 64 bytes or more

 protected:
    ~IZelErrorSystem() = default;
};

// Takes a whole viewer: an asset that has the media in it.
struct IZelReceptorViewer : IZelReceptor {
    static constexpr ZelID kId = "8C94EF06-D047-11CF-A567-0800076F51A0";
    virtual ZelError SetXAsset(const char* name, IZelMMXAsset* asset) = 0;

 protected:
    ~IZelReceptorViewer() = default;
};
