/*
 * Turns tracking commands into calls to the global handlers of script plug-ins. Commands from
 * script functions, from the CMI variables and from the engine meet in CallTrackingFunction, which
 * tries two prefixes and reports an error when neither has a handler. The lists of attempts and
 * objectives are built at their first reading and kept until FinishTracking, which sends the
 * closing score, time and log-out once. StartTracking installs the function and variable tables
 * and the hook that reports interactions.
 */
#include "player/engine/plugins/tracking.h"

#include <algorithm>
#include <array>
#include <cfloat>
#include <charconv>
#include <cmath>
#include <utility>

#include "platform/system/clock.h"
#include "player/core/format.h"
#include "player/engine/responses/interaction.h"
#include "player/engine/state/branch_data.h"
#include "player/engine/state/timing.h"
#include "player/engine/walk/kernel.h"
#include "player/host/scripting/script_modlets.h"
#include "player/script/language/function_table.h"
#include "player/script/language/property_value.h"
#include "player/script/language/variable_table.h"
#include "player/script/values/symbols.h"
#include "player/ui/show_message.h"

namespace player {
namespace {

// A command is known by the script function that gives it.
constexpr std::string_view kPrefix = "CMI", kOlderPrefix = "QV";
struct Command {
    // Being consteval, this looks the name up in the function table while compiling, so a command
    // costs no search at run time.
    consteval Command(const char* function)
        : name(kSysFuncTable[FunctionId(function) - kFirstSysFunc].name) {}
    std::string_view name;
};

bool showsErrors = true;

void ReportTrackingError() {
    constexpr int kMessage = 274, kNoPlugin = 1, kNoMore = 2;
    // The flag is tested first, so once the learner has chosen kNoMore the message is not shown
    // again.
    if (showsErrors && ShowMessage(kMessage, kNoPlugin) == kNoMore) showsErrors = false;
}

ScriptValue CallTrackingFunction(std::string_view name, std::span<ScriptValue> arguments) {
    for (std::string_view prefix : {kPrefix, kOlderPrefix}) {
        // The name must start with "CMI", whose length is cut off before each prefix is put on.
        // "CMIGetScore" is tried as it is and then as "QVGetScore". The first handler found is the
        // only one called, even if its answer is empty.
        std::string handler = std::string(prefix).append(name.substr(kPrefix.size()));
        if (ScriptModletFind(handler).handler != nullptr) return ScriptModletCallGlobal(handler, arguments);
    }
    ReportTrackingError();
    return {};
}

template <class... Values>
ScriptValue Give(Command command, const Values&... values) {
    // Handlers take a span of changeable values, so the constant ones given here are first
    // gathered in a local array. A command without values gets an empty span.
    std::array<ScriptValue, sizeof...(Values)> arguments = {values...};
    return CallTrackingFunction(command.name, arguments);
}

// Assigning a false value sends nothing: these commands can state that something happened, but not
// take it back.
void GiveIf(const ScriptValue& condition, Command command) {
    if (ValueIsTrue(condition)) Give(command);
}

std::string Shortened(const ScriptValue& value, size_t longest) {
    return ValueToString(value).substr(0, longest);
}

// --- The functions ---

constexpr auto kCommandRows = [] {
    // Collects the table rows whose names start with "CMI". The size is checked from both sides
    // while compiling: a 60th row makes `at` fail, and with fewer than 59 the last element stays 0
    // and the assertion below fails.
    std::array<int, 59> rows = {};
    size_t count = 0;
    for (int row = 0; row < kSysFuncCount; ++row) {
        if (kSysFuncTable[row].name.starts_with(kPrefix)) rows.at(count++) = row;
    }
    return rows;
}();
static_assert(kCommandRows.back() != 0);

// A handler is given only the script's arguments and not which function was called, so the row is
// a template parameter and each command has its own instance.
template <int kRow>
ScriptValue GiveFromScript(const CallArguments& arguments) {
    ScriptValue result = CallTrackingFunction(kSysFuncTable[kRow].name, arguments.Rest(0));
    // No answer is an empty text all the same: a variable would take no value for 0.
    if (kSysFuncTable[kRow].result == ValueType::kString) return ValueToString(result);
    return ValueToInteger(result);
}

// Makes one table entry for each collected row. The function id is the row counted from
// kFirstSysFunc, the reverse of what Command does.
constexpr auto kFunctions = []<size_t... kIndex>(std::index_sequence<kIndex...>) {
    return std::array{
        FunctionHandler{kFirstSysFunc + kCommandRows[kIndex], GiveFromScript<kCommandRows[kIndex]>}...};
}
(std::make_index_sequence<kCommandRows.size()>());

// --- Attempts and objectives: lists that are read once ---

struct Column {
    const char* property;
    Command command;
    ValueType type;
};
constexpr Column kAttemptColumns[] = {
    {"Score", "CMIGetAttemptScore", ValueType::kInteger},
    {"Status", "CMIGetAttemptStatus", ValueType::kString},
    {"Completed", "CMIIsAttemptCompleted", ValueType::kLogical},
    {"Failed", "CMIIsAttemptFailed", ValueType::kLogical},
    {"Passed", "CMIIsAttemptPassed", ValueType::kLogical},
    {"Started", "CMIIsAttemptStarted", ValueType::kLogical},
};
constexpr Column kObjectiveColumns[] = {
    {"ID", "CMIGetObjID", ValueType::kString},
    {"Score", "CMIGetObjScore", ValueType::kInteger},
    {"Status", "CMIGetObjStatus", ValueType::kString},
    {"Completed", "CMIIsObjCompleted", ValueType::kLogical},
    {"Failed", "CMIIsObjFailed", ValueType::kLogical},
    {"Passed", "CMIIsObjPassed", ValueType::kLogical},
    {"Started", "CMIIsObjStarted", ValueType::kLogical},
};
// Empty until a script first reads the variable, then the finished list until FinishTracking
// clears it.
ScriptValue attempts, objectives;

ScriptValue KeptList(ScriptValue& kept, Command countCommand, std::span<const Column> columns) {
    constexpr size_t kLongestText = 199;
    // A list that was built once is given again without any command, even when it is empty, so
    // later changes on the other side do not show in it.
    if (kept.IsObject()) return kept;
    ScriptValue list = NewObjectValue(ValueType::kLinearList);
    // A count of 0 or less leaves the list empty, and a very large one is held to kElementLimit.
    int32_t count = std::min(ValueToInteger(Give(countCommand)), kElementLimit);
    for (int32_t n = 1; n <= count; ++n) {
        ScriptValue entry = NewObjectValue(ValueType::kPropertyList);
        for (const Column& column : columns) {
            // Entries are asked for by number, from 1. With 3 attempts and six columns this sends
            // 18 commands besides the one for the count.
            ScriptValue value = Give(column.command, n);
            // A handler may answer with any type, so each answer is brought to its column's type
            // before it goes into the entry.
            value = column.type == ValueType::kString    ? ScriptValue(Shortened(value, kLongestText))
                    : column.type == ValueType::kInteger ? ScriptValue(ValueToInteger(value))
                                                         : ScriptValue(ValueIsTrue(value));
            (void)ObjectAddProperty(*entry.object(), SymbolId(column.property), value);
        }
        (void)list.object()->Append(entry);
    }
    return kept = list;
}

// --- The variables ---

ScriptValue TextOf(Command command) {
    constexpr size_t kLongestText = 1023;
    return Shortened(Give(command), kLongestText);
}

// CMIPassed and CMIFailed share this, the latter with its value turned round: setting CMIFailed to
// 0 sends CMISetPassed.
void SetPassed(bool passed) { Give(passed ? Command("CMISetPassed") : Command("CMISetFailed")); }

// The two CMITrack variables read and set the player's own state and send no command.
// CMILoggedOut, CMIReadComplete and CMITimedOut read as 0 and send their command when a true value
// is assigned. The two lists at the end come from KeptList; the others ask the plug-in at each
// reading.
constexpr VariableHandler kVariables[] = {
    ASSIGNABLE_ROW("CMITrackAllInteractions", GetTrackAllInteractions(),
                   SetTrackAllInteractions(ValueIsTrue(value))),
    ASSIGNABLE_ROW("CMITrackInteraction", IconRunStateGet(call.icon, IconField::kTracked),
                   IconRunStateSet(call.icon, IconField::kTracked, ValueIsTrue(value))),
    VARIABLE_ROW("CMIAttemptCount", Give("CMIGetAttempt")),
    ASSIGNABLE_ROW("CMICompleted", ValueIsTrue(Give("CMIIsCompleted")), GiveIf(value, "CMISetCompleted")),
    VARIABLE_ROW("CMIConfig", TextOf("CMIGetConfig")),
    VARIABLE_ROW("CMICourseID", TextOf("CMIGetCourseID")),
    ASSIGNABLE_ROW("CMIData", TextOf("CMIGetData"), Give("CMISetData", value)),
    ASSIGNABLE_ROW("CMIFailed", ValueIsTrue(Give("CMIIsFailed")), SetPassed(!ValueIsTrue(value))),
    ASSIGNABLE_ROW("CMILoggedOut", 0, GiveIf(value, "CMISetLoggedOut")),
    VARIABLE_ROW("CMIMasteryScore", Give("CMIGetMasteryScore")),
    VARIABLE_ROW("CMIObjCount", Give("CMIGetObjCount")),
    ASSIGNABLE_ROW("CMIPassed", ValueIsTrue(Give("CMIIsPassed")), SetPassed(ValueIsTrue(value))),
    VARIABLE_ROW("CMIPath", TextOf("CMIGetPath")),
    ASSIGNABLE_ROW("CMIReadComplete", 0, GiveIf(value, "CMIReadComplete")),
    ASSIGNABLE_ROW("CMIScore", Give("CMIGetScore"), Give("CMISetScore", value)),
    ASSIGNABLE_ROW("CMIStarted", ValueIsTrue(Give("CMIIsStarted")), GiveIf(value, "CMISetStarted")),
    ASSIGNABLE_ROW("CMIStatus", TextOf("CMIGetStatus"), Give("CMISetStatus", value)),
    ASSIGNABLE_ROW("CMITime", Give("CMIGetTime"), Give("CMISetTime", value)),
    ASSIGNABLE_ROW("CMITimedOut", 0, GiveIf(value, "CMISetTimedOut")),
    VARIABLE_ROW("CMIUserID", TextOf("CMIGetUserID")),
    VARIABLE_ROW("CMIUserName", TextOf("CMIGetUserName")),
    VARIABLE_ROW("CMIAttempts", KeptList(attempts, "CMIGetAttempt", kAttemptColumns)),
    VARIABLE_ROW("CMIObjectives", KeptList(objectives, "CMIGetObjCount", kObjectiveColumns)),
};

// --- An interaction's report ---

std::string PropertyText(NodeId icon, uint16_t property) {
    return ValueToString(IconPropValue(icon, property).value_or(""));
}

std::string TypeText(NodeId interaction) {
    switch (Setting(interaction, kInteractionTrackingType)) {
        case TrackingType::kChoice: return "C";
        case TrackingType::kFillIn: return "F";
        case TrackingType::kOther: return PropertyText(interaction, kTrackedTypeExpression);
        default: return "";
    }
}

std::string CorrectResponses(NodeId interaction) {
    constexpr size_t kLongest = 999;
    TrackingType type = Setting(interaction, kInteractionTrackingType);
    // Types beyond kOther have no list of correct responses, just as TypeText gives them an empty
    // type.
    if (type > TrackingType::kOther) return "";
    std::string text;
    int position = 0;
    NodeForEachChild(interaction, NodeWalk::kChildren, [&](NodeId response) {
        // Counted before the judgement is tested, so the numbers are places among all the
        // responses. If the second and fourth are correct, the text grows to ",2,4" and is
        // returned as "2,4". A fill-in lists the titles instead.
        ++position;
        if (Setting(response, kResponseJudgement) != Judgement::kCorrect) return true;
        text += ',' + (type == TrackingType::kFillIn ? GetIconTitle(response) : std::to_string(position));
        return true;
    });
    // The empty case is apart because substr(1) throws on an empty string. Otherwise the first
    // comma is dropped and at most 999 characters are kept.
    return text.empty() ? text : text.substr(1, kLongest);
}

// The walk goes on while a response has another judgement or was never taken, and stops at the
// first that fits. Correct is asked first, so an interaction with both a correct and a wrong match
// gives "C"; "N" means neither.
const char* ResultText(NodeId interaction) {
    auto hasMatched = [interaction](Judgement judgement) {
        return NodeForEachChild(interaction, NodeWalk::kChildren, [judgement](NodeId response) {
                   return Setting(response, kResponseJudgement) != judgement ||
                          IconRunStateGet(response, IconField::kTimesTaken) == 0;
               }) != 0;
    };
    return hasMatched(Judgement::kCorrect) ? "C" : hasMatched(Judgement::kWrong) ? "W" : "N";
}

std::string WeightText(NodeId interaction) {
    ScriptValue weight = IconPropValue(interaction, kTrackedWeightExpression).value_or(0);
    if (weight.IsInteger()) return std::to_string(weight.integer());
    // Has room for the largest double in fixed form: a sign, 309 digits, the point and one decimal
    // make 312 characters, and the buffer has 316. A weight of 3.14 gives "3.1", an integer weight
    // has no decimal, and a missing one gives "0".
    char text[DBL_MAX_10_EXP + 8];
    return {text, std::to_chars(text, std::end(text), ValueToReal(weight), std::chars_format::fixed, 1).ptr};
}

// Pads each number to two digits: 7, 3 and 5 with '/' give "07/03/05".
std::string ThreeNumbers(int first, int second, int third, char between) {
    return FormatString("%02d%c%02d%c%02d", first, between, second, between, third);
}

void AddInteractionFromIcon(NodeId icon) {
    constexpr size_t kLongestTitle = 99;
    TimeParts now = SplitTimeStamp(CurrentTimeStamp());
    auto seconds = static_cast<int>(TimerElapsed(BranchDataOf(icon).timeInIcon) / 1000);
    // Only the title that stands in for a missing id is cut to 99 characters; an id from the
    // expression is sent in full.
    ScriptValue id =
        IconPropValue(icon, kTrackedIdExpression).value_or(GetIconTitle(icon).substr(0, kLongestTitle));
    // The handler knows these texts by their position, so their order is part of the command. In
    // the last one, 3725 seconds give "01:02:05", and the hours start again from 0 after a day.
    ScriptValue texts[] = {ThreeNumbers(now.day, now.month, now.year % 100, '/'),
                           ThreeNumbers(now.hour, now.minute, now.second, ':'),
                           ValueToString(id),
                           PropertyText(icon, kTrackedObjectiveExpression),
                           TypeText(icon),
                           CorrectResponses(icon),
                           TrackedAnswerOf(icon),
                           ResultText(icon),
                           WeightText(icon),
                           ThreeNumbers(seconds / 3600 % 24, seconds / 60 % 60, seconds % 60, ':')};
    CallTrackingFunction(Command("CMIAddInteraction").name, texts);
}

}  // namespace

void CallCMISetTimedOut() { Give("CMISetTimedOut"); }

void FinishTracking() {
    static bool isFinished = false;  // the player closes next, whose window ends the piece as well
    // The flag is set before anything is sent, so a second call returns at once, even one that
    // comes while a command below is still running.
    if (std::exchange(isFinished, true)) return;
    if (Setting(kRootIcon, kPieceTracksScore)) {
        double score = ValueToReal(GetSysVarValue(kRootIcon, 0, VariableId("TotalScore")));
        // The fraction is cut off before the conversion, so 87.9 is sent as 87.
        Give("CMISetScore", ValueToInteger(std::trunc(score)));
    }
    // The time since the piece started, from milliseconds to whole seconds.
    if (Setting(kRootIcon, kPieceTracksTime))
        Give("CMISetTime", (platform::ClockMs() - GetPerfState().startedAt) / 1000);
    // Goes last, after the score and the time have been handed over.
    if (Setting(kRootIcon, kPieceLogsOut)) Give("CMISetLoggedOut");
    attempts.Clear();
    objectives.Clear();
}

void FinishTrackingOnClose() {
    // Must come before FinishTracking, whose commands could otherwise stop at a message. Nothing
    // here turns the messages on again.
    showsErrors = false;
    FinishTracking();
}

void StartTracking() {
    SetFunctionHandlers(kFunctions);
    SetVariableHandlers(kVariables);
    // From here on the interaction code can report through AddInteractionFromIcon.
    interactionHooks.report = AddInteractionFromIcon;
}

}  // namespace player
