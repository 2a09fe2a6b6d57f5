// The running piece: opening its file with libraries and learner's records, closing it all again, its titles, and
// the texts for file errors that people are shown.
//
// A piece is a packaged piece file, or a player program that carries one behind its code. It opens into slot 1.
// What opening needs of the rooms above comes in one PieceHost, handed in whole at start-up.
//
// Pieces of one file name share the name of their records file. The one that runs has it; the records of another lie
// beside it as NAME.MARK.bak until that piece runs again.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "player/core/error_code.h"
#include "player/store/files/file_spec.h"
#include "player/store/records/record_id.h"

namespace player {

enum PieceOpenFlags : unsigned {
    kResumeAnyway = 1,     // go on where the learner stopped even if the piece begins anew each time
    kKeepWindowPlace = 2,  // the window stays where the piece before had it
    kDontRunResumeIcon = 4,
};

struct PieceHost {
    std::function<void(bool on)> waitCursor;
    std::function<void(const std::string& fileName, const std::string& reason)> showOpenFailure;

    // The learner's records. A session without a file keeps nothing.
    std::function<FileSpec(const FileSpec& piece)> recordsFile;
    std::function<ErrorCode(const FileSpec& records, bool resumeAnyway)> openRecordSession;
    std::function<ErrorCode(const FileSpec* records)> newRecordSession;
    std::function<uint32_t(const FileSpec& records)> pieceMarkOf;  // 0 when the file can't tell
    std::function<void()> closeRecordSession;
    std::function<void(const FileSpec& records, ErrorCode error)> showRecordsFailure;

    std::function<void(unsigned flags)> present;  // the open piece's window, and what else it needs to run

    // Closing, in this order: the screen and plug-ins let go of what they show, the libraries and the
    // piece's file close, palette and media are freed, outside code is unloaded.
    std::function<void(bool keepScriptObjects)> beforeClosing;
    std::function<void(bool wasLibrary)> afterClosing;

    std::function<std::string()> searchPath;  // folders divided by ";"
    std::function<std::optional<FileSpec>(const std::string& library)> askForLibrary;
    std::function<std::optional<FileSpec>()> askForPiece;
    std::function<void()> closePlayer;
};
void SetPieceHost(PieceHost host);

// --- The piece ---
// Without a records file of its own the piece takes the one in the records folder that bears its name.
ErrorCode OpenPieceFile(const FileSpec& piece, const FileSpec* records = nullptr, unsigned flags = 0,
                        bool showErrors = false);
bool TryOpenPiece(const FileSpec& piece);
void PromptForPieceLoop();  // asks until a piece opens; who declines closes the player
void ClosePiece(bool keepScriptObjects = false);
bool PieceIsOpen();
// Tells pieces apart: it is made of the file's length and first 64 KB. 0 before the first piece.
uint32_t PieceMark();
// Makes room for the running piece's records where those of another piece lie.
ErrorCode PutOthersRecordsAside(const FileSpec& records);

// --- Any packaged file: a record store and its icons ---
ErrorCode OpenPiece(uint16_t slot, const FileSpec& file, bool library, bool showErrors);

// A compact copy of a slot's record file in a new file; with switchTo the slot goes on with that one.
// Nothing in the player uses this.
ErrorCode SaveRecordStoreAs(uint16_t slot, const FileSpec& target, bool switchTo);

// --- Names ---
std::string GetPieceFileTitle(bool keepExtension = false);  // the file's name
std::string GetPieceTitle();  // the title given by its author, else the file's name
// Along the search path, then in the piece's folder, the standard folders, and as given.
std::optional<FileSpec> LocateFileOnSearchPath(const FileSpec& file);

std::string FileErrorText(ErrorCode code);

}  // namespace player
