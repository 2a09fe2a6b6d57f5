// A plug-in that has made the partner's window, number 100, by the time the player starts its piece. It prints what it
// is told and whether it lies right below the player, and answers the start with the number in Q6_TEST_ANSWER.
#include <cstdio>
#include <cstdlib>

#include "modlets/framework/modlet.h"
#include "outside/partner.h"
#include "platform/windows/windows.h"

namespace {

using namespace platform;

constexpr ZelID kEarlyPartner = "6A1F0C52-7B3D-4E19-9C44-0D5E8A27B611";

LResult Procedure(WindowId window, MessageNumber message, WParam wParam, LParam lParam) {
    if (message != kQ6PlayerState) return DefWindowProc(window, message, wParam, lParam);
    bool isBelow = GetSibling(static_cast<WindowId>(wParam), Sibling::kNext) == window;
    std::printf("partner: %s\n", lParam != 0 ? "start" : isBelow ? "end, below" : "end");
    return std::atoi(std::getenv("Q6_TEST_ANSWER"));
}

void Describe(RegistryWriter&) {
    WindowId window = kNoWindow;
    RegisterClass({.name = "Filler", .procedure = DefWindowProc});
    while (window < 99) DestroyWindow(window = CreateWindow("Filler", "", kWsPopup, {}, kNoWindow, 0, 0));
    window = CreateWindow(Q6_PARTNER_CLASS, "", kWsPopup, {}, kNoWindow, 0, 0);
    SetWindowProc(window, Procedure);
    SetWindowPos(window, kInsertAtTop, {0, 0, 20, 20}, kSwpShowWindow | kSwpNoActivate);
}

struct NoData {};

}  // namespace

MODLET_FILE(ZelMakeClass<NoData, ModletRegister<Describe>>(kEarlyPartner, 1))
