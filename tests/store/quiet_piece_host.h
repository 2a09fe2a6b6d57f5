// A host that opens pieces without a screen, an engine or records.
#pragma once

#include "player/store/pieces/piece_file.h"

// Gives each callback set here a fixed answer, so code that opens pieces can run in a test with no
// user present. Opening or creating a record session reports kOk, and both prompts return an empty
// optional, as when nothing is chosen.
inline player::PieceHost QuietPieceHost() {
    using player::ErrorCode, player::FileSpec;
    // Designated initializers must keep the order in which PieceHost declares its members.
    return {.waitCursor = [](bool) {},
            .showOpenFailure = [](const std::string&, const std::string&) {},
            .recordsFile = [](const FileSpec&) { return FileSpec(); },
            .openRecordSession = [](const FileSpec&, bool) { return ErrorCode::kOk; },
            .newRecordSession = [](const FileSpec*) { return ErrorCode::kOk; },
            .pieceMarkOf = [](const FileSpec&) { return 0U; },
            .closeRecordSession = [] {},
            .showRecordsFailure = [](const FileSpec&, ErrorCode) {},
            .present = [](unsigned) {},
            .beforeClosing = [](bool) {},
            .afterClosing = [](bool) {},
            .searchPath = [] { return std::string(); },
            .askForLibrary = [](const std::string&) { return std::optional<FileSpec>(); },
            .askForPiece = [] { return std::optional<FileSpec>(); },
            .closePlayer = [] {}};
}
