// The state of a run: where the learner is, what the variables hold, and all else that makes the next start go on
// where this one stopped. Each module of the engine keeps its own part and hands in a row of functions for it; the
// functions here go through the table for every event of a run.
//
// Saved, a module's part is one block of a fixed size in record 1 of the learner's records file, and whatever
// records the block names. Module n is item n; item 10000 is a stamp by which a file of another piece, or a damaged
// one, is known. In memory the parts are ordinary values: blocks exist only between `save` and `restore`.
//
// These 23 blocks, in these sizes, are all that the records of today's learners have. With one more, or a longer one,
// every older file would count as damaged and its learner begin anew. What is new to be saved goes into an item of its
// own from 10003 on, which may be missing, as items 10001 and 10002 are (run_state.cpp).
#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "player/core/error_code.h"
#include "player/store/files/file_spec.h"
#include "player/store/records/record_id.h"

namespace player {

enum class RunStateModule : uint16_t {
    kKernel = 1,
    kTiming,
    kTasks,
    kTriggers,
    kResponses,
    kJudging,
    kIconFlags,
    kBranchData,
    kVariables,
    kSequences,
    kKeys,
    kAssets,
    kPresentation,
    kMenus,
    kVideo,
    kSound,
    kScore,
    kCursor,
    kClocks,
    kStepPlan,
    kPageHistory,
    kPageSearch,
    kMisc,
};
constexpr int kRunStateModules = 23;

enum class RunStateEvent : uint16_t {
    kPause = 6,  // time stands still
    kResume = 7,
    kActivate = 10,
    kDeactivate = 11,
    kShown = 13,  // the presentation window, with a piece to play
    kWindowClosing = 14,
    kWindowMoved = 15,
};

// What a module does with its part. A module leaves out what it has no use for. `restore` answers kWrongSize when a
// record that its block names is missing or makes no sense: the piece then starts afresh.
struct RunStateHandler {
    void (*start)() = nullptr;                                       // once, when the player starts
    ErrorCode (*startNew)(bool fresh) = nullptr;                     // fresh: no session went before
    ErrorCode (*restore)(std::span<const uint8_t> block) = nullptr;  // of the module's size
    ErrorCode (*save)(std::span<uint8_t> block) = nullptr;           // zeros of the module's size
    void (*release)() = nullptr;                                     // the session ends; its records stay
    void (*reset)() = nullptr;                                       // before a restart; its records go, too
    void (*event)(RunStateEvent event) = nullptr;
};
void SetRunStateHandler(RunStateModule module, const RunStateHandler& handler);
void BroadcastRunState(RunStateEvent event);

// --- The session: a run of one piece with the learner's records ---
void StartRunState();                                 // start-up, after all modules have handed in their rows
ErrorCode NewRecordSession(const FileSpec* records);  // null: in memory only
ErrorCode OpenRecordSession(const FileSpec& records, bool resumeAnyway);
ErrorCode SaveRecordSession(bool force);  // without force only what the piece wants saved
void CloseRecordSession();
// Closes it so that, after BringRecordsBack (records_file.h), the next one opened goes on where this one was.
void LeaveRecordSession();
bool RecordSessionIsActive();
// The mark (piece_file.h) of the piece that these records belong to; 0 when they don't tell.
uint32_t PieceMarkOf(const FileSpec& records);
// Of records that the running piece can go on from; nothing in others, damaged ones, and those that this session has saved
// itself.
struct StoredProgress {
    uint16_t sessions = 0;
    int64_t actedAt = 0;  // as PerfState has it
};
StoredProgress ProgressIn(const FileSpec& records);
void RestartRunState();
void PauseRunState(bool resume);

// --- Trouble, told to the learner once; button 1 of each ends the piece ---
// Nothing for kOk, nor before the session is active: whoever opens it gets the error and starts afresh.
void ReportRecordsError(ErrorCode error);
void ShowIconAlert(NodeId icon, ErrorCode error);
void ShowIconAlertByType(NodeId icon, ErrorCode error);

}  // namespace player
