// Byte streams: how data passes between the player, its plug-ins and other sources. A stream is opened, used
// and closed, and may then be opened again; Open goes back to the start.
#pragma once

#include <cstdint>

#include "zel/object.h"

enum class ZelStreamMode : int32_t { kRead = 0, kReadWrite = 1, kWrite = 2 };
enum class ZelStreamAccess : int32_t { kSequential = 0, kSeekable = 1, kRandom = 2 };  // 1 and 2 are alike

struct IZelStream : IUnknown {
    static constexpr ZelID kId = "AC734D52-005D-042A-0000-080007160DC3";
    virtual ZelError Open(ZelStreamMode mode, ZelStreamAccess access) = 0;
    virtual ZelError Close() = 0;
    // `done` gets the number of bytes and may be null. Fewer bytes than asked for give kEndOfData.
    virtual ZelError Read(void* buffer, int32_t count, int32_t* done) = 0;
    // As Read, but the position stays.
    virtual ZelError ReadAhead(void* buffer, int32_t count, int32_t* done) = 0;
    virtual ZelError Write(const void* buffer, int32_t count, int32_t* done) = 0;
    virtual ZelError GetPosition(int32_t* position) = 0;
    virtual ZelError SetPosition(int32_t position) = 0;
    virtual ZelError GetEnd(int32_t* length) = 0;
    virtual ZelError Flush() = 0;
    virtual ZelError GetModes(ZelStreamMode* mode, ZelStreamAccess* access) = 0;

 protected:
    ~IZelStream() = default;
};

// Optional, beside IZelStream: tells a player of sound whether data is there already.
struct IZelStreamControl : IUnknown {
    static constexpr ZelID kId = "787AFE90-398A-11D1-87BB-000502D0960E";
    virtual int32_t IsDataReady(int32_t bytes) = 0;  // whether so many can be read without waiting
    virtual int32_t GetReadAhead() = 0;              // bytes to wait for before playing; 0: none
    virtual ZelError ServiceReadAhead() = 0;         // called now and then while playing

 protected:
    ~IZelStreamControl() = default;
};

// --- The player's stream classes. Each is made with CreateInstance and set up through its second interface.
// ---

// Over a block of memory, growing or fixed, or over a record of the piece.
constexpr ZelID kZelHandleStream = "ACAC0D42-0000-1122-0000-00009407D099";

// Blocks are plain memory of the C library: whoever gets one frees it with free().
struct IZelHandleControl : IUnknown {
    static constexpr ZelID kId = "ACAC0D60-0000-1832-0000-00009407D099";
    // Capacity 0: the stream grows as data is written. Kind: what Open may ask for. The stream takes over the
    // block and its first `length` bytes of data; without a block it makes one.
    virtual ZelError AttachMemory(int32_t capacity, ZelStreamMode kind, void* block, int32_t length,
                                  int32_t increment) = 0;
    virtual ZelError DetachMemory(void** block, int32_t* length) = 0;  // the caller owns the block
    virtual ZelError AttachRecord(void* recordRef) = 0;                // the player's own form of a reference
    virtual ZelError GetBlock(void** data) = 0;                        // good until the next write
    virtual ZelError Reserved7() = 0;
    virtual ZelError DeleteRecordOnRelease() = 0;

 protected:
    ~IZelHandleControl() = default;
};

// Where a download puts its data: IZelStream once more under another id, and then some that nobody offers.
struct IZelStreamAlt : IZelStream {
    static constexpr ZelID kId = "6A9CE612-78EC-11D0-9037-00059A20195A";
    virtual ZelError Reserved13() = 0;
    virtual ZelError Reserved14() = 0;
    virtual ZelError Reserved15() = 0;
    virtual ZelError CloseData() = 0;  // the same as Close
    virtual ZelError Reserved17() = 0;
    virtual ZelError Reserved18() = 0;
    virtual ZelError Reserved19() = 0;
    virtual ZelError Reserved20() = 0;

 protected:
    ~IZelStreamAlt() = default;
};

// Over the data records of an icon, one after another; read only.
constexpr ZelID kZelCallbackStream = "73D6F5F6-E562-11CF-A959-0800076F51A0";

struct IZelRecordSource : IUnknown {
    static constexpr ZelID kId = "25DED8A6-E561-11CF-95E4-0800076F51A0";
    virtual ZelError SetRecordList(void* list) = 0;  // the player's own form of a list
    virtual ZelError SetReadAhead(int32_t bytes) = 0;

 protected:
    ~IZelRecordSource() = default;
};

// Over an address: the data arrives while it is read.
constexpr ZelID kZelInternetStream = "A0E2BEE6-2B8D-11D1-9828-000502D0960E";

struct IZelUrlStream : IUnknown {
    static constexpr ZelID kId = "38D27576-2DDB-11D1-AAE9-000502D0960E";
    virtual ZelError GetUrl(char** copy) = 0;  // a block that the caller frees; null without an address
    virtual ZelError SetUrl(const char* url) = 0;
    virtual ZelError SetUrlReadAhead(int32_t bytes) = 0;
    virtual int32_t IsTransferComplete() = 0;
    virtual ZelError StartTransfer() = 0;
    virtual ZelError StopTransfer() = 0;
    virtual ZelError GetStatus(int32_t* received) = 0;  // answers the transfer's own status
    virtual ZelError WaitFor(int32_t bytes) = 0;
    // While the transfer runs, the pointer is good only until the next call.
    virtual ZelError GetDataPointer(void** data) = 0;
    virtual ZelError ReleaseDataPointer() = 0;
    virtual ZelError TakeData(void** block, int32_t* length) = 0;

 protected:
    ~IZelUrlStream() = default;
};
