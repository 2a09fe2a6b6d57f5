/*
 * Sorts the messages of the main window between the screen and the running piece.
 * HandlePresentationMessage serves the screen first, even with no piece open, then tells an open
 * piece of moves, sizes, keys, mouse and activation. It answers only erasing and painting itself.
 * Keys have a second way in: TellKey drops the key-down of a composition, and the finished
 * character arrives through TellPieceOfComposedKey.
 */
#include "player/shell/piece_input.h"

#include <utility>

#include "platform/windows/windows.h"
#include "player/display/objects/screen_pass.h"
#include "player/engine/responses/clicks.h"
#include "player/engine/responses/keys.h"
#include "player/engine/state/run_state.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/kernel.h"
#include "player/engine/walk/piece_jumps.h"
#include "player/script/language/variable_table.h"
#include "player/shell/message_loop.h"
#include "player/store/pieces/piece_file.h"

namespace player {

using namespace platform;

namespace {

// Keys held with Alt are keys like others for a piece.
void TellKey(Message message) {
    if (message.message == kWmSysKeyDown) message.message = kWmKeyDown;
    if (message.message == kWmSysKeyUp) message.message = kWmKeyUp;
    // Only the key-down is held back, since the composed character is queued separately and would
    // otherwise come on top of it. Releases still pass.
    if (message.message == kWmKeyDown && IsComposingDeadKey()) return;
    if (std::optional<KeyEvent> key = KeyEventToChar(message)) QueueKeyRecord(*key);
}

void TellInput(WindowId window, MessageNumber message, WParam wParam, LParam lParam) {
    // wParam 0 means that the window loses activation. The release of a held button may then go to
    // another window, so presses end here.
    if (message == kWmCancelMode || (message == kWmActivate && wParam == 0)) CancelPresses();
    if (message == kWmActivate) {
        BroadcastRunState(wParam != 0 ? RunStateEvent::kActivate : RunStateEvent::kDeactivate);
    } else if (message >= kWmKeyDown && message <= kWmSysKeyUp && GetActiveWindow() == window) {
        // The range from kWmKeyDown (0x100) to kWmSysKeyUp (0x105) includes character messages
        // such as 0x102. KeyEventToChar gets those too and may give nothing.
        Message key;
        key.message = message;
        key.wParam = wParam;
        key.lParam = lParam;
        TellKey(key);
    } else if (message >= kWmMouseMove && message <= kWmMButtonDblClk) {
        MouseDispatch(message, ScreenToDisplayPoint(PointOf(lParam)));
    }
}

void TellPlace(MessageNumber message) {
    if (message == kWmMove) {
        BroadcastRunState(RunStateEvent::kWindowMoved);
        NoteVariableChanged(VariableId("WindowLeft"));
        NoteVariableChanged(VariableId("WindowTop"));
    } else if (message == kWmSize) {
        NoteVariableChanged(VariableId("WindowWidth"));
        NoteVariableChanged(VariableId("WindowHeight"));
    }
}

// The buffers still hold what was covered: only the window's own pass has work.
void Repaint(WindowId window) {
    // The temporary PaintCanvas lives until the end of this statement, so painting has ended
    // before the update below.
    ScreenInvalidateRect(ScreenOffsetRect(PaintCanvas(window).area), kWindowPass);
    ScreenUpdateNow();
}

}  // namespace

std::optional<LResult> HandlePresentationMessage(WindowId window, MessageNumber message, WParam wParam,
                                                 LParam lParam) {
    if (window == ScreenWindow()) {
        // The answer 1 tells Windows that the background is dealt with, so it does not fill it
        // before the repaint.
        if (message == kWmEraseBkgnd) return 1;
        if (message == kWmSize) ScreenUpdateClientRect();
        if (message == kWmPaint) {
            Repaint(window);
            return 0;
        }
    }
    if (!PieceIsOpen()) return std::nullopt;
    // kWmEndSession with wParam 0 means that the session goes on after all, so nothing is saved
    // then.
    if (IsCloseCommand(message, wParam) || (message == kWmEndSession && wParam != 0)) {
        CancelPresses();
        SaveResumeState();
    }
    TellPlace(message);
    // A pause holds back input only: place changes and the saving above still happen.
    if (!RunIsPaused()) TellInput(window, message, wParam, lParam);
    return std::nullopt;
}

// The character is already known, so it skips KeyEventToChar. Only a key-down is queued.
void TellPieceOfComposedKey(const Message& character) {
    if (!PieceIsOpen() || RunIsPaused() || character.window != GetMainWindow()) return;
    QueueKeyRecord({KeyEvent::Kind::kDown, CharacterOf(character.wParam), WasKeyDown(character.lParam)});
}

}  // namespace player
