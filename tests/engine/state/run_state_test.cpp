// What is saved of a run and how it goes on: the exact form of the records, damaged ones, and the real program from
// one start to the next.
#include "player/engine/state/run_state.h"

#include <fcntl.h>

#include <cstdlib>
#include <functional>
#include <random>
#include <sstream>

#include "player/core/checksum.h"
#include "player/core/item_list.h"
#include "player/engine/presentation/sequences.h"
#include "player/engine/state/branch_data.h"
#include "player/engine/state/records_file.h"
#include "player/engine/state/score.h"
#include "player/engine/state/timing.h"
#include "player/store/records/record_file.h"
#include "tests/engine/piece_run.h"
#include "tests/engine/played_piece.h"
#include "tests/platform/test_drives.h"
#include "tests/store/quiet_piece_host.h"

namespace player {
namespace {

// Checks how a run is saved into a records file and taken up again, on two levels. The SavedRun
// tests work within one process: they save a session, change, replace or damage its file, open it
// again and ask the engine what came back. The Sessions tests start the player program several
// times in one folder and judge by the log that the piece has written. Record session, clock and
// piece host are shared by the process, so a session is closed before another is begun on the
// file.
constexpr RecordId kState = MakeId(kLearnerSlot, 1);
// Items of record 1: the kernel's block and the stamp. Bytes 4 to 7 of the stamp hold a sum over
// the kernel's block, so a test that changes a summed byte has to renew the sum or expect a
// refusal.
constexpr uint16_t kKernelItem = 1, kStampItem = 10000;

// n begins at 1 and the script makes it 2, so "2" after a resume proves that the value came from
// the records and not from the piece's beginning. The text in long brings a record of its own into
// the file.
constexpr std::string_view kLesson = R"(
piece "Lesson"
    resumes
variable n = 1
variable long = ""
decision "D"
    calculation "P"
        script
            n := n + 1
            long := "a text that needs a record"
wait "W"
    ends_by_key
)";

// A piece that runs with a records file, whose session can be closed and opened again.
class SavedRun : public PieceRun {
 public:
    explicit SavedRun(std::string_view text) : PieceRun(text) {
        CloseRecordSession();
        EXPECT_EQ(NewRecordSession(&records), ErrorCode::kOk);
    }
    ErrorCode Resume() {
        CloseRecordSession();
        return OpenRecordSession(records, false);
    }
    // Saves, changes record 1 behind the session's back, and opens it.
    template <class Change>
    ErrorCode ResumeChanged(Change change) {
        EXPECT_EQ(SaveRecordSession(true), ErrorCode::kOk);
        // The change is made in a copy, so it has to be stored again, and flushed, before Resume
        // closes the session.
        TaggedItemList state(*LoadRecordCopy(kState));
        change(state);
        EXPECT_EQ(StoreRecord(kState, kAnyRecordType, state.bytes()), ErrorCode::kOk);
        EXPECT_EQ(FlushRecordsFile(), ErrorCode::kOk);
        return Resume();
    }

    FileSpec records{"C:\\LESSON.REC"};
};

TEST(RunState, HasItsExactForm) {
    SavedRun run(kLesson);
    run.Run();
    ASSERT_EQ(SaveRecordSession(false), ErrorCode::kOk);

    std::ifstream file(run.Path("LESSON.REC"), std::ios::binary);
    std::string head(16, 0);
    file.read(head.data(), 16);
    // The length is given because the literal contains zero bytes; without it the string would end
    // after nine characters. The byte at offset 12, F9 here, is the one that
    // LeaveTheRecordsOfANewerPlayerAlone turns into F8.
    EXPECT_EQ(head, std::string("WSTU\xA8\xAC\xAB\xAA\x16\0\0\0\xF9\xFF\xFF\xFF", 16));

    const TaggedItemList state(*LoadRecordCopy(kState));
    std::vector<size_t> lengths;
    ItemListForEach(state, [&lengths](uint16_t id, std::span<const uint8_t> item) {
        if (id <= kStampItem) lengths.push_back(item.size());  // whatever is new follows
        return true;
    });
    EXPECT_EQ(lengths, (std::vector<size_t>{74, 36, 2, 14, 6,  6,  10, 52, 32, 12, 12, 4,
                                            20, 6,  1, 1,  20, 20, 16, 18, 16, 42, 50, 14}));
    std::span<const uint8_t> stamp = state.Find(kStampItem);
    EXPECT_EQ(Bytes(stamp.end() - 6, stamp.end()), (Bytes{0, 0, 0, 0, 0x9F, 2}));
}

TEST(RunState, LongTextsHaveARecordEach) {
    SavedRun run(kLesson);
    size_t records[2] = {};
    for (size_t i = 0; i < 2; ++i) {
        // The first text has 7 characters, the second 8. The one record more marks the limit
        // exactly: from 8 on, a text takes a record to itself.
        PieceRun::Assign("long", std::string(7 + i, 'x'));
        EXPECT_EQ(SaveRecordSession(true), ErrorCode::kOk);
        records[i] = GetRecordFile(kLearnerSlot)->numbers().size();
    }
    EXPECT_EQ(records[1], records[0] + 1);
}

TEST(RunState, ARestartLeavesNoRecordsBehind) {
    SavedRun run(kLesson);
    run.Run();
    SetIconLogDepth(5);
    RestartRunState();
    // Counted after a first restart, so that the second round can be measured against it. What the
    // second run has made, the record of its text included, must be gone again; record 1 may
    // remain.
    size_t records = GetRecordFile(kLearnerSlot)->numbers().size();
    run.Run();
    SetIconLogDepth(5);
    EXPECT_EQ(SaveRecordSession(true), ErrorCode::kOk);
    RestartRunState();
    EXPECT_EQ(GetRecordFile(kLearnerSlot)->numbers().size(), records + 1)
        << "record 1, which the save has made";
    EXPECT_EQ(PieceRun::Value("n"), "1");
    EXPECT_EQ(GetPerfState().sessions, 1);
}

TEST(RunState, KnowsAnotherPiecesRecords) {
    SavedRun run(kLesson);
    run.Run();
    auto change = [](size_t byte) {
        return [byte](TaggedItemList& state) { state.Find(kKernelItem)[byte] ^= 1; };
    };
    // Of the block's 74 bytes, 18 whole longs cover offsets 0 to 71, so byte 73 lies beyond the
    // sum and byte 3 within it. The refused file is opened twice, as a refusal must not rewrite
    // it.
    EXPECT_EQ(run.ResumeChanged(change(73)), ErrorCode::kOk) << "the last bytes are not part of the sum";
    EXPECT_EQ(run.ResumeChanged(change(3)), ErrorCode::kWrongSize);
    EXPECT_FALSE(RecordSessionIsActive());
    EXPECT_EQ(run.Resume(), ErrorCode::kWrongSize) << "the file stays as it is";
}

// The old player kept its variables in records of another type: to begin afresh is better than not to open.
TEST(RunState, VariablesOfAnotherTypeMakeRecordsUnusable) {
    SavedRun run(kLesson);
    EXPECT_EQ(run.ResumeChanged([](TaggedItemList& state) {
        StoreU16(&state.Find(static_cast<uint16_t>(RunStateModule::kVariables))[0], 1);
    }),
              ErrorCode::kWrongSize);
}

// By a program that copies files to and fro, a teacher who tidies up, or a connection that broke and came back.
TEST(RunState, IsSavedWholeWhenTheFileWasReplacedOrDeleted) {
    SavedRun run(kLesson);
    SetPieceHost(QuietPieceHost());
    SetRecordsFile(run.records);
    run.Run();
    const std::string file = run.Path("LESSON.REC"), copy = run.Path("COPY");
    const std::function<void()> replace = [&] {
        // copy_file fails if its target exists; the rename takes COPY away again, so replace can
        // be called repeatedly. The content stays the same, but the name now belongs to another
        // file than the one opened before.
        std::filesystem::copy_file(file, copy);
        std::filesystem::rename(copy, file);
    };
    // On Linux an open descriptor keeps a deleted file alive, so writing through it would succeed
    // and yet leave nothing under the name.
    const std::function<void()> remove = [&] { std::filesystem::remove(file); };
    const std::function<void()> reconnect = [&] {
        // Descriptors that lead to the records file are pointed at /dev/null, opened for reading,
        // so writing through them fails as on a lost connection while their numbers stay taken.
        const int broken = open("/dev/null", O_RDONLY | O_CLOEXEC);
        for (const auto& link : std::filesystem::directory_iterator("/proc/self/fd")) {
            std::error_code ignored;
            if (std::filesystem::read_symlink(link, ignored) == file)
                dup2(broken, std::stoi(link.path().filename()));
        }
        close(broken);
        replace();
    };
    int n = 10;
    for (const auto& change : {replace, remove, reconnect}) {
        // The second time, the change meets a file that the save after the first change has made.
        for (int time = 0; time < 2; ++time) {
            ASSERT_EQ(SaveRecordSession(true), ErrorCode::kOk);
            change();
            PieceRun::Assign("n", ++n);
            ASSERT_EQ(SaveRecordSession(true), ErrorCode::kOk);
        }
        ASSERT_EQ(run.Resume(), ErrorCode::kOk);
        EXPECT_EQ(PieceRun::Value("n"), std::to_string(n));
        // Not assigned since the run, so a save that wrote just what had changed would have left
        // it out of the new file.
        EXPECT_EQ(PieceRun::Value("long"), "a text that needs a record");
    }
    SetPieceHost({});
}

// A program that copies files has brought them from another machine, where the learner went on.
TEST(RunState, NewerRecordsStayAndAllOthersAreKept) {
    SavedRun run(kLesson);
    SetPieceHost(QuietPieceHost());
    SetRecordsFile(run.records);
    const std::string file = run.records.Path(), aside = "C:\\LESSON.bak";
    const auto save = [&](const char* n) {
        PieceRun::Assign("n", n);
        EXPECT_EQ(SaveRecordSession(true), ErrorCode::kOk);
        return TextOf(file);
    };
    const auto bring = [&](const std::string& records) {
        ASSERT_TRUE(WriteText("C:\\COPY", records));
        std::filesystem::rename(run.Path("COPY"), run.Path("LESSON.REC"));
    };
    run.Run();
    // The three texts come from three sessions, each resumed from the one before. The session
    // opened later from first is therefore behind third, but not behind the other two.
    const std::string first = save("10");
    ASSERT_EQ(run.Resume(), ErrorCode::kOk);
    const std::string second = save("20");
    ASSERT_EQ(run.Resume(), ErrorCode::kOk);
    const std::string third = save("30");

    CloseRecordSession();
    bring(first);
    ASSERT_EQ(OpenRecordSession(run.records, false), ErrorCode::kOk);
    const std::string cut = third.substr(0, third.size() / 2);
    // None of the four counts as newer, the cut half of third included: the session's own state
    // takes the name, and what lay there moves aside unchanged.
    for (const std::string& replaced : {first, second, cut, std::string("foreign")}) {
        bring(replaced);
        EXPECT_TRUE(save("21") != replaced);
        EXPECT_TRUE(TextOf(aside) == replaced);
    }
    bring(third);
    // Now the file in place is newer: it stays as it is, and the session's own records go aside.
    // The last of them, kept in own, hold n as 23.
    for (const char* n : {"22", "23"}) EXPECT_TRUE(save(n) == third);
    const std::string own = TextOf(aside);
    // Then the learner has gone on here again. One act alone may only have closed the lesson.
    for (const bool goesOn : {false, true}) {
        NoteLearnerAct();
        EXPECT_EQ(save("24") != third, goesOn);
    }
    bring(own);
    ASSERT_EQ(run.Resume(), ErrorCode::kOk);
    EXPECT_EQ(PieceRun::Value("n"), "23");
    SetPieceHost({});
}

TEST(RunState, SystemSecondsGoOnThoughTheMachineWasStartedAnew) {
    constexpr uint16_t kSecondsItem = 10002;
    constexpr uint32_t kDay = 86400;
    SavedRun run(kLesson);
    // The first value lifts the machine's seconds to three days. Within the same process the lower
    // one then does not pull them back, nor does the higher one push them on.
    for (const uint32_t kept : {3 * kDay, kDay, 5 * kDay}) {
        ASSERT_EQ(run.ResumeChanged([kept](TaggedItemList& state) {
            uint8_t seconds[4];
            StoreU32(seconds, kept);
            ItemSet(state, kSecondsItem, seconds);
        }),
                  ErrorCode::kOk);
        EXPECT_NEAR(platform::MachineSeconds(), 3 * kDay, 10) << "a lesson in between does not let them leap";
    }
}

TEST(RunState, AllModulesGoOnWhereTheyWere) {
    SavedRun run(kLesson);
    run.Run();
    EXPECT_EQ(KernelCurrentIcon(), PieceRun::Icon("W"));
    NodeId decision = PieceRun::Icon("D");
    ChangeBranchData(decision).eraseList.Add(42 << 2);
    // More than the records hold: it comes back as 65535, the largest 16-bit number, where a plain
    // narrowing would give 70000 - 65536 = 4464.
    ChangeBranchData(decision).count = 70000;
    IconRunStateSet(decision, IconField::kTimesTaken, 200);
    // If the first call gives 3, the second gives 4 and counter is 5, the number next in line.
    // Freeing just 3 leaves a gap, which must come back too: 3 free, 4 taken.
    unsigned free = NextSequenceNumber(), counter = NextSequenceNumber() + 1;
    FreeSequenceRange(free, free);
    QueueTask(TaskKind::kSave, 0, 1, 60000);
    PieceRun::Assign("TotalCorrect", 700);
    PieceRun::Assign("TotalWrong", 300);
    SetIconLogDepth(5);
    PieceRun::Wait(5000);

    ASSERT_EQ(SaveRecordSession(false), ErrorCode::kOk);
    uint32_t elapsed = TimerElapsed(BranchDataOf(decision).timeInIcon);
    CloseRecordSession();
    // Closing wipes the icons' state in memory, so what is found after opening comes from the
    // file.
    EXPECT_EQ(IconRunStateGet(decision, IconField::kTimesTaken), 0u);
    platform::AdvanceRehearsalClock(3600000);  // another day
    ASSERT_EQ(OpenRecordSession(run.records, false), ErrorCode::kOk);

    EXPECT_EQ(KernelCurrentIcon(), PieceRun::Icon("W"));
    EXPECT_EQ(KernelState(), kStateWait);
    EXPECT_EQ(PieceRun::Value("n"), "2");
    EXPECT_EQ(PieceRun::Value("long"), "a text that needs a record");
    EXPECT_TRUE(BranchDataOf(decision).eraseList.Contains(42 << 2));
    EXPECT_EQ(BranchDataOf(decision).count, 65535u);
    EXPECT_NEAR(TimerElapsed(BranchDataOf(decision).timeInIcon), elapsed, 100);
    EXPECT_EQ(IconRunStateGet(decision, IconField::kTimesTaken), 200u);
    EXPECT_EQ(IconRunStateGet(decision, IconField::kLeft), 1u);
    EXPECT_EQ(CurrentSequenceNumber(), counter);
    EXPECT_TRUE(SequenceIsFree(free) && !SequenceIsFree(free + 1));
    EXPECT_TRUE(HasEngineTask(TaskKind::kSave, 0, 1));
    EXPECT_EQ(PieceRun::Value("PercentCorrect"), "70");
    EXPECT_EQ(GetIconLogDepth(), 5);
    EXPECT_EQ(GetPerfState().sessions, 2);
    EXPECT_NEAR(GetElapsedSeconds(), 5, 1) << "the time between the sessions does not count";
    platform::AdvanceRehearsalClock(75 * 60000);
    EXPECT_EQ(PieceRun::Value("TotalTime"), "1:15");
}

TEST(RunState, TimeLimitsGoOnWithWhatWasLeft) {
    SavedRun run(R"(
piece "Limits"
    resumes
decision "D"
    time = "20"
    map "P"
        wait "Short"
            time = "10"
        wait "Long"
            time = "100"
wait "Behind"
    time = "10"
)");
    run.Run();
    auto passes = [&run](uint32_t milliseconds, std::string_view leadsTo) {
        PieceRun::Wait(milliseconds);
        EXPECT_EQ(KernelCurrentIcon(), PieceRun::Icon(leadsTo)) << "after " << milliseconds;
        ASSERT_EQ(SaveRecordSession(false), ErrorCode::kOk);
        ASSERT_EQ(run.Resume(), ErrorCode::kOk);
    };
    // Short has 10 seconds: 6 and 3.5 leave it waiting, one more ends it at 10.5. The decision's
    // own 20 run on over both icons: 19.5 after the next 9, and the following second leads to
    // Behind although Long had 100. Behind then outlasts 9 seconds and ends the piece within the
    // last 1.5.
    passes(6000, "Short");
    passes(3500, "Short");
    passes(1000, "Long");
    passes(9000, "Long");
    passes(1000, "Behind");
    passes(9000, "Behind");
    PieceRun::Wait(1500);
    EXPECT_TRUE(KernelIsEnded());
}

// Whatever the blocks and records hold: the session begins or is refused, and can then be run or made anew.
TEST(RunState, SurvivesDamagedRecords) {
    SavedRun run(kLesson);
    std::mt19937 random(1);
    int refused = 0;
    for (int round = 0; round < 150; ++round) {
        run.Run(100000);
        ErrorCode error = run.ResumeChanged([&](TaggedItemList& state) {
            for (int change = 0; change < 3; ++change) {
                std::span<uint8_t> block = state.Find(static_cast<uint16_t>(1 + random() % kRunStateModules));
                block[random() % block.size()] =
                    static_cast<uint8_t>(random() % 4 == 0 ? 0xFF : random() % 8);
            }
            // Without a new sum, a change in the kernel's block would be refused at once, as in
            // KnowsAnotherPiecesRecords, and the damage would not reach the modules.
            StoreU32(&state.Find(kStampItem)[4], SumLongs(state.Find(kKernelItem)));
            std::vector<uint16_t> numbers = GetRecordFile(kLearnerSlot)->numbers();
            uint16_t number = numbers[random() % numbers.size()];
            Bytes record = LoadRecordCopy(MakeId(kLearnerSlot, number)).value_or(Bytes());
            // Record 1 is left out because ResumeChanged stores the changed state over it
            // afterwards. An empty record has no byte to change, and a remainder by its size would
            // divide by zero.
            if (number != 1 && !record.empty()) {
                record[random() % record.size()] = static_cast<uint8_t>(random());
                if (random() % 4 == 0) record.resize(random() % record.size());
                EXPECT_EQ(WriteRecord(number, std::move(record)), ErrorCode::kOk);
            }
        });
        if (error == ErrorCode::kOk) {
            PieceRun::Wait(10);
        } else {
            ++refused;
        }
        CloseRecordSession();
        ASSERT_EQ(NewRecordSession(&run.records), ErrorCode::kOk);
    }
    EXPECT_GT(refused, 10);
}

TEST(RunState, IconsBeginAsThePieceSays) {
    PieceRun made("piece \"P\"\ncalculation \"A\"\n");
    EXPECT_EQ(IconRunStateGet(PieceRun::Icon("A"), IconField::kAvailable), 1u);
}

TEST(RunState, ButAPieceMayBringItsIconFlags) {
    PieceRun brought(
        "piece \"P\"\nrecord \"flags\" type 29 = u16 1 0 zeros 28 u32 0x50000\ncalculation \"A\"\n");
    // 0x50000 has 5 in its upper half and 0 in its lower: taken five times and not available,
    // where IconsBeginAsThePieceSays finds the icon available.
    EXPECT_EQ(IconRunStateGet(PieceRun::Icon("A"), IconField::kAvailable), 0u);
    EXPECT_EQ(IconRunStateGet(PieceRun::Icon("A"), IconField::kTimesTaken), 5u);
}

TEST(Score, KeepsItsCountersInTheirRange) {
    PieceRun run("piece \"Score\"\ninteraction \"Ask\"\n    keypress \"a\"\n        judgement = correct\n");
    PieceRun::Assign("TotalCorrect", 65535);
    PieceRun::Assign("TotalWrong", 1);
    CountJudgedResponse(PieceRun::Icon("Ask"), PieceRun::Icon("a"));
    EXPECT_EQ(PieceRun::Value("TotalCorrect"), "65535");
    EXPECT_EQ(PieceRun::Value("JudgedResponses"), "1");
    // 65535 of 65536 are 99.998 percent: the share is cut, not rounded to 100.
    EXPECT_EQ(PieceRun::Value("PercentCorrect"), "99");
    PieceRun::Assign("TotalCorrect", -5);
    EXPECT_EQ(PieceRun::Value("TotalCorrect"), "0");
    PieceRun::Assign("TotalWrong", 0);
    EXPECT_EQ(PieceRun::Value("PercentWrong"), "0");
}

TEST(Sequences, FlatPiecesNeverRunOutOfThem) {
    std::string text = "piece \"Flat\"\nvariable n\n";
    // If each decision kept just one number, 1200 would be used up. A counter below 511 at the end
    // shows that numbers are given back.
    for (int i = 0; i < 1200; ++i)
        text += "decision \"D" + std::to_string(i) +
                "\"\n    calculation \"P\"\n        script\n            n := n + 1\n";
    PieceRun run(text);
    run.Run(100000);
    EXPECT_EQ(PieceRun::Value("n"), "1200");
    EXPECT_LT(CurrentSequenceNumber(), 511u);
}

// --- From one start of the program to the next ---

class Sessions : public testing::Test {
 protected:
    static constexpr const char* kRecords = "c/WINDOWS/Q6W_DATA/LESSON.rec";

    void Make(std::string_view text, const std::string& name = "LESSON.Q6R") {
        Bytes piece = MakeTestPiece(text);
        player.Write(name, {piece.begin(), piece.end()});
    }
    // Each call is a whole start of the program, which has to end with status 0. The output is
    // returned because messages appear in it, such as "message 15 ".
    std::string Play(const std::string& steps = "wait 1000\n", const std::string& piece = "LESSON.Q6R") {
        RehearsedPlayer::Run run = player.Play(steps, piece);
        EXPECT_EQ(run.status, 0) << run.output;
        return run.output;
    }
    // What the piece has written.
    std::string Log() { return player.Read("c/LOG.TXT"); }

    RehearsedPlayer player;
};

// "start " marks a beginning, "next " the passing of the first wait, followed by n and the
// session's number: "next 12 " is n = 1 in session 2. Behind X nothing is logged, so a start that
// stands there adds nothing.
constexpr std::string_view kLogged = R"(
piece "Lesson"
    resumes
variable n
calculation "Start"
    script
        n := n + 1
        AppendExtFile("C:\\LOG.TXT", "start ")
wait "W"
    ends_by_key
calculation "Next"
    script
        AppendExtFile("C:\\LOG.TXT", "next " ^ n ^ Sessions ^ " ")
wait "X"
    ends_by_key
)";

TEST_F(Sessions, GoOnAtTheSameIcon) {
    Make(kLogged);
    Play();
    EXPECT_EQ(Log(), "start ");
    Play("wait 500\nkey a\nwait 500\n");
    EXPECT_EQ(Log(), "start next 12 ") << "the second session begins at the wait";

    // Another version of the piece has another length: the learner begins anew, and the old records lie aside.
    Make(std::string(kLogged) + "calculation \"More\"\n    script\n        n := 5\n");
    Play("wait 500\nkey a\nwait 500\n");
    EXPECT_EQ(Log(), "start next 12 start next 11 ");
    Make(kLogged);
    Play("wait 500\nkey a\nwait 500\n");
    EXPECT_EQ(Log(), "start next 12 start next 11 ") << "the old version still stands at its last wait";
}

TEST_F(Sessions, GoOnInAnotherCodePage) {
    const auto play = [this](const std::string& lesson, const std::string& codePage) {
        player.Write("c/WINDOWS/Q6W.INI", "[System]\r\nCodePage=" + codePage + "\r\n");
        Play("wait 500\nkey a\nwait 500\n", lesson);
    };
    for (const auto& [begun, next] : {std::pair("1251", "1252"), {"1252", "1251"}}) {
        const std::string lesson = "\u0423\u0440\u043E\u043A" + std::string(begun) + ".Q6R";
        Make(kLogged, lesson);
        play(lesson, begun);
        play(lesson, next);
        Make(std::string(kLogged) + "calculation \"A new version\"\n", lesson);
        // For a lesson, the first play logs "start next 11 "; the one in the other code page goes
        // on at X and logs nothing. The new version begins anew once and is found again the second
        // time: two entries a lesson, four in the end.
        for (int session = 0; session < 2; ++session) play(lesson, next);
    }
    EXPECT_EQ(Log(), "start next 11 start next 11 start next 11 start next 11 ");
}

// What a lesson measures goes on while the player is closed.
TEST(SystemSeconds, AreThoseOfTheMachine) {
    PlayedPiece piece(R"(
piece "Exam"
    resumes
variable begun
calculation "Begin"
    script
        begun := SystemSeconds
wait ""
    time = "1"
calculation "Break"
    script
        Quit()
calculation "Go on"
    script
        Note(SystemSeconds > begun + 1)
        Quit()
)");
    // The first start sets begun, waits and quits at Break. The second goes on behind Break, so it
    // compares the seconds with those of a process that has ended.
    EXPECT_EQ(piece.PlayOnRealClock(), "");
    EXPECT_EQ(piece.PlayOnRealClock(), "1");
}

// In the lesson they had clicked Next and the hot spot and typed "ca": records of a newer form are made that way, too.
TEST_F(Sessions, GoOnWithWhatEarlierPlayersSaved) {
    const std::string folder = TestDataFolder() + "/progress";
    const auto copy = [this](const std::filesystem::path& from, const std::string& to) {
        std::ifstream file(from, std::ios::binary);
        player.Write(to, {std::istreambuf_iterator<char>(file), {}});
    };
    copy(folder + "/lesson.q6r", "LESSON.Q6R");
    int records = 0;
    for (const auto& saved : std::filesystem::directory_iterator(folder)) {
        if (saved.path().extension() != ".rec") continue;
        ++records;
        copy(saved, kRecords);
        player.Write("c/LOG.TXT", "");
        // The "t" completes the "ca" typed before the save; "cat" in the log shows that half an
        // answer was kept.
        Play("wait 300\ntype t\nkey Enter\nwait 300\n");
        EXPECT_EQ(Log(), "cat 2 two ") << saved.path();
    }
    EXPECT_GT(records, 0);
}

// Their records have one name, and each piece finds its own again.
TEST_F(Sessions, PiecesOfOneNameKeepApart) {
    auto counting = [](const std::string& course, const std::string& more) {
        return "piece \"Course\"\n    resumes\nvariable n\n" + more +
               "interaction \"\"\n    calculation \"l\" keypress\n        script\n            n := n + 1\n"
               "            AppendExtFile(\"C:\\\\LOG.TXT\", \"" +
               course + " \" ^ n ^ \";\")\n";
    };
    Make(counting("math", ""), "c/A/COURSE.Q6R");
    Make(counting("folk", ""), "c/B/COURSE.Q6R");  // of the same length
    Make(counting("french", "variable other\n"), "c/C/COURSE.Q6R");
    // "math" and "folk" have four letters, so length cannot tell these pieces apart. The order
    // leaves a piece and comes back to it: A counts 1, 2, and then 3 after B and C have had their
    // turn.
    for (const char* folder : {"A", "A", "B", "C", "A", "B", "C"})
        Play("wait 200\ntype l\nwait 200\n", std::string("c/") + folder + "/COURSE.Q6R");
    EXPECT_EQ(Log(), "math 1;math 2;folk 1;french 1;math 3;folk 2;french 2;");
}

// So do those of a piece that keeps none, and is left only for a while.
TEST_F(Sessions, AReturnFindsThePieceThatWasLeft) {
    // Main has no resumes, yet its place must outlast the unit, which bears the same file name.
    // Were it lost, the return would begin Main again and log "main " twice.
    Make(R"(
piece "Main"
calculation "Go"
    script
        AppendExtFile("C:\\LOG.TXT", "main ")
        JumpFileReturn("UNIT1\\MAIN")
calculation "Back"
    script
        AppendExtFile("C:\\LOG.TXT", "back ")
wait "W"
    ends_by_key
)",
         "c/MAIN.Q6R");
    Make(R"(
piece "Unit"
    resumes
calculation "Unit"
    script
        AppendExtFile("C:\\LOG.TXT", "unit ")
        QuitRestart(0)
)",
         "c/UNIT1/MAIN.Q6R");
    Play("wait 500\n", "c/MAIN.Q6R");
    EXPECT_EQ(Log(), "main unit back ");
}

TEST_F(Sessions, LeaveTheRecordsOfANewerPlayerAlone) {
    Make(kLogged);
    Play();
    std::string records = player.Read(kRecords), newer = records;
    // Offset 12 of the header is F9 in the records this player writes. After the two Cancel
    // answers the file must be the same byte for byte.
    newer[12] = '\xF8';
    player.Write(kRecords, newer);
    EXPECT_NE(Play("answer Cancel\nanswer Cancel\n").find("message 15 "), std::string::npos);
    EXPECT_EQ(player.Read(kRecords), newer);
    player.Write(kRecords, records);
    Play("wait 500\nkey a\nwait 500\n");
    EXPECT_EQ(Log(), "start next 12 ");
}

TEST_F(Sessions, QuitIsLeftNextTime) {
    Make(R"(
piece "Lesson"
    resumes
calculation "Q"
    script
        AppendExtFile("C:\\LOG.TXT", "quit ")
        Quit()
calculation "Next"
    script
        AppendExtFile("C:\\LOG.TXT", "next ")
        QuitRestart()
)");
    // The first start leaves at Q. The second goes on behind it, or it would quit there again;
    // Next then asks for a restart, so the third begins at Q.
    for (const char* log : {"quit ", "quit next ", "quit next quit "}) {
        Play("wait 100000\n");
        EXPECT_EQ(Log(), log);
    }
}

TEST_F(Sessions, KeepTheirRecordsWhereTheSettingsSay) {
    Make(kLogged);
    player.Write("c/WINDOWS/Q6W.INI", "[Directory]\r\nRecordsLocation=C:\\ALL\r\n");
    Play();
    EXPECT_TRUE(player.Has("c/ALL/LESSON.rec"));
    player.Write("c/WINDOWS/Q6W.INI",
                 "[Directory]\r\nRecordsLocation=C:\\ALL\r\n[LESSON]\r\nRecordsLocation=C:\\OWN\\\r\n");
    Play();
    EXPECT_TRUE(player.Has("c/OWN/LESSON.rec"));
}

TEST_F(Sessions, SayThatTheDriveForTheRecordsIsMissing) {
    Make(kLogged);
    player.Write("c/WINDOWS/Q6W.INI", "[Directory]\r\nRecordsLocation=Q:\\ALL\r\n");
    EXPECT_NE(Play().find("Q:\\ALL\\LESSON.rec"), std::string::npos);
}

// A disk that is full, or nearly.
TEST_F(Sessions, ASaveThatFailsIsToldAndKeepsTheOneBefore) {
    // much grows to 12000 times six digits, 72000 characters, more than 32 blocks hold, whether a
    // block has 512 or 1024 bytes.
    Make(R"(
piece "Lesson"
    resumes
variable i
variable much = ""
wait "W"
    ends_by_key
calculation "Fill"
    script
        AppendExtFile("C:\\LOG.TXT", "fill ")
        repeat while i < 12000
            i := i + 1
            much := much ^ Random(100000, 999999, 1)
        end repeat
)");
    Play();
    std::string records = player.Read(kRecords), program = player.program;
    // A signal ignored by the shell stays ignored after exec: writing beyond the limit then fails
    // with an error that the player can report, where SIGXFSZ would end it.
    player.Write("limited",
                 "#!/bin/sh\ntrap '' XFSZ\nulimit -f 32\nexec " + ShellWord(program) + " \"$@\"\n");
    std::filesystem::permissions(player.Path("limited"), std::filesystem::perms::owner_all);
    player.program = player.Path("limited");
    EXPECT_NE(Play("wait 500\nkey a\nwait 500\n").find("message 57 "), std::string::npos);
    player.program = program;
    Play("wait 500\nkey a\nwait 500\n");
    EXPECT_EQ(Log(), "fill fill ");
}

// Two variables are assigned in one script and saved all the time. Whenever the player is killed, the next start finds
// both from the same save, and never from an older one than before.
TEST_F(Sessions, AKilledPlayerGoesOnAtTheLastSave) {
    // ResumeIcon sends the next start to Tell, which writes the saved pair over the log. Count and
    // Back save in an endless loop, so a kill can fall in the middle of a save.
    Make(R"(
piece "Lesson"
    resumes
variable a
variable b = ""
calculation "Start"
    script
        ResumeIcon := IconID@"Tell"
map "Forever"
    calculation "Count"
        script
            a := a + 1
            b := a ^ " and a text that needs a record of its own"
            SaveRecords()
    calculation "Back"
        script
            GoTo(IconID@"Count")
calculation "Tell"
    script
        WriteExtFile("C:\\LOG.TXT", a ^ " " ^ b)
)");
    player.Write("steps.txt", "wait 1000000000\n");
    int last = 0, resumed = 0;
    double startUp = 0;  // seconds more on a machine that is too busy to get that far
    for (int round = 0; round < 10; ++round) {
        std::string wait = std::to_string(startUp + 0.1 * (2 + round % 5));
        // In the foreground, timeout waits until the killed player is gone: until then it holds the records.
        std::string command = "cd '" + player.Path("") +
                              "' && Q6_HOME=c Q6_REHEARSAL=steps.txt timeout --foreground -s KILL " + wait +
                              " " + ShellWord(player.program) + " LESSON.Q6R >/dev/null 2>&1";
        EXPECT_NE(std::system(command.c_str()), 0) << "it never ends by itself";
        std::istringstream log(Log());
        int a = 0, b = 0;
        // b starts with the value of a, as in "7 7 and a text", so the second number is read from
        // the front of b's text. The first round has nothing to tell, since Tell runs after a
        // resume; a later empty log lengthens the wait by half a second.
        if (!(log >> a >> b)) {  // nothing saved yet
            if (round > 0) startUp += 0.5;
            continue;
        }
        ++resumed;
        EXPECT_EQ(a, b);
        EXPECT_GE(a, last);
        last = a;
    }
    EXPECT_GT(resumed, 0);
}

TEST(RecordServices, ThatFailRaiseAnAlertAfterWhichNothingIsSaved) {
    SavedRun run(kLesson);
    ASSERT_EQ(SaveRecordSession(true), ErrorCode::kOk);
    run.Run();
    // Posted beforehand, as the loop holds the test until the alert is over. It asks for records
    // until 0 comes back, which is the failure.
    platform::PostQuitMessage(0);  // closes the alert
    while (NewRecord() != 0) continue;
    // Reports success though nothing is written: n is 1 after the resume, as first saved, not 2.
    EXPECT_EQ(SaveRecordSession(true), ErrorCode::kOk);
    ASSERT_EQ(run.Resume(), ErrorCode::kOk);
    EXPECT_EQ(PieceRun::Value("n"), "1");
}

}  // namespace
}  // namespace player
