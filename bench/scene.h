// A piece made from text and run until it waits, in a window of 640 x 480 without the shell.
#pragma once

#include <cstdlib>
#include <string>

#include "platform/desktops/machine.h"
#include "platform/windows/windows.h"
#include "player/display/objects/screen_pass.h"
#include "player/display/pictures/pictures.h"
#include "player/engine/engine.h"
#include "player/engine/state/run_state.h"
#include "player/engine/walk/kernel.h"
#include "player/script/functions/functions.h"
#include "player/store/files/byte_file.h"
#include "player/store/records/record_store.h"
#include "tools/piece/piece_maker.h"
#include "tools/piece/piece_scripts.h"

namespace player {

// A Display icon with a masked bitmap.
inline std::string BitmapIcon(const std::string& title, int x, int y, int width, int height) {
    // The text ends with a line break at the icon's own level, so a caller can append further
    // properties, as for a layer. A quotation mark in the title would end it early.
    return "display \"" + title + "\"\n    bitmap at " + std::to_string(x) + "," + std::to_string(y) +
           " size " + std::to_string(width) + "," + std::to_string(height) +
           "\n        . = none\n        r = C02020\n        g = 20C020\n        .rg.\n        rgrg\n        "
           ".gr.\n";
}

// Uses the one main window and the one piece slot of the process, so a scene has to be destroyed
// before the next is made.
class Scene {
 public:
    explicit Scene(const std::string& text) {
        auto made = piece::MakePiece(text, {piece::CompileScript, {}});
        if (!made) std::abort();

        platform::RegisterClass({"scene", platform::DefWindowProc});
        platform::SetMainWindow(platform::CreateWindow("scene", "", platform::kWsPopup | platform::kWsVisible,
                                                       {0, 0, 640, 480}, platform::kNoWindow, 0, 0));
        // The screen needs the window to exist, and the piece draws as soon as the kernel steps
        // below, so the window comes before everything of the player.
        ScreenAttachWindow(platform::GetMainWindow());
        StartScriptFunctions();
        StartPictures();
        StartEngine();
        RecordStoreOpenParams params;
        params.slot = kPieceSlot;
        // The store takes over the piece's bytes, and `made` is not to be used after this.
        params.bytes = std::make_unique<MemoryFile>(std::move(*made));
        if (OpenRecordStore(std::move(params)) != ErrorCode::kOk || WorldOpen(kPieceSlot) != ErrorCode::kOk ||
            NewRecordSession(nullptr) != ErrorCode::kOk) {
            std::abort();
        }
        while (!ExecKernelStep()) continue;
    }
    // The session and the world close while the engine still runs, and the screen lets go of its
    // window before machine_ is destroyed, which happens after this body.
    ~Scene() {
        CloseRecordSession();
        WorldClose(kPieceSlot);
        StopEngine();
        ScreenDetachWindow();
    }

 private:
    // As a member it is ready before the constructor's body makes its first platform call.
    platform::Machine machine_{{}};
};

}  // namespace player
