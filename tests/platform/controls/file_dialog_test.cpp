/*
 * Drives the file dialog as a user would, with keys, clicks and typed names, against a small tree
 * of files on drive D. RunFileDialog does not return until the dialog is closed, so a test that
 * runs it first queues its steps with Then, in the order they shall happen, and makes that call
 * afterwards. The steps run while the dialog is up and look at the active window, which is either
 * the dialog or a box over it. One test leaves the dialog out and checks directly how typed names
 * are read.
 */
#include <gtest/gtest.h>

#include "platform/controls/dialogs.h"
#include "platform/controls/file_dialog_name.h"
#include "tests/platform/test_drives.h"
#include "tests/platform/test_screen.h"

namespace platform {
namespace {

constexpr int kFiles = 1120;
constexpr int kFolders = 1121;

class FileDialogTest : public testing::Test {
 protected:
    FileDialogTest() {
        // The outer folder comes first, since the second one is made inside it.
        for (const char* folder : {"D:\\Lessons", "D:\\Lessons\\Long name of a folder"}) {
            EXPECT_EQ(MakeFolder(folder), FileError::kNone);
        }
        // Two of the four files match the first filter, *.q6r. Notes.txt is for the pattern *.txt,
        // and Plain has no extension, so that a name can be found exactly as typed.
        for (const char* file : {"D:\\Lessons\\One.q6r", "D:\\Lessons\\Two.q6r", "D:\\Lessons\\Notes.txt",
                                 "D:\\Lessons\\Plain"}) {
            EXPECT_TRUE(WriteText(file, "x"));
        }
        dialog.folder = "D:\\Lessons";
        dialog.filters = {"Packaged files", "*.q6r", "All files", "*.*"};
        dialog.defaultExtension = "q6r";
    }

    // The text is typed over what the name field proposes, then Enter is pressed.
    void TypeName(std::string text) {
        // The step runs after this function has returned, so the text is captured by value.
        screen.Then([=] {
            SetFocus(GetDlgItem(GetActiveWindow(), kFileDialogName));
            SetDlgItemText(GetActiveWindow(), kFileDialogName, text);
            TestScreen::Key(kVkReturn);
        });
    }
    // A question or notice lies over the dialog; its first words, then a key for it.
    void ExpectBox(std::string beginning, int key, std::string typed = {}) {
        screen.Then([=] {
            // A box has no name field, so finding none shows that the active window is not the
            // dialog. The check does not stop the step: if the box is missing, the key still goes
            // to whatever is active.
            EXPECT_EQ(GetDlgItem(GetActiveWindow(), kFileDialogName), kNoWindow)
                << "no box where one should tell: " << beginning;
            std::string text = GetDlgItemText(GetActiveWindow(), 100);
            // The words are accepted anywhere in the text, not just at its start.
            EXPECT_NE(text.find(beginning), std::string::npos) << text;
            TestScreen::Key(key, typed);
        });
    }
    void Escape() {
        screen.Then([] { TestScreen::Key(kVkEscape); });
    }
    // Reads from the window that is active at the moment of the call, so it belongs inside a step.
    std::vector<std::string> Rows(int id) {
        std::vector<std::string> rows;
        WindowId list = GetDlgItem(GetActiveWindow(), id);
        for (int i = 0; i < SendMessage(list, kLbGetCount, 0, 0); ++i) {
            std::string text;
            SendMessage(list, kLbGetText, static_cast<WParam>(i), TextOut(text));
            rows.push_back(text);
        }
        return rows;
    }

    TestScreen screen;
    TestDrives drives;
    FileDialog dialog;
};

TEST_F(FileDialogTest, MeaningOfTypedNames) {
    SetCurrentFolder("D:\\Lessons");
    // The same word can be read in two ways: with mustExist, "plain" finds the file that has no
    // extension and stays as it is; without it, q6r is added. Letters keep the case in which they
    // were typed, and forward slashes become backslashes.
    struct {
        const char* typed;
        bool mustExist;
        TypedName::Kind kind;
        const char* result;  // path, folder and pattern, or folder
    } cases[] = {
        {"  ", true, TypedName::kNothing, ""},
        {"one", true, TypedName::kFile, "D:\\Lessons\\one.q6r"},
        {"plain", true, TypedName::kFile, "D:\\Lessons\\plain"},
        {"plain", false, TypedName::kFile, "D:\\Lessons\\plain.q6r"},
        {"\"new name.x\"", false, TypedName::kFile, "D:\\Lessons\\new name.x"},
        {"..", true, TypedName::kFolder, "D:\\"},
        {"long name of a folder", true, TypedName::kFolder, "D:\\Lessons\\long name of a folder"},
        {"d:/lessons", true, TypedName::kFolder, "d:\\lessons"},
        {"..\\*.txt", true, TypedName::kPattern, "D:\\ *.txt"},
        {"*.q?r", true, TypedName::kPattern, "D:\\Lessons *.q?r"},
    };
    for (const auto& each : cases) {
        TypedName name = ReadTypedName(each.typed, "q6r", each.mustExist);
        EXPECT_EQ(name.kind, each.kind) << each.typed;
        std::string result = name.kind == TypedName::kFile ? name.path : name.folder;
        if (name.kind == TypedName::kPattern) result += " " + name.pattern;
        EXPECT_EQ(result, each.result) << each.typed;
    }
}

TEST_F(FileDialogTest, OpensWhatIsTypedAndTellsWhatIsMissing) {
    dialog.mustExist = true;
    screen.Then([&] {
        EXPECT_EQ(Rows(kFiles), (std::vector<std::string>{"One.q6r", "Two.q6r"}));
        EXPECT_EQ(GetDlgItemText(GetActiveWindow(), kFileDialogName), "*.q6r");
    });
    // A refused name takes two steps, one that types it and one that answers the box. The dialog
    // must be back before the next name is typed.
    TypeName("three");
    ExpectBox("D:\\Lessons\\three.q6r", kVkReturn);
    TypeName("E:\\x");
    ExpectBox("does not exist", kVkReturn);
    // A pattern refills the file list and leaves the dialog open. "two" still becomes two.q6r
    // afterwards, because the extension comes from defaultExtension and not from the pattern.
    TypeName("*.txt");
    screen.Then([&] { EXPECT_EQ(Rows(kFiles), std::vector<std::string>{"Notes.txt"}); });
    TypeName("two");
    EXPECT_EQ(RunFileDialog(dialog), FileDialogResult::kChosen);
    EXPECT_EQ(FullPath(dialog.name), "D:\\Lessons\\two.q6r");
    EXPECT_TRUE(screen.AllStepsDone());
}

TEST_F(FileDialogTest, LongListsAreOrderedAndReachedByWheelAndLetters) {
    for (const char* folder : {"zoo", "\xE9t\xE9"})
        ASSERT_EQ(MakeFolder(std::string("D:\\Lessons\\") + folder), FileError::kNone);
    for (int i = 0; i < 60; ++i) ASSERT_TRUE(WriteText("D:\\Lessons\\" + std::to_string(i) + ".q6r", "x"));
    screen.Then([&] {
        // Folders are not ordered by byte value: 0xE9 is greater than 'z', yet the name that
        // begins with it stands before "Long name of a folder". The root and the open folder lead
        // the list.
        EXPECT_EQ(Rows(kFolders),
                  (std::vector<std::string>{"D:\\", "Lessons", "\xE9t\xE9", "Long name of a folder", "zoo"}));
        InputEvent wheel;
        wheel.kind = InputEvent::kWheel;
        wheel.point = TestScreen::MiddleOf(GetDlgItem(GetActiveWindow(), kFiles));
        wheel.notches = -2;
        PutInput(wheel);
        SetFocus(GetDlgItem(GetActiveWindow(), kFolders));
        TestScreen::Type("z");
    });
    // The wheel and the letter are put in as input above, so their effect is looked at in a step
    // of its own.
    screen.Then([] {
        // Two notches move the top row from 0 to 6, three rows for each notch.
        EXPECT_EQ(SendDlgItemMessage(GetActiveWindow(), kFiles, kLbGetTopIndex, 0, 0), 6);
        EXPECT_EQ(SendDlgItemMessage(GetActiveWindow(), kFolders, kLbGetCurSel, 0, 0), 4);
    });
    Escape();
    EXPECT_EQ(RunFileDialog(dialog), FileDialogResult::kCancelled);
}

TEST_F(FileDialogTest, ListsLeadToFilesAndFolders) {
    screen.Then([] {
        // The root, Lessons, and the folder in it.
        WindowId folders = GetDlgItem(GetActiveWindow(), kFolders);
        EXPECT_EQ(SendMessage(folders, kLbGetCount, 0, 0), 3);
        SetFocus(folders);
        // Down goes from Lessons, the open folder, to the one inside it, and Enter opens that.
        TestScreen::Key(kVkDown);
        TestScreen::Key(kVkReturn);
    });
    screen.Then([&] {
        EXPECT_EQ(CurrentFolder('D'), "D:\\Lessons\\Long name of a folder")
            << "hooks read the current folder";
        EXPECT_TRUE(Rows(kFiles).empty());
    });
    // Back to D:\Lessons, since the folder just opened has no file to click.
    TypeName("..");
    screen.Then([] {
        Rect files = GetWindowRect(GetDlgItem(GetActiveWindow(), kFiles));
        Point first = files.origin() + Point(10, 8);
        TestScreen::Click(first);
        // The second click at the same point makes a double click, which chooses the first row,
        // One.q6r, and closes the dialog.
        TestScreen::Click(first);
    });
    EXPECT_EQ(RunFileDialog(dialog), FileDialogResult::kChosen);
    EXPECT_EQ(dialog.name, "D:\\Lessons\\One.q6r");
}

TEST_F(FileDialogTest, DriveThatIsNotReadyIsTold) {
    Drive drive;
    // The drive has a folder behind it, so it is refused for its state and not for being absent.
    drive.hostFolder = drives.Host("d");
    drive.ready = false;
    SetDrive('E', drive);
    TypeName("E:\\");
    ExpectBox("Drive E: is not ready.", kVkReturn);
    Escape();
    EXPECT_EQ(RunFileDialog(dialog), FileDialogResult::kCancelled);
    EXPECT_EQ(CurrentDrive(), 'D');
}

TEST_F(FileDialogTest, SavingAsksBeforeItReplacesOrCreates) {
    dialog.save = true;
    dialog.askBeforeOverwriting = true;
    dialog.askBeforeCreating = true;
    dialog.name = "One.q6r";
    screen.Then([] { TestScreen::Key(kVkReturn); });
    ExpectBox("already exists", kVkReturn);  // the default answer is No
    // After No the dialog is back with the same name, so Enter alone brings the question up again.
    screen.Then([] { TestScreen::Key(kVkReturn); });
    ExpectBox("already exists", kVkEscape);
    TypeName("new");
    ExpectBox("does not exist", 'Y', "y");
    EXPECT_EQ(RunFileDialog(dialog), FileDialogResult::kChosen);
    EXPECT_EQ(dialog.name, "D:\\Lessons\\new.q6r");
}

TEST_F(FileDialogTest, HookSeesMessagesFirst) {
    dialog.prompt = "Where is it?";
    // With no default extension, the .txt in the result can come only from the hook.
    dialog.defaultExtension.clear();
    dialog.hookParameter = 77;
    dialog.hook = [](WindowId window, MessageNumber message, WParam wParam, LParam lParam) -> LResult {
        if (message == kWmInitDialog) {
            EXPECT_EQ(lParam, 77);
            SetDlgItemText(window, kFileDialogPrompt, "Changed");
        }
        // The hook hears OK before the dialog does, so the name changed here is the one the dialog
        // reads. "notes" becomes "notes.txt".
        if (message == kWmCommand && wParam == kIdOk) {
            SetDlgItemText(window, kFileDialogName, GetDlgItemText(window, kFileDialogName) + ".txt");
        }
        return 0;
    };
    screen.Then([] { EXPECT_EQ(GetDlgItemText(GetActiveWindow(), kFileDialogPrompt), "Changed"); });
    TypeName("notes");
    EXPECT_EQ(RunFileDialog(dialog), FileDialogResult::kChosen);
    EXPECT_EQ(dialog.name, "D:\\Lessons\\notes.txt");
}

}  // namespace
}  // namespace platform
