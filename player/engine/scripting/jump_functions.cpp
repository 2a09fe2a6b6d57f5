// Functions that move the walk or end the piece. None of them acts at once: each posts a request, which is carried
// out when the kernel's step is over, and ends the script that called it.
#include <utility>

#include "player/display/transitions/transitions.h"
#include "player/engine/presentation/presentation.h"
#include "player/engine/scripting/engine_functions.h"
#include "player/engine/scripting/jump_out.h"
#include "player/engine/walk/clocks.h"
#include "player/engine/walk/kernel.h"
#include "player/engine/walk/piece_jumps.h"
#include "player/script/functions/functions.h"
#include "player/script/language/function_table.h"
#include "player/script/language/interpreter.h"
#include "player/store/files/file_layer.h"
#include "player/store/files/path_text.h"
#include "player/ui/show_message.h"

namespace player {

namespace {

constexpr int kNoJump = 28;  // message; its sub-texts:
constexpr int kNoFileName = 1, kNoRecordsDrive = 2, kNoRecordsFolder = 3;

// The script is ended by raising kRunChanged as an evaluation error. The request is posted first,
// and the 0 merely completes the handler's signature.
ScriptValue PostAndStop(ExecRequest request) {
    PostScriptRequest(std::move(request));
    SetEvalError(ScriptError::kRunChanged);
    return 0;
}

// The callback runs after the calling script has ended. It must hold copies of what it needs,
// since references to the call's arguments would be gone by then.
ScriptValue PostCall(std::function<void()> callback) {
    return PostAndStop({.kind = ExecRequestKind::kCall, .icon = 0, .callback = std::move(callback)});
}

// --- Within the piece ---

ScriptValue GoToIcon(const CallArguments& arguments) {
    auto icon = static_cast<NodeId>(arguments.Integer(0));
    // An invalid icon, a fixed one or the current one is ignored: no request is posted, and the
    // script goes on with its next line.
    if (!NodeIsValid(icon) || NumberOf(icon) <= kLastFixedNode || icon == KernelCurrentIcon()) return 0;
    return PostAndStop({.kind = ExecRequestKind::kJump, .icon = icon, .callback = {}});
}

ScriptValue Restart(const CallArguments&) {
    return PostAndStop({.kind = ExecRequestKind::kRestart, .icon = 0, .callback = {}});
}

// Only sets the target for a time-out. Unlike its neighbours it posts nothing, so the script
// continues.
ScriptValue TimeOutGoTo(const CallArguments& arguments) {
    SetTimeOutGoTo(static_cast<NodeId>(arguments.Integer(0)));
    return 0;
}

// --- To other pieces ---

void Jump(SwitchRequest request, bool returns) {
    // The transition is fetched before the switch, while the piece being left is still the current
    // one.
    int transition = KeepJumpTransition(kRootIcon);
    // When the switch fails, no return entry is pushed, so a later return cannot lead to a jump
    // that never took place.
    if (!SwitchPiece(request)) return;
    if (transition != kTransitionKindNone) ForgetDisplayTransition(transition);
    // JumpToFile leaves leftPiece and leftRecords unset, so they are read only after SwitchPiece
    // has had the request.
    if (returns) PushJump(request.leftPiece, request.leftRecords, request.variables);
}

// Whatever can be checked is checked while the script still runs. A missing file name or a folder
// that cannot be made shows a message and returns 0, and the script goes on; the jump is posted
// only after that.
ScriptValue JumpToFile(const CallArguments& arguments, bool returns) {
    SwitchRequest request;
    request.target = FileSpec(NormalizePathText(arguments.Text(0)));
    if (request.target.GetName().empty()) {
        ShowMessage(kNoJump, kNoFileName);
        return 0;
    }
    request.variables = arguments.Text(1);
    request.forceSave = returns;  // to go on there
    const std::string folder = NormalizePathText(arguments.Text(2));
    // Without a folder argument the records stay in the current records folder, which is neither
    // resolved nor made again.
    request.records = FileSpec::OfFolder(folder.empty() ? RecordsFolder() : folder);
    if (!folder.empty()) {
        ResolveFileSpecRelative(request.records);
        // Makes the folder if needed. On failure the message depends on the drive: one text for a
        // drive that is not ready, another for a folder that could not be made on a ready one.
        if (MakeFolderPath(request.records) != ErrorCode::kOk) {
            ShowMessage(kNoJump, DriveIsReady(request.records) ? kNoRecordsFolder : kNoRecordsDrive);
            return 0;
        }
    }
    // Captured by value, because the local request ends with this call. Jump takes a copy of its
    // own, as the captured one is const inside the lambda.
    return PostCall([request, returns] { Jump(request, returns); });
}

ScriptValue JumpFile(const CallArguments& arguments) { return JumpToFile(arguments, false); }
ScriptValue JumpFileReturn(const CallArguments& arguments) { return JumpToFile(arguments, true); }

// Tells which piece the file would resume without resuming it. It builds the file from its
// argument just as ResumeFile does, so both mean the same file; when there is nothing to read, the
// answer is empty text.
ScriptValue ResumeFileName(const CallArguments& arguments) {
    std::optional<FileSpec> piece = PeekJumpFile(ResumeFileSpec(NormalizePathText(arguments.Text(0))));
    return piece ? piece->GetName() : std::string();
}

ScriptValue ResumeFile(const CallArguments& arguments) {
    FileSpec file = ResumeFileSpec(NormalizePathText(arguments.Text(0)));
    return PostCall([file] { ResumeJumpFile(file); });
}

// --- To other programs ---

ScriptValue PostJumpOut(const CallArguments& arguments, JumpOutRequest::Kind kind) {
    const JumpOutRequest request = {kind, FileSpec(NormalizePathText(arguments.Text(0))),
                                    FileSpec(NormalizePathText(arguments.Text(1)))};
    // Either name may be empty, and only names that are given are checked. A bad one returns its
    // error code to the script, which goes on, as nothing has been posted.
    for (const FileSpec& file : {request.program, request.document}) {
        if (!file.empty() && !FileSpecIsValid(file)) return static_cast<int32_t>(ErrorCode::kInvalidName);
    }
    return PostCall([request] { RunJumpOut(request); });
}

// --- Ending ---

ScriptValue EndBy(const CallArguments& arguments, bool restart) {
    int32_t option = arguments.Integer(0);
    // 0 returns and 1 quits; every other number, negative ones included, quits all.
    QuitMode mode = option == 0 ? QuitMode::kReturn : option == 1 ? QuitMode::kQuit : QuitMode::kQuitAll;
    return PostCall([mode, restart] { EndPiece(mode, restart); });
}

ScriptValue Quit(const CallArguments& arguments) { return EndBy(arguments, false); }
ScriptValue QuitRestart(const CallArguments& arguments) { return EndBy(arguments, true); }

constexpr FunctionHandler kFunctions[] = {
    {FunctionId("GoTo"), GoToIcon},
    {FunctionId("Restart"), Restart},
    {FunctionId("TimeOutGoTo"), TimeOutGoTo},
    {FunctionId("JumpFile"), JumpFile},
    {FunctionId("JumpFileReturn"), JumpFileReturn},
    {FunctionId("ResumeFileName"), ResumeFileName},
    {FunctionId("ResumeFile"), ResumeFile},
    FUNCTION_ROW("JumpOut", PostJumpOut(arguments, JumpOutRequest::Kind::kOpenAndQuit)),
    FUNCTION_ROW("JumpOutReturn", PostJumpOut(arguments, JumpOutRequest::Kind::kOpen)),
    FUNCTION_ROW("JumpPrintReturn", PostJumpOut(arguments, JumpOutRequest::Kind::kPrint)),
    {FunctionId("Quit"), Quit},
    {FunctionId("QuitRestart"), QuitRestart},
};

}  // namespace

void StartJumpFunctions() { SetFunctionHandlers(kFunctions); }

}  // namespace player
