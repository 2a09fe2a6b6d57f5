/*
 * Gives the network code three hooks for the time it waits: one shows the busy cursor and returns
 * the way to undo that, one restores the piece's cursor, and one runs due engine tasks and flushes
 * the display.
 */
#include "player/engine/plugins/net_waits.h"

#include "player/engine/buttons/cursors.h"
#include "player/engine/presentation/presentation.h"
#include "player/engine/state/tasks.h"
#include "player/host/network/net_transfer.h"

namespace player {
namespace {

NetWaitHooks::Undo ShowBusyCursor() {
    const CursorRef before = CurrentCursorRef();
    SetCursorById(kWaitCursorNumber);
    if (before == GetPieceCursor()) return RestorePieceCursor;  // which a script may have hidden
    return [before] { ShowCursorRef(before); };
}

void KeepPieceAlive() {
    RunDueTasks(kEngineTasks);
    FlushDisplay();
}

}  // namespace

void StartNetWaits() { netWaitHooks = {ShowBusyCursor, RestorePieceCursor, KeepPieceAlive}; }

}  // namespace player
