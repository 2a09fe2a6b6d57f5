#include "player/shell/piece_input.h"

#include <utility>

#include "platform/windows/windows.h"
#include "player/engine/walk/kernel.h"
#include "player/engine/responses/keys.h"
#include "player/engine/walk/piece_jumps.h"
#include "player/engine/state/run_state.h"
#include "player/shell/message_loop.h"
#include "player/store/pieces/piece_file.h"

namespace player {

using namespace platform;

namespace {

// Keys held with Alt are keys like others for a piece.
void TellKey(Message message) {
    if (message.message == kWmSysKeyDown) message.message = kWmKeyDown;
    if (message.message == kWmSysKeyUp) message.message = kWmKeyUp;
    if (message.message == kWmKeyDown && IsComposingDeadKey()) return;
    if (std::optional<KeyEvent> key = KeyEventToChar(message)) QueueKeyRecord(*key);
}

// A press that began elsewhere, as on a dialog that closed under it, is no click.
void TellMouse(MessageNumber message, LParam place) {
    static bool isPressed = false;
    bool wasPressed = std::exchange(isPressed, message == kWmLButtonDown || message == kWmLButtonDblClk);
    if (message == kWmLButtonUp && wasPressed) OfferClick(PointOf(place));
}

}  // namespace

void TellPiece(WindowId window, MessageNumber message, WParam wParam, LParam lParam) {
    if (!PieceIsOpen()) return;
    bool closes = (message == kWmSysCommand && (wParam & 0xFFF0) == kScClose) ||
                  (message == kWmEndSession && wParam != 0);
    if (closes) SaveResumeState();
    if (message == kWmMove) BroadcastRunState(RunStateEvent::kWindowMoved);
    if (KernelIsPaused()) return;
    if (message == kWmActivate) {
        BroadcastRunState(wParam != 0 ? RunStateEvent::kActivate : RunStateEvent::kDeactivate);
    } else if (message >= kWmKeyDown && message <= kWmSysKeyUp && GetActiveWindow() == window) {
        Message key;
        key.message = message;
        key.wParam = wParam;
        key.lParam = lParam;
        TellKey(key);
    } else if (message >= kWmLButtonDown && message <= kWmLButtonDblClk) {
        TellMouse(message, lParam);
    }
}

void TellPieceOfComposedKey(const Message& character) {
    if (!PieceIsOpen() || KernelIsPaused() || character.window != GetMainWindow()) return;
    constexpr LParam kWasDown = 1 << 30;
    QueueKeyRecord({KeyEvent::Kind::kDown, static_cast<KeyCode>(character.wParam & 0xFFFF),
                    (character.lParam & kWasDown) != 0});
}

}  // namespace player
