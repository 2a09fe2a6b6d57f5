// Sprite icons and the events of plug-ins, in the real player with real plug-in files.
#include "tests/engine/plugins/plugged_piece.h"

namespace {

using testing::HasSubstr;

// Runs pieces with sprite icons and event responses in the real player, with the test plug-ins
// tally and rogue linked into its MODLETS folder. What the plug-ins and scripts do comes back in
// two ways: as the text that scripts log with Note, which Play returns, and as screen shots whose
// pixels are counted by colour. Calling Play again on a piece that resumes goes on with the saved
// run, so several tests check what a sprite keeps from one session to the next, also when its
// plug-in was away in between.
constexpr uint32_t kBlue = 0x0000FF, kGreen = 0x00FF00, kYellow = 0xFFFF00;
constexpr int kMark = 20 * 20;  // pixels

// The sprite sends an event for a click or key that it takes, and "Counted" logs its kind and
// running count. The count is read once from the current event and once through the icon "Wait",
// which must agree. The fourth event gets a reply, which changes what the sprite draws. "Other"
// asks for an event name that is not sent, so "wrong" must not appear. F3 looks at the sender
// fields of the last event, and ORDER is filled in by Counting.
constexpr std::string_view kCounting = R"(
piece "Test"
    resumes
    order ORDER
sprite "Score"
    asset "Tally"
    position = i16 100 50
    back_color = u8 255 255 0 0
interaction "Wait"
    calculation "Other" event
        events "Score" "lost"
        script
            Note("wrong")
    calculation "Counted" event
        events "Score" "COUNTED"
        script
            Note(EventLastMatched[#how] ^ EventLastMatched@"Wait"[#count] ^ " ")
            if EventLastMatched[#count] = 4 then SendEventReply(EventLastMatched, 1)
    calculation "F2" keypress
        script
            Note(GetSpriteProperty(IconID@"Score", #heard) ^ "/")
    calculation "F3" keypress
        script
            Note(EventLastMatched[#__Sender] ^ EventLastMatched[#__SenderModletName])
            Note(EventLastMatched[#__SenderIconId] = IconID@"Score")
            SendEventReply(EventLastMatched, 0)
)";

std::string Counting(const std::string& order = "little") {
    std::string text(kCounting);
    return text.replace(text.find("ORDER"), 5, order);
}

TEST(Sprites, DrawTakeInputAndSendEvents) {
    // The position is stored as 16-bit numbers, so the piece is made in both byte orders and must
    // look and act the same.
    for (const char* order : {"little", "big"}) {
        PluggedPiece piece({"tally"}, Counting(order));
        EXPECT_EQ(
            piece.Play("wait 100\nshot a.png\nclick 110,60\nwait 50\nkey RightArrow\nwait 50\nshot b.png\n"
                       "key RightArrow\nwait 50\nkey RightArrow\nwait 50\nshot c.png\n"),
            "click1 key2 key3 key4 ")
            << order << piece.output();
        // Before any input the sprite shows four yellow marks side by side, 80 by 20 pixels or
        // 1600 in all.
        EXPECT_EQ(piece.Shot("a.png").Count(kYellow, {100, 50, 180, 70}), 4 * kMark);
        // The click and the first key make a count of 2: the two left marks have turned blue and
        // the other two are still yellow.
        EXPECT_EQ(piece.Shot("b.png").Count(kBlue, {100, 50, 140, 70}), 2 * kMark);
        EXPECT_EQ(piece.Shot("b.png").Count(kYellow), 2 * kMark);
        // At count 4 the script replies with 1, and one blue mark is left instead of four.
        EXPECT_EQ(piece.Shot("c.png").Count(kBlue), kMark) << "by the reply";
    }
}

TEST(Sprites, HearOfPointerAndKeys) {
    PluggedPiece piece({"tally"}, Counting());
    // Reading #heard also empties it, so the second report does not repeat the first. F2 is
    // reported while it is down, so 9:113 closes each report and the matching 10:113 opens the
    // next. LeftArrow goes down as 28 and comes up as 37, Delete as 127 and 46, while the letter a
    // has 97 both times. ShiftLeftArrow leaves only two entries for keys coming up.
    EXPECT_EQ(
        piece.Play(
            "wait 100\nmove 110,60\npress 110,60\nmove 10,10\nrelease 10,10\nmove 12,10\nkey F2\nwait 50\n"
            "key LeftArrow\nkey Delete\ntype a\nkey ShiftLeftArrow\nright 110,60\nkey F2\nwait 50\n"),
        " 14 23 11 1 4 24 9:113/ 10:113 9:28 10:37 9:127 10:46 9:97 10:97 10:37 10:16 23 5 9:113/");
}

TEST(Sprites, HearOfIdleTimeAndOfStepsOnceTheyAskForThem) {
    PluggedPiece piece({"tally"}, R"(
piece "Test"
sprite "Score"
    asset "Tally"
interaction "Wait"
    calculation "F2" keypress
        script
            SetSpriteProperty(IconID@"Score", #alsoWants, 1)
    calculation "F3" keypress
        script
            GlobalTempo := 4
            SetSpriteProperty(IconID@"Score", #alsoWants, 128)
    calculation "F4" keypress
        script
            Note(GetSpriteProperty(IconID@"Score", #heard) ^ "/")
)");
    // In the first 600 ms nothing arrives but the 14 from the start. After F2 the sprite gets 0
    // again and again, as often as time allows, so the pattern leaves the number open. F3 changes
    // the request to 128 and the tempo to 4; 600 ms then hold two or three entries of 13.
    EXPECT_THAT(piece.Play("wait 600\nkey F4\nwait 50\nkey F2\nwait 50\nkey F3\nwait 600\nkey F4\nwait 50\n"),
                testing::MatchesRegex(" 14/( 0)+( 13){2,3}/"));
}

TEST(Sprites, AreBackAfterAResume) {
    PluggedPiece piece({"tally"}, Counting());
    // This session ends at a count of 2, which the next one must continue with 3.
    EXPECT_EQ(piece.Play("wait 100\nclick 110,60\nwait 50\nkey RightArrow\nwait 50\nshot a.png\n"),
              "click1 key2 ");
    // The kept event has lost its sender, so the reply goes nowhere; the sprite still has the keyboard.
    EXPECT_EQ(piece.Play("wait 100\nkey F3\nwait 50\nshot b.png\nkey RightArrow\nwait 50\n"),
              "0Icon Score1key3 ");
    // The first shot was taken before the session ended and the second after the resume and the
    // vain reply, so neither has changed the drawing.
    EXPECT_EQ(piece.Shot("a.png"), piece.Shot("b.png"));

    // A session without the plug-in loses nothing of it.
    piece.Unplug("tally");
    // Without the plug-in #heard is empty text, and neither the click nor the sprite leaves a
    // trace.
    EXPECT_EQ(piece.Play("wait 100\nshot c.png\nclick 110,60\nkey F2\nwait 50\n"), "/");
    EXPECT_EQ(piece.Shot("c.png").Count(kBlue), 0);
    piece.Plug("tally");
    // The count goes on from the 3 of two sessions ago, not from 0.
    EXPECT_EQ(piece.Play("wait 100\nclick 110,60\nwait 50\n"), "click4 ");
}

TEST(Sprites, KeepTheirAssetsWhileTheyShowAndUntilTheRunBeginsAnew) {
    PluggedPiece piece({"tally"}, R"(
piece "Test"
    resumes
calculation "Set"
    script
        Note(GetIconProperty(IconID@"Score", #marks) ^ " ")
        SetIconProperty(IconID@"Score", #marks, 6)
sprite "Score"
    asset "Tally" = i32 4
    position = i16 100 50
calculation "Tidy"
    script
        Unload(-1)
        Unload(IconID@"Score")
interaction "Wait"
    calculation "Counted" event
        events "Score" "counted"
        script
            Note("click" ^ GetIconProperty(IconID@"Score", #marks) ^ " ")
    calculation "F2" keypress
        script
            Restart()
)");
    // The asset starts with 4 marks. The script sets 6 after logging, and the two Unload calls
    // come while the sprite is on the screen.
    EXPECT_EQ(piece.Play("wait 100\n"), "4 ");
    // The resumed run still has the 6, so neither Unload nor the new session has brought back the
    // stored value. Restart begins the run anew, "Set" runs again and logs 4.
    EXPECT_EQ(piece.Play("wait 100\nclick 110,60\nwait 50\nkey F2\nwait 50\n"), "click6 4 ");
}

TEST(Sprites, ServeScripts) {
    // Follows one sprite, s, from before it is shown until after it is erased, and a second one
    // whose data come from a linked file. Calls to a sprite that is not shown give empty text or
    // 0, while the properties of its icon can already be read and set.
    PluggedPiece piece({"tally"}, R"(
piece "Test"
    resumes
variable s
variable level = 1
calculation "Before"
    script
        s := IconID@"Stored"
        Note("[" ^ CallSprite(s, #add, 1) ^ "]" ^ GetIconProperty(s, #marks) ^ SetSpriteProperty(s, #count, 1))
        Note(SetIconProperty(IconID, #marks, 1) ^ SetIconProperty(99999, #marks, 1) ^ SetIconProperty(s, #marks, 3) ^ " ")
sprite "Stored"
    asset "Tally" = i32 2
    media = u8 0 255 0
    expression 1600 = "level"
sprite "Linked"
    asset "Tally" = i32 1
    file = "\"RED.BIN\""
    position = i16 0 100
    shown_size = i16 10 10
calculation "Shown"
    script
        Note(CallSprite(s, #add, 2) ^ SetSpriteProperty(s, #count, 1) ^ SetSpriteProperty(s, #count, "x"))
        Note(SetSpriteProperty(s, #none, 1) ^ GetSpriteProperty(s, #count) ^ CallIcon(s, #follow) ^ " ")
        CallSprite(IconID@"Linked", #add, 1)
        Note(GetIconProperty(IconID@"Linked", #filename))
wait "First"
    time = "1"
calculation "Change"
    script
        level := 3
        SetIconProperty(IconID@"Linked", #filename, "yellow.bin")
        Note(GetIconProperty(IconID@"Linked", #filename))
wait "Second"
    time = "5"
calculation "Later"
    script
        Note(GetIconProperty(s, #marks))
        EraseIcon(s)
        Note("[" ^ GetSpriteProperty(s, #count) ^ "]")
)");
    // The three bytes are the colour of the mark: red here, yellow in the next file.
    piece.Write("c/RED.BIN", {'\xFF', 0, 0});
    piece.Write("c/YELLOW.BIN", {'\xFF', '\xFF', 0});
    // Before the sprite shows: an empty call, 2 marks, 0 for the failed set, then 1, 0 and 1 for
    // setting icon properties, where 0 is the unknown icon 99999. Once it shows: 2 after adding, 1
    // for the set, 0 for the text "x", 0 for the unknown property, then a count of 1 and 1 from
    // #follow. The file names come last.
    EXPECT_EQ(piece.Play("wait 500\nshot a.png\nwait 1000\nshot b.png\n"),
              "[]20101 210011 RED.BINyellow.bin");
    // The variable level is 1, so one green mark shows. The linked sprite fills its 10 by 10
    // pixels, hence 100.
    EXPECT_EQ(piece.Shot("a.png").Count(kGreen), kMark);
    EXPECT_EQ(piece.Shot("a.png").Count(0xFF0000), 100);
    // After one second the script sets level to 3 and the sprite follows by itself, without a call
    // to it. The new file name recolours the linked sprite in the same way.
    EXPECT_EQ(piece.Shot("b.png").Count(kGreen), 3 * kMark);
    EXPECT_EQ(piece.Shot("b.png").Count(kYellow), 100);
    // The icon still has the 3 marks set in the first session. After EraseIcon the sprite is gone,
    // so its property is empty text.
    EXPECT_EQ(piece.Play("wait 9000\nshot c.png\n"), "3[]");
    EXPECT_EQ(piece.Shot("c.png").Count(kGreen), 0);
}

TEST(Sprites, ThatFailAreToldOfAndThePieceGoesOn) {
    // Six ways to fail: no asset, a plug-in that is not there, one that fails alone and with a
    // value of 70000, an asset that is too short, and a linked file that does not exist.
    for (const char* lines :
         {"", "asset \"Nobody\"", "asset \"Rogue\"", "asset \"Rogue\"\n    expression 1600 = \"70000\"",
          "asset \"Tally\" = u8 1", "asset \"Tally\" = i32 1\n    file = \"\\\"LOST\\\"\""}) {
        PluggedPiece piece({"tally", "rogue"},
                           "piece \"Test\"\nsprite \"Odd\"\n    " + std::string(lines) + R"(
calculation "On"
    script
        Note("on" ^ GetIconProperty(IconID@"Odd", #list) ^ CallSprite(IconID@"Odd", #add, 1))
)");
        // Once the message is answered the flow goes on, and both the property and the call on the
        // failed sprite add nothing to "on".
        EXPECT_EQ(piece.Play("answer Continue\nwait 100\n"), "on") << lines;
        EXPECT_THAT(piece.output(), HasSubstr("message 45")) << lines;
    }
}

TEST(Sprites, MediaThatNobodyShowsMakeRoomForRecords) {
    PluggedPiece piece({"rogue"}, R"(
piece "Test"
calculation "Make"
    script
        Note(CallIcon(IconID@"Huge", #freed))
display "Picture"
    rectangle 10,10 20,20 fill red
calculation "Ask"
    script
        Note(CallIcon(IconID@"Huge", #freed))
        Quit(0)
sprite "Huge"
    asset "Rogue"
)");
    // CallIcon reaches "Huge" although Quit ends the run before the flow gets there, so nobody
    // ever shows it. Its first answer is 0; after the display between the two calls has been read,
    // the answer is 1.
    EXPECT_EQ(piece.Play("wait 100\n"), "01");
}

TEST(Events, WaitInTheQueueUntilAResponseTakesThem) {
    // A first ping meets no waiting response and leaves the queue empty. With events suspended the
    // queue fills up, is counted and flushed, and then gets three events for the responses below.
    // "Only the source" names no event and must not match. "Both" wants "unwanted" from another
    // plug-in only, so from Rogue it takes ping and pong, whatever the case of the plug-in's name.
    PluggedPiece piece({"rogue"}, R"(
piece "Test"
variable i
calculation "Early"
    script
        Note(CallParentObject("Rogue", "send", #ping) ^ EventQueue ^ " ")
        EventsSuspended := 1
        repeat with i := 1 to 100
            CallParentObject("Rogue", "send", #ping)
        end repeat
        Note(CallParentObject("Rogue", "send", #ping) ^ "/")
        Initialize()
        EventsSuspended := 1
        Note(ListCount(EventQueue) ^ " ")
        FlushEventQueue()
        Note(CallParentObject("Rogue", "sendReleased", #ping) ^ EventQueue ^ " ")
        CallParentObject("Rogue", "send", #unwanted)
        CallParentObject("Rogue", "send", #ping, 7, "x")
        CallParentObject("Rogue", "send", #pong, 8, 9)
interaction "Wait"
    calculation "F2" keypress
        script
            EventsSuspended := 0
    calculation "Only the source" event
        events modlet "Rogue"
        script
            Note("wrong")
    calculation "Both" event
        events modlet "Somebody" "unwanted"
        events modlet "ROGUE" "ping" "pong"
        suspends_events
        script
            i := EventLastMatched
            SendEventReply(i, 1)
            i[#__Sender] := 12345
            SendEventReply(i, 1)
            Note(EventsSuspended ^ String(i) ^ CallParentObject("Rogue", "replies") ^ " ")
)");
    // The queue holds 100 events: the send after that returns 2, and Initialize does not empty it.
    // F2 lifts the suspension, "Both" takes ping and suspends again, and pong follows when it is
    // done. Replies grow by 101 for each event, to 101 and then 202, although the script replies
    // twice: the reply with the changed sender 12345 does not count.
    EXPECT_EQ(piece.Play("wait 100\nkey F2\nwait 100\n"),
              R"(0 2/100 1 )"
              R"(1[#__Sender:12345, #__SenderModletName:"Modlet Rogue", #__EventName:#ping, #__NumArgs:2, )"
              R"(#arg0:7, #arg1:"x", #__ReplyRefcon:100]101 )"
              R"(1[#__Sender:12345, #__SenderModletName:"Modlet Rogue", #__EventName:#pong, #__NumArgs:2, )"
              R"(#back:8, #arg1:9, #__ReplyRefcon:100]202 )");
}

TEST(PluginEvents, ComeAgainWhenAJumpHasLeftTheResponseThatSuspendedThem) {
    PluggedPiece piece({"rogue"}, R"(
piece "P"
framework "Book"
    list entry
        interaction "Bar"
            navigate "On" event
                perpetual
                branch = return
                suspends_events
                events modlet "Rogue" "ping"
                destination = next
            calculation "Send" button
                perpetual
                branch = return
                keys = "s"
                script
                    CallParentObject("Rogue", "send", #ping)
    calculation ""
        script
            Note(1)
    calculation ""
        script
            Note(2)
    calculation ""
        script
            Note(3)
)");
    // The response suspends events and then jumps to the next page instead of finishing normally.
    // If the suspension outlived the jump, the second ping would stay in the queue and the log
    // would end at 12.
    EXPECT_EQ(piece.Play("wait 100\ntype s\nwait 100\ntype s\nwait 100\n"), "123");
}

}  // namespace
