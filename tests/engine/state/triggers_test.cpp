// Triggers tell when an expression has another value; sync points are icons that wait for one.
#include "player/engine/state/triggers.h"

#include <gmock/gmock.h>

#include "player/engine/state/branch_data.h"
#include "player/engine/state/records_file.h"
#include "player/engine/state/score.h"
#include "player/engine/walk/executors.h"
#include "player/engine/walk/jumps.h"
#include "player/engine/walk/sync_points.h"
#include "player/script/language/variable_table.h"
#include "player/script/values/script_object.h"
#include "tests/engine/piece_run.h"

namespace player {
namespace {

// Checks that triggers report an icon's expression when its value changes, and that sync points
// enter their icon once a time or condition is reached. A test attaches a trigger by kind, owner
// and expression number, assigns a variable, lets the pending triggers run and compares the text
// that the handler has left in told. That text outlives a test, so the Triggers fixture empties it
// and sets the handlers first. Events, jumps and a reopened session are further ways to the same
// handlers.
constexpr uint16_t kSum = 1040, kLarge = 1041, kScore = 1042, kClock = 1043, kConstant = 1044,
                   kLearner = 1045;

constexpr std::string_view kPiece = R"(
piece "Triggers"
    resumes
variable v = 1
variable w
variable list = list "[1, 2]"
display "A"
    expression 1040 = "v + list[1]"
    expression 1041 = "w > 2"
    expression 1042 = "TotalCorrect"
    expression 1043 = "SystemSeconds > 20000"
    expression 1044 = "1 + 1"
    expression 1045 = "FirstName ^ Checked"
display "B"
    expression 1040 = "v * 10"
movie "M"
    calculation "Timed"
        sync = time
        sync_time = "0.5"
        script
            w := 100
    calculation "Conditional"
        sync_condition = "v > 5"
        script
            w := 200
)";

std::string told;

// Writes the icon's name, the last digit of the expression number and the value, with a mark if
// the trigger carries a parameter: 1040 of B at 50 with parameter 7 becomes "B0=50! ".
void Tell(NodeId owner, uint16_t property, const ScriptValue& value, uint32_t parameter) {
    told += NodeGetName(owner) + std::to_string(property % 10) + "=" + ValueToString(value) +
            (parameter == 0 ? " " : "! ");
}

class Triggers : public testing::Test {
 protected:
    Triggers() {
        told.clear();
        SetTriggerHandler(TriggerKind::kMotion, Tell);
        SetTriggerHandler(TriggerKind::kDisplay, Tell);
    }
    static std::string Told() { return std::exchange(told, {}); }
    std::string After(std::string_view variable, const ScriptValue& value) {
        PieceRun::Assign(variable, value);
        RunPendingTriggers();
        return Told();
    }

    PieceRun piece{kPiece};
    NodeId a = PieceRun::Icon("A"), b = PieceRun::Icon("B"), movie = PieceRun::Icon("M");
};

TEST_F(Triggers, TellOfNewValuesOnly) {
    EXPECT_TRUE(AttachIconTrigger(TriggerKind::kMotion, a, kSum));
    EXPECT_TRUE(AttachIconTrigger(TriggerKind::kMotion, a, kSum)) << "the same one";
    EXPECT_TRUE(AttachIconTrigger(TriggerKind::kDisplay, b, kSum, 0, 7));
    EXPECT_TRUE(AttachIconTrigger(TriggerKind::kMotion, a, kLarge, kTruthOnly));
    EXPECT_FALSE(AttachIconTrigger(TriggerKind::kMotion, a, kConstant)) << "nothing can change it";
    EXPECT_FALSE(AttachIconTrigger(TriggerKind::kMotion, b, kLarge)) << "there is no such expression";

    // v is 5 and list[1] is 1, so A has 6; B has 5 * 10. The trigger attached twice tells once,
    // and the one for w > 2 is silent because its value has not changed.
    EXPECT_EQ(After("v", 5), "A0=6 B0=50! ");
    EXPECT_EQ(After("v", 5), "");
    EXPECT_FALSE(TriggersArePending());
    EXPECT_EQ(After("w", 3), "A1=1 ");
    EXPECT_EQ(After("w", 4), "");

    // A list that changes inside.
    ScriptValue list = GetVariable(kRootIcon, 0, FindVariableOrSysVar(kRootIcon, "list"));
    // The element changes without an assignment to list. The next pass, brought about here by w,
    // compares the values and finds 5 + 10.
    EXPECT_EQ(list.object()->SetAt(1, 10), ErrorCode::kOk);
    EXPECT_EQ(After("w", 5), "A0=15 ");

    // After this A's motion triggers tell nothing more: with v at 6, B alone is heard.
    RescanTriggers(TriggerKind::kMotion, a);
    EXPECT_EQ(After("v", 6), "B0=60! ");
}

TEST_F(Triggers, LookAgainAfterEventsAndAfterATime) {
    AttachIconTrigger(TriggerKind::kMotion, a, kScore);
    EXPECT_EQ(After("TotalCorrect", 3), "A2=3 ") << "a script may set the score";
    ResetScore();
    EXPECT_EQ(Told(), "");
    // Resetting the score does not call the handler; that is left to the next pass. RaiseIconEvent
    // further down calls it within the event.
    RunPendingTriggers();
    EXPECT_EQ(Told(), "A2=0 ");
    RaiseEvent(EngineEvent::kDecision);
    EXPECT_FALSE(TriggersArePending()) << "nobody listens for that";
    RaiseEvent(EngineEvent::kInteraction, movie);
    EXPECT_TRUE(TriggersArePending());
    PieceRun::Assign("TotalCorrect", 4);
    RaiseIconEvent(EngineEvent::kInteraction, 0);
    EXPECT_EQ(Told(), "A2=4 ") << "at once";

    AttachIconTrigger(TriggerKind::kMotion, a, kClock);
    PieceRun::Wait(600);
    EXPECT_EQ(Told(), "A3=0 ");
    // 20000 seconds, which together with the time already gone take SystemSeconds past the limit.
    platform::AdvanceRehearsalClock(20000000);
    PieceRun::Wait(600);
    EXPECT_EQ(Told(), "A3=1 ");
}

TEST_F(Triggers, FollowWhatScriptsAssignToThePlayersVariables) {
    AttachIconTrigger(TriggerKind::kMotion, a, kLearner);
    EXPECT_EQ(After("UserName", "Miller, ann"), "A5=Ann0 ");
    SetVariable(a, 0, VariableId("Checked"), 1);
    RunPendingTriggers();
    EXPECT_EQ(Told(), "A5=Ann1 ");
}

TEST_F(Triggers, MayBeAttachedAndDroppedByHandlers) {
    SetTriggerHandler(TriggerKind::kMotion, [](NodeId owner, uint16_t, const ScriptValue& value, uint32_t) {
        told += ValueToString(value) + " ";
        RescanTriggers(TriggerKind::kMotion, owner);
        AttachIconTrigger(TriggerKind::kDisplay, PieceRun::Icon("B"), kSum);
        PieceRun::Assign("v", 3);
        // Raised inside a handler, this does not tell of the trigger just attached for B: the next
        // pass does, with 3 * 10. The rescan has dropped A's own, hence B alone once v is 4.
        RaiseIconEvent(EngineEvent::kInteraction, 0);
    });
    AttachIconTrigger(TriggerKind::kMotion, a, kSum);
    EXPECT_EQ(After("v", 2), "3 ");
    RunPendingTriggers();
    EXPECT_EQ(Told(), "B0=30 ");
    EXPECT_EQ(After("v", 4), "B0=40 ");
}

TEST_F(Triggers, ComeBackWithTheRun) {
    FileSpec records("C:\\T.REC");
    CloseRecordSession();
    ASSERT_EQ(NewRecordSession(&records), ErrorCode::kOk);
    AttachIconTrigger(TriggerKind::kMotion, a, kSum);
    AttachIconTrigger(TriggerKind::kDisplay, b, kSum, 0, 7);
    EXPECT_EQ(After("v", 5), "A0=6 B0=50! ");
    ASSERT_EQ(SaveRecordSession(true), ErrorCode::kOk);
    CloseRecordSession();
    ASSERT_EQ(OpenRecordSession(records, false), ErrorCode::kOk);
    EXPECT_EQ(After("v", 5), "A0=6 B0=50! ") << "what they showed before is not known any more";
}

// Motions and sounds leave theirs behind in each page of a course.
TEST_F(Triggers, WorkHoweverManyThereAre) {
    FileSpec records("C:\\T.REC");
    CloseRecordSession();
    ASSERT_EQ(NewRecordSession(&records), ErrorCode::kOk);
    // Each has another parameter, which makes them 2000 triggers and not one, as the same trigger
    // attached twice would be. B's comes last and must still be reached.
    for (uint32_t earlier = 1; earlier <= 2000; ++earlier)
        ASSERT_TRUE(AttachIconTrigger(TriggerKind::kMotion, a, kSum, 0, earlier));
    ASSERT_TRUE(AttachIconTrigger(TriggerKind::kDisplay, b, kSum));
    EXPECT_THAT(After("v", 5), testing::EndsWith(" B0=50 "));
    ASSERT_EQ(SaveRecordSession(true), ErrorCode::kOk);
    CloseRecordSession();
    ASSERT_EQ(OpenRecordSession(records, false), ErrorCode::kOk);
    EXPECT_THAT(After("v", 6), testing::EndsWith(" B0=60 "));
}

TEST(WithinTriggers, FollowJumpsAndCalls) {
    PieceRun piece(R"(
piece "Within"
wait "Outside"
    ends_by_key
    expression 1040 = "Within@\"M\""
map "M"
    wait "Inside"
        ends_by_key
)");
    NodeId outside = PieceRun::Icon("Outside"), inside = PieceRun::Icon("Inside");
    piece.Run();
    told.clear();
    SetTriggerHandler(TriggerKind::kMotion, [](NodeId, uint16_t, const ScriptValue& value, uint32_t) {
        told += ValueToString(value);
    });
    AttachIconTrigger(TriggerKind::kMotion, outside, kSum);
    // No pass is run by hand: the jump, the call and the return tell at once. The value is 1
    // inside M, 0 in the called icon, 1 again after the return and 0 after the last jump.
    GoTo(inside, 0);
    EXPECT_EQ(told, "1");
    CallIcon(outside, false);
    EXPECT_EQ(told, "10");
    CallReturn(outside);
    EXPECT_EQ(told, "101");
    GoTo(outside, 0);
    EXPECT_EQ(told, "1010");
}

// --- Sync points ---

TEST_F(Triggers, SyncPointsAreEnteredWhenTheirTimeComes) {
    NodeId timed = PieceRun::Icon("Timed"), conditional = PieceRun::Icon("Conditional");
    IconRunStateSet(movie, IconField::kSequence, 1);  // as if it played
    KernelSetCurrent(movie, kStateWait);
    SyncSend(movie, SyncMessage::kArm);
    // The point lies at 0.5 seconds. 300 milliseconds are too few, the second spent after kJumped
    // does not count, and 300 more after kRearm make 600.
    PieceRun::Wait(300);
    EXPECT_EQ(KernelCurrentIcon(), movie);
    SyncSend(movie, SyncMessage::kJumped);
    PieceRun::Wait(1000);
    EXPECT_EQ(KernelCurrentIcon(), movie) << "its clock stands still";
    SyncSend(movie, SyncMessage::kRearm);
    PieceRun::Wait(300);
    EXPECT_EQ(PieceRun::Value("w"), "100");

    KernelSetCurrent(movie, kStateWait);
    // The condition has to turn from false to true: v at 6 enters the icon, 7 does not. After
    // kDisarm even 1 and then 8 bring nothing.
    PieceRun::Assign("v", 6);
    RunPendingTriggers();
    EXPECT_EQ(KernelCurrentIcon(), conditional);
    KernelSetCurrent(movie, kStateWait);
    PieceRun::Assign("v", 7);
    RunPendingTriggers();
    EXPECT_EQ(KernelCurrentIcon(), movie) << "it was true before";
    SyncSend(movie, SyncMessage::kDisarm);
    PieceRun::Assign("v", 1);
    RunPendingTriggers();
    PieceRun::Assign("v", 8);
    RunPendingTriggers();
    EXPECT_EQ(KernelCurrentIcon(), movie);
    EXPECT_NE(timed, 0u);
}

TEST_F(Triggers, SyncPointsKeepTheirClocksInTheRecords) {
    FileSpec records("C:\\T.REC");
    CloseRecordSession();
    ASSERT_EQ(NewRecordSession(&records), ErrorCode::kOk);
    KernelSetCurrent(movie, kStateWait);
    SyncSend(movie, SyncMessage::kArm);
    PieceRun::Wait(300);
    ASSERT_EQ(SaveRecordSession(true), ErrorCode::kOk);
    CloseRecordSession();
    platform::AdvanceRehearsalClock(3600000);
    ASSERT_EQ(OpenRecordSession(records, false), ErrorCode::kOk);
    // 300 before the save and 150 now make 450, the hour between not counted; the next 100 pass
    // the 500.
    PieceRun::Wait(150);
    EXPECT_EQ(PieceRun::Value("w"), "0");
    PieceRun::Wait(100);
    EXPECT_EQ(PieceRun::Value("w"), "100");
}

TEST_F(Triggers, SyncPointsTellTheirMovieWhenTheyAreDone) {
    SetIconExecutor(kMovieIcon, [](const IconExecMessage& message) -> uint16_t {
        if (message.code == kMsgChildDone) told += NodeGetName(message.param);
        return 0;
    });
    // The child's leaving is staged by hand. One kernel step then sends kMsgChildDone to the
    // movie, with the child as param, and the movie is the current icon again.
    KernelSetCurrent(PieceRun::Icon("Timed"), kStateLeave);
    ExecKernelStep();
    SetIconExecutor(kMovieIcon, nullptr);
    EXPECT_EQ(Told(), "Timed");
    EXPECT_EQ(KernelCurrentIcon(), movie);
}

}  // namespace
}  // namespace player
