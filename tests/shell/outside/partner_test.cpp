// The real program with a partner window that outside code has made in its process.
#include "player/script/language/function_table.h"
#include "tests/shell/outside/outside_piece.h"

using player::FunctionId;
using testing::HasSubstr;
using testing::Not;

namespace {

constexpr auto Script = OutsidePiece::Script;
const std::string kMakePartner = Script({"Meet()", R"(MakePartner(100, "TQKMainClass"))"});

// A command line with switches names no piece, so the player asks for one. Gives the log, then the player's output.
std::string PlayAsWizard(const OutsidePiece& piece,
                         const std::string& switches = "-targetwindow 100 -TargetIcon  7") {
    auto run = piece.RehearsedPlayer::Play("file C:\\PIECE.Q6R\nwait 9000\n", switches);
    EXPECT_EQ(run.status, 0) << run.output;
    return piece.Read("c/LOG.TXT") + "\n" + run.output;
}

TEST(Partner, IsCalledByScripts) {
    const std::string call = R"-(? CallTarget("List", "x") ^ "," ^ EvalStatus)-";
    OutsidePiece piece(
        WizardryFunctions(),
        Script({"? TargetIcon", call}) + kMakePartner +
            Script({
                R"-(PlanAnswer(0, 19, "[1, #b, point(2, 3)]", 0, 3))-",
                R"-(? ListCount(CallTarget("SetIconProperty", 1.5, #a, [2, "q\"r"])) ^ Seen())-",
                R"(PlanAnswer(0, 0, "text", 9, 0))",
                R"(? CallTarget("ReadExtFile", "x") ^ IOStatus ^ EvalMessage)",
                R"(PlanAnswer(0, 0, "", 0, 9999))",
                call,
                R"(PlanAnswer(50, 0, "no", 0, 0))",
                call,
            }) +
            "wait \"Never over\"\n    time = \"1\"\n" + Script({"? \"not reached\""}));
    std::string played = PlayAsWizard(piece);
    EXPECT_THAT(played,
                testing::StartsWith("7|,48|3call 2:1.500000 20:a 19:[2, \"q\\\"r\"];|text9text|,57|,50|\n"));
    EXPECT_THAT(played, HasSubstr("The target file is running. The wizard will quit."));
}

TEST(Partner, AWindowOfAnotherClassIsNone) {
    OutsidePiece piece(WizardryFunctions(), Script({"Meet()", R"(MakePartner(100, "tqkmainclass"))",
                                                    R"(? CallTarget("List", "1") ^ EvalStatus ^ Seen())"}));
    EXPECT_THAT(PlayAsWizard(piece), testing::AllOf(testing::StartsWith("48|\n"), Not(HasSubstr("wizard"))));
}

TEST(Partner, CallsOnlyWhatItMayWithSoundRecords) {
    auto call = [](uint16_t function, const std::string& rest) {
        return "? CallPlayer(" + std::to_string(function) + ", " + rest + ") ^ Seen()";
    };
    constexpr uint16_t kList = FunctionId("List"), kCount = FunctionId("ListCount");
    OutsidePiece piece(WizardryFunctions() + "variable secret\n",
                       kMakePartner + Script({
                                          call(kList, R"(1, 0, "[6]", 0)"),
                                          call(kList, R"(1, 0, "[6", 0)"),
                                          call(kCount, R"-(1, 19, "[1, rect(1, 2, 3, 4)]", 0)-"),
                                          call(kCount, R"(1, 19, "[secret]", 0)"),
                                          call(kCount, R"-(1, 19, "[Random(1, 2, 1)]", 0)-"),
                                          call(kCount, R"(1, 19, "5", 0)"),
                                          call(kCount, R"(0, 0, "", 0)"),
                                          call(kCount, R"(3, 0, "", 0)"),
                                          call(FunctionId("CloseWindow"), R"(1, 0, "", 0)"),
                                          call(5, R"(1, 0, "", 0)"),
                                          call(kList, R"(1, 0, "1 + 1", 3)"),
                                          call(kList, R"(1, 0, "1", 1)"),
                                          call(kList, R"(1, 0, "1", 2)"),
                                          call(0, R"(3, 0, "1", 4)"),
                                      }));
    auto refused = [](int status) { return "0answer " + std::to_string(status) + " 0: 0: 0:;|"; };
    EXPECT_THAT(PlayAsWizard(piece),
                testing::MatchesRegex(
                    "0answer 0 19:.6. 0: 0:;.0answer 45 0: 0:[^|]*expected. 0:;.0answer 0 1:2 0: 0:;.*"));
    EXPECT_THAT(piece.Read("c/LOG.TXT"),
                testing::EndsWith(refused(22) + refused(21) + refused(18) + refused(29) + refused(15) +
                                  refused(47) + refused(21) + refused(18) + "18|18|18|"));
}

TEST(Partner, RelaysMouseMessages) {
    OutsidePiece piece(WizardryFunctions(),
                       kMakePartner + Script({"Relay(256, 0, 0)", "Relay(513, 300, 200)",
                                              "Relay(514, 300, 200)", "? Seen() ^ (ClickX + WindowLeft)"}));
    EXPECT_THAT(PlayAsWizard(piece), testing::StartsWith("relay;relay;300|"));
}

TEST(Partner, IsToldOfStartAndEndAndMayRefuse) {
    const std::string icons =
        Script({"? ScreenWidth"}) + "wait \"A moment\"\n    time = \"1\"\n" + Script({"? 1"});
    auto play = [&](const char* answer, const std::string& switches) {
        OutsidePiece piece("", icons, {"early_partner"});
        piece.Write("c/WINDOWS/Q6WIZARD.INI", "[Screen]\r\nSize=800x600\r\n");
        setenv("Q6_TEST_ANSWER", answer, 1);
        return PlayAsWizard(piece, switches);
    };
    using testing::AllOf, testing::StartsWith;
    EXPECT_THAT(
        play("1", "-TARGETWINDOW 100 -TARGETICON 7 -CMD"),
        AllOf(StartsWith("800|1|"), HasSubstr("partner: start\n"), HasSubstr("partner: end, below\n")));
    EXPECT_THAT(play("1", "-TARGETWINDOW 100"), AllOf(StartsWith("640|1|"), HasSubstr("partner: end")));
    EXPECT_THAT(play("1", "-TARGETICON 7"), Not(HasSubstr("partner:")));
    EXPECT_THAT(play("24", "-TARGETWINDOW 100"),
                AllOf(Not(HasSubstr("|1|")), HasSubstr("Using toolbox on target. The wizard will quit.")));
}

}  // namespace
