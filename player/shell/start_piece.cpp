#include "player/shell/start_piece.h"

#include "player/core/player_state.h"
#include "player/core/resources.h"
#include "player/store/files/file_layer.h"
#include "player/store/pieces/piece_file.h"
#include "player/store/records/record_format.h"

namespace player {

namespace {

constexpr int kPieceExtension = 1473;

bool OpenBoundPiece() {
    FileSpec program = GetModulePath();
    OpenedFile file = OpenFileSpec(program, FileMode::kReadShared);
    if (!file || GetExeHeaderOffset(**file) == 0) return false;
    if (TryOpenPiece(program)) return true;
    RequestPlayerClose();
    return false;
}

// A name with an extension of its own, a document's perhaps, stands for the piece beside it when there is no such
// file.
bool OpenNamedPiece(const std::string& path) {
    FileSpec piece(path);
    if (!FileSpecIsValid(piece)) return false;
    if (piece.GetFolder().empty()) {
        piece.SetFolder(GetDriveCurrentFolder().GetFolder());
    } else {
        static_cast<void>(ChangeToSpecFolder(piece));  // opening the piece says what is wrong with the folder
    }
    if (!piece.GetExtension().empty() && !GetFileSizeBySpec(piece)) {
        FileSpec beside = piece;
        if (beside.SetExtension(LoadResString(kPieceExtension)) == ErrorCode::kOk) piece = beside;
    }
    return TryOpenPiece(piece);
}

}  // namespace

void OpenStartPiece(const std::string& commandLine) {
    if (OpenBoundPiece()) return;
    if (!commandLine.empty() && OpenNamedPiece(commandLine)) return;
    PromptForPieceLoop();
}

}  // namespace player
