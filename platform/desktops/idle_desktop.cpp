// The desktop that is none.
#include <stdexcept>

#include "platform/system/clock.h"
#include "platform/windows/desktop.h"
#include "platform/windows/queue.h"

namespace platform {

namespace {

class IdleDesktop : public Desktop {
 public:
    void Present(const Surface&, const Region&) override {}
    std::optional<InputEvent> NextEvent() override { return {}; }
    void WaitForEvent(uint32_t milliseconds) override {
        // NextEvent brings nothing here, so a wait without end could not return; throwing shows
        // the mistake instead of hanging. A wait with an end just lets its time pass.
        if (milliseconds == kForever) throw std::logic_error("waiting for an event that nobody can bring");
        PassTime(milliseconds);
    }
    bool IsKeyLocked(int) override { return false; }
    void SetTitle(std::string_view) override {}
    std::optional<std::string> ClipboardText() override { return clipboard_; }
    void SetClipboardText(std::string_view utf8) override { clipboard_ = utf8; }
    void Beep() override {}

 private:
    // Has no value until the first SetClipboardText, which is different from holding an empty
    // text.
    std::optional<std::string> clipboard_;
};

}  // namespace

std::unique_ptr<Desktop> MakeIdleDesktop() { return std::make_unique<IdleDesktop>(); }

}  // namespace platform
