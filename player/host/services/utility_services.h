// The services for windows, dialogs and drawing, and the older interface that has them and the values in one. Each
// group of operations is written once and stands in two interfaces.
#pragma once

#include "platform/windows/windows.h"
#include "player/host/services/value_services.h"
#include "zel/services.h"

namespace player {

ZelError HostNewGraphicsContext(IZelHostCallback& host, const ZelGCDescriptor& descriptor, IZelMMGC** out);
ZelError HostNearestPaletteIndex(const uint8_t* rgb, uint8_t& index);
ZelError HostGetPaletteColor(int16_t index, uint8_t* rgb);

template <typename Base>
class WindowOperations : public Base {
 public:
    using Base::Base;
    ZelError Window1() final { return ZelError::kNotSupported; }
    ZelError Window2() final { return ZelError::kNotSupported; }
    ZelError Window3() final { return ZelError::kNotSupported; }
    ZelError Window4() final { return ZelError::kNotSupported; }
    ZelError Window5() final { return ZelError::kOk; }
    ZelError Window6() final { return ZelError::kNotSupported; }
    ZelError Window7() final { return ZelError::kNotSupported; }
    ZelError Window8() final { return ZelError::kNotSupported; }
    ZelError Window9() final { return ZelError::kNotSupported; }
    ZelError Window10() final { return ZelError::kNotSupported; }
    ZelError Window11() final { return ZelError::kNotSupported; }

 protected:
    ~WindowOperations() = default;
};

template <typename Base>
class DialogOperations : public Base {
 public:
    using Base::Base;
    int32_t HostDialogBox(void*, const char*, ZelDialogProcedure) final { return kNoSuchDialog; }
    int32_t HostDialogBoxParam(void*, const char*, ZelDialogProcedure, intptr_t) final {
        return kNoSuchDialog;
    }
    ZelError GetHostHandles(void** module, ZelWindow* mainWindow) final {
        if (module != nullptr) *module = nullptr;
        if (mainWindow != nullptr) *mainWindow = platform::GetMainWindow();
        return ZelError::kOk;
    }
    ZelError BeginModal(int32_t) final { return ZelError::kOk; }
    ZelError EndModal(int32_t) final { return ZelError::kOk; }

 protected:
    ~DialogOperations() = default;

 private:
    static constexpr int32_t kNoSuchDialog = -1;
};

template <typename Base>
class DrawingOperations : public Base {
 public:
    using Base::Base;
    ZelError Reserved3() final { return ZelError::kNotSupported; }
    ZelError Reserved4() final { return ZelError::kNotSupported; }
    ZelError Reserved5() final { return ZelError::kNotSupported; }
    ZelError Reserved6() final { return ZelError::kNotSupported; }
    ZelError Reserved7() final { return ZelError::kNotSupported; }
    ZelError NewGraphicsContext(const ZelGCDescriptor& descriptor, IZelMMGC** out) final {
        return HostNewGraphicsContext(this->host(), descriptor, out);
    }
    ZelError NearestPaletteIndex(const uint8_t* rgb, uint8_t* index) final {
        return HostNearestPaletteIndex(rgb, *index);
    }
    ZelError GetPaletteColor(int16_t index, uint8_t* rgb) final { return HostGetPaletteColor(index, rgb); }

 protected:
    ~DrawingOperations() = default;
};

class HostWindow final : public WindowOperations<ZelInterface<HostWindow, IZelHostWindow, ZelNoData>> {
 public:
    using WindowOperations::WindowOperations;
};

class HostDialogs final : public DialogOperations<ZelInterface<HostDialogs, IZelHostDialogs, ZelNoData>> {
 public:
    using DialogOperations::DialogOperations;
};

class HostDrawing final : public DrawingOperations<ZelInterface<HostDrawing, IZelHostDrawing, ZelNoData>> {
 public:
    using DrawingOperations::DrawingOperations;
};

class HostUtilities final
    : public DrawingOperations<DialogOperations<WindowOperations<
          ValueOperations<ZelInterface<HostUtilities, IZelHostUtilities, PlayerServices>>>>> {
 public:
    using DrawingOperations::DrawingOperations;
};

}  // namespace player
