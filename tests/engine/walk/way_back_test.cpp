// A lesson with a Help or Glossary button, narration and time limits, in the real program: whatever comes between, the
// learner gets back into it. tests/cases/lessons.py makes up many more.
#include <algorithm>

#include "tests/engine/played_piece.h"

namespace {

// One case: a lesson's icons, what the learner does in each session, and the notes that must come
// of it.
struct Lesson {
    const char* what;
    std::string icons;
    std::vector<std::string> sessions;  // the steps of each, parted by semicolons
    // The notes of all sessions in one string. Nothing marks where one session ends and the next
    // begins.
    std::string log;
};

// Plays each lesson from its first session to its last and compares the joined notes. A lesson
// that hangs or loses its way lacks notes, mostly the "end"; one that runs something twice has too
// many.
void ExpectEach(const std::vector<Lesson>& lessons) {
    for (const Lesson& lesson : lessons) {
        // The frame around each lesson. `resumes` lets a session go on where the last one was
        // closed, and `due` is a variable free for the lesson's use. The wave is 16000 bytes of
        // silence at 8000 bytes a second, so it plays for 2 seconds. Stay keeps the piece open
        // behind the end, so that perpetual buttons can still be pressed there and a note that
        // comes too late still gets into the log.
        const std::string text = R"(
piece "Lesson"
    resumes
variable due
data "wave" = chars "RIFF" u32 16036 chars "WAVEfmt " u32 16 u16 1 1 u32 8000 8000 u16 1 8 chars "data" u32 16000 zeros 16000
)" + lesson.icons + R"(
calculation "End"
    script
        Note("end")
wait "Stay"
    time = "2000000"
)";
        // One piece for all sessions of a lesson, since what a session leaves behind is what the
        // next one resumes from. The next lesson gets a new piece and starts afresh.
        PlayedPiece piece(text);
        std::string log;
        // Taken by value, because the semicolons are replaced in it and the lesson is const.
        for (std::string steps : lesson.sessions) {
            std::ranges::replace(steps, ';', '\n');
            log += piece.Play(steps + "\n");
        }
        EXPECT_EQ(log, lesson.log) << lesson.what << text;
    }
}

// An icon that notes the first character of its title when its script runs. The type must be one
// word, followed by one blank and a quoted title that is not empty: in `calculation "intro"` the
// blank is at 11, so the character at 13, the "i", is taken. Settings of more than one line have
// to indent the second and later ones themselves, as only the first gets its four blanks here.
std::string Noting(const std::string& icon, const std::string& settings = "") {
    return icon + "\n    " + settings + "\n    script\n        Note(\"" + icon.substr(icon.find(' ') + 2, 1) +
           "\")\n";
}

// Hangs lines one level deeper.
std::string Inside(const std::string& lines) {
    std::string inner;
    for (size_t at = 0; at < lines.size();) {
        // Each line, the last one too, must end with a newline. Without one, find gives npos, the
        // sum wraps to 0, and `at` would go back to the start.
        const size_t end = lines.find('\n', at) + 1;
        inner += "    " + lines.substr(at, end - at);
        at = end;
    }
    return inner;
}

// An interaction whose responses stay available while the walk goes on behind it. For that the
// responses passed in must be perpetual; otherwise the lesson would stop here and wait for an
// answer.
std::string Always(const std::string& responses) { return "interaction \"Always\"\n" + Inside(responses); }

// Goes right behind the line that opens a response, as it begins with the newline, and needs the
// quoted key after it. The blanks fit a response at the outermost level; Always moves them in with
// the rest.
const std::string kKey = "\n    perpetual\n    branch = return\n    keys = ";
// The usual interruption: the key h calls a wait of 3 seconds, after which the walk must return by
// itself. Many times below are chosen so that something falls due within these 3 seconds.
const std::string kHelp = Always("wait \"Help\" button" + kKey + "\"h\"\n    time = \"3\"\n");

// The pages p, q (a question) and r; from each of them the key g calls the glossary's page z. `entry` and `exit` are
// more icons of the glossary's panes.
std::string BookAndGlossary(const std::string& entry, const std::string& exit) {
    // The title serves as the key too, so typing "n" presses the button "n". The destination is a
    // whole setting, or several lines of them with their indentation.
    auto link = [](const std::string& title, const std::string& destination) {
        return "navigate \"" + title + "\" button" + kKey + "\"" + title + "\"\n    " + destination + "\n";
    };
    // Both books hold their buttons in the entry pane, which runs before the first page. Bar has
    // n, b and g for next, back and the glossary; Words bar has m and c for next and close. The
    // wait between the books keeps a walk that leaves the first one from running into the
    // glossary, where x would be noted without any call. The glossary's z is its last page, so
    // next leads from there to x.
    return "framework \"Book\"\n    list entry\n" +
           Inside(Inside("interaction \"Bar\"\n" +
                         Inside(link("n", "destination = next") + link("b", "destination = back") +
                                link("g", "calls\n    target = icon \"z\"")))) +
           Inside(Noting("calculation \"p\"") + "interaction \"Question\"\n    calculation \"a\" keypress\n" +
                  "        script\n            Note(\"a\")\n" + Noting("calculation \"r\"")) +
           "wait \"Behind the book\"\n    ends_by_key\n" + "framework \"Words\"\n    list entry\n" +
           Inside(
               Inside(entry + "interaction \"Words bar\"\n" +
                      Inside(link("m", "destination = next") + link("c", "destination = exit_framework")))) +
           "    list exit\n" + Inside(Inside(exit)) +
           Inside(Noting("calculation \"x\"") + Noting("calculation \"y\"") + Noting("calculation \"z\""));
}

// The learner must come back to the question on the second page, whatever happens in the glossary.
// The closing "a" of each log proves it, since that answer is heard nowhere else.
TEST(WayBack, LeadsThroughTheGlossary) {
    // The jump passes over "intro", whose "i" must stay out of the log. It does not leave the
    // glossary's entry pane, so the call has to survive it. `slow` gives the learner a second in
    // which to press keys while a pane is still running.
    const std::string skip = R"(calculation "Skip"
    script
        GoTo(IconID@"Words bar")
)" + Noting("calculation \"intro\""),
                      slow = "wait \"Slow\"\n    time = \"1\"\n";
    // Turns from p to the question and calls the glossary there, so the logs begin with "pz"
    // unless z is given up before it has come.
    const std::string question = "wait 100;type n;wait 100;type g;wait 100;";
    // A second call from within the glossary shows z again, yet one c leads out of both: "pzza".
    // Within it, m leads from z to x and y, and b goes back to x. While the exit pane runs, a
    // second b is not taken as a step to p, but a page turn with n does lead to r, from where b
    // finds the question. While the entry pane runs, another g brings z just once, and b gives the
    // glossary up without z. The last lesson closes the player in that pane, and the next session
    // still reaches z and the way back.
    const Lesson lessons[] = {
        {"called twice",
         BookAndGlossary("", ""),
         {question + "type g;wait 100;type c;wait 100;type a;wait 100"},
         "pzza"},
        {"Back within it",
         BookAndGlossary("", ""),
         {question + "type m;wait 100;type m;wait 100;type b;wait 100;type c;wait 100;type a;wait 100"},
         "pzxyxa"},
        {"a jump within its entry pane",
         BookAndGlossary(skip, ""),
         {question + "type c;wait 100;type a;wait 100"},
         "pza"},
        {"Back once more while it is left",
         BookAndGlossary("", slow),
         {question + "type b;wait 100;type b;wait 2000;type a;wait 100"},
         "pza"},
        {"a page turn of the lesson while it is left",
         BookAndGlossary("", slow),
         {question + "type c;wait 100;type n;wait 2000;type b;wait 100;type a;wait 100"},
         "pzra"},
        {"called again while its entry pane runs",
         BookAndGlossary(slow, ""),
         {question + "type g;wait 2000;type c;wait 100;type a;wait 100"},
         "pza"},
        {"Back in its entry pane",
         BookAndGlossary(slow, ""),
         {question + "type b;wait 2000;type a;wait 100"},
         "pa"},
        {"closed in its entry pane",
         BookAndGlossary(slow, ""),
         {question, "wait 2000;type c;wait 100;type a;wait 100"},
         "pza"},
    };
    ExpectEach({std::begin(lessons), std::end(lessons)});
}

// Points that hang on a sound or a movie are met by time or by position. Both must end the same
// way when a call or a new session comes between: the walk does not wait for something that can no
// longer happen.
TEST(WayBack, LeadsToTheNarration) {
    // A sound of 2 seconds. The walk waits at its points before it goes on; the concurrent one
    // below lets the walk pass while it plays.
    const std::string sound = "sound \"Narration\"\n    audio stored WAV data \"wave\"\n";
    const std::string concurrent = sound + "    concurrency = concurrent\n";
    auto point = [](const std::string& title, const std::string& when,
                    const std::string& type = "calculation") {
        // Moved in by one level, which makes the icon a child of the sound or movie that stands
        // before it.
        return Inside(Noting(type + " \"" + title + "\"", when));
    };
    // The second line carries its own four blanks, as Noting indents the first one only.
    const std::string byTime = "sync = time\n    sync_time = \"1\"";
    // Reached three quarters through the sound: 1500 of its 2000 ms.
    const std::string byPosition = R"(sync_condition = "MediaPosition@\"Narration\" > 1500")";
    const std::string film = R"(movie "Film"
    play = fixed
    frames 2
        frame
            o = FF0000
            oo
        frame
            o = 00FF00
            oo
        frame
            o = 0000FF
            oo
)";
    // A time that passes is made up for: with h at 0.5 seconds the call lasts until 3.5, the point
    // at 1 second is overdue, and "t" is noted on the return. A position that cannot come any more
    // is passed over without its note, be it that the sound has ended, played in the last session,
    // cannot play or, for the movie, has been erased. Points reached before the close count as
    // met, so "pq" comes once over two sessions. A jump to u does not make up for t.
    ExpectEach({
        {"a sound waits for another that ends during a call",
         kHelp + concurrent + "sound \"Next\"\n    waits_for_previous\n    audio stored WAV data \"wave\"\n",
         {"wait 500;type h;wait 9000"},
         "end"},
        {"a time is missed during a call",
         kHelp + sound + point("t", byTime),
         {"wait 500;type h;wait 9000"},
         "tend"},
        {"a time is still to come in the next session",
         sound + point("t", byTime),
         {"wait 500", "wait 5000"},
         "tend"},
        {"a position that the sound has passed during a sync point",
         sound + point("t", byTime + "\n    ends_by_key", "wait") + point("p", byPosition),
         {"wait 5000;type x;wait 500"},
         "tend"},
        {"a position that a sound of the last session never reaches",
         concurrent + point("p", byPosition),
         {"wait 500", "wait 5000"},
         "end"},
        {"a position in a sound that cannot play",
         "sound \"Narration\"\n    audio linked \"GONE.WAV\"\n" + point("p", byPosition) + point("t", byTime),
         {"wait 5000"},
         "tend"},
        {"a position in a movie that the call has erased",
         Always("map \"Help\" button" + kKey + "\"h\"\n    wait \"\"\n        time = \"3\"\n" +
                "    erase \"\"\n        objects = \"Film\"\n") +
             film + point("p", R"(sync_condition = "MediaPosition@\"Film\" > 1")"),
         {"wait 200;type h;wait 9000"},
         "end"},
        {"a position that was reached in the last session",
         film + point("p", R"(sync_condition = "MediaPosition@\"Film\" > 1")") +
             point("q", R"(sync_condition = "MediaPosition@\"Film\" > 2")"),
         {"wait 700", "wait 5000"},
         "pqend"},
        {"a jump into the last point of a sound that has not played",
         "calculation \"Skip\"\n    script\n        GoTo(IconID@\"u\")\n" + sound + point("t", byTime) +
             point("u", byTime),
         {"wait 5000"},
         "uend"},
    });
}

// Each lesson has a limit that falls due at an awkward moment: within its own response, during
// feedback, within a call or while a pane runs. The walk must get out once and reach the end; a
// limit that is taken up again or forgotten would leave the log without it.
TEST(WayBack, LeadsOutOfTimeLimits) {
    // Notes its "l" as it begins, then waits for a click that does not come, so that the time of
    // its decision alone can end it.
    const std::string lap = "wait \"lap\"\n    ends_by_click\n    script\n        Note(\"l\")\n";
    // The sessions last long enough for a limit to strike more than once. In the first, a limit of
    // 30 seconds is reached twice in 70, the second time while its own response still waits for
    // its button. Where a call comes during feedback, its 3 seconds must not spoil the return: the
    // limit that restarts must not note "late;" although 30 seconds pass before the click, as the
    // right answer has been given. The laps take one second each and must give three notes, not
    // one.
    ExpectEach({
        {"the time-out comes again while its response runs",
         Always("wait \"Still there\" button" + kKey +
                "\"s\"\n    shows_button\n    button_place = i16 200 130\n") +
             R"(calculation "Set"
    script
        TimeOutLimit := 30
        TimeOutGoTo(IconID@"Still there")
wait "Lesson"
    ends_by_key
)",
         {"wait 70000;click 210,140;wait 1000;type a;wait 500"},
         "end"},
        {"the response is a timed wait itself",
         R"(interaction "Question"
    wait "Too slow" time_limit
        limit = "2"
        time = "1"
        branch = exit_interaction
)",
         {"wait 5000"},
         "end"},
        {"a call outlasts the feedback",
         kHelp + R"(interaction "Question"
    wait "Wrong" button
        keys = "w"
        time = "1"
    map "Too slow" time_limit
        limit = "10"
        interruption = pauses
        branch = exit_interaction
)",
         {"wait 200;type w;wait 300;type h;wait 60000"},
         "end"},
        {"a call during the feedback to the right answer",
         kHelp + R"(interaction "Question"
    wait "Right" button
        keys = "r"
        branch = exit_interaction
        ends_by_click
    calculation "Too slow" time_limit
        limit = "10"
        interruption = restarts
        script
            Note("late;")
)",
         {"wait 200;type r;wait 500;type h;wait 30000;click 300,200;wait 500"},
         "end"},
        {"a call leads by a jump back into the feedback",
         Always("calculation \"Skip\" button" + kKey + "\"s\"\n    script\n        GoTo(IconID@\"Rest\")\n") +
             R"(interaction "Question"
    map "Wrong" button
        keys = "w"
        wait "Read"
            ends_by_click
        map "Rest"
    map "Too slow" time_limit
        limit = "10"
        interruption = pauses
        branch = exit_interaction
)",
         {"wait 200;type w;wait 200;type s;wait 60000"},
         "end"},
        {"two limits, while an exit pane runs",
         R"(decision "Test"
    time = "5"
    map "Tasks"
        decision "Task"
            time = "5.5"
            framework "Page"
                list exit
                    wait "Goodbye"
                        time = "1"
                map ""
        wait "Next task"
            ends_by_click
)",
         {"wait 9000"},
         "end"},
        {"one is a path of another decision",
         "decision \"Laps\"\n    repeat = fixed\n    times = \"3\"\n    decision \"Lap\"\n        time = "
         "\"1\"\n" +
             Inside(Inside(lap)),
         {"wait 9000"},
         "lllend"},
    });
}

// BranchPath makes the called response lead on from its own interaction.
TEST(WayBack, IsGivenUpWhenTheCalledResponseLeadsOn) {
    // Menu does not return but makes the walk go on behind its interaction, so "first" is noted
    // once more and the wait after it stands again. The place where Menu was pressed must then be
    // forgotten.
    const std::string menu =
        Always("calculation \"Menu\" button" + kKey + "\"m\"\n    script\n        BranchPath := 1\n") +
        Noting("calculation \"first\"") + "wait \"\"\n    ends_by_key\n";
    // The limit of 2 seconds would note "late;" if the question were still taken to be open after
    // the learner has left it by the menu.
    const std::string question = R"(interaction "Question"
    calculation "Answer" keypress
    calculation "Too slow" time_limit
        limit = "2"
        script
            Note("late;")
)";
    // In "xm" the x ends the wait and the m is pressed in the question. From a page the way leads
    // through the exit pane: a second of waiting, "o", and then the menu's "f". The second time
    // the player is closed half a second after m, while that pane still waits. The next session
    // must finish it and go on to the menu, which gives the last "of".
    ExpectEach({
        {"from a question with a time limit", menu + question, {"wait 200;type xm;wait 9000"}, "ff"},
        {"from a page",
         menu + "framework \"Book\"\n    list exit\n" +
             Inside(Inside("wait \"Slow\"\n    time = \"1\"\n" + Noting("calculation \"out\""))) +
             Inside(question),
         {"wait 200;type xm;wait 9000;type x;wait 200;type m;wait 500", "wait 9000"},
         "fofof"},
    });
}

TEST(WayBack, LeadsOutOfAConditionOnlyOnceAlsoInTheNextSession) {
    // The condition holds as long as the walk is within x, and so it still holds after the return.
    // It counts once: a second call would note "called;" again or leave the walk in the wait.
    // Closing the player inside the call must not make the condition count as new in the next
    // session; there the click leads back to x, which has not yet run.
    ExpectEach({{"",
                 Always(R"(map "When" conditional
    perpetual
    branch = return
    condition = "Within@\"x\""
    calculation ""
        script
            Note("called;")
    wait ""
        ends_by_click
)") + Noting("calculation \"x\""),
                 {"wait 500", "wait 500;click 300,200;wait 500"},
                 "called;xend"}});
}

// What follows runs behind the script that has let it.
TEST(WayBack, LeadsToTheRestOfAScriptThatWaits) {
    // A response without content, so the call it makes is over as soon as it has begun.
    const std::string when = Always(R"(calculation "When" conditional
    perpetual
    branch = return
    condition = "due"
)");
    // Raises the condition and then waits for 2 seconds, so the call falls between the first and
    // the last line of this script. "rest;" must come exactly once: none would mean that the
    // script was dropped, two that it was begun again.
    const std::string script = R"(
    script
        due := 1
        SyncPoint(0)
        SyncWait(2)
        Note("rest;")
)";
    // The same script on a calculation, a question and a bar. A question must still be open to its
    // answer after the rest has run. A bar is passed at once, so the lesson's "end" comes before
    // the press of b, and the button must answer even then.
    ExpectEach({
        {"", when + "calculation \"Waits\"" + script, {"wait 9000"}, "rest;end"},
        {"a question",
         when + "interaction \"Waits\"" + script +
             "    map \"a\" button\n        keys = \"a\"\n        branch = exit_interaction\n",
         {"wait 9000;type a;wait 100"},
         "rest;end"},
        {"a bar",
         when + "interaction \"Waits\"" + script +
             Inside("calculation \"b\" button" + kKey + "\"b\"\n    script\n        Note(\"bar\")\n"),
         {"wait 9000;type b;wait 100"},
         "rest;endbar"},
    });
}

// A press while a script waits comes first: the rest of the script does not hold it up, nor lead elsewhere.
TEST(WayBack, LeadsToAScriptThatALearnerHasInterrupted) {
    // Like kKey, but pressed by a click into an area, whose left, top, right and bottom follow.
    const std::string press =
        "\n    perpetual\n    branch = return\n    erased = at_next_branch\n    area = ";
    // Help covers the first 20 pixels and Menu the next 20, so 10,10 presses the one and 30,10 the
    // other. Help takes one second and notes "h" at its end; Menu jumps away for good.
    const std::string buttons = Always(
        "map \"Help\" button" + press + "0 0 20 20\n" +
        Inside("display \"Sign\"\n    rectangle 40,40 60,60 fill red\nwait \"\"\n    time = \"1\"\n" +
               Noting("calculation \"h\"")) +
        "calculation \"Menu\" button" + press + "20 0 40 20\n    script\n        GoTo(IconID@\"m\")\n");
    // Left alone, the loop takes 3 seconds and then jumps to s. The wait behind it would hold the
    // lesson for 100 seconds if that jump were lost.
    const std::string slide = buttons + R"(calculation "Slide 1"
    script
        repeat with due := 1 to 3
            SyncPoint(0)
            SyncWait(1)
        end repeat
        GoTo(IconID@"s")
wait "Never reached"
    time = "100"
)" + Noting("calculation \"s\"") +
                              Noting("calculation \"m\"");
    // Here the rest of the script ends the player. The m behind it is for the button Menu, which
    // must not be heard any more.
    const std::string title = buttons + R"(calculation "Title"
    script
        SyncPoint(0)
        SyncWait(1)
        Quit()
wait "Never reached"
    time = "100"
)" + Noting("calculation \"m\"");
    // The script waits before the movie has begun. If the return skipped the movie because its
    // script had been started once, Look would note "gone;".
    const std::string film = buttons + R"(movie "Film"
    frames 1
        frame
            o = 0000FF
            oooo
    concurrency = concurrent
    script
        SyncWait(3)
calculation "Look"
    script
        Note(Test(DisplayWidth@"Film" > 0, "shown;", "gone;"))
)" + Noting("calculation \"m\"");
    // Help is pressed after 0.3 seconds and takes one, and the lesson must be at its end 2.2
    // seconds after its start, sooner than the 3 seconds its script would wait. So the rest runs
    // after Help without waiting its time out. The same holds when the player is closed in Help.
    // In the third case the rest quits the second session by itself, so the later click on Menu
    // adds no "m". After Menu the rest is given up: no "s" may come from its jump.
    ExpectEach({{"", slide, {"wait 300;click 10,10;wait 1900"}, "hsmend"},
                {"closed in Help", slide, {"wait 300;click 10,10;wait 300", "wait 1900"}, "hsmend"},
                {"closed in Help, and by itself",
                 title,
                 {"wait 300;click 10,10;wait 300", "wait 5000;click 30,10"},
                 "h"},
                {"", slide, {"wait 300;click 30,10;wait 500"}, "mend"},
                {"a movie that had not begun", film, {"wait 300;click 10,10;wait 1900"}, "hshown;mend"}});
}

// The script of a question, or of a sound, raises a condition or lets the learner press a key, before either has begun.
TEST(WayBack, LeadsToWhatHadNotBegun) {
    // Comes up when due is 1 and stays until a click, then notes "read;". The lessons raise it
    // from the script of the icon that is about to begin.
    const std::string message = Always(R"(map "Message" conditional
    perpetual
    branch = return
    condition = "due = 1"
    wait ""
        ends_by_click
    calculation ""
        script
            Note("read;")
)");
    // Begins with a newline, as it follows a script whose last line has none.
    const std::string sound = "\n    audio stored WAV data \"wave\"\n    concurrency = waits\n";
    // The learner reads for 5 seconds. The limit of 2 must not have started before the question
    // was there, or "late;" would come in place of the key y. In the same way the sound must begin
    // after the message, so that its point at 1 second is reached and "t" follows "read;". In the
    // last lesson Help interrupts the script's wait of 2 seconds; the rest of the script comes
    // first, then the sound.
    ExpectEach({
        {"a question with a time limit",
         message + R"(interaction "Question"
    script
        due := due + 1
    map "y" keypress
        branch = exit_interaction
    calculation "Late" time_limit
        limit = "2"
        interruption = pauses
        branch = exit_interaction
        script
            Note("late;")
)",
         {"wait 5000;click 300,200;wait 200;type y;wait 200"},
         "read;end"},
        {"a sound with a point in time",
         message + "sound \"Narration\"\n    script\n        due := due + 1" + sound +
             Inside(Noting("calculation \"t\"", "sync = time\n    sync_time = \"1\"")),
         {"wait 5000;click 300,200;wait 4000"},
         "read;tend"},
        {"a sound whose script waits",
         kHelp + "sound \"Narration\"\n    script\n        SyncWait(2)\n        Note(\"rest;\")" + sound,
         {"wait 1000;type h;wait 9000"},
         "rest;end"},
    });
}

TEST(WayBack, LeadsOutOfABookThatIsItselfAButtonEachTime) {
    // The lesson passes the button and notes "end" before the book is opened at all. Each opening
    // notes "p", and each c must lead back behind the end. Two rounds show that closing the book
    // leaves its button ready for the next call.
    ExpectEach({{"",
                 Always("framework \"Book\" button" + kKey + "\"o\"\n    list entry\n" +
                        Inside(Inside(Always("navigate \"Close\" button" + kKey +
                                             "\"c\"\n    destination = exit_framework\n"))) +
                        Inside(Noting("calculation \"p\""))),
                 {"wait 200;type o;wait 200;type c;wait 200;type o;wait 200;type c;wait 200"},
                 "endpp"}});
}

TEST(WayBack, LeadsThroughTheEntryPaneOfABookOnlyWhileItOpens) {
    // Map leads to q from wherever it is offered, and Leave closes the book in whose entry pane it
    // stands.
    const std::string map = Always("navigate \"Map\" button" + kKey + "\"m\"\n    target = icon \"q\"\n"),
                      leave = Always("navigate \"Leave\" button" + kKey +
                                     "\"x\"\n    destination = exit_framework\n"),
                      pages = Noting("calculation \"p\"") + Noting("calculation \"q\"");
    // In the first lesson m comes while the title still has most of its second to go. The pane
    // must run to its end all the same, since x works only after Leave has been reached; p is
    // passed over for q. In the second the course stays open while its chapter is left, so m must
    // not run the course's pane again: "o" is noted once, and q follows p directly.
    ExpectEach({
        {"a link from outside is pressed before the book's buttons are there",
         map + "framework \"Book\"\n    list entry\n        wait \"Title\"\n            time = \"1\"\n" +
             Inside(Inside(leave) + pages),
         {"wait 200;type m;wait 2000;type x;wait 200"},
         "qend"},
        {"a link of the course leads into a chapter that was left",
         "framework \"Course\"\n    list entry\n" + Inside(Inside(Noting("calculation \"o\"") + map)) +
             "    framework \"Chapter\"\n        list entry\n" + Inside(Inside(Inside(leave) + pages)),
         {"wait 200;type x;wait 200;type m;wait 200"},
         "opq"},
    });
}

// Each lesson tells whether something shows where it ends.
TEST(WayBack, FindsThePictureAsItWas) {
    // Looks whether an icon's picture is on show at this point of the walk. Several lessons also
    // jump to this "Look" by its title, to ask the question at a moment of their own.
    auto widthOf = [](const std::string& icon) {
        return "calculation \"Look\"\n    script\n        Note(Test(DisplayWidth@\"" + icon +
               "\" > 0, \"shown;\", \"gone;\"))\n";
    };
    // Begins with a newline, so it can be put right behind the line that opens a display.
    const std::string red = "\n    rectangle 20,60 60,70 fill red\n";
    const std::string next = Always("navigate \"Next\" button" + kKey + "\"n\"\n    destination = next\n");
    // The same lesson with two settings for when the button's own picture is erased. Neither may
    // change how the page it leads to is treated: a page turn must take First away.
    const auto openBook = [&](const std::string& erased) -> Lesson {
        // Inside puts four blanks before the newline with which `red` begins. They would end up
        // behind the title, and substr(4) cuts them off again, leaving the rectangle at the right
        // depth.
        return {
            "a button that leads into a book from outside",
            Always("navigate \"Open\" button" + kKey + "\"o\"\n" + erased + "    target = icon \"First\"\n") +
                "wait \"Title\"\n    ends_by_click\nframework \"Book\"\n    list entry\n" +
                Inside(Inside(next)) + "    display \"First\"" + Inside(red).substr(4) +
                Inside(widthOf("First")),
            {"wait 200;type o;wait 200;type n;wait 200"},
            "gone;"};
    };
    // A glossary with a single empty page. It adds no picture and no note of its own, so what
    // changes on the screen comes from the call and the return.
    const std::string words = "framework \"Words\"\n    list entry\n" +
                              Inside(Inside(Always("navigate \"Close\" button" + kKey +
                                                   "\"c\"\n    destination = exit_framework\n"))) +
                              "    map \"w\"\n";
    // The jump to End keeps the walk away from Drawing, so its picture is there only if some
    // script has shown it with DisplayIcon. The test for it stands in front of that jump.
    const std::string drawing =
        widthOf("Drawing") +
        "calculation \"Skip it\"\n    script\n        GoTo(IconID@\"End\")\ndisplay \"Drawing\"" + red;
    // The question's script shows Drawing, and the lesson asks after the answer whether it is
    // still there. If the answer that leads out is a display, the log says "gone;"; if it is a
    // wait or a calculation, it says "shown;". Using Help or looking up a word in between must not
    // change that.
    const auto question = [&](const std::string& answer) {
        // The branch setting is added at the end, so it belongs to the last response in `answer`.
        // Of two responses the first therefore stays a wrong answer, which leaves the question
        // open.
        return "interaction \"Question\"\n    script\n        DisplayIcon(IconID@\"Drawing\")\n    " +
               answer + "\n        branch = exit_interaction\n" + drawing;
    };
    // `link` is a way to look up a word, by hot text or by button, and `use` is the step that
    // takes it. The word is looked up before Picture has come, which must not make Picture part of
    // what was there before.
    const auto chapter = [&](const std::string& link, const std::string& use) -> Lesson {
        // Look first notes "gone;" as nothing has been shown yet. After the word is closed, the
        // first x brings the picture and the second leads by way of Menu back to Look. The jump
        // out of the chapter must have erased it, hence "gone;" again.
        return {"a chapter's first picture, when a word was looked up before it",
                link + widthOf("Picture") + "map \"Chapter\"\n" +
                    Inside("wait \"\"\n    ends_by_key\ndisplay \"Picture\"" + red +
                           "wait \"\"\n    ends_by_key\n") +
                    "calculation \"Menu\"\n    script\n        GoTo(IconID@\"Look\")\n" + words,
                {"wait 200;" + use + ";wait 200;type c;wait 200;type xx;wait 200"},
                "gone;gone;"};
    };
    // Each lesson uses a button, a word or a jump and then asks for one picture. Its log is what
    // the same lesson would show without the detour: pictures that a call has covered are back,
    // and those of a page, a round or an answer that was left are gone. A log without "end"
    // belongs to a lesson that is still inside a book or waiting when its session is over. In the
    // exercise, "xxxx" ends Begin and Look in both rounds; Drawing is shown in the first round
    // alone and must not outlast it.
    ExpectEach({
        {"a jump within Help, from the second time on",
         Always("map \"Help\" button" + kKey + R"("h"
    calculation "Choose"
        script
            GoTo(IconID@"Topic")
    map "Topic"
    wait "Read"
        time = "1"
)") + "wait \"Title\"\n    ends_by_click\ndisplay \"Slide\"" +
             red + "wait \"Look at it\"\n    ends_by_click\n" + widthOf("Slide"),
         {"wait 200;type h;wait 2000;click 300,200;wait 200;type h;wait 2000;click 300,200;wait 200"},
         "shown;end"},
        {"what the script of a question has shown",
         Always("display \"Help\" button" + kKey + "\"h\"\n    erased = at_next_branch" + red) +
             question("display \"a\" keypress\n        rectangle 80,60 90,70 fill red"),
         {"wait 200;type h;wait 200;type a;wait 200"},
         "gone;end"},
        {"what the script of a question has shown, when Help was used in an answer without a picture",
         Always("display \"Help\" button" + kKey + "\"h\"\n    erased = on_exit" + red) +
             question("wait \"a\" keypress\n        ends_by_key"),
         {"wait 200;type a;wait 200;type h;wait 200;type x;wait 200"},
         "shown;end"},
        {"what the script of a question has shown, when a word was looked up",
         Always("navigate \"Word\" button" + kKey +
                "\"g\"\n    erased = never\n    calls\n    target = icon \"w\"\n") +
             question("display \"a\" keypress\n        rectangle 80,60 90,70 fill red") + words,
         {"wait 200;type g;wait 200;type c;wait 200;type a;wait 200"},
         "gone;end"},
        {"what the script of a question has shown, when Help was used before a wrong answer",
         Always("display \"Help\" button" + kKey + "\"h\"\n    erased = on_exit" + red) +
             question("display \"b\" keypress\n        rectangle 80,60 90,70 fill red\n"
                      "    calculation \"a\" keypress"),
         {"wait 200;type h;wait 200;type b;wait 200;type a;wait 200"},
         "shown;end"},
        chapter("style \"hot\" hot click\ndisplay \"\"\n    text 20,150 380,200\n        <hot: calls "
                "\"w\">word<>\n",
                "click 30,158"),
        chapter(Always("navigate \"Word\" button" + kKey + "\"g\"\n    calls\n    target = icon \"w\"\n"),
                "type g"),
        {"what the script of a bar shows after a wait, in which Help was used",
         Always("display \"Help\" button" + kKey + "\"h\"\n    erased = at_next_branch" + red) +
             R"(interaction "Bar"
    script
        SyncPoint(0)
        SyncWait(1)
        DisplayIcon(IconID@"Drawing")
    calculation "b" button
        perpetual
        branch = return
)" + drawing,
         {"wait 200;type h;wait 2000"},
         "shown;end"},
        {"a picture that comes again after a word was looked up, when another button of the same bar leads "
         "on",
         Always("navigate \"Word\" button" + kKey +
                "\"g\"\n    erased = on_exit\n    calls\n    target = icon \"w\"\n" +
                "calculation \"On\" button" + kKey + "\"o\"\n    script\n        GoTo(IconID@\"Look\")\n") +
             "decision \"Twice\"\n    resets_paths\n    repeat = fixed\n    times = \"2\"\n    map "
             "\"Page\"\n" +
             Inside(Inside("display \"Picture\"" + red + "wait \"\"\n    ends_by_click\n" +
                           widthOf("Picture"))) +
             "calculation \"Skip the words\"\n    script\n        GoTo(IconID@\"End\")\n" + words,
         {"wait 200;type g;wait 200;type c;wait 200;click 300,200;wait 200;type o;wait 200"},
         "shown;shown;end"},
        {"the page behind a looked-up word that Back has closed",
         Always("navigate \"Word\" button" + kKey + "\"g\"\n    calls\n    target = icon \"w\"\n") +
             "framework \"Book\"\n    list entry\n" +
             Inside(Inside(Always("navigate \"Next\" button" + kKey +
                                  "\"n\"\n    erased = on_exit\n    destination = next\n" +
                                  "navigate \"Back\" button" + kKey + "\"b\"\n    destination = back\n"))) +
             "    map \"Title\"\n    map \"Page\"\n" +
             Inside(Inside("display \"Picture\"" + red + "wait \"\"\n    ends_by_click\n" +
                           widthOf("Picture"))) +
             words,
         {"wait 200;type n;wait 200;type g;wait 200;type b;wait 200;click 300,200;wait 200"},
         "shown;"},
        openBook(""),
        openBook("    erased = on_exit\n"),
        {"the frame of a course, when a button leads into one of its chapters",
         Always("navigate \"Open\" button" + kKey +
                "\"o\"\n    erased = on_exit\n    target = icon \"First\"\n") +
             R"(wait "Title"
    ends_by_click
framework "Course"
    list entry
        display "Frame"
            rectangle 20,60 60,70 fill red
    framework "Chapter"
        map "First"
)" + Inside(Inside(Inside(widthOf("Frame")))),
         {"wait 200;type o;wait 200"},
         "shown;"},
        {"what the first round of an exercise has shown, when a button with a picture has led into it",
         Always("map \"Quick\" button" + kKey + R"("q"
    erased = on_exit
    display "Own"
        rectangle 80,60 90,70 fill red
    calculation "Lead on"
        script
            GoTo(IconID@"Begin")
)") + R"(wait "Title"
    ends_by_key
decision "Exercise"
    repeat = fixed
    times = "2"
    map "Round"
        erased = on_exit
        wait "Begin"
            ends_by_key
        calculation "Show"
            script
                due := due + 1
                if due = 1 then DisplayIcon(IconID@"Drawing")
        wait "Look"
            ends_by_key
)" + drawing,
         {"wait 200;type q;wait 200;type xxxx;wait 200"},
         "gone;end"},
        {"a picture of the narration, when a button has led to it",
         Always("calculation \"Quick\" button" + kKey +
                "\"q\"\n    script\n        GoTo(IconID@\"Picture\")\n") +
             R"(wait "Title"
    ends_by_click
sound "Narration"
    audio stored WAV data "wave"
    map "Then"
        sync = time
        sync_time = "1"
        display "Picture"
            rectangle 20,60 60,70 fill red
)" + widthOf("Picture"),
         {"wait 200;type q;wait 9000"},
         "gone;end"},
        {"an exit pane that leads back before a page has come",
         R"(framework "Book"
    list entry
        navigate "Leave"
            destination = exit_framework
    list exit
        display "Sure?"
            rectangle 20,60 60,70 fill red
        calculation "Stay here"
            script
                GoTo(IconID@"Look")
)" + Inside(widthOf("Sure?")),
         {"wait 200"},
         "gone;"},
        {"a key while the way to its own interaction wipes in",
         Always("calculation \"Start\" button" + kKey + "\"s\"\n    script\n        GoTo(IconID@\"Head\")\n" +
                "navigate \"Page\" button" + kKey + "\"p\"\n    target = icon \"First\"\n") +
             R"(framework "Book"
    transition = wipe_down
    list entry
        display "Head"
            rectangle 20,60 60,70 fill red
        interaction "Bar"
            navigate "Leave" button
                perpetual
                branch = return
                keys = "x"
                destination = exit_framework
    list exit
        wait ""
            time = "1"
    map "First"
        display "Picture"
            rectangle 80,60 90,70 fill red
)" + Inside(Inside(widthOf("Head"))),
         {"wait 2000;type s;wait 200;type x;wait 100;type p;wait 3000"},
         "shown;shown;"},
        {"a page that was begun again, and an exercise in it",
         "framework \"Book\"\n    list entry\n" + Inside(Inside(next)) + R"(    map "Page"
        map "Exercise"
            calculation "Skip the hint"
                script
                    GoTo(IconID@"Task")
            map "Task"
            display "Picture"
                rectangle 20,60 60,70 fill red
            interaction "Again?"
                calculation "a" keypress
                    script
                        GoTo(IconID@"Exercise")
                calculation "b" keypress
                    script
                        GoTo(IconID@"Page")
                map "x" keypress
                    branch = exit_interaction
        display "Well done"
            rectangle 20,80 60,90 fill red
)" + Inside(widthOf("Picture") + widthOf("Well done")),
         {"wait 200;type abx;wait 200;type n;wait 200;type n;wait 200"},
         "gone;gone;"},
        {"a page that was replayed by a button of the book",
         "framework \"Book\"\n    list entry\n" +
             Inside(Inside(
                 next +
                 Inside("calculation \"Replay\" button" + kKey +
                        "\"r\"\n    erased = on_exit\n    script\n        GoTo(IconID@\"Start\")\n"))) +
             "    map \"Page\"\n" + Inside(Inside("display \"Start\"" + red + "display \"Then\"" + red)) +
             Inside(widthOf("Start") + widthOf("Then")),
         {"wait 200;type r;wait 200;type n;wait 200;type n;wait 200"},
         "gone;gone;"},
        {"a hint on a page that a button of the same bar begins again",
         "framework \"Book\"\n    list entry\n" +
             Inside(Inside(Always("display \"Hint\" button" + kKey + "\"h\"\n    erased = at_next_branch" +
                                  red + "calculation \"Again\" button" + kKey +
                                  "\"a\"\n    erased = at_next_branch\n" +
                                  "    script\n        GoTo(IconID@\"Start\")\n"))) +
             "    map \"Page\"\n" +
             Inside(Inside("calculation \"Start\"\nwait \"\"\n    ends_by_key\n" + widthOf("Hint"))),
         {"wait 200;type h;wait 200;type a;wait 200;type x;wait 200"},
         "gone;"},
        {"a picture behind a hint, when time runs out during a word that the same bar has looked up",
         Always("display \"Hint\" button" + kKey + "\"h\"\n    erased = at_next_branch" + red +
                "navigate \"Word\" button" + kKey + "\"g\"\n    calls\n    target = icon \"w\"\n") +
             "decision \"Page\"\n    map \"\"\n" +
             Inside(
                 Inside("wait \"Title\"\n    ends_by_key\ndisplay \"Picture\"" + red +
                        "decision \"Exercise\"\n    time = \"1\"\n    wait \"\"\n        time = \"200\"\n" +
                        widthOf("Picture") + "wait \"Stay\"\n    time = \"200\"\n")) +
             "framework \"Words\"\n    wait \"w\"\n        time = \"200\"\n",
         {"wait 200;type h;wait 200;type x;wait 200;type g;wait 3000"},
         "shown;"},
        {"a page that has greeted its learner, who asked for a hint meanwhile",
         Always("display \"Hint\" button" + kKey + "\"h\"\n    erased = at_next_branch" + red) +
             "framework \"Book\"\n    list entry\n" + Inside(Inside(Always(R"(map "Hello" conditional
    perpetual
    branch = return
    condition = "due = 1"
    wait ""
        ends_by_key
)") + next)) +
             "    map \"Page\"\n" +
             Inside(Inside("calculation \"\"\n    script\n        due := 1\ndisplay \"Picture\"" + red)) +
             Inside(widthOf("Picture")),
         {"wait 200;type h;wait 200;type x;wait 200;type n;wait 200"},
         "gone;"},
        {"a picture that a button leaves on the page to which it leads, after Help",
         Always("display \"Help\" button" + kKey + "\"h\"" + red + "map \"Go\" button" + kKey +
                "\"g\"\n    erased = on_exit\n" +
                Inside("display \"Sign\"" + red +
                       "calculation \"\"\n    script\n        GoTo(IconID@\"Look\")\n")) +
             "wait \"Title\"\n    time = \"200\"\ndecision \"Page\"\n    map \"\"\n" +
             Inside(Inside(widthOf("Sign"))),
         {"wait 200;type h;wait 200;type g;wait 200"},
         "shown;end"},
        {"a picture of a button that leads to a page",
         Always("map \"Go\" button" + kKey + "\"g\"\n    erased = at_next_branch\n" +
                Inside("display \"Sign\"" + red +
                       "calculation \"\"\n    script\n        GoTo(IconID@\"Look\")\n")) +
             "wait \"Title\"\n    time = \"200\"\ndecision \"Page\"\n    map \"\"\n" +
             Inside(Inside(widthOf("Sign"))),
         {"wait 200;type g;wait 200"},
         "gone;end"},
        {"a menu's title, when Help was used after a chapter whose pictures stay",
         Always("calculation \"Menu\" button" + kKey + "\"m\"\n    script\n        GoTo(IconID@\"Start\")\n" +
                "display \"Help\" button" + kKey +
                "\"h\"\n    erased = on_exit\n    rectangle 80,60 90,70 fill red\n") +
             "calculation \"Start\"\ndisplay \"Title\"" + red + R"(interaction "Chapters"
    map "a" keypress
        erased = never
        display "Page"
            rectangle 80,80 90,90 fill red
        wait ""
            ends_by_key
    display "b" keypress
        rectangle 100,80 110,90 fill red
    calculation "c" keypress
        branch = exit_interaction
)" + widthOf("Title"),
         {"wait 200;type a;wait 200;type m;wait 200;type h;wait 200;type b;wait 200;type c;wait 200"},
         "shown;end"},
        {"a drawing behind a question",
         R"(decision "Page"
    map ""
        interaction "Question"
            display "a" keypress
                branch = exit_interaction
                rectangle 0,0 9,9
        calculation "Chart"
            script
                Box(1, 10, 50, 60, 100)
calculation "Look"
    script
        Note(Test(Overlapping(IconID@"Chart", IconID@"Chart"), "shown;", "gone;"))
)",
         {"wait 200;type a;wait 200"},
         "gone;end"},
    });
}

}  // namespace
