/*
 * Implements the services that a plug-in asks the host for, as many small interfaces of one class.
 * The interfaces of an object share its PlayerServices, so a handle made through the memory
 * interface can be detached through another. Most methods check or shorten their input and pass it
 * to a part of the player; what lies in the rooms above is reached through ServiceHooks, which has
 * to be filled in before those calls have an effect.
 */
#include "player/host/services/player_services.h"

#include <algorithm>
#include <cstdlib>
#include <string>

#include "platform/system/modules.h"
#include "player/core/mem_block.h"
#include "player/core/resources.h"
#include "player/core/version.h"
#include "player/host/registry/player_classes.h"
#include "player/host/runtime/memory_handles.h"
#include "player/host/services/mask_service.h"
#include "player/host/services/notifications.h"
#include "player/host/services/utility_services.h"
#include "player/host/services/value_services.h"
#include "player/ui/progress.h"
#include "player/ui/show_message.h"
#include "zel/graphics.h"
#include "zel/implement.h"
#include "zel/services.h"
#include "zel/text.h"
#include "zel/values.h"

namespace player {
namespace {

// Works on the handle table in the shared data. An unknown handle is no error that a caller must
// catch: the lookups answer with 0 or null.
class HostMemory final : public ZelInterface<HostMemory, IZelHostMemory, PlayerServices> {
 public:
    using ZelInterface::ZelInterface;
    int32_t NewHandle(int32_t size) override { return data().handles.New(size); }
    int32_t NewHandleClear(int32_t size) override { return data().handles.New(size); }
    int32_t FreeHandle(int32_t handle) override {
        // Detach takes the block out of the table first, so the handle is already unknown when the
        // memory is released. Success gives the handle back, 0 means there was nothing to free.
        void* const block = data().handles.Detach(handle);
        std::free(block);
        return block == nullptr ? 0 : handle;
    }
    int32_t GetHandleSize(int32_t handle) override {
        const ZelHandleEntry* const entry = data().handles.Find(handle);
        return entry == nullptr ? 0 : entry->size;
    }
    int32_t SetHandleSize(int32_t handle, int32_t size) override {
        return data().handles.Resize(handle, size) ? 1 : 0;
    }
    // Looks up the address and records no lock, so there is nothing to balance with an unlock.
    void* LockHandle(int32_t handle) override {
        const ZelHandleEntry* const entry = data().handles.Find(handle);
        return entry == nullptr ? nullptr : entry->block;
    }
    ZelHandleEntry* GetHandleEntry(int32_t handle) override { return data().handles.Find(handle); }
    int32_t HostFreeSpace() override { return MemFreeSpace(); }
};

class HostHandles final : public ZelInterface<HostHandles, IZelHostHandles, PlayerServices> {
 public:
    using ZelInterface::ZelInterface;
    // The block leaves the table and belongs to the caller, who must release it with std::free, as
    // FreeHandle does.
    void* DetachHandle(int32_t handle) override { return data().handles.Detach(handle); }
};

// Drives the player's one progress dialog for plug-ins, on a fixed scale of 0 to 1000 whatever
// totals they use.
class HostProgress final : public ZelInterface<HostProgress, IZelHostProgress, PlayerServices> {
 public:
    using ZelInterface::ZelInterface;
    ZelError ProgressOpen(int16_t cancelButton) override {
        // Opening fails when the dialog is not to be had, and the plug-in hears kInUse.
        const bool isOpen = ShowProgressDialog("", 0, kRange, cancelButton != 0, ProgressForm::kPlugins);
        return isOpen ? ZelError::kOk : ZelError::kInUse;
    }
    ZelError ProgressSetTitle(const char* text) override {
        SetProgressTitle(Shortened(text));
        return ZelError::kOk;
    }
    ZelError ProgressSetText(const char* text) override {
        SetProgressText(Shortened(text));
        return ZelError::kOk;
    }
    ZelError ProgressSetPos(int32_t done, int32_t total) override {
        // 25 of 200 gives 125. The product is taken in 64 bits because 3,000,000 done would
        // already pass the 32-bit range; a total of 0 counts as nothing done, and the clamp
        // catches values below 0 or beyond the total.
        const int64_t part = total == 0 ? 0 : int64_t{done} * kRange / total;
        SetProgressPos(static_cast<int>(std::clamp<int64_t>(part, 0, kRange)));
        return ZelError::kOk;
    }
    // Also handles waiting messages, so a plug-in has to call it regularly during long work for a
    // cancel to be noticed.
    int32_t ProgressCheckCancel() override { return PumpProgressMessages() ? 1 : 0; }
    ZelError ProgressClose() override {
        CloseProgressDialog();
        return ZelError::kOk;
    }

 private:
    static constexpr int kRange = 1000;
    // Null becomes empty text, and longer text is cut after 64 characters. The view points into
    // the plug-in's own text and copies nothing.
    static std::string_view Shortened(const char* text) {
        constexpr size_t kLongest = 64;
        return text == nullptr ? std::string_view() : std::string_view(text).substr(0, kLongest);
    }
};

class HostNotify final : public ZelInterface<HostNotify, IZelHostNotify, PlayerServices> {
 public:
    using ZelInterface::ZelInterface;
    ZelError RegisterClient(IZelNotifyClient* client, const ZelID* type, const int32_t* interval,
                            intptr_t refcon) override {
        // A new timer client may be due sooner than the loop had planned to wake, so the loop is
        // told to work out its sleep again.
        if (type != nullptr && *type == kZelNotifyTimer) ServiceHooks().wake();
        return ZelRegisterNotifyClient(client, type, interval, refcon);
    }
    ZelError UnregisterClient(IZelNotifyClient* client, const ZelID* type, const int32_t* interval) override {
        return ZelUnregisterNotifyClient(client, type, interval);
    }
    // Unlike a broadcast, this accepts types outside the five known ones, so plug-ins can notify
    // each other with their own.
    ZelError SendNotification(const ZelID* type, const int32_t* parameter) override {
        if (type == nullptr) return ZelError::kBadArgument;
        ZelSendNotification(*type, parameter);
        return ZelError::kOk;
    }
};

class HostAlert final : public ZelInterface<HostAlert, IZelHostAlert, PlayerServices> {
 public:
    using ZelInterface::ZelInterface;
    ZelError ShowAlert(const char* text) override {
        constexpr int kAnyText = 200;
        if (text == nullptr) return ZelError::kBadArgument;
        ShowMessage(kAnyText, text);
        return ZelError::kOk;
    }
};

// Needs no shared data, since the piece object and the sound are reached through the host and the
// hooks.
class HostPlayer final : public ZelInterface<HostPlayer, IZelHostPlayer, ZelNoData> {
 public:
    using ZelInterface::ZelInterface;
    ZelError GetPieceObject(IZelPiece** out) override {
        *out = nullptr;
        // `out` has been cleared by now, so a caller without a running piece gets null together
        // with kNotFound.
        if (!PieceIsRunning()) return ZelError::kNotFound;
        return host().CreateInstance(kZelPieceObject, IZelPiece::kId, reinterpret_cast<void**>(out));
    }
    int32_t HostStopSound() override {
        ServiceHooks().stopSound();
        return 0;  // stopping cannot fail
    }
};

class HostInfo final : public ZelInterface<HostInfo, IZelHostInfo, ZelNoData> {
 public:
    using ZelInterface::ZelInterface;
    ZelError GetInfoText(int32_t kind, char* buffer, int32_t size) override {
        // Kinds run from 0 to 6; 0, 2 and 3 have no name here but are accepted and give empty
        // text, while numbers outside the range give kUnknownKind.
        enum Kind { kKindOfPlayer = 1, kPath = 4, kName = 5, kVersion = 6 };
        constexpr int kKindText = 7895, kNameText = 0;
        if (buffer == nullptr || size < 1) return ZelError::kBadArgument;
        if (kind < 0 || kind > kVersion) return ZelError::kUnknownKind;
        if (kind == kPath) return ZelCopyText(platform::ProgramPath(), buffer, size, ZelError::kWrongState);
        const std::string text = kind == kKindOfPlayer ? LoadResString(kKindText)
                                 : kind == kName       ? LoadResString(kNameText)
                                 : kind == kVersion    ? GetVersionText()
                                                       : std::string();
        return ZelCopyText(text, buffer, size, ZelError::kOk);
    }
};

class HostHelp final : public ZelInterface<HostHelp, IZelHostHelp, ZelNoData> {
 public:
    using ZelInterface::ZelInterface;
    // Help is not offered to plug-ins: the answer is kWrongState whatever is asked for.
    ZelError ShowHelp(const char*) override { return ZelError::kWrongState; }
};

}  // namespace

// One set for the whole program, made at the first call and changed through the reference.
// stopSound, wake and postEvent start with harmless defaults and can be called at once;
// createVariable and the two for icon values start as null and must be tested or set first.
PlayerServiceHooks& ServiceHooks() {
    static PlayerServiceHooks hooks;
    return hooks;
}

ZelClass PlayerServicesClass() {
    // HostLists appears three times, once for each list interface it serves. A service becomes
    // reachable for plug-ins by being named here.
    return ZelMakeClass<PlayerServices, HostMemory, HostHandles, HostProgress, HostUtilities,
                        HostLists<IZelHostList>, HostPlayer, HostMask, HostInfo, HostDrawing, HostValue,
                        HostWindow, HostDialogs, HostNotify, HostLists<IZelHostLinearList>,
                        HostLists<IZelHostPropList>, HostValueConvert, HostHelp, HostAlert>(
        kZelPlayerCallback, 1);
}

}  // namespace player
