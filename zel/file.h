// A file or folder named by its path (drive letter and backslashes, at most 4096 characters). Changing the
// name in the object touches nothing on the disk; the other operations do. QueryInterface for IZelStream
// gives a stream over the file's bytes, each time a new one.
//
// Tests answer kOk for yes and kNotFound for no.
#pragma once

#include <cstdint>

#include "zel/object.h"
#include "zel/stream.h"

// For each entry of a folder. `date` is the packed day of the last change, the file type always 0 here. Any
// answer but kOk ends the listing.
using ZelEachFileCallback = ZelError (*)(const char* path, const char* name, int32_t isFolder, int32_t date,
                                         int32_t reserved, int32_t fileType, void* refcon);

constexpr int32_t kZelPathSize = 4097;  // of a buffer that takes any path

struct IZelFile : IUnknown {
    static constexpr ZelID kId = "ADC76BC1-0043-CEB0-0000-0800076E489A";
    virtual ZelError SetSpec(IZelFile* folder, const char* name) = 0;  // no folder: the current one
    virtual ZelError SetNewTempSpec(IZelFile* folder) = 0;             // a name that is not taken yet
    virtual ZelError GetSysSpec(char* buffer, int32_t size) = 0;
    virtual ZelError SetSysSpec(const char* path, int32_t reserved) = 0;
    // These two are the same as the last two.
    virtual ZelError GetPathnameSpec(char* buffer, int32_t size) = 0;
    virtual ZelError SetPathnameSpec(const char* path, int32_t reserved) = 0;
    virtual ZelError CreateFile() = 0;  // kFileExists when there is one
    virtual ZelError CreateDirectory() = 0;
    virtual ZelError Delete() = 0;  // a folder with everything in it
    virtual ZelError SwapFile(IZelFile* other) = 0;
    virtual ZelError GetFilename(char* buffer, int32_t size) = 0;
    virtual ZelError SetFilename(const char* name) = 0;
    virtual ZelError GetSize(int32_t* size) = 0;
    virtual ZelError SetSize(int32_t size) = 0;
    virtual ZelError GetAccess(int32_t* access) = 0;  // 3 read and write, 1 read only
    virtual ZelError GetDates(int32_t* created, int32_t* modified) = 0;
    virtual ZelError GetDirectory(IZelFile** folder) = 0;
    virtual ZelError IsDirectory() = 0;
    virtual ZelError IsExisting() = 0;
    virtual ZelError IsSameFile(IZelFile* other) = 0;
    virtual ZelError EachFile(int32_t reserved, ZelEachFileCallback callback, void* refcon) = 0;
    virtual ZelError GetStream(int32_t bufferSize, IZelStream** stream) = 0;
    virtual ZelError Rename(const char* name) = 0;
    virtual ZelError Clone(IZelFile** file) = 0;

 protected:
    ~IZelFile() = default;
};

constexpr ZelID kZelFile = "ADC76C91-0043-FFA7-0000-0800076E489A";  // of the file plug-in

// The same interface of the class that readers and viewers use, which the player provides.
constexpr ZelID kZelFileObject = "AC721BD9-0015-3F3E-0000-080007160DC3";

struct IZelFileObject : IZelFile {
    static constexpr ZelID kId = "AC6B6FA2-000E-3DD0-0000-080007160DC3";

 protected:
    ~IZelFileObject() = default;
};
