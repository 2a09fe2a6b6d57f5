// What reaches a tracking plug-in from the real player.
#include "tests/engine/plugins/plugged_piece.h"

namespace {

using testing::MatchesRegex;

// Plays quizzes in the real player with the test plug-in gradebook, which writes each call it gets
// to c/GRADES.TXT. The tests compare that file with what the learner did, so they cover the way
// from responses and script variables to the plug-in. Where times and dates go into a line it is
// matched as a pattern, as they differ from run to run. A piece without the plug-in shows what the
// learner sees then.
TEST(Tracking, AJudgedQuizIsReported) {
    PluggedPiece piece({"gradebook"}, R"(
piece "Quiz"
    tracks_interactions
    tracks_score
    tracks_time
    logs_out
interaction "Choose"
    tracked
    keypress "a"
        judgement = wrong
    keypress "b"
        judgement = correct
        score = "7.9"
        branch = exit_interaction
    keypress "c"
    keypress "d"
        judgement = correct
interaction "Untracked"
    keypress "a"
        branch = exit_interaction
interaction "Type"
    tracked
    tracking_type = fill_in
    tracked_id = "\"Q\" ^ 2"
    tracked_objective = "\"pets\""
    tracked_weight = "2.5"
    field = 20 100 220 120
    text_entry "cat"
        judgement = correct
    text_entry "*"
        judgement = wrong
        branch = exit_interaction
calculation "End"
    script
        Quit(0)
)");
    // The wrong key comes after 1 s and the right one 61 s later, so the first question takes just
    // over 62 s, shown as 00:01:02 or a second less.
    piece.Play(
        "wait 1000\nkey a\nwait 61000\nkey b\nwait 100\nkey a\nwait 100\ntype dog\nkey Enter\nwait 100\n");
    const std::string head =
        R"(QVAddInteraction\|[0-3][0-9]/[01][0-9]/[0-9]{2}\|[0-2][0-9]:[0-9]{2}:[0-9]{2}\|)";
    // For "Choose" the right answers are 2 and 4, keys b and d, and those given are 1 and 2.
    // "Untracked" leaves no line. The second line has the id Q2 worked out from its expression,
    // cat as the answer wanted and dog as the one typed. The score of 7.9 is sent as 7, cut and
    // not rounded.
    EXPECT_THAT(piece.Read("c/GRADES.TXT"),
                MatchesRegex(head + R"(Choose\|\|C\|2,4\|1,2\|C\|0\|00:01:0[12])" + "\n" +  //
                             head + R"(Q2\|pets\|F\|cat\|dog\|W\|2\.5\|00:00:00)" + "\n" +
                             "CMISetScore\\|7\nCMISetTime\\|62\nCMISetLoggedOut\n"));
}

TEST(Tracking, TheResultIsSentHoweverThePlayerCloses) {
    const std::string kQuiz = R"(
piece "Quiz"
    tracks_score
    logs_out
interaction ""
    keypress "b"
        judgement = correct
        score = "10"
        branch = exit_interaction
wait ""
    ends_by_key
calculation "Out"
    script
        JumpOut("NOTEPAD")
)";
    // Quitting by key, closing, logging out and jumping out from a script must each send the score
    // and the log-out once, in this order.
    for (const char* end : {"key CtrlQ\n", "close\n", "logout\n", "key x\n"}) {
        PluggedPiece piece({"gradebook"}, kQuiz);
        piece.Play(std::string("wait 100\nkey b\nwait 100\n") + end + "wait 100\n");
        EXPECT_EQ(piece.Read("c/GRADES.TXT"), "CMISetScore|10\nCMISetLoggedOut\n") << end;
    }
    PlayedPiece alone(kQuiz);
    alone.Play("wait 100\nlogout\n");
    EXPECT_EQ(alone.output(), "") << "a missing plug-in holds up no log-out";
}

TEST(Tracking, FunctionsVariablesAndTheTimeOut) {
    PluggedPiece piece({"gradebook"}, R"(
piece "Test"
    tracks_time_out
calculation "Ask"
    script
        Note(CMIGetUserName() ^ CMIUserName ^ CMIGetObjScore(2) ^ String(CMIObjectives[2]))
        CMIPassed := 0
        CMIFailed := 0
        CMILoggedOut := 0
        CMIStatus := "done"
        CMISetScore(12)
        TimeOutLimit := 2
        TimeOutGoTo(IconID@"Late")
wait "Long"
    time = "100"
calculation "Late"
    script
        TimeOutLimit := 0
)");
    // The objective is item 2 of the list, and CMIGetObjScore(2) gives the same 80 as its #Score.
    EXPECT_EQ(
        piece.Play("wait 5000\n"),
        R"(Ada LearnerAda Learner80[#ID:"goal 2", #Score:80, #Status:"started", #Completed:0, #Failed:0, )"
        "#Passed:1, #Started:1]");
    // Setting CMIPassed to 0 reports a failure and setting CMIFailed to 0 a pass, while
    // CMILoggedOut at 0 sends nothing. The time-out comes after 2 s and ends the wait of 100 s.
    EXPECT_EQ(piece.Read("c/GRADES.TXT"),
              "QVSetFailed\nCMISetPassed\nCMISetStatus|done\nCMISetScore|12\nCMISetTimedOut\n");
}

TEST(Tracking, WithoutAPlugInTheLearnerIsToldUntilThatIsEnough) {
    PlayedPiece piece(R"(
piece "Test"
variable name
calculation "Ask"
    script
        name := CMIGetUserName()
        Note("[" ^ name ^ "]" ^ CMIScore ^ CMIFlush() ^ ListCount(CMIAttempts))
)");
    // Four calls and variables need the plug-in, but the second message is answered with no more
    // errors, so just two are shown. Text comes back empty and numbers as 0.
    EXPECT_EQ(piece.Play("answer Continue\nanswer Don't Show Further Errors\nwait 100\n"), "[]000");
    EXPECT_THAT(piece.output(), MatchesRegex("(beep\nmessage 274 [^\n]*\n){2}"));
}

}  // namespace
