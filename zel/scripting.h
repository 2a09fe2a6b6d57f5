// Classes that scripts use, and events that plug-ins send to the piece.
//
// A scripting class describes its methods in the text "msgTable" of its registry entry: "modlet" and the
// class's name on the first line, then one method a line, "new" first. The lines are numbered from 0 without
// comments, and a call names its method by that number:
//
//     modlet counter
//     new object me -- make a counter
//     add object me, integer amount -- raise it
//     + version modletRef -- asked of the class, not of an object
//     * beep -- called by its name alone
#pragma once

#include <cstdint>

#include "zel/object.h"
#include "zel/values.h"

struct IZelMMXScript;

struct ZelMMCallInfo {
    IZelMMXScript* object = nullptr;
    int32_t reserved = 0;
    int32_t method = 0;
    ZelMMValue result;  // the integer 0 until the method sets it
    int32_t count = 0;
    ZelMMValue* arguments = nullptr;  // of methods with "object me", the first is the object
};

struct IZelMMXScript : IUnknown {
    static constexpr ZelID kId = "AC401FB6-0001-F9B0-0000-0800072C6326";
    virtual ZelError Call(ZelMMCallInfo* call) = 0;

 protected:
    ~IZelMMXScript() = default;
};

// Offered by classes and assets that send events (IZelPiece, IZelSpriteEvents). Events are declared like
// methods, one a line, without a "modlet" line. An event that finds no response waiting for it is lost, as
// one that is sent while a response's script runs: when it is offered, the walk is not yet back at the interaction.
struct IZelEventSource : IUnknown {
    static constexpr ZelID kId = "161D29AC-438C-11D0-8A0E-080007F78FBF";
    virtual ZelError GetEvents(char* buffer, int32_t size) = 0;      // of a class
    virtual ZelError GetIconEvents(char* buffer, int32_t size) = 0;  // of an icon's asset
    virtual ZelError GetSourceName(char* buffer, int32_t size) = 0;
    virtual ZelError ReceiveReply(int32_t event, const ZelMMValue* reply, int32_t replyRefcon) = 0;

 protected:
    ~IZelEventSource() = default;
};

// Services of other hosts than this player, which offers none of the three. Plug-ins work without them.
struct IZelScriptCallContext : IUnknown {
    static constexpr ZelID kId = kZelNullID;  // comes from NewCallContext only
    virtual ZelError CallHandler(int32_t symbol, int32_t count, const ZelMMValue* arguments,
                                 ZelMMValue* result) = 0;

 protected:
    ~IZelScriptCallContext() = default;
};

struct IZelScriptHostServices : IUnknown {
    static constexpr ZelID kId = "AC401B78-0000-FA7D-0000-0800072C6326";
    virtual ZelError Reserved3() = 0;
    virtual ZelError Reserved4() = 0;
    virtual ZelError Reserved5() = 0;
    virtual ZelError NewCallContext(IZelScriptCallContext** out) = 0;
    virtual ZelError Reserved7() = 0;
    virtual ZelError Reserved8() = 0;
    virtual ZelError ConvertPath(const char* name, char* buffer, int32_t size) = 0;

 protected:
    ~IZelScriptHostServices() = default;
};

constexpr ZelID kZelSecondScriptHostService = "AC96CFC0-0045-6597-0000-0040105023FB";
