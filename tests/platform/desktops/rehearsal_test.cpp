/*
 * Plays written steps against a small drawing window and checks what comes of them: pictures,
 * answers to dialogs, messages, sound files, printed lines and the exit status. Start writes the
 * steps to a file, builds a machine whose desktop reads them, and opens the window; a test then
 * runs a message loop or calls the platform itself, and the steps arrive as if from a user. When
 * the steps have run out, the loop ends with status 0 even without a close step. Files of a test
 * lie in one temporary folder, which the fixture removes.
 */
#include "platform/desktops/rehearsal.h"

#include <fstream>
#include <iterator>

#include "platform/desktops/rehearsal_steps.h"
#include "platform/sound/sound.h"
#include "platform/system/clock.h"
#include "platform/system/programs.h"
#include "platform/windows/input.h"
#include "platform/windows/long_work.h"
#include "platform/windows/screen.h"
#include "tests/platform/window_fixture.h"

namespace platform {
namespace {

class RehearsalTest : public ::testing::Test {
 protected:
    RehearsalTest()
        : folder_(std::filesystem::temp_directory_path() / ("q6_rehearsal_" + std::to_string(getpid()))) {
        std::filesystem::create_directories(folder_);
    }
    ~RehearsalTest() override {
        // The machine has its user folder in there, so it must be gone before the folder is
        // removed.
        machine_.reset();
        std::filesystem::remove_all(folder_);
    }

    // The path turns into a std::string by itself, which works where native paths are made of
    // char, as on POSIX.
    std::string File(const std::string& name) const { return folder_ / name; }

    // A file that cannot be opened reads as empty.
    static std::string Content(const std::string& file) {
        std::ifstream stream(file, std::ios::binary);
        return {std::istreambuf_iterator<char>(stream), {}};
    }

    // A window that draws a dot where it is clicked and writes what is typed.
    void Start(const std::string& steps) {
        // The unnamed stream is closed at the end of this statement, so the steps are in the file
        // before MakeRehearsal is given it.
        std::ofstream(File("steps")) << steps;
        // The machine of an earlier run in the same test ends before the next one is made.
        machine_.reset();
        MachineOptions options;
        options.userFolder = File("home");
        options.desktop = MakeRehearsal(File("steps"));
        machine_ = std::make_unique<Machine>(std::move(options));
        WindowClass windowClass;
        windowClass.name = "sketch";
        windowClass.procedure = Sketch;
        windowClass.background = kColorWindow;
        RegisterClass(windowClass);
        window_ =
            CreateWindow("sketch", "Sketch", kWsSysMenu | kWsVisible, {20, 20, 200, 150}, kNoWindow, 0, 0);
    }

    static int RunLoop() {
        Message message;
        while (GetMessage(message)) {
            TranslateMessage(message);
            DispatchMessage(message);
        }
        // GetMessage has returned false for the quit message, whose wParam is the exit status.
        return static_cast<int>(message.wParam);
    }

    WindowId window_ = kNoWindow;
    std::filesystem::path folder_;

 private:
    static LResult Sketch(WindowId window, MessageNumber message, WParam wParam, LParam lParam) {
        if (message == kWmLButtonDown) {
            // The right and bottom edges are not painted, so the dot is 5 by 5 pixels: a click at
            // 30,30 blackens 28 to 32 both ways.
            Point at = PointOf(lParam);
            WindowCanvas(window).FillRect(Rect(at.x - 2, at.y - 2, at.x + 3, at.y + 3), kBlack);
        } else if (message == kWmChar) {
            char typed = static_cast<char>(wParam);
            // The place follows from the letter, so no caret has to be kept: 'a' is 97 and goes to
            // x 10, 'B' is 66 and goes to 20, 'c' is 99 and goes to 30.
            WindowCanvas(window).TextOut(Point(10 * (typed % 16), 60), std::string_view(&typed, 1));
        } else if (message == kWmDestroy) {
            PostQuitMessage(0);
        }
        return DefWindowProc(window, message, wParam, lParam);
    }

    std::unique_ptr<Machine> machine_;
};

TEST_F(RehearsalTest, TheSameStepsGiveTheSamePixels) {
    for (const char* run : {"1", "2"}) {
        Start("wait 300\nclick 30,30   # a dot\ntype aBc\nshot " + File(run) + "\nclose\n");
        EXPECT_EQ(RunLoop(), 0);
    }
    std::string picture = Content(File("1"));
    // Two missing pictures would be equal as well, so the first must have some content.
    EXPECT_GT(picture.size(), 100u);
    EXPECT_EQ(picture, Content(File("2")));
    // One pixel further to the right must show, or the comparison above would prove little.
    Start("wait 300\nclick 31,30\ntype aBc\nshot " + File("3"));
    EXPECT_EQ(RunLoop(), 0);
    EXPECT_NE(picture, Content(File("3")));
}

TEST_F(RehearsalTest, DialogsAreAnsweredByTheStepsThatAreForThem) {
    struct Case {
        std::string steps;
        bool isFileDialog;
        std::vector<ModalAnswer::Kind> answers;  // the first and, once the player has slept, the last
        std::string text;
    };
    // A plain click is not meant for the dialog, so the dialog gets its default answer at once. A
    // click with @ is played while the dialog waits, and the default comes only when the plain
    // click behind it is reached. Even a file step with no wait before it is not ready at the
    // first question.
    const Case cases[] = {
        {"click 5,5", false, {ModalAnswer::kDefault, ModalAnswer::kDefault}, ""},
        {"wait 10\nanswer Quit", false, {ModalAnswer::kNotYet, ModalAnswer::kButton}, "Quit"},
        {"file C:\\A.Q6R", true, {ModalAnswer::kNotYet, ModalAnswer::kFile}, "C:\\A.Q6R"},
        {"wait 10\nclick @25,45\nwait 5\nclick 5,5",
         false,
         {ModalAnswer::kNotYet, ModalAnswer::kDefault},
         ""},
        {"screen " + File("all") + "\nanswer No", false, {ModalAnswer::kNotYet, ModalAnswer::kButton}, "No"},
    };
    for (const Case& test : cases) {
        Start(test.steps);
        ModalAnswer answer = AskRehearsal(window_, test.isFileDialog);
        EXPECT_EQ(answer.kind, test.answers[0]) << test.steps;
        // Asks again until an answer comes, but at most 100 times, so that a step that never
        // arrives fails the test and does not hang it.
        for (int i = 0; i < 100 && answer.kind == ModalAnswer::kNotYet; ++i) {
            Message message;
            while (PeekMessage(message, kNoWindow, 0, 0, Peek::kRemove)) DispatchMessage(message);
            WaitForMessage(20);
            answer = AskRehearsal(window_, test.isFileDialog);
        }
        EXPECT_EQ(answer.kind, test.answers[1]) << test.steps;
        EXPECT_EQ(answer.text, test.text);
    }
}

TEST_F(RehearsalTest, AStepWithATimeComesToAPlayerThatIsBusy) {
    // The timed steps stand in the file in reverse order, yet they are played by their times: 400,
    // 500, 900.
    Start("after 900 close\nafter 500 move 40,30\nafter 400 click 30,30\nclick 9,9\nwait 5000");
    static int worked = 0;
    // A static variable can be used by the lambda without a capture, but it keeps its value, so it
    // is set back for a repeated run.
    worked = 0;
    SetBackgroundWork([](uint32_t) { ++worked; });
    const uint32_t start = ClockMs();
    Message message;
    do {
        ASSERT_TRUE(GetMessage(message));
        DispatchMessage(message);
    } while (message.message != kWmLButtonUp);  // of the step that waited until the player rested
    // Nothing is fetched during this sleep, and it lasts beyond 900 ms, so the three timed steps
    // have to come while the player is busy.
    Sleep(1000);
    SetBackgroundWork(nullptr);
    EXPECT_GE(worked, 10);
    EXPECT_EQ(PointerPosition(), ClientToScreen(window_, {40, 30}));
    EXPECT_TRUE(ClosingEventWaits());
    // A click is a move and a press at once and a release 50 ms later. The messages bear the time
    // at which they were due and not the time at which they are read. The 10 ms allowed also cover
    // that start was taken after Start had returned.
    for (auto [number, time] : {std::pair{kWmMouseMove, 400u},
                                {kWmLButtonDown, 400u},
                                {kWmLButtonUp, 450u},
                                {kWmMouseMove, 500u}}) {
        ASSERT_TRUE(PeekMessage(message, window_, kWmMouseMove, kWmLButtonUp, Peek::kRemove));
        EXPECT_EQ(message.message, number);
        EXPECT_NEAR(message.time - start, time, 10);
    }
    // The range asked for above leaves the closing event waiting, and it ends this loop.
    EXPECT_EQ(RunLoop(), 0);
}

TEST_F(RehearsalTest, WhatCannotBeDoneEndsTheRunWithStatus3) {
    const std::pair<const char*, const char*> cases[] = {
        {"dance 1,1", "line 1"},          {"wait soon", "line 1"},
        {"focus away", "line 1"},         {"\nclick 1000,1000", "line 2.*outside"},
        {"clipboard cat", "line 1"},      {"copy", "line 1"},
        {"after 5 wait 3", "line 1"},     {"after soon close", "line 1"},
        {"key NoSuchKey", "no such key"}, {"screen /nowhere/a.png", "cannot be written"},
    };
    for (auto [steps, complaint] : cases) {
        // Runs in a child process, as the rehearsal ends the whole program. The steps are started
        // inside the statement, so mistakes found on reading them are caught too.
        EXPECT_EXIT((Start(steps), RunLoop()), ::testing::ExitedWithCode(3), complaint) << steps;
    }
    auto neverEnd = [&] {
        Start("wait 10");
        PostMessage(window_, kWmUser, 0, 0);
        Message message;
        while (true) PeekMessage(message, kNoWindow, 0, 0, Peek::kRemove);  // hears, but does nothing
    };
    EXPECT_EXIT(neverEnd(), ::testing::ExitedWithCode(3), "does not end");
}

TEST_F(RehearsalTest, ButtonsHeldKeysAndFocus) {
    Start(
        "right 5,5\nmiddle 5,5\nhold Shift\nclick 5,5\ntype A\nright 9,5\nlet Shift\nright 20,5\n"
        "hold Ctrl\nhold Alt\nfocus off\ntype x\nfocus on\nmiddle 30,5\ntype c");
    std::vector<std::pair<MessageNumber, WParam>> seen;
    Message message;
    // The loop is written out here to note messages before they are dispatched.
    while (GetMessage(message)) {
        for (MessageNumber wanted : {kWmLButtonDown, kWmRButtonDown, kWmMButtonDown, kWmChar}) {
            if (message.message == wanted) seen.emplace_back(wanted, message.wParam);
        }
        TranslateMessage(message);
        DispatchMessage(message);
    }
    // Losing the focus lets go of the held keys: after "focus on" the middle button comes without
    // Ctrl, and "c" is a plain letter. The "x" typed in between does not arrive.
    EXPECT_EQ(seen, (decltype(seen){{kWmRButtonDown, kMkRButton},
                                    {kWmMButtonDown, kMkMButton},
                                    {kWmLButtonDown, kMkLButton | kMkShift},
                                    {kWmChar, 'A'},
                                    {kWmRButtonDown, kMkRButton | kMkShift},
                                    {kWmRButtonDown, kMkRButton},
                                    {kWmMButtonDown, kMkMButton},
                                    {kWmChar, 'c'}}));
}

TEST_F(RehearsalTest, SoundsAreToldAndWrittenAsFarAsTheyPlayed) {
    Start("wait 0\nlisten " + File("heard") + "\nwait 5000");
    auto play = [](uint32_t milliseconds) {
        std::unique_ptr<WaveOut> out = WaveOut::Open({});
        // One second of sound: 11025 samples of 8 bits, each one step above the middle value, 128.
        out->Write(std::make_shared<WaveBuffer>(WaveBuffer{std::vector<uint8_t>(11025, 129)}));
        Sleep(milliseconds);
    };
    testing::internal::CaptureStdout();
    // Played before the listen step is reached, so it is told without a file.
    play(10);
    // One wait for each of the first two steps, "wait 0" and "listen".
    for (int step = 0; step < 2; ++step) TheDesktop().WaitForEvent(1);
    play(2000);
    play(500);
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "sound 11025 Hz mono\nsound 11025 Hz mono -> " +
                                                          File("heard-1.wav") + "\nsound 11025 Hz mono -> " +
                                                          File("heard-2.wav") + "\n");
    std::string whole = Content(File("heard-1.wav"));
    // The samples are written with 16 bits, so 11025 of them take 22050 bytes behind a header of
    // 44.
    ASSERT_EQ(whole.size(), 44u + 22050);
    // Format 1, one channel, and the rate 0x2B11, which is 11025. The length is given because the
    // text contains zeros.
    EXPECT_EQ(whole.substr(20, 8), std::string("\1\0\1\0\x11\x2B\0\0", 8));
    // The size 0x5622 is 22050. The first sample is 0x0100: 129 less 128, times 256.
    EXPECT_EQ(whole.substr(36, 10), std::string("data\x22\x56\0\0\0\1", 10));
    // Half a second was heard before the sound was closed, so about half of the 22050 bytes are
    // written.
    EXPECT_NEAR(static_cast<double>(Content(File("heard-2.wav")).size()), 11025, 200);
}

TEST_F(RehearsalTest, OtherProgramsAreOnlyTold) {
    Start("");
    testing::internal::CaptureStdout();
    EXPECT_EQ(StartProgram("NOTEPAD.EXE", "C:\\A.TXT", ""), Launch::kStarted);
    EXPECT_EQ(StartProgram("C:\\NONE.EXE", "", ""), Launch::kNotFound);
    EXPECT_EQ(OpenDocument("C:\\A.TXT"), Launch::kNotFound);
    // The two calls that find nothing print nothing, so there is a single line.
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "start \"NOTEPAD.EXE\" \"C:\\A.TXT\"\n");
}

}  // namespace
}  // namespace platform
