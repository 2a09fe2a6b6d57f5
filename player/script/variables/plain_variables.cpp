// The player's variables that need no piece: constants, the date and the time, and what the player says about
// itself and its machine.

#include "platform/system/clock.h"
#include "player/core/intl.h"
#include "player/core/mem_block.h"
#include "player/core/resources.h"
#include "player/core/time_stamp.h"
#include "player/core/version.h"
#include "player/script/language/variable_table.h"
#include "player/script/variables/player_variables.h"

namespace player {

namespace {

// The number that a script gets for Machine. The MachineName row looks up its text with the same
// number, so the two rows agree when it changes; OSNumber and AppType go the same way with their
// names.
constexpr int kMachine = 3;
constexpr int kMachineNames = 1350;
constexpr int kSystem = 3;
constexpr int kSystemNames = 1360;
constexpr int kAppType = 1;
constexpr int kAppTypeNames = 7808;
// The cut leaves Pi about 0.00000000001 above the true value, whereas kE has the full precision of
// a double.
constexpr double kPi = 3.1415926536;  // these digits and no more
constexpr double kE = 2.718281828459045;
constexpr double kDefaultTempo = 15;

// Reads the clock at each call and keeps nothing between calls. A script that asks for Hour and
// then for Minute can get answers from two sides of a full hour: 10 at 10:59:59, then 0 at
// 11:00:00.
TimeParts Now() { return SplitTimeStamp(CurrentTimeStamp()); }

// A cleared value means that nothing is kept for the variable, and the default of 15 stands in for
// it. Whatever is kept is handed back as it is, with no check of type or range.
ScriptValue GlobalTempo(const VariableCall& call) {
    ScriptValue kept = GetKeptVariable(call.id);
    return kept.IsCleared() ? ScriptValue(kDefaultTempo) : kept;
}

// The table is a constant, so clock, separators and free memory cannot be read while it is built:
// a row's expression is worked out when its variable is read. GlobalTempo has a function of its
// own because it needs the number in the call.
constexpr VariableHandler kVariables[] = {
    VARIABLE_ROW("Pi", kPi),
    VARIABLE_ROW("e", kE),
    VARIABLE_ROW("Tab", "\t"),
    VARIABLE_ROW("Return", "\r"),
    VARIABLE_ROW("ListSeparator", std::string(1, GetIntlSeparators().list)),
    VARIABLE_ROW("DecimalCharacter", std::string(1, GetIntlSeparators().decimal)),

    VARIABLE_ROW("Date", FormatShortDate(CurrentTimeStamp())),
    VARIABLE_ROW("FullDate", FormatLongDate(CurrentTimeStamp())),
    VARIABLE_ROW("Time", FormatTime(CurrentTimeStamp(), false)),
    VARIABLE_ROW("FullTime", FormatTime(CurrentTimeStamp(), true)),
    VARIABLE_ROW("Day", Now().day),
    VARIABLE_ROW("Month", Now().month),
    VARIABLE_ROW("Year", Now().year),
    VARIABLE_ROW("Hour", Now().hour),
    VARIABLE_ROW("Minute", Now().minute),
    VARIABLE_ROW("Sec", Now().second),
    VARIABLE_ROW("DayName", GetDateNameText(CurrentTimeStamp(), 0)),
    VARIABLE_ROW("MonthName", GetDateNameText(CurrentTimeStamp(), 1)),
    VARIABLE_ROW("SystemSeconds", platform::MachineSeconds()),

    VARIABLE_ROW("Version", GetVersionText()),
    VARIABLE_ROW("CreatorProgram", LoadResString(0)),
    VARIABLE_ROW("Machine", kMachine),
    VARIABLE_ROW("MachineName", LoadResString(kMachine, kMachineNames)),
    VARIABLE_ROW("OSNumber", kSystem),
    VARIABLE_ROW("OSName", LoadResString(kSystem, kSystemNames)),
    VARIABLE_ROW("OSVersion", GetOsRecord().text),
    VARIABLE_ROW("AppType", kAppType),
    VARIABLE_ROW("AppTypeName", LoadResString(kAppType, kAppTypeNames)),
    VARIABLE_ROW("MemoryAvailable", MemFreeSpace()),

    VARIABLE_ROW("NetConnected", 0),
    VARIABLE_ROW("NetLocation", ""),
    VARIABLE_ROW("NetBrowserName", ""),
    VARIABLE_ROW("NetBrowserVersion", ""),
    VARIABLE_ROW("NetBrowserVendor", ""),

    {VariableId("GlobalTempo"), GlobalTempo},
};

}  // namespace

// The table lives as long as the program, so the receiver may refer to it without a copy.
void StartPlainVariables() { SetVariableHandlers(kVariables); }

}  // namespace player
