// What the player does for plug-ins. All these interfaces come from the host callback, by QueryInterface;
// values and lists are in values.h, memory in allocator.h, masks in graphics.h.
//
// Some places were kept for operations that this player does not offer; they answer kNotSupported.
#pragma once

#include <cstdint>

#include "zel/graphics.h"
#include "zel/object.h"
#include "zel/values.h"

// The player's own class behind the host callback.
constexpr ZelID kZelPlayerCallback = "AC5A4F4D-000C-9760-0000-080014921689";

// --- The player and its piece ---

struct IZelHostInfo : IUnknown {
    static constexpr ZelID kId = "ACC7E2B8-000A-B4D0-0000-080007160DC3";
    // 1 the kind of player, 4 its path, 5 its name, 6 its version; 0, 2 and 3 are empty.
    virtual ZelError GetInfoText(int32_t kind, char* buffer, int32_t size) = 0;

 protected:
    ~IZelHostInfo() = default;
};

struct IZelPiece;

struct IZelHostPlayer : IUnknown {
    static constexpr ZelID kId = "73D73CFA-54E9-11CF-967F-080007EF5449";
    virtual ZelError GetPieceObject(IZelPiece** out) = 0;  // kNotFound while no piece runs
    virtual int32_t HostStopSound() = 0;

 protected:
    ~IZelHostPlayer() = default;
};

constexpr ZelID kZelPieceObject = "940878F0-1B1A-11D0-85C2-00C04FD44677";

// The piece that runs. Pictures, metafiles and palettes come as memory handles that the caller frees. A palette is in the
// stored form that platform/drawing/palette.h tells.
struct IZelPiece : IUnknown {
    static constexpr ZelID kId = "ECFE0820-1329-11D0-85BC-00C04FD44677";
    virtual ZelError GetIconPictureDib(int32_t* handle, int16_t flag, int32_t icon) = 0;
    virtual ZelError GetIconPictureMetafile(int32_t* handle, int32_t icon) = 0;
    // When the text does not compile, the last two get the places of the first wrong character and behind the last.
    virtual ZelError EvaluateText(const char* text, ZelMMValue* result, int16_t options, int16_t reserved,
                                  int32_t* errorStart, int32_t* errorEnd) = 0;
    virtual ZelError FindIconByTitle(const char* title, int32_t* icon) = 0;
    virtual ZelError GetVariable(const char* name, int32_t icon, ZelMMValue* out) = 0;
    virtual ZelError SetVariable(const char* name, int32_t icon, int32_t create, const ZelMMValue* value) = 0;
    virtual ZelError GetPalette(int32_t* handle) = 0;
    // A palette in the form that GetPalette gives. On success the handle is the player's.
    virtual ZelError ChangePalette(int16_t handle, int16_t adopt, int16_t flags, int16_t reserved) = 0;
    virtual ZelError ResetPalette() = 0;
    // Gives the path of a file, looked for as the piece looks for its own.
    virtual ZelError FindFile(const char* name, char* buffer, int32_t size) = 0;
    virtual ZelError GetPresentationGC(IZelMMGC** out) = 0;
    virtual ZelError SendEvent(int32_t name, IUnknown* sender, int32_t count,
                               const ZelMMValue* arguments) = 0;
    virtual ZelError SendEventWithReply(int32_t name, IUnknown* sender, int32_t count,
                                        const ZelMMValue* arguments, int32_t replyRefcon) = 0;

 protected:
    ~IZelPiece() = default;
};

// --- Telling the user ---

struct IZelHostAlert : IUnknown {
    static constexpr ZelID kId = "F7A9F061-6A86-11D1-81F7-00AA00B901D6";
    virtual ZelError ShowAlert(const char* text) = 0;

 protected:
    ~IZelHostAlert() = default;
};

struct IZelHostProgress : IUnknown {
    static constexpr ZelID kId = "ABB2E822-0000-74CD-0000-080007160DC3";
    virtual ZelError ProgressOpen(int16_t cancelButton) = 0;  // kInUse while one is open
    virtual ZelError ProgressSetTitle(const char* text) = 0;
    virtual ZelError ProgressSetText(const char* text) = 0;
    virtual ZelError ProgressSetPos(int32_t done, int32_t total) = 0;
    virtual int32_t ProgressCheckCancel() = 0;  // 1 once after Cancel was pressed
    virtual ZelError ProgressClose() = 0;

 protected:
    ~IZelHostProgress() = default;
};

struct IZelHostHelp : IUnknown {
    static constexpr ZelID kId = "F7A9F060-6A86-11D1-81F7-00AA00B901D6";
    virtual ZelError ShowHelp(const char* topic) = 0;  // does nothing: there is no help

 protected:
    ~IZelHostHelp() = default;
};

using ZelDialogProcedure = intptr_t (*)(ZelWindow dialog, uint32_t message, uintptr_t wParam,
                                        intptr_t lParam);

// Plug-in files have no dialog resources, so HostDialogBox finds none and answers -1. A plug-in runs a
// platform::DialogTemplate of its own, with the main window as its owner.
struct IZelHostDialogs : IUnknown {
    static constexpr ZelID kId = "D9088161-32BF-11D0-8151-00AA005F3C08";
    virtual int32_t HostDialogBox(void* module, const char* name, ZelDialogProcedure procedure) = 0;
    virtual ZelError GetHostHandles(void** instance, ZelWindow* mainWindow) = 0;
    virtual int32_t HostDialogBoxParam(void* module, const char* name, ZelDialogProcedure procedure,
                                       intptr_t parameter) = 0;
    virtual ZelError BeginModal(int32_t reserved) = 0;  // around a dialog of the plug-in's own
    virtual ZelError EndModal(int32_t reserved) = 0;

 protected:
    ~IZelHostDialogs() = default;
};

// --- Drawing ---

struct IZelHostDrawing : IUnknown {
    static constexpr ZelID kId = "3F698780-32BE-11D0-8151-00AA005F3C08";
    virtual ZelError Reserved3() = 0;
    virtual ZelError Reserved4() = 0;
    virtual ZelError Reserved5() = 0;
    virtual ZelError Reserved6() = 0;
    virtual ZelError Reserved7() = 0;
    virtual ZelError NewGraphicsContext(const ZelGCDescriptor& descriptor, IZelMMGC** out) = 0;
    virtual ZelError NearestPaletteIndex(const uint8_t* rgb, uint8_t* index) = 0;
    virtual ZelError GetPaletteColor(int16_t index, uint8_t* rgb) = 0;

 protected:
    ~IZelHostDrawing() = default;
};

// Eleven places, none of them offered (the fifth answers 0).
template <typename Before>
struct ZelWindowOperations : Before {
    virtual ZelError Window1() = 0;
    virtual ZelError Window2() = 0;
    virtual ZelError Window3() = 0;
    virtual ZelError Window4() = 0;
    virtual ZelError Window5() = 0;
    virtual ZelError Window6() = 0;
    virtual ZelError Window7() = 0;
    virtual ZelError Window8() = 0;
    virtual ZelError Window9() = 0;
    virtual ZelError Window10() = 0;
    virtual ZelError Window11() = 0;

 protected:
    ~ZelWindowOperations() = default;
};

struct IZelHostWindow : ZelWindowOperations<IUnknown> {
    static constexpr ZelID kId = "D9088160-32BF-11D0-8151-00AA005F3C08";

 protected:
    ~IZelHostWindow() = default;
};

// --- The older interface that has values, drawing, windows and dialogs in one ---

struct ZelUtilityStart : IUnknown {
    virtual ZelError Reserved3() = 0;
    virtual ZelError Reserved4() = 0;
    virtual ZelError Reserved5() = 0;
    virtual ZelError Reserved6() = 0;
    virtual ZelError Reserved7() = 0;

 protected:
    ~ZelUtilityStart() = default;
};

struct ZelUtilityValues : ZelValueOperations<ZelUtilityStart> {
    virtual ZelError NewGraphicsContext(const ZelGCDescriptor& descriptor, IZelMMGC** out) = 0;

 protected:
    ~ZelUtilityValues() = default;
};

struct IZelHostUtilities : ZelWindowOperations<ZelUtilityValues> {
    static constexpr ZelID kId = "AC96CF89-0045-5879-0000-0040105023FB";
    virtual int32_t HostDialogBox(void* module, const char* name, ZelDialogProcedure procedure) = 0;
    virtual ZelError GetHostHandles(void** instance, ZelWindow* mainWindow) = 0;
    virtual ZelError NearestPaletteIndex(const uint8_t* rgb, uint8_t* index) = 0;
    virtual ZelError GetPaletteColor(int16_t index, uint8_t* rgb) = 0;
    virtual int32_t HostDialogBoxParam(void* module, const char* name, ZelDialogProcedure procedure,
                                       intptr_t parameter) = 0;
    virtual ZelError BeginModal(int32_t reserved) = 0;
    virtual ZelError EndModal(int32_t reserved) = 0;

 protected:
    ~IZelHostUtilities() = default;
};

// --- Notifications ---

constexpr ZelID kZelNotifyPalette = "AF37A967-0021-7E22-0000-080007F78FBF";        // the palette has changed
constexpr ZelID kZelNotifyAnimationStep = "AF37A967-0021-7E24-0000-080007F78FBF";  // of the piece's animation
constexpr ZelID kZelNotifyTimer = "AF37A967-0021-7E26-0000-080007F78FBF";          // time has passed
constexpr ZelID kZelNotifyWindowShown = "CB20C321-FE26-11D2-8CF9-00A0CC3AA919";
constexpr ZelID kZelNotifyWindowHidden = "09766761-FE27-11D2-8CF9-00A0CC3AA919";

struct IZelNotifyClient : IUnknown {
    static constexpr ZelID kId = kZelNullID;  // nobody asks for it
    // The timer's parameter is the time since the last call, in units of 16 ms; others have none.
    virtual ZelError Notify(const ZelID* type, const int32_t* parameter, intptr_t refcon) = 0;

 protected:
    ~IZelNotifyClient() = default;
};

struct IZelHostNotify : IUnknown {
    static constexpr ZelID kId = "CA015FDA-3D86-11D0-8125-00059A80E82F";
    // Type and interval are the client's own constants and must stay where they are until it unregisters with
    // the same pointers. The interval is in units of 16 ms; null: as often as possible.
    virtual ZelError RegisterClient(IZelNotifyClient* client, const ZelID* type, const int32_t* interval,
                                    intptr_t refcon) = 0;
    virtual ZelError UnregisterClient(IZelNotifyClient* client, const ZelID* type,
                                      const int32_t* interval) = 0;
    virtual ZelError SendNotification(const ZelID* type, const int32_t* parameter) = 0;

 protected:
    ~IZelHostNotify() = default;
};
