/*
 * Passes function calls between this player and the partner window as records in kWmCopyData
 * messages. A call goes out through CallPartner, SendAuthoringCommand and SendRecord; its answer
 * comes in as a message of its own while that send still runs, and AcceptPartnerAnswer leaves it
 * in waitingCalls for the caller. A call from the partner takes the same way in, and
 * RunPartnerCall sends the answer before it returns. ParsePartnerSwitches must run first: it sets
 * partnerLink, from which the others find the partner.
 */
#include "player/shell/partner.h"

#include <algorithm>
#include <charconv>
#include <map>

#include "outside/partner.h"
#include "platform/system/clock.h"
#include "platform/windows/windows.h"
#include "player/engine/walk/piece_jumps.h"
#include "player/media/drivers/outside_services.h"
#include "player/script/functions/functions.h"
#include "player/script/language/function_table.h"
#include "player/script/language/variable_table.h"
#include "player/shell/partner_record.h"
#include "player/store/icons/icon_settings.h"
#include "player/store/icons/node_world.h"
#include "player/store/pieces/piece_file.h"
#include "player/ui/show_message.h"

namespace player {

using namespace platform;

namespace {

struct PartnerLink {
    WindowId window = kNoWindow;
    uint32_t icon = 0;
} partnerLink;

// The slots of an answer.
enum { kResult, kEvalMessage, kIoStatus, kAnswerSlots };

constexpr int kWizardQuits = 259;
enum QuitReason { kNoFile = 1, kInDialog = 2, kFileRuns = 3, kInToolbox = 4 };

// `name` must be in capitals, since only the line is folded. Blanks before the number are skipped:
// "-targeticon  12 x" gives 12. A missing switch, no digits or a number too large for 32 bits,
// such as 4294967296, gives 0, because from_chars then leaves the value alone.
uint32_t FindSwitchValue(std::string_view line, std::string_view name) {
    constexpr size_t kLongestValue = 10;
    auto found =
        std::ranges::search(line, name, {}, [](char c) { return c >= 'a' && c <= 'z' ? c - 'a' + 'A' : c; });
    std::string_view rest(found.end(), line.end());
    rest = rest.substr(std::min(rest.find_first_not_of(" \t"), rest.size()), kLongestValue);
    uint32_t value = 0;
    std::from_chars(rest.data(), rest.data() + rest.size(), value);
    return value;
}

WindowId PartnerWindow() {
    return ClassNameOfWindow(partnerLink.window) == Q6_PARTNER_CLASS ? partnerLink.window : kNoWindow;
}

QuitReason PartnerRefusalReason(LResult answer) {
    constexpr std::pair<LResult, QuitReason> kBits[] = {
        {2, kNoFile}, {4, kFileRuns}, {16, kInToolbox}, {8, kInDialog}};
    // The order decides when several bits are set: 24 is 16 and 8, and gives kInToolbox. An answer
    // with none of these bits gives kNoFile.
    for (auto [bit, reason] : kBits) {
        if (answer & bit) return reason;
    }
    return kNoFile;
}

NodeId Root() {
    return MakeId(kPieceSlot, WorldSlotIsLibrary(kPieceSlot) ? kLibraryRootNumber : kPieceRootNumber);
}

// Repeats the send while the partner is busy: 120 tries with 119 pauses of 25 ms, so just under 3
// seconds of waiting. If it stays busy or its window goes, kQ6Busy itself comes back as the error.
// The message only points into `record`, which must outlive the loop.
ScriptError SendRecord(uintptr_t kind, const PartnerRecordHead& head, std::span<const ScriptValue> values) {
    constexpr int kTries = 120;
    constexpr uint32_t kPause = 25;
    auto record = EncodePartnerRecord(head, values);
    if (!record) return record.error();
    Q6CopyData data = {kind, static_cast<uint32_t>(record->size()), record->data()};
    LResult answer = kQ6Busy;
    for (int tries = 0; answer == kQ6Busy && tries < kTries && PartnerWindow() != kNoWindow; ++tries) {
        if (tries > 0) Sleep(kPause);
        answer = SendMessage(PartnerWindow(), kWmCopyData, GetMainWindow(), reinterpret_cast<LParam>(&data));
    }
    return static_cast<ScriptError>(answer);
}

// --- Calling the partner ---

struct Answer {
    ScriptError status = ScriptError::kNone;
    std::vector<ScriptValue> values;  // empty until it has come
};
// By their token. There may be several, since the partner may call back before it answers.
std::map<std::array<uint32_t, 3>, Answer> waitingCalls;

Answer SendAuthoringCommand(uint16_t function, std::span<const ScriptValue> arguments) {
    static uint32_t lastCall = 0;
    const PartnerRecordHead head = {.functionOrStatus = function, .token = {++lastCall, 1, 1}};
    // The entry must exist before the send, since the answer arrives during it.
    waitingCalls[head.token] = {};
    ScriptError sent = SendRecord(kQ6Call, head, arguments);
    // The entry goes even after a failed send, so that a late answer finds no call and is turned
    // away.
    Answer answer = std::move(waitingCalls.extract(head.token).mapped());
    return sent == ScriptError::kNone ? answer : Answer{sent, {}};
}

ScriptError AcceptPartnerAnswer(const PartnerRecordHead& head, std::span<const uint8_t> record) {
    auto call = waitingCalls.find(head.token);
    if (call == waitingCalls.end() || head.slots != kAnswerSlots) return ScriptError::kInternal;
    std::vector<ScriptValue> values;
    ScriptError error = DecodePartnerValues(record, Root(), values);
    if (error == ScriptError::kNone)
        call->second = {static_cast<ScriptError>(head.functionOrStatus), std::move(values)};
    return error;
}

PartnerAnswer CallPartner(uint16_t function, std::span<const ScriptValue> arguments) {
    if (!IsWindow(GetMainWindow())) return {ScriptError::kInternal, {}};
    if (PartnerWindow() == kNoWindow) return {ScriptError::kNoTarget, {}};
    Answer answer = SendAuthoringCommand(function, arguments);
    // A send can succeed without an answer having come; the three slots must exist all the same.
    answer.values.resize(kAnswerSlots);
    if (SysFuncHasFlag(function, kSetsIoStatus))
        KeepVariable(VariableId("IOStatus"), ValueToInteger(answer.values[kIoStatus]));
    // The range is mapped by distance: kNoTarget gives 1, the next status 2. This holds only while
    // the statuses follow each other in the order of QuitReason.
    if (answer.status >= ScriptError::kNoTarget && answer.status <= ScriptError::kTargetToolbox) {
        ShowMessage(kWizardQuits,
                    kNoFile + static_cast<int>(answer.status) - static_cast<int>(ScriptError::kNoTarget));
        RequestQuit();
    }
    return {answer.status, answer.values[kResult]};
}

// --- Being called ---

ScriptError RunFunction(const PartnerRecordHead& head, std::span<const uint8_t> record,
                        std::span<ScriptValue> results) {
    const uint16_t function = head.functionOrStatus;
    if (!PieceIsOpen()) return ScriptError::kInternal;
    ScriptError error = CheckPartnerCall(function, head.slots);
    std::vector<ScriptValue> arguments;
    if (error == ScriptError::kNone) error = DecodePartnerValues(record, Root(), arguments);
    if (error != ScriptError::kNone) return error;

    results[kResult] = CallSysFunc(Root(), function, arguments);
    if (SysFuncHasFlag(function, kSetsIoStatus))
        results[kIoStatus] = GetSysVarValue(Root(), 0, VariableId("IOStatus"));
    // A function with this flag reports its failure through EvalStatus, which becomes the status
    // of the answer.
    if (!SysFuncHasFlag(function, kSetsEvalStatus)) return ScriptError::kNone;
    results[kEvalMessage] = GetSysVarValue(Root(), 0, VariableId("EvalMessage"));
    return static_cast<ScriptError>(ValueToInteger(GetSysVarValue(Root(), 0, VariableId("EvalStatus"))));
}

// `head` is a copy: its token goes back unchanged, so that the answer can be matched to the call,
// and the status replaces the function number. The return value tells how the sending went, not
// the function.
ScriptError RunPartnerCall(PartnerRecordHead head, std::span<const uint8_t> record) {
    ScriptValue results[kAnswerSlots];
    head.functionOrStatus = static_cast<uint16_t>(RunFunction(head, record, results));
    return SendRecord(kQ6Answer, head, results);
}

ScriptError TakeRecord(WParam sender, const Q6CopyData& data) {
    // The first test is needed: without a partner PartnerWindow gives kNoWindow, which would match
    // a sender of the same value.
    if (sender == kNoWindow || sender != PartnerWindow() || data.record == nullptr)
        return ScriptError::kInternal;
    std::span record(static_cast<const uint8_t*>(data.record), data.size);
    std::optional<PartnerRecordHead> head = DecodePartnerHead(record);
    if (!head) return ScriptError::kInternal;
    return data.kind == kQ6Call ? RunPartnerCall(*head, record) : AcceptPartnerAnswer(*head, record);
}

// --- Windows ---

void RelayMouse(WindowId window, const Q6CopyData& data) {
    if (data.record == nullptr || data.size < sizeof(Q6MouseRelay)) return;
    auto& relay = *static_cast<Q6MouseRelay*>(data.record);
    if (!IsWindow(relay.client) || relay.message < kWmMouseMove || relay.message > kWmMButtonDblClk) return;
    SendMessage(relay.client, kQ6RelayBegins, 0, 0);
    // From the screen to this window: with its client area at (100, 50), (130, 70) becomes (30,
    // 20). The record gets the new point too.
    Point point = ScreenToClient(window, {relay.x, relay.y});
    relay.x = point.x;
    relay.y = point.y;
    SendMessage(window, relay.message, relay.wParam, MakeLParam(point.x, point.y));
}

void KeepPartnerBelow(WindowId window) {
    WindowId partner = IsDrivenByPartner() ? PartnerWindow() : kNoWindow;
    if (partner == kNoWindow || partner == window || !IsWindowVisible(partner) || IsMinimized(partner))
        return;
    // A partner that is already next below needs no new placing when the main window merely moves.
    if (GetSibling(window, Sibling::kNext) == partner) return;
    SetWindowPos(partner, window, {},
                 kSwpNoMove | kSwpNoSize | kSwpNoActivate | kSwpShowWindow | kSwpNoOwnerZOrder);
}

}  // namespace

void ParsePartnerSwitches(std::string_view commandLine) {
    constexpr size_t kLongestLine = 512;
    // A switch beyond the first 512 characters is not seen and counts as absent, which gives 0.
    commandLine = commandLine.substr(0, kLongestLine);
    partnerLink = {static_cast<WindowId>(FindSwitchValue(commandLine, "-TARGETWINDOW")),
                   FindSwitchValue(commandLine, "-TARGETICON")};
    constexpr VariableHandler kVariables[] = {VARIABLE_ROW("TargetIcon", partnerLink.icon)};
    SetVariableHandlers(kVariables);
    SetPartnerCaller(CallPartner);
}

bool IsDrivenByPartner() { return partnerLink.icon != 0; }

bool NotifyPartnerWindow(bool starting) {
    WindowId partner = PartnerWindow();
    if (partner == kNoWindow || partner == GetMainWindow()) return true;
    LResult answer = SendMessage(partner, kQ6PlayerState, GetMainWindow(), starting);
    // At the end the answer does not matter. At the start only 1 agrees; anything else is read as
    // refusal bits, so that 0 shows kNoFile.
    if (!starting || answer == 1) return true;
    ShowMessage(kWizardQuits, PartnerRefusalReason(answer));
    return false;
}

std::optional<LResult> WizardWindowMessage(WindowId window, MessageNumber message, WParam wParam,
                                           LParam lParam) {
    // The message goes on, or the window would not learn of its new place and size.
    if (message == kWmWindowPosChanged) KeepPartnerBelow(window);
    if (message != kWmCopyData || lParam == 0) return std::nullopt;
    const auto& data = *reinterpret_cast<const Q6CopyData*>(lParam);
    if (data.kind == kQ6Call || data.kind == kQ6Answer) return static_cast<LResult>(TakeRecord(wParam, data));
    // A relayed mouse message goes on to the other handlers afterwards, whereas a call or an
    // answer ends here with its error as the reply.
    if (data.kind == kQ6RelayMouse) RelayMouse(window, data);
    return std::nullopt;
}

}  // namespace player
