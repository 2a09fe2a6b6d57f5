// Jumps from one piece file to another. Variables can be carried along, and a jump can be made to return: the piece
// that was left then lies on a stack, which outlives the player in the file RESUME.QP0 beside the learner's records.
#pragma once

#include <optional>
#include <string>

#include "player/store/files/file_spec.h"

namespace player {

struct SwitchRequest {
    FileSpec target;
    FileSpec records;       // of the new piece; only its folder counts
    std::string variables;  // names to carry, divided by ","; "*" and "?" stand for characters
    bool restart = false;   // leave the old piece as if it had never run
    bool resumeAnyway = false;
    bool forceSave = false;
    bool exactName = false;  // try no other extensions

    FileSpec leftPiece;  // filled in: what ran before, and its records
    FileSpec leftRecords;
};
bool SwitchPiece(SwitchRequest& request);  // false: the old piece goes on

void PushJump(const FileSpec& piece, const FileSpec& records, const std::string& variables);

// --- The resume file ---
FileSpec ResumeFileSpec(const std::string& folder);  // empty: where the learner's records lie
void SaveResumeState();
std::optional<FileSpec> PeekJumpFile(const FileSpec& resumeFile);  // the piece that it would resume
bool ResumeJumpFile(const FileSpec& resumeFile);                   // switches to that piece
void FreeJumpStack();

// --- The piece's end ---
enum class QuitMode : uint16_t {
    kReturn = 0,  // to the piece that jumped here, if any
    kQuit = 1,
    kQuitAll = 2,  // and the machine, where there was one
};
void EndPiece(QuitMode mode, bool restart);
void RequestQuit();  // after the running step

}  // namespace player
