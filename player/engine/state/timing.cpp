// The stored form, 36 bytes: the fields of PerfState in their order.
#include "player/engine/state/timing.h"

#include <algorithm>
#include <ctime>
#include <utility>

#include "platform/system/clock.h"
#include "player/core/bytes.h"
#include "player/core/format.h"
#include "player/engine/state/run_state.h"
#include "player/script/language/variable_table.h"
#include "player/store/icons/node_record.h"

namespace player {

namespace {

constexpr double kMilliseconds = 0.001;

PerfState perf;
uint32_t measuredTo = 0;  // while the run is paused; measuredFrom while the measurement goes on

// Equal values mean that the measurement is running; different ones mean that it stands at
// measuredTo.
void StartMeasuring() { perf.measuredFrom = measuredTo = platform::ClockMs(); }

// --- The run state ---

ErrorCode StartNew(bool fresh) {
    // Otherwise the sessions and times so far are kept and only the measurement begins anew.
    if (fresh) {
        perf = {};
        perf.sessions = 1;
        perf.firstStart = perf.thisStart = CurrentTimeStamp();
        perf.startedAt = platform::ClockMs();
    }
    StartMeasuring();
    perf.measuredMode = kMeasureNothing;
    return ErrorCode::kOk;
}

ErrorCode Save(std::span<uint8_t> block) {
    perf.savedAt = platform::ClockMs();
    // The measurement stands. Both ends move to the moment of saving, which keeps their distance:
    // from 1000, halted at 4000 and saved at 9000, it is stored as from 6000, still 3000 long.
    // Restore can then treat halted and running ones alike.
    if (measuredTo != perf.measuredFrom) {
        perf.measuredFrom += perf.savedAt - measuredTo;
        measuredTo = perf.savedAt;
    }
    ByteWriter writer;
    writer.U16(perf.sessions);
    for (uint32_t field : {perf.firstStart, perf.previousStart, perf.thisStart, perf.startedAt, perf.savedAt,
                           perf.earlierSeconds, perf.measuredFrom, perf.measuredIcon}) {
        writer.U32(field);
    }
    writer.U16(perf.measuredMode);
    std::ranges::copy(writer.bytes(), block.begin());
    return ErrorCode::kOk;
}

// A new session begins.
ErrorCode Restore(std::span<const uint8_t> block) {
    ByteReader reader(block);
    perf.sessions = static_cast<uint16_t>(reader.U16() + 1);
    for (uint32_t* field : {&perf.firstStart, &perf.previousStart, &perf.thisStart, &perf.startedAt,
                            &perf.savedAt, &perf.earlierSeconds, &perf.measuredFrom, &perf.measuredIcon}) {
        *field = reader.U32();
    }
    perf.measuredMode = static_cast<MeasureMode>(reader.U16());

    uint32_t now = platform::ClockMs();
    if (perf.savedAt != 0) {
        // Needs the old startedAt, so it comes before that is set to now. The earlier session
        // counts up to its last save.
        perf.earlierSeconds += (perf.savedAt - perf.startedAt) / 1000;
        // Leaves out the time between the sessions. Saved at 9000 with 6000 as its start and
        // restored at 20000, the measurement starts at 17000 and is still 3000 long.
        perf.measuredFrom += now - perf.savedAt;
    }
    measuredTo = perf.measuredFrom;
    // Must precede the next line, which overwrites the value.
    perf.previousStart = perf.thisStart;
    perf.thisStart = CurrentTimeStamp();
    perf.startedAt = now;
    perf.savedAt = 0;
    // These are not in the block. GoOnFromLearnerAct therefore has to come after the restore, or
    // its time is lost here.
    perf.actedAt = perf.lastActAt = 0;
    return ErrorCode::kOk;
}

void HandleEvent(RunStateEvent event) {
    uint32_t now = platform::ClockMs();
    if (event == RunStateEvent::kPause) {
        // A pause in the very millisecond in which the measurement began would leave both values
        // equal, which means running; hence one more.
        measuredTo = now == perf.measuredFrom ? now + 1 : now;
    } else if (event == RunStateEvent::kResume && measuredTo != perf.measuredFrom) {
        // Moves the start on by the length of the pause: from 1000, halted at 5000 and resumed at
        // 8000, it counts from 4000, so 4000 have passed as before.
        perf.measuredFrom += now - measuredTo;
        measuredTo = perf.measuredFrom;
    }
}

// --- Variables ---

std::string HoursAndMinutes(uint32_t seconds) {
    // Seconds are cut off: 3725 gives 1:02.
    return FormatString("%d:%02d", seconds / 3600, seconds / 60 % 60);
}
uint32_t SessionTime() { return platform::ClockMs() - perf.startedAt; }

// The times as text drop the seconds while the hours keep their fraction: 5400 seconds read 1:30
// and 1.5.
constexpr VariableHandler kVariables[] = {
    VARIABLE_ROW("Sessions", int32_t{perf.sessions}),
    VARIABLE_ROW("FirstDate", FormatShortDate(perf.firstStart)),
    VARIABLE_ROW("StartTime", FormatTime(perf.thisStart, false)),
    VARIABLE_ROW("ElapsedDays", (CurrentTimeStamp() - perf.firstStart) / 86400.0),
    VARIABLE_ROW("TotalTime", HoursAndMinutes(GetElapsedSeconds())),
    VARIABLE_ROW("TotalHours", GetElapsedSeconds() / 3600.0),
    VARIABLE_ROW("SessionTime", HoursAndMinutes(SessionTime() / 1000)),
    VARIABLE_ROW("SessionHours", SessionTime() / 3600000.0),
};

uint32_t PerfElapsed() {
    // While an icon is waited for, the clock is used even if measuredTo differs.
    bool stands = perf.measuredMode == kMeasureNothing && measuredTo != perf.measuredFrom;
    return (stands ? measuredTo : platform::ClockMs()) - perf.measuredFrom;
}

}  // namespace

const PerfState& GetPerfState() { return perf; }

void NoteLearnerAct() {
    // Each act moves the one before it into actedAt: after acts at 100, 200 and 300 it holds 200.
    // At the first act of a session lastActAt is 0, and the maximum keeps what GoOnFromLearnerAct
    // set.
    perf.actedAt = std::max(perf.actedAt, std::exchange(perf.lastActAt, std::time(nullptr)));
}

// The clock of the machine where that was may be ahead.
void GoOnFromLearnerAct(int64_t actedAt) { perf.actedAt = std::min<int64_t>(actedAt, std::time(nullptr)); }

uint32_t GetElapsedSeconds() { return perf.earlierSeconds + SessionTime() / 1000; }

void StartPerfTiming(MeasureMode mode, NodeId icon) {
    // Leaves measuredFrom alone; the count begins in StopPerfTiming.
    perf.measuredMode = mode;
    perf.measuredIcon = icon;
}

void StopPerfTiming(MeasureMode mode, uint8_t type, NodeId icon) {
    if (perf.measuredMode == kMeasureNothing || mode != perf.measuredMode) return;
    // An icon of 0 stands for whichever icon is awaited, provided that its type fits.
    if (icon != perf.measuredIcon && (icon != 0 || NodeGetType(perf.measuredIcon) != type)) return;
    StartMeasuring();
    // No icon is waited for any more, which lets PerfTimeoutReached answer from now on.
    StartPerfTiming(kMeasureNothing, 0);
}

bool PerfTimeoutReached(double seconds) {
    // Until the awaited icon reports, measuredFrom still belongs to an older measurement.
    if (perf.measuredMode != kMeasureNothing) return false;
    return measuredTo != perf.measuredFrom || PerfElapsed() * kMilliseconds >= seconds;
}

void StartTiming() {
    SetVariableHandlers(kVariables);
    SetRunStateHandler(RunStateModule::kTiming,
                       {.startNew = StartNew, .restore = Restore, .save = Save, .event = HandleEvent});
}

}  // namespace player
