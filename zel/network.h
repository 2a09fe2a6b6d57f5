// Downloads. A session does one transfer at a time: it puts the data into a stream and reports to a sink. The player
// brings the class, for http, https and file addresses; it works only while it is pumped.
#pragma once

#include <cstdint>

#include "zel/object.h"
#include "zel/stream.h"

constexpr ZelID kZelNetSession = "A7BC0117-0B36-11D0-B8ED-0020AF233A70";

// Reports of a running transfer, made on the player's thread. The transfer number is the session's own.
struct IZelNetSink : IUnknown {
    static constexpr ZelID kId = "A7BC0111-0B36-11D0-B8ED-0020AF233A70";
    virtual ZelError OnStart(ZelError status, int32_t transfer) = 0;
    virtual ZelError OnFinish(ZelError status, int32_t transfer) = 0;
    virtual ZelError OnData(ZelError status, int32_t transfer, int32_t reserved1, int32_t total,
                            int32_t reserved2, int32_t count) = 0;  // total -1: not known
    virtual ZelError SetStatus(ZelError status) = 0;

 protected:
    ~IZelNetSink() = default;
};

struct IZelNetSession : IUnknown {
    static constexpr ZelID kId = "A7BC0105-0B36-11D0-B8ED-0020AF233A70";
    virtual ZelError Start(const char* url, IZelStreamAlt* data, IZelNetSink* sink) = 0;
    virtual ZelError Reserved4() = 0;
    virtual ZelError Reserved5() = 0;
    virtual ZelError Stop(ZelError reason, int32_t reserved) = 0;

 protected:
    ~IZelNetSession() = default;
};

// Optional: a session that needs time while the player waits for it.
struct IZelNetPump : IUnknown {
    static constexpr ZelID kId = "B22D3324-C88C-11D0-A3D0-00A0246E22B3";
    virtual ZelError Reserved3() = 0;
    virtual ZelError Pump() = 0;

 protected:
    ~IZelNetPump() = default;
};

// The player's own sink, which notices when a transfer stalls.
constexpr ZelID kZelNetStatus = "FC1FFC21-532E-11D0-8420-00AA00B4DAA4";

struct IZelNetStatus : IUnknown {
    static constexpr ZelID kId = "FC1FFC23-532E-11D0-8420-00AA00B4DAA4";
    virtual ZelError SetTimeout(int16_t milliseconds) = 0;  // 0 or less: never stalled
    // Each out argument may be null. `stalled` is written only while there is a time-out.
    virtual ZelError GetStatus(ZelError* status, int32_t* received, int32_t* total, uint8_t* stalled,
                               uint8_t* done) = 0;

 protected:
    ~IZelNetStatus() = default;
};
