// Messages as the learner meets them: their texts, their buttons and what these answer.
#include <gtest/gtest.h>

#include "player/core/internal_error.h"
#include "player/ui/show_message.h"
#include "tests/ui/fatal_box.h"

namespace player {
namespace {

using namespace platform;

class MessageTest : public testing::Test {
 protected:
    // Shows the message and meanwhile does something to its dialog.
    template <class... Arguments>
    int Show(std::function<void(WindowId dialog)> act, int number, const Arguments&... arguments) {
        // The step is queued first, because ShowMessage returns only after the dialog has been
        // answered.
        screen.Then([act] { act(GetActiveWindow()); });
        return ShowMessage(number, arguments...);
    }

    TestScreen screen;
};

template <class... Arguments>
std::string TextOf(int number, const Arguments&... arguments) {
    // The array takes its length from the arguments, so at least one is needed: standard C++ has
    // no array without elements.
    const FormatArgument list[] = {FormatArgument(arguments)...};
    return MessageText(number, list);
}

void ClickButton(WindowId dialog, int id) { TestScreen::Click(TestScreen::MiddleOf(GetDlgItem(dialog, id))); }

// The leading numbers choose sub-texts and the remaining arguments fill the places. In message 90
// the 1 and 3 pick wordings, and then come the icon, the driver and the error. An unknown number
// such as 77 leaves its place empty.
TEST(MessageTextTest, SubTextsTakeTheirNumbersBeforeTheOtherArguments) {
    EXPECT_EQ(TextOf(90, 1, 3, "Intro", "pcm.drv", "busy"),
              "A problem was encountered while trying to play the sound in icon \"Intro\".  The sound driver "
              "\"pcm.drv\" reports the following error:  \"busy\".");
    EXPECT_EQ(TextOf(115, 3, "X.DLL", 31),
              "Unable to load a component needed by this file (X.DLL). [LoadLibrary reports error 31.]");
    EXPECT_EQ(TextOf(259, 3), "The target file is running. The wizard will quit.");
    EXPECT_EQ(TextOf(259, 77), " The wizard will quit.") << "a sub-text that does not exist";
    // However long an argument is, the finished text is cut, here to 299 characters.
    EXPECT_EQ(TextOf(15, 8, std::string(500, 'x')).size(), 299u);
}

// Button 2 stands to the left of button 1, so the answer follows a button's number and not its
// place. Esc answers 2 here.
TEST_F(MessageTest, ButtonsStandInTheirPlacesAndAnswerTheirNumbers) {
    auto quit = [](WindowId dialog) {
        EXPECT_LT(GetWindowRect(GetDlgItem(dialog, 2)).right, GetWindowRect(GetDlgItem(dialog, 1)).left);
        EXPECT_EQ(GetWindowText(GetDlgItem(dialog, 2)), "Continue");
        ClickButton(dialog, 1);
    };
    EXPECT_EQ(Show(quit, 55, "disk is full"), 1);
    EXPECT_EQ(Show([](WindowId dialog) { ClickButton(dialog, 2); }, 55, "disk is full"), 2);
    EXPECT_EQ(Show([](WindowId) { TestScreen::Key(kVkEscape); }, 55, "disk is full"), 2);
}

TEST_F(MessageTest, EscDoesNothingWithOneButton) {
    // This step comes before the one that Show queues. Esc must leave the box open, so that the
    // Enter of the second step can answer it with 1.
    screen.Then([] { TestScreen::Key(kVkEscape); });
    EXPECT_EQ(Show([](WindowId) { TestScreen::Key(kVkReturn); }, 40), 1);
    EXPECT_TRUE(screen.AllStepsDone());
}

TEST_F(MessageTest, LongLabelsStayInsideTheDialogBesideEachOther) {
    auto look = [](WindowId dialog) {
        Rect client = GetClientRect(dialog);
        // Window rectangles are in screen coordinates. Taking off the client area's corner makes
        // them comparable with the client rectangle.
        Point corner = ClientToScreen(dialog, {});
        Rect first = GetWindowRect(GetDlgItem(dialog, 1)).Offset(-corner.x, -corner.y);
        Rect second = GetWindowRect(GetDlgItem(dialog, 2)).Offset(-corner.x, -corner.y);
        EXPECT_GE(first.left, 0);
        EXPECT_LT(first.right, second.left);
        EXPECT_LE(second.right, client.right);
        // The margins left and right of the pair are equal, give or take the odd pixel of a
        // division.
        EXPECT_NEAR(first.left, client.right - second.right, 1);
        ClickButton(dialog, 2);
    };
    EXPECT_EQ(Show(look, 208), 2);
}

TEST_F(MessageTest, AMissingMessageLetsTheLearnerGoOnOrEndsTheRun) {
    EXPECT_EQ(Show([](WindowId dialog) { ClickButton(dialog, 1); }, 999), 1);
    auto quit = [&](WindowId dialog) {
        // The click on button 2 leads to the error box, which no step can answer. The Enter
        // presses must therefore be lined up before this step ends.
        ClickButton(dialog, 2);
        PressEnterUntilSeen(screen);
    };
    EXPECT_THROW(Show(quit, 999), InternalError);
}

}  // namespace
}  // namespace player
