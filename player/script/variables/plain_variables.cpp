// The player's variables that need no piece: constants, the date and the time, and what the player says about
// itself and its machine.

#include "platform/system/clock.h"
#include "player/core/intl.h"
#include "player/core/mem_block.h"
#include "player/core/resources.h"
#include "player/core/time_stamp.h"
#include "player/core/version.h"
#include "player/script/functions/functions.h"
#include "player/script/language/variable_table.h"

namespace player {

namespace {

constexpr int kMachine = 3;
constexpr int kMachineNames = 1350;
constexpr int kSystem = 3;
constexpr int kSystemNames = 1360;
constexpr int kAppType = 1;
constexpr int kAppTypeNames = 7808;
constexpr double kPi = 3.1415926536;  // these digits and no more
constexpr double kE = 2.718281828459045;
constexpr double kDefaultTempo = 15;

TimeParts Now() { return SplitTimeStamp(CurrentTimeStamp()); }

ScriptValue GlobalTempo(const VariableCall& call) {
    ScriptValue kept = GetKeptVariable(call.id);
    return kept.IsCleared() ? ScriptValue(kDefaultTempo) : kept;
}

// Each row: a variable and the expression for its value.
#define VARIABLE(name, expression)                                                      \
    {                                                                                   \
        VariableId(name), [](const VariableCall&) -> ScriptValue { return expression; } \
    }

constexpr VariableHandler kVariables[] = {
    VARIABLE("Pi", kPi),
    VARIABLE("e", kE),
    VARIABLE("Tab", "\t"),
    VARIABLE("Return", "\r"),
    VARIABLE("ListSeparator", std::string(1, GetIntlSeparators().list)),
    VARIABLE("DecimalCharacter", std::string(1, GetIntlSeparators().decimal)),

    VARIABLE("Date", FormatShortDate(CurrentTimeStamp())),
    VARIABLE("FullDate", FormatLongDate(CurrentTimeStamp())),
    VARIABLE("Time", FormatTime(CurrentTimeStamp(), false)),
    VARIABLE("FullTime", FormatTime(CurrentTimeStamp(), true)),
    VARIABLE("Day", Now().day),
    VARIABLE("Month", Now().month),
    VARIABLE("Year", Now().year),
    VARIABLE("Hour", Now().hour),
    VARIABLE("Minute", Now().minute),
    VARIABLE("Sec", Now().second),
    VARIABLE("DayName", GetDateNameText(CurrentTimeStamp(), 0)),
    VARIABLE("MonthName", GetDateNameText(CurrentTimeStamp(), 1)),
    VARIABLE("SystemSeconds", platform::ClockMs() * 0.001),

    VARIABLE("Version", GetVersionText()),
    VARIABLE("CreatorProgram", LoadResString(0)),
    VARIABLE("Machine", kMachine),
    VARIABLE("MachineName", LoadResString(kMachine, kMachineNames)),
    VARIABLE("OSNumber", kSystem),
    VARIABLE("OSName", LoadResString(kSystem, kSystemNames)),
    VARIABLE("OSVersion", GetOsRecord().text),
    VARIABLE("AppType", kAppType),
    VARIABLE("AppTypeName", LoadResString(kAppType, kAppTypeNames)),
    VARIABLE("MemoryAvailable", MemFreeSpace()),

    VARIABLE("NetConnected", 0),
    VARIABLE("NetLocation", ""),
    VARIABLE("NetBrowserName", ""),
    VARIABLE("NetBrowserVersion", ""),
    VARIABLE("NetBrowserVendor", ""),

    {VariableId("GlobalTempo"), GlobalTempo},
};

#undef VARIABLE

}  // namespace

void StartPlainVariables() { SetVariableHandlers(kVariables); }

}  // namespace player
