// Jumps and calls within a piece.
#include "player/engine/walk/jumps.h"

#include "player/engine/state/branch_data.h"
#include "player/engine/walk/kernel.h"
#include "player/engine/walk/step_plan.h"
#include "tests/engine/piece_run.h"

namespace player {
namespace {

// Each calculation adds its own character to s, so s tells the way the walk took. A plain run
// gives "SA1" and stops at W, which waits for a key; P2, the second path of the decision, is
// reached here by a jump.
constexpr std::string_view kPiece = R"(
piece "Jumps"
variable s = ""
variable jumps
calculation "Start"
    script
        s := s ^ "S"
map "M"
    calculation "A"
        script
            s := s ^ "A"
    decision "D"
        calculation "P1"
            script
                s := s ^ "1"
        calculation "P2"
            script
                s := s ^ "2"
                jumps := jumps + 1
                if jumps < 2 then GoTo(IconID@"P2")
wait "W"
    ends_by_key
calculation "Sub"
    script
        s := s ^ "c"
)";

TEST(Jumps, LeadIntoContainersAsIfTheyHadChosen) {
    PieceRun piece(kPiece);
    GoTo(PieceRun::Icon("P2"), kEraseLeft);
    EXPECT_EQ(BranchDataOf(PieceRun::Icon("D")).value, PieceRun::Icon("P2"));
    EXPECT_EQ(BranchDataOf(PieceRun::Icon("D")).count, 1);
    EXPECT_EQ(GetLastDecisionIcon(), PieceRun::Icon("D"));
    // The jump came before the first step, so Start and A are passed over and leave no letter. P2
    // then asks for a jump to itself: a second run of it would make s "22".
    piece.Run();
    // Jumping to the icon that runs does nothing.
    EXPECT_EQ(PieceRun::Value("s"), "2");
    EXPECT_EQ(KernelCurrentIcon(), PieceRun::Icon("W"));
}

// Top and Back form a loop that ends once n is 5. Had the script gone on behind its GoTo, n would
// have become 100 in the first lap and 101 in Top.
TEST(Jumps, ByScriptsEndTheScript) {
    PieceRun piece(R"(
piece "Loop"
variable n
calculation "Top"
    script
        n := n + 1
map "M"
    calculation "Back"
        script
            if n < 5 then
                GoTo(IconID@"Top")
                n := 100
            end if
)");
    piece.Run();
    EXPECT_TRUE(KernelIsEnded());
    EXPECT_EQ(PieceRun::Value("n"), "5");
}

TEST(Calls, ReturnToTheIconThatWaits) {
    PieceRun piece(kPiece);
    piece.Run();
    NodeId wait = PieceRun::Icon("W"), called = PieceRun::Icon("Sub");
    ASSERT_EQ(KernelCurrentIcon(), wait);
    CallIcon(called, false);
    EXPECT_EQ(GetCalledFrom(called), wait);
    EXPECT_EQ(CallStackText(), "Calc \"Sub\" called from Wait \"W\"\r");
    EXPECT_FALSE(ExecKernelStep());
    EXPECT_EQ(PieceRun::Value("s"), "SA1c");
    // What the caller waited for may end meanwhile.
    EXPECT_TRUE(KernelEndWait(wait));
    EXPECT_TRUE(CallReturn(called));
    EXPECT_EQ(KernelCurrentIcon(), wait);
    // The wait was ended during the call, so the return finds W ready to be left and not in
    // kStateWait.
    EXPECT_EQ(KernelState(), kStateLeave);
    // The first return has used up the call, so a second one finds nothing to return to.
    EXPECT_FALSE(CallReturn(called));
}

TEST(Calls, AreForgottenByAJumpOut) {
    PieceRun piece(kPiece);
    piece.Run();
    CallIcon(PieceRun::Icon("Sub"), false);
    GoTo(PieceRun::Icon("A"), 0);
    EXPECT_TRUE(KernelCallList().empty());
    EXPECT_EQ(KernelCurrentIcon(), PieceRun::Icon("A"));
}

constexpr std::string_view kResponses = R"(
piece "Responses"
wait "W"
    ends_by_key
map "M"
    interaction "I"
        calculation "Help" button
            branch = return
)";

TEST(Calls, OfAResponseReturnToWhereItWasTaken) {
    PieceRun piece(kResponses);
    piece.Run();
    NodeId help = PieceRun::Icon("Help");
    JumpToIcon(help);
    EXPECT_TRUE(ReturnFromCall(help));
    EXPECT_EQ(KernelCurrentIcon(), PieceRun::Icon("W"));
    EXPECT_EQ(KernelState(), kStateWait);

    // GoTo leads to the same icon but notes no caller, so the response ends at its own
    // interaction, which is entered again, and not at W.
    GoTo(help, 0);
    EXPECT_FALSE(ReturnFromCall(help)) << "nobody called it";
    EXPECT_EQ(KernelCurrentIcon(), PieceRun::Icon("I"));
    EXPECT_EQ(KernelState(), kStateEnter);
}

}  // namespace
}  // namespace player
