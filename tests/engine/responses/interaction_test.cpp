// Interactions as a learner meets them: judging, branches, limits, and coming back to a question.
#include <gtest/gtest.h>

#include "player/engine/responses/arming.h"
#include "player/engine/responses/hot_keys.h"
#include "player/engine/responses/interaction.h"
#include "player/engine/responses/judging.h"
#include "player/engine/responses/keys.h"
#include "tests/engine/piece_run.h"
#include "tests/engine/played_piece.h"

namespace player {
namespace {

// The same two responses are played in both orders, because judging takes them from first to last.
// The condition always holds, yet it gets the click at 20,20 only when it stands before the spot
// that matches.
TEST(Judging, GivesAClickToAConditionOnlyInFrontOfWhatMatches) {
    const std::string condition = R"(
    calculation "" conditional
        condition = "1"
        script
            Note("condition ")
)";
    const std::string spot = R"(
    calculation "Spot" hot_spot
        area = 10 10 50 50
        script
            Note("spot ")
)";
    // The first click misses the area 10 10 50 50 and the second hits it. The miss must log
    // nothing, even with a true condition in the interaction, or the second log would hold
    // "condition " as well.
    const std::string steps = "wait 100\nclick 200,200\nwait 600\nclick 20,20\nwait 100\n";
    EXPECT_EQ(PlayedPiece("piece \"P\"\ninteraction \"I\"" + condition + spot).Play(steps), "condition ");
    EXPECT_EQ(PlayedPiece("piece \"P\"\ninteraction \"I\"" + spot + condition).Play(steps), "spot ");
}

// Trace of the count: "dog" is try 1, "cow" is try 2 and reaches the limit, "pig" is try 3. The
// log holds only "cow 2", so a limit answers at its number and not again beyond it. The inactive
// limit of 1 would have logged "off " at the first entry.
TEST(Judging, CountsAnEntryThatMatchesNothingTowardsTheLimitOfTries) {
    PlayedPiece piece(R"(
piece "P"
interaction "Pet"
    calculation "cat" text_entry
        branch = exit_interaction
    text_entry "dog"
    calculation "Switched off" tries_limit
        limit = "1"
        active = "0"
        script
            Note("off ")
    calculation "Enough" tries_limit
        limit = "2"
        script
            Note(EntryText ^ " " ^ Tries)
)");
    EXPECT_EQ(
        piece.Play("wait 100\ntype dog\nkey Enter\ntype cow\nkey Enter\ntype pig\nkey Enter\nwait 100\n"),
        "cow 2");
}

// The first condition matches over and over while the button is held, and must starve neither the
// drawing nor the keyboard. The variable dragged is needed because the button is up at the start
// too: with ~MouseDown alone the interaction would be left before the drag.
TEST(Conditions, ThatHoldForLongLetTheLearnerSeeAndTypeAhead) {
    PlayedPiece piece(R"(
piece "P"
variable dragged
display "Slider"
    rectangle 0,0 20,20 fill red
    movable = in_window
interaction "Drag it"
    calculation "As long as it is dragged" conditional
        condition = "Dragging@\"Slider\""
        auto_match = while_true
        script
            dragged := 1
    map "Then" conditional
        condition = "dragged & ~MouseDown"
        auto_match = while_true
        branch = exit_interaction
interaction "Question"
    field = 20 100 220 120
    calculation "*" text_entry
        script
            Note(EntryText)
)");
    // "cat" is typed while the slider is still held, before the second interaction has been
    // entered. The letters have to be kept until its field opens; Enter, pressed after the
    // release, then completes the entry.
    EXPECT_EQ(piece.Play("wait 100\npress 10,10\nmove 110,10\nwait 500\nshot held.png\ntype cat\n"
                         "release 110,10\nwait 500\nkey Enter\nwait 100\n"),
              "cat");
    // Gripped at 10,10 and moved 100 to the right, the red square covers 100 to 120, so this point
    // is red only if the screen was drawn during the drag.
    EXPECT_EQ(piece.Shot("held.png").At(110, 10), 0xFF0000u);
}

// The condition holds until the button is released and stands first in the interaction. The drop
// at 250,50 lies within 200 0 300 100 and must still reach the target area behind it, exactly
// once.
TEST(Conditions, ThatWatchADragLetItsDropCount) {
    PlayedPiece piece(R"(
piece "P"
display "Ball"
    rectangle 0,0 20,20 fill red
    movable = freely
interaction "Into the box"
    calculation "As long as it is dragged" conditional
        condition = "Dragging@\"Ball\""
        auto_match = while_true
    calculation "There" target_area
        area = 200 0 300 100
        drop_object = "Ball"
        script
            Note("there")
)");
    EXPECT_EQ(piece.Play("wait 100\npress 10,10\nmove 250,50\nwait 1000\nrelease 250,50\nwait 1000\n"),
              "there");
}

// A condition with while_true is matched again and again, which could make its display flicker.
// The three shots are spaced by uneven waits, so that they are unlikely to fall at the same point
// of a repeating cycle, and each must show the red square.
TEST(Conditions, ThatHoldShowTheirTipAllTheTime) {
    PlayedPiece piece(R"(
piece "P"
interaction "Map"
    display "Tip" conditional
        condition = "CursorX > 99"
        auto_match = while_true
        rectangle 0,0 20,20 fill red
)");
    piece.Play("wait 1000\nmove 150,50\nwait 500\nshot 1.png\nwait 51\nshot 2.png\nwait 52\nshot 3.png\n");
    for (const char* shot : {"1.png", "2.png", "3.png"}) EXPECT_EQ(piece.Shot(shot).At(10, 10), 0xFF0000u);
}

// The condition turns true at the second "+" and stays true for the third and fourth. If erasing
// the interaction after each branch also forgot that it had been true, the log would go on with
// "at 3" and "at 4".
TEST(Conditions, ThatBecomeTrueOutliveTheErasingOfTheirInteraction) {
    PlayedPiece piece(R"(
piece "P"
variable n
interaction "I"
    erased = after_branch
    calculation "+" keypress
        script
            n := n + 1
    calculation "" conditional
        condition = "n >= 2"
        auto_match = becomes_true
        script
            Note("at " ^ n)
)");
    EXPECT_EQ(piece.Play("wait 100\ntype ++++\nwait 100\n"), "at 2");
}

// The first session ends 100 into the one-second wait of "a", with the condition already true but
// not yet taken. The second finishes that wait and logs "all", then ends within the three seconds
// of "Praise". The third runs past them and must log nothing, although the condition still holds.
TEST(Conditions, ThatBecameTrueDuringAResponseAreTakenOnceInTheNextSession) {
    PlayedPiece piece(R"(
piece "P"
    resumes
interaction "I"
    wait "a" keypress
        judgement = correct
        time = "1"
    map "" conditional
        condition = "AllCorrectMatched"
        auto_match = becomes_true
        wait "Praise"
            time = "3"
            script
                Note("all")
)");
    EXPECT_EQ(piece.Play("wait 100\nkey a\nwait 100\n"), "");
    EXPECT_EQ(piece.Play("wait 2000\n"), "all");
    EXPECT_EQ(piece.Play("wait 5000\n"), "");
}

TEST(TimeLimits, DuringACallDoAsTheirAuthorSays) {
    constexpr struct {
        const char* interruption;
        // The call begins after 2 seconds and lasts 2, against a limit of 3. Counting on gives 3;
        // pausing gives 2 + 2 + 1 = 5; starting again gives 2 + 2 + 3 = 7. TimeInInteraction
        // includes the time of the call, and the script rounds it to whole seconds.
        const char* log;
    } kCases[] = {{"keeps_counting", "3"}, {"pauses", "5"}, {"restarts", "7"}};
    for (const auto& [interruption, log] : kCases) {
        PlayedPiece piece(std::string(R"(
piece "P"
interaction "Always"
    wait "Help" hot_spot
        area = 0 0 50 50
        perpetual
        branch = return
        time = "2"
interaction "I"
    calculation "Never" time_limit
        limit = "1"
        active = "0"
        script
            Note("never")
    calculation "Late" time_limit
        limit = "3"
        branch = exit_interaction
        interruption = )") +
                          interruption + R"(
        script
            Note(INT(TimeInInteraction@"I" + 0.5))
)");
        EXPECT_EQ(piece.Play("wait 2000\nclick 10,10\nwait 9000\n"), log) << interruption;
    }
}

// In the first run nothing follows the pause, so the calculation after the interaction stays
// silent and the screen is unchanged. In the second run "a" leaves the interaction and "b" ends
// the pause, which is why Key reads "b" by then.
TEST(Interactions, PauseBeforeTheyAreLeft) {
    PlayedPiece piece(R"(
piece "P"
interaction "I"
    pauses_after
    calculation "a" keypress
        branch = exit_interaction
calculation "After"
    script
        Note(Key)
)");
    EXPECT_EQ(piece.Play("wait 100\nshot a.png\nkey a\nwait 100\nshot b.png\n"), "");
    EXPECT_TRUE(piece.Shot("a.png") == piece.Shot("b.png")) << "no button unless it is asked for";
    EXPECT_EQ(piece.Play("wait 100\nkey a\nwait 100\nkey b\nwait 100\n"), "b");
}

// The condition interrupts between the question's being armed and its waiting.
TEST(Interactions, KeepTheirKeysWhenAPerpetualResponseComesAsTheyBegin) {
    // Setting n in the interaction's own script makes the perpetual condition true just as the
    // interaction begins. After the return the keypress has to be armed still, or "watched " would
    // stand alone in the log.
    PlayedPiece piece(R"(
piece "P"
variable n
interaction "Always"
    calculation "" conditional
        condition = "n = 1"
        perpetual
        branch = return
        script
            Note("watched ")
interaction "I"
    script
        n := 1
    calculation "a" keypress
        script
            Note("a")
)");
    EXPECT_EQ(piece.Play("wait 100\nkey a\nwait 100\n"), "watched a");
}

// Three sessions cut the lesson at awkward points: in the middle of an entry with text selected,
// then during a timed wait between two branches. The perpetual condition holds from the start and
// n only grows, so it never becomes true and must log nothing, even after a resume.
TEST(Interactions, GoOnInTheNextSessionWhereTheLearnerLeftThem) {
    PlayedPiece piece(R"(
piece "P"
    resumes
variable n = 5
interaction "Always"
    calculation "Help" hot_spot
        area = 0 0 50 50
        keys = "F1"
        perpetual
        marks_match
        branch = return
        script
            n := n + 1
            Note("help ")
    calculation "" conditional
        condition = "n > 0"
        perpetual
        branch = return
        script
            Note("was true before ")
interaction "Colours"
    entry_marker
    field = 60 100 260 120
    calculation "red green" text_entry
        keeps_words
        branch = continue
        script
            Note("both ")
    wait "green" text_entry
        time = "5"
        branch = continue
    calculation "gr*" text_entry
        branch = exit_interaction
        script
            Note(EntryText ^ " " ^ Tries)
)");
    EXPECT_EQ(piece.Play("wait 100\ntype red\nkey Enter\ntype gre\nkey ShiftHome\nwait 100\nshot a.png\n"),
              "");
    // The direction of the selection has to survive too. ShiftHome left the caret before "gre";
    // ShiftRightArrow shrinks the selection to "re", typing replaces it, and "en" makes "green".
    // With the caret at the other end, "re" would replace everything and give "reen". The
    // remembered "red" of the first session then completes "red green".
    EXPECT_EQ(piece.Play("wait 100\nshot b.png\nkey ShiftRightArrow\ntype re\nkey End\ntype en\nkey F1\nwait "
                         "500\nkey Enter\nwait 500\n"),
              "help both ");
    EXPECT_TRUE(piece.Shot("a.png") == piece.Shot("b.png"));
    // Two equal shots would also agree if both lacked the marker, so it is looked for by itself,
    // just left of the field that starts at 60.
    EXPECT_GT(piece.Shot("b.png").Count(0x000000, {40, 100, 58, 120}), 0) << "the marker";
    // The second session stopped inside the five-second wait. Judging goes on from there to "gr*"
    // with the same entry, still counted as try 2.
    EXPECT_EQ(piece.Play("wait 6000\n"), "green 2");
}

// The one that is waiting is entered anew by its own response that returns.
TEST(Interactions, EnteredAnewStillEraseWhatTheirResponsesHaveShown) {
    // The squares stand side by side so that each manner of erasing can be probed alone. Red is
    // gone right after its branch, green lasts until key 3 is taken, and blue stays through a
    // repeated 3 and a 4 until 5 leaves the interaction.
    PlayedPiece piece(R"(
piece "P"
interaction "Ask"
    display "1" keypress
        branch = return
        erased = after_branch
        rectangle 0,0 20,20 fill red
    display "2" keypress
        branch = return
        erased = at_next_branch
        rectangle 30,0 50,20 fill green
    display "3" keypress
        branch = return
        erased = on_exit
        rectangle 60,0 80,20 fill blue
    calculation "4" keypress
    calculation "5" keypress
        branch = exit_interaction
wait "End"
)");
    piece.Play(
        "wait 100\nshot 0.png\nkey 1\nwait 100\nshot 1.png\nkey 2\nwait 100\nshot 2.png\nkey 3\n"
        "wait 100\nshot 3.png\nkey 3\nwait 100\nkey 4\nwait 100\nshot 4.png\nkey 5\nwait 100\nshot 5.png\n");
    const ShotPicture blank = piece.Shot("0.png");
    EXPECT_TRUE(piece.Shot("1.png") == blank);
    EXPECT_EQ(piece.Shot("2.png").At(40, 10), 0x00FF00u);
    EXPECT_EQ(piece.Shot("3.png").At(40, 10), blank.At(40, 10));
    for (const char* shot : {"3.png", "4.png"}) EXPECT_EQ(piece.Shot(shot).At(70, 10), 0x0000FFu) << shot;
    EXPECT_TRUE(piece.Shot("5.png") == blank);
}

TEST(Interactions, TellScriptsOfTheirResponses) {
    PlayedPiece piece(R"(
piece "P"
calculation "Before"
    script
        Note(TimeInInteraction@"I" ^ " ")
interaction "I"
    calculation "Spot" hot_spot
        area = 10 20 50 80
        judgement = wrong
    calculation "y|j" keypress
        judgement = correct
        script
            Note(Correct ^ CorrectChoice ^ " " ^ ResponseLeft@"Spot" ^ "," ^ ResponseHeight@"Spot" ^ " ")
            Note(PreviousMatch ^ PreviousMatch@"Spot" ^ MatchedEver@"Spot" ^ MatchedEver ^ " ")
            Note(INT(ResponseTime + 0.5) ^ INT(ClickSeconds + 0.5) ^ " " ^ BranchPath)
            BranchPath := 7
            Note(BranchPath)
)");
    // "0" is the time in an interaction not yet entered. "y2" shows that "j" is the second
    // alternative, and 60 is the height from 20 to 80. In "1010" the spot was the previous match,
    // had none before itself and has been matched, while the running response does not count
    // itself yet. Both times are 2 seconds, measured from the click. The last 2 shows that
    // assigning 7 to BranchPath changes nothing.
    EXPECT_EQ(piece.Play("wait 1000\nclick 20,30\nwait 2000\nkey j\nwait 100\n"), "0 y2 10,60 1010 22 22");
}

// Shared by the two tests below. The string is raw, so both backslashes reach the piece; one is
// left when the title is split, making the next bar or blank a key instead of a separator or
// padding.
constexpr std::string_view kTracked = R"(
piece "P"
    tracks_interactions
interaction "I"
    tracked
    erased = after_branch
    calculation "a|\\|| F2 | \\  |Ctrl -- note" keypress
    calculation "Sent" event
    calculation "?" keypress
        branch = exit_interaction
)";

TEST(KeyNames, AreAlternativesWithEscapesBlanksAndAComment) {
    PieceRun piece(kTracked);
    KeySet keys;
    // The codes expected below follow the order of the alternatives. The note after the dashes
    // adds no key, and "Ctrl" with nothing but a blank after it stands for Ctrl with the blank.
    ParseKeyNames(NodeFirstChild(PieceRun::Icon("I")), keys);
    EXPECT_EQ(std::vector(keys.values().begin(), keys.values().end()),
              (std::vector<KeyCode>{0x61, 0x7C, 0x10071, ' ', kKeyCtrl | ' '}));
}

TEST(Interactions, TakeEventsAfterEveryTryAndReportTheirAnswers) {
    struct AnyEvent : JudgedEvent {
        bool IsAwaitedBy(NodeId) const override { return true; }
    };
    // Static, so that the hooks, which capture nothing, can write to them.
    static bool waits = false;
    static std::string reported;
    PieceRun piece(kTracked);
    SetEventSubscriber([](NodeId, bool now) { waits = now; });
    interactionHooks.report = [](NodeId interaction) { reported = TrackedAnswerOf(interaction); };
    PieceRun::Wait(20);
    PostKey('a');
    PieceRun::Wait(20);
    EXPECT_TRUE(waits);
    // An event response is found only when an actual event comes with the query; the kind alone is
    // not enough.
    EXPECT_FALSE(JudgeFindResponse({.kind = kEventResponse}));
    auto found = JudgeFindResponse({.kind = kEventResponse, .event = std::make_shared<AnyEvent>()});
    ASSERT_TRUE(found);
    // The event is taken by hand here, as the second response. "a" was the first, and "z" fits
    // only "?", the third, which leaves the interaction: hence "1,2,3" and the end of waiting for
    // events.
    LeaveInteractionIcon(found->taken, true);
    PieceRun::Wait(20);
    PostKey('z');
    PieceRun::Wait(20);
    EXPECT_FALSE(waits);
    EXPECT_EQ(reported, "1,2,3");
}

TEST(PerpetualResponses, StandOnceInTheirListTheNewestFirst) {
    PieceRun piece(R"(
piece "P"
map "Outer"
    interaction "One"
        map "A" hot_spot
            perpetual
        map "B" hot_spot
            perpetual
interaction "Two"
    map "C" hot_spot
        perpetual
)");
    piece.Run();
    NodeId a = PieceRun::Icon("A"), b = PieceRun::Icon("B"), c = PieceRun::Icon("C");
    // The interaction armed last comes first, but the responses of one interaction keep their own
    // order: C, then A and B.
    EXPECT_EQ(PerpetualResponses(), (std::vector{c, a, b}));
    // Arming again moves A and B to the front without listing them twice.
    SendToResponses(PieceRun::Icon("One"), ResponseMsg::kArm);
    EXPECT_EQ(PerpetualResponses(), (std::vector{a, b, c}));

    SetResponseDisplayContext(ResponseContext::kActive, PieceRun::Icon("Two"));
    EXPECT_TRUE(IconHasObject(ObjectKind::kResponse, a)) << "its outline";
    SetResponseDisplayContext(ResponseContext::kNone, 0);
    EXPECT_FALSE(IconHasObject(ObjectKind::kResponse, a));

    // Reaches the responses through the interaction nested in the map; "Two" lies outside it and
    // keeps C.
    DisarmPerpetualResponsesUnder(PieceRun::Icon("Outer"));
    EXPECT_EQ(PerpetualResponses(), (std::vector{c}));
}

}  // namespace
}  // namespace player
