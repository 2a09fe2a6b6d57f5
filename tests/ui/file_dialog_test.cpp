/*
 * Drives the player's file dialog from the outside and checks its answer and the folder it
 * remembers. ShowFileDialog does not return until the dialog is closed, so each test first queues
 * steps on the screen, which run while a dialog is up. The fixture makes one folder with one file
 * and a question about packaged files that fits it.
 */
#include "player/ui/file_dialog.h"

#include <gtest/gtest.h>

#include "platform/controls/dialogs.h"
#include "platform/system/files.h"
#include "player/core/settings.h"
#include "tests/platform/test_drives.h"
#include "tests/platform/test_screen.h"

namespace player {
namespace {

using namespace platform;

class PlayerFileDialogTest : public testing::Test {
 protected:
    PlayerFileDialogTest() {
        InitSettingsFile(false);
        EXPECT_EQ(MakeFolder("C:\\LESSONS"), FileError::kNone);
        EXPECT_TRUE(WriteText("C:\\LESSONS\\HARBOUR.Q6R", "x"));
        question.title = FileDialogTitle(FileTitle::kWhereIs, "Harbour");
        question.filters = FileDialogFilters(FileFilter::kPackagedFiles);
        question.folder = FolderSetting::kCourses;
    }
    // Queues the typing of a name and a press of OK. The name is copied into the step, which runs
    // after this method has returned.
    void Type(std::string name) {
        screen.Then([name] {
            SetDlgItemText(GetActiveWindow(), kFileDialogName, name);
            SendMessage(GetActiveWindow(), kWmCommand, kIdOk, 0);
        });
    }

    TestScreen screen;
    FileQuestion question;
};

TEST_F(PlayerFileDialogTest, RemembersTheFolderAndAddsTheFiltersExtension) {
    question.prompt = FindLibraryPrompt("Harbour");
    screen.Then([] {
        EXPECT_EQ(GetWindowText(GetActiveWindow()), "Where is Harbour?");
        EXPECT_EQ(GetDlgItemText(GetActiveWindow(), kFileDialogPrompt), "Where is library Harbour:");
    });
    SetLessonFolder([] { return "C:\\LESSONS\\"; });
    Type("HARBOUR");  // beside the running piece, while no folder is remembered
    EXPECT_EQ(ShowFileDialog(question), "C:\\LESSONS\\HARBOUR.q6r");
    // Without the lesson folder, the second question can find the file only through the remembered
    // setting.
    SetLessonFolder(nullptr);
    EXPECT_EQ(ReadSetting("Directory", "Courses"), "C:\\LESSONS\\");
    Type("harbour");  // in that folder
    EXPECT_EQ(ShowFileDialog(question), "C:\\LESSONS\\harbour.q6r");
}

TEST_F(PlayerFileDialogTest, CancelAnswersNothing) {
    screen.Then([] { TestScreen::Key(kVkEscape); });
    EXPECT_EQ(ShowFileDialog(question), std::nullopt);
    EXPECT_EQ(ReadSetting("Directory", "Courses"), "");
}

// The path has 22 characters, over the limit of 10. Three steps answer three boxes: the name, the
// message about the length, and the dialog asked again, which Esc ends without an answer.
TEST_F(PlayerFileDialogTest, APathTooLongIsToldAndAskedForAgain) {
    question.longestPath = 10;
    Type("C:\\LESSONS\\HARBOUR.Q6R");
    screen.Then([] {
        EXPECT_EQ(GetDlgItemText(GetActiveWindow(), 100),
                  "The full path of this file exceeds 10 characters.");
        TestScreen::Key(kVkReturn);
    });
    screen.Then([] { TestScreen::Key(kVkEscape); });
    EXPECT_EQ(ShowFileDialog(question), std::nullopt);
    EXPECT_TRUE(screen.AllStepsDone());
}

}  // namespace
}  // namespace player
