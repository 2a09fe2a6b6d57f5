// The dialog that asks for a file to open or to save: a name field with the files below it, the way down to
// the current folder with the folders in it, a box of filters and one of drives.
//
// While it is open, the player's current drive and folder follow it (hooks read them); they stay where it was
// left.
#include <algorithm>

#include "platform/controls/control_paint.h"
#include "platform/controls/dialog_question.h"
#include "platform/controls/dialog_state.h"
#include "platform/controls/file_dialog_name.h"
#include "platform/drawing/art.h"
#include "platform/system/codepage.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"

namespace platform {

namespace {

// Shows a modal form sized to the screen and gives back the path that was chosen. RunFileDialog
// makes the form and the FileDialogWindow behind it, whose address reaches FileDialogProc with
// kWmInitDialog and stays as a property of the window; from there messages go to the caller's
// hook, then to Answer and Command. Every change of folder passes through Enter, which reads the
// folder before it moves the current drive and folder and refills both lists. Accept sorts out
// what was typed: a pattern or a folder changes the lists, a file must pass MayTake. Only then is
// chosen_ filled and the dialog ended, so an empty chosen_ means that it was cancelled.
constexpr int kFiles = 1120;
constexpr int kFolders = 1121;
constexpr int kDrives = 1137;
constexpr int kFolderName = 1088;
constexpr int kFolderRowHeight = 15;  // pixels: a folder's picture and some air
constexpr int kIndent = 8;            // of each folder against the one around it
constexpr int kMostIndents = 4;       // the outer folders of a deeper path stand below one another
constexpr std::string_view kProperty = "#file dialog";

// One row of the folder list. The path is what a double click enters, the name what is painted;
// isOpen holds for the current folder and those around it.
struct FolderRow {
    std::string path;
    std::string name;
    int depth;
    bool isOpen;
};

// Exists before its window and must outlive it, since the window's property and takeFile point
// here. Until kWmInitDialog window_ is kNoWindow, so nothing that reaches for a control may run
// earlier.
class FileDialogWindow {
 public:
    explicit FileDialogWindow(FileDialog& dialog);

    LResult Answer(WindowId window, MessageNumber message, WParam wParam, LParam lParam);
    const std::string& chosen() const { return chosen_; }

 private:
    void Start();
    LResult Command(int id, int notification);

    // --- What is shown ---
    FileError Enter(const std::string& folder);
    void EnterOrTell(const std::string& folder);
    void FillFiles(const std::vector<FileInfo>& entries);
    void FillFolders(const std::vector<FileInfo>& entries);
    void FillDrives();
    void ChooseDrive();
    void ChooseFilter();
    void DrawFolder(const DrawItem& item) const;

    // --- What is chosen ---
    void Accept();
    bool MayTake(const TypedName& name);
    void Tell(const std::string& text) { AskQuestion(window_, Title(), BoxIcon::kExclamation, text, {"OK"}); }
    // Esc answers with the last button, here No, so only an explicit Yes agrees.
    bool Agrees(const std::string& text) {
        return AskQuestion(window_, Title(), BoxIcon::kQuestion, text, {"&Yes", "&No"}) == 0;
    }
    std::string Title() const { return GetWindowText(window_); }

    LResult Send(int id, MessageNumber message, WParam wParam = 0, LParam lParam = 0) const {
        return SendDlgItemMessage(window_, id, message, wParam, lParam);
    }
    std::string PatternOfFilter(int filter) const;

    // The caller's own struct: the chosen filter is written into it at once and stays there even
    // if the dialog is cancelled.
    FileDialog& dialog_;
    WindowId window_ = kNoWindow;
    // What the file list shows at the moment: the patterns of the chosen filter, or the one that
    // was typed into the name field.
    std::vector<std::string> patterns_;
    std::vector<FolderRow> folders_;  // as the list shows them
    // The letters in the order of the drive box's rows, so that a row number leads back to its
    // drive.
    std::vector<char> drives_;
    std::string chosen_;
    // Without its picture a folder still gets its row, with the text in the same place.
    std::optional<Art> openPicture_ = LoadArt("icons/folder_open.txt");
    std::optional<Art> closedPicture_ = LoadArt("icons/folder_closed.txt");
};

// Makes the filters fit for PatternOfFilter: at least one pair, no description without a pattern,
// and a number within range. With four strings the last filter is 4 / 2 - 1 = 1, so a filter of 7
// becomes 1. The empty list has to be replaced first, or the upper bound of the clamp would be -1.
FileDialogWindow::FileDialogWindow(FileDialog& dialog) : dialog_(dialog) {
    if (dialog_.filters.empty()) dialog_.filters = {"All files", "*.*"};
    if (dialog_.filters.size() % 2 != 0) dialog_.filters.push_back("*.*");
    dialog_.filter = std::clamp(dialog_.filter, 0, static_cast<int>(dialog_.filters.size()) / 2 - 1);
}

// Descriptions and patterns take turns, so filter 1 has its pattern at 1 * 2 + 1 = 3. The number
// must be in range; the constructor sees to that, and ChooseFilter turns the list's -1 into 0.
std::string FileDialogWindow::PatternOfFilter(int filter) const {
    return dialog_.filters[static_cast<size_t>(filter) * 2 + 1];
}

void FileDialogWindow::Start() {
    for (size_t i = 0; i < dialog_.filters.size(); i += 2) {
        Send(kFileDialogFilter, kCbAddString, 0, TextIn(dialog_.filters[i]));
    }
    Send(kFileDialogFilter, kCbSetCurSel, static_cast<WParam>(dialog_.filter));
    // Has to be ready before the first Enter, because FillFiles compares the names with these
    // patterns.
    patterns_ = SplitPatterns(PatternOfFilter(dialog_.filter));

    // The first of these folders that can be read; what the dialog then shows says which one it is.
    TypedName proposed = ReadTypedName(dialog_.name, "", false);
    // Taken before the loop below, as Enter moves the current drive and folder.
    std::string current = CurrentFolder(CurrentDrive());
    std::string asked = dialog_.folder.empty() ? current : FullPath(dialog_.folder);
    bool hasFolder = AnsiFind(dialog_.name, "\\/:") != std::string::npos;
    for (const std::string& folder :
         {hasFolder ? proposed.folder : asked, asked, current, current.substr(0, 3)}) {
        // A failed Enter has changed nothing, so the next candidate starts from the same state.
        // The last one is the root of the drive that was current. If even that cannot be read, the
        // dialog opens with empty lists.
        if (Enter(folder) == FileError::kNone) break;
    }
    FillDrives();
    std::string name = hasFolder && !proposed.path.empty()
                           ? proposed.path.substr(AnsiFindLast(proposed.path, "\\") + 1)
                           : dialog_.name;
    // The field shows the name alone, since the folder is already open: "C:\DATA\A.TXT" gives
    // "A.TXT". With nothing proposed it shows the filter's pattern.
    SetDlgItemText(window_, kFileDialogName, name.empty() ? PatternOfFilter(dialog_.filter) : name);
    CentreWindow(window_);

    // The rehearsal takes the same way as a user, through the name field and the OK command, so
    // the hook and the checks of MayTake apply to it too.
    FindDialogState(window_)->takeFile = [this](const std::string& path) {
        if (!path.empty()) SetDlgItemText(window_, kFileDialogName, path);
        SendMessage(window_, kWmCommand, path.empty() ? kIdCancel : kIdOk, 0);
    };
}

// --- What is shown ---

FileError FileDialogWindow::Enter(const std::string& folder) {
    // Reads everything, whatever the filter, because the folders come from the same listing. An
    // error returns before anything has moved, and the lists keep what they had.
    Result<std::vector<FileInfo>, FileError> entries = ListFolder(folder, "*.*");
    if (!entries) return entries.error();
    // Neither list box sorts for itself, so this order is the one that is seen.
    std::stable_sort(entries->begin(), entries->end(), [](const FileInfo& a, const FileInfo& b) {
        return CompareAnsiNoCase(a.name, b.name) < 0;
    });
    // Both must be set before FillFolders, which asks for the current folder again. The path has
    // to begin with a drive letter.
    SetCurrentFolder(folder);
    SetCurrentDrive(folder[0]);
    FillFiles(*entries);
    FillFolders(*entries);
    return FileError::kNone;
}

// Tell runs a dialog of its own in which other windows still get their messages, so this window
// may be gone on return. Callers check IsWindow before they touch it again.
void FileDialogWindow::EnterOrTell(const std::string& folder) {
    switch (Enter(folder)) {
        case FileError::kNone: break;
        case FileError::kNotFound:
        case FileError::kPathNotFound: Tell("The folder \"" + folder + "\" does not exist."); break;
        case FileError::kNotReady: Tell("Drive " + folder.substr(0, 2) + " is not ready."); break;
        default: Tell("The folder \"" + folder + "\" cannot be read."); break;
    }
}

void FileDialogWindow::FillFiles(const std::vector<FileInfo>& entries) {
    Send(kFiles, kWmSetRedraw, 0);
    Send(kFiles, kLbResetContent);
    for (const FileInfo& entry : entries) {
        // A file that fits several patterns is still listed once.
        bool matches = std::any_of(patterns_.begin(), patterns_.end(), [&](const std::string& pattern) {
            return MatchesPattern(entry.name, pattern);
        });
        if (matches && (entry.attributes & kAttributeFolder) == 0) {
            Send(kFiles, kLbAddString, 0, TextIn(entry.name));
        }
    }
    Send(kFiles, kWmSetRedraw, 1);
}

// The folders around the current one, itself, and the folders in it.
void FileDialogWindow::FillFolders(const std::vector<FileInfo>& entries) {
    std::string current = CurrentFolder(CurrentDrive());
    folders_ = {{current.substr(0, 3), current.substr(0, 3), 0, true}};
    // Each round adds one folder below the one before. "C:\GAMES\DATA" gives "C:\" at depth 0,
    // "C:\GAMES" at 1 and the whole path at 2. For a root, three characters long, the loop does
    // not run.
    for (size_t start = 3; start < current.size();) {
        size_t end = std::min(AnsiFind(current, "\\", start), current.size());
        folders_.push_back(
            {current.substr(0, end), current.substr(start, end - start), folders_.back().depth + 1, true});
        start = end + 1;
    }
    // Moves a deep path to the left until the folders inside the current one have at most
    // kMostIndents. With five folders below the root the depths 0 to 5 have a surplus of 5 + 1 - 4
    // = 2 and become 0, 0, 0, 1, 2, 3; the inner folders then stand at 4.
    int surplus = std::max(0, folders_.back().depth + 1 - kMostIndents);
    for (FolderRow& folder : folders_) folder.depth = std::max(0, folder.depth - surplus);
    int inner = folders_.back().depth + 1;
    // The row of the current folder, noted before the folders inside it are added behind it.
    size_t open = folders_.size() - 1;
    for (const FileInfo& entry : entries) {
        if ((entry.attributes & kAttributeFolder) == 0) continue;
        folders_.push_back({JoinPath(current, entry.name), entry.name, inner, false});
    }

    Send(kFolders, kWmSetRedraw, 0);
    Send(kFolders, kLbResetContent);
    for (const FolderRow& folder : folders_) Send(kFolders, kLbAddString, 0, TextIn(folder.name));
    Send(kFolders, kLbSetCurSel, open);
    // Of a deep path its end matters: the current folder and what is in it.
    Send(kFolders, kLbSetTopIndex, open > 2 ? open - 2 : 0);
    Send(kFolders, kWmSetRedraw, 1);

    // A path that is too long for its place loses folders behind the drive.
    WindowId field = GetDlgItem(window_, kFolderName);
    std::shared_ptr<const Font> font = GetWindowFont(field);
    std::string shown = current;
    size_t cut = 3;
    // Each round drops one more folder: "C:\GAMES\DATA\MAPS" becomes "C:\...\DATA\MAPS", then
    // "C:\...\MAPS". When no backslash is left the last form stays, even if it is still too wide.
    while (WidthOfText(*font, shown) > GetClientRect(field).width()) {
        cut = AnsiFind(current, "\\", cut);
        if (cut == std::string::npos) break;
        shown = current.substr(0, 3) + "..." + current.substr(cut++);
    }
    SetWindowText(field, shown);
}

// Also run after a failed change, when it puts the box back on the drive that is really current.
void FileDialogWindow::FillDrives() {
    drives_.clear();
    Send(kDrives, kCbResetContent);
    for (char letter = 'A'; letter <= 'Z'; ++letter) {
        if (FindDrive(letter) == nullptr) continue;
        drives_.push_back(letter);
        Send(kDrives, kCbAddString, 0, TextIn(std::string{letter, ':'}));
        if (letter == CurrentDrive()) Send(kDrives, kCbSetCurSel, drives_.size() - 1);
    }
}

// Goes to the folder that is current on that drive, not to its root.
void FileDialogWindow::ChooseDrive() {
    LResult row = Send(kDrives, kCbGetCurSel);
    if (row < 0 || static_cast<size_t>(row) >= drives_.size()) return;
    EnterOrTell(CurrentFolder(drives_[static_cast<size_t>(row)]));
    if (IsWindow(window_)) FillDrives();
}

// The pattern replaces whatever stood in the name field, and entering the same folder again
// refills the file list by the new patterns.
void FileDialogWindow::ChooseFilter() {
    dialog_.filter = std::max(0, static_cast<int>(Send(kFileDialogFilter, kCbGetCurSel)));
    patterns_ = SplitPatterns(PatternOfFilter(dialog_.filter));
    SetDlgItemText(window_, kFileDialogName, PatternOfFilter(dialog_.filter));
    EnterOrTell(CurrentFolder(CurrentDrive()));
}

void FileDialogWindow::DrawFolder(const DrawItem& item) const {
    size_t row = static_cast<size_t>(item.index);
    if (row >= folders_.size()) return;
    const FolderRow& folder = folders_[row];
    Canvas& canvas = *item.canvas;
    canvas.FillRect(item.rect, GetSysColor(item.selected ? kColorHighlight : kColorWindow));
    // A folder at depth 2 has its picture at 2 + 2 * 8 = 18 pixels from the left edge and its text
    // 20 further on, at 38.
    Point at(item.rect.left + 2 + folder.depth * kIndent, item.rect.top + 2);
    const std::optional<Art>& picture = folder.isOpen ? openPicture_ : closedPicture_;
    if (picture) DrawArt(canvas, at, picture->picture);
    int above = (item.rect.height() - canvas.state.font->metrics().height) / 2;
    canvas.state.textColor = GetSysColor(item.selected ? kColorHighlightText : kColorWindowText);
    PaintText(canvas, {at.x + 20, item.rect.top + above}, folder.name);
    if (item.focused) canvas.DrawFocusRect(item.rect);
}

// --- What is chosen ---

bool FileDialogWindow::MayTake(const TypedName& name) {
    if (!FolderExists(name.folder)) {
        Tell("The folder \"" + name.folder + "\" does not exist.");
        return false;
    }
    Result<FileInfo, FileError> info = GetFileInfo(name.path);
    // Whatever the error, the file counts as absent. mustExist is looked at first, so with both
    // flags set nobody is asked about creating.
    if (!info) {
        if (dialog_.mustExist) {
            Tell("\"" + name.path + "\"\nThis file cannot be found. Please check the name.");
            return false;
        }
        return !dialog_.askBeforeCreating ||
               Agrees("\"" + name.path + "\"\nThis file does not exist. Create it?");
    }
    // To open, it is enough that the file is there; write protection and overwriting matter only
    // when saving.
    if (!dialog_.save) return true;
    if ((info->attributes & kAttributeReadOnly) != 0) {
        Tell("\"" + name.path + "\"\nThis file is write-protected. Please choose another name.");
        return false;
    }
    return !dialog_.askBeforeOverwriting ||
           Agrees("\"" + name.path + "\"\nThis file already exists. Replace it?");
}

void FileDialogWindow::Accept() {
    // Enter in the list of folders opens the one that is marked there.
    if (GetFocus() == GetDlgItem(window_, kFolders)) {
        // Called directly, not sent as a message, so the hook does not see this as a command of
        // the folder list.
        Command(kFolders, kLbnDblClk);
        return;
    }
    TypedName name =
        ReadTypedName(GetDlgItemText(window_, kFileDialogName), dialog_.defaultExtension, dialog_.mustExist);
    switch (name.kind) {
        case TypedName::kNothing: MessageBeep(BoxIcon::kNone); return;
        case TypedName::kPattern:
            // Set before EnterOrTell, which fills the list by it. The filter box and
            // dialog_.filter keep their choice.
            patterns_ = {name.pattern};
            SetDlgItemText(window_, kFileDialogName, name.pattern);
            EnterOrTell(name.folder);
            break;
        case TypedName::kFolder:
            SetDlgItemText(window_, kFileDialogName, PatternOfFilter(dialog_.filter));
            EnterOrTell(name.folder);
            break;
        case TypedName::kFile:
            if (MayTake(name)) {
                chosen_ = name.path;
                EndDialog(window_, kIdOk);
                return;
            }
            break;
    }
    // A message or question may have been open meanwhile, and the window may have gone with it.
    if (!IsWindow(window_)) return;
    FillDrives();
    // Selects the text as well, so that the next typing replaces it.
    FocusControl(GetDlgItem(window_, kFileDialogName));
}

LResult FileDialogWindow::Command(int id, int notification) {
    switch (id) {
        case kIdOk: Accept(); return 1;
        case kIdCancel: EndDialog(window_, kIdCancel); return 1;
        case kFiles: {
            LResult row = Send(kFiles, kLbGetCurSel);
            // A single click only copies the name into the field; a double click goes on to OK.
            // The row is -1 while nothing is selected.
            if (row < 0 || (notification != kLbnSelChange && notification != kLbnDblClk)) return 1;
            std::string name;
            Send(kFiles, kLbGetText, static_cast<WParam>(row), TextOut(name));
            SetDlgItemText(window_, kFileDialogName, name);
            // As if OK were pressed, so that a hook sees it too.
            if (notification == kLbnDblClk) SendMessage(window_, kWmCommand, kIdOk, 0);
            return 1;
        }
        case kFolders: {
            LResult row = Send(kFolders, kLbGetCurSel);
            if (notification != kLbnDblClk || row < 0 || static_cast<size_t>(row) >= folders_.size())
                return 1;
            // Copied, because Enter rebuilds folders_ and a reference into it would not survive
            // that.
            EnterOrTell(std::string(folders_[static_cast<size_t>(row)].path));
            return 1;
        }
        case kFileDialogFilter:
            if (notification == kCbnSelChange) ChooseFilter();
            return 1;
        case kDrives:
            if (notification == kCbnSelChange) ChooseDrive();
            return 1;
        default: return 0;
    }
}

LResult FileDialogWindow::Answer(WindowId window, MessageNumber message, WParam wParam, LParam lParam) {
    if (message == kWmInitDialog) {
        // Start and its helpers reach the controls through window_, so this comes first.
        window_ = window;
        Start();
        // Here the hook comes last, to find the controls already filled, and gets its own
        // parameter, as lParam holds the address of this object. Its answer is not used.
        if (dialog_.hook != nullptr) dialog_.hook(window, message, wParam, dialog_.hookParameter);
        return 1;
    }
    if (dialog_.hook != nullptr) {
        if (LResult answer = dialog_.hook(window, message, wParam, lParam); answer != 0) return answer;
    }
    switch (message) {
        case kWmCommand: return Command(static_cast<int>(wParam), NotificationOf(lParam));
        // The folder list is the only owner-drawn control in the form, so the id needs no check.
        case kWmDrawItem: DrawFolder(*reinterpret_cast<const DrawItem*>(lParam)); return 1;
        default: return 0;
    }
}

LResult FileDialogProc(WindowId window, MessageNumber message, WParam wParam, LParam lParam) {
    // The list asks for its row height before kWmInitDialog has set the property, so the answer
    // must do without the object.
    if (message == kWmMeasureItem) {  // comes before everything else
        reinterpret_cast<MeasureItem*>(lParam)->height = kFolderRowHeight;
        return 1;
    }
    if (message == kWmInitDialog) SetProp(window, kProperty, lParam);
    // Null for messages that come before kWmInitDialog; they count as not handled.
    auto* dialog = reinterpret_cast<FileDialogWindow*>(GetProp(window, kProperty));
    return dialog != nullptr ? dialog->Answer(window, message, wParam, lParam) : 0;
}

DialogTemplate FormOf(const FileDialog& dialog) {
    DialogTemplate form;
    form.caption = !dialog.title.empty() ? dialog.title : dialog.save ? "Save As" : "Open";
    form.style = kWsPopup | kWsCaption | kWsSysMenu | kDsModalFrame;
    // Face and size must be set before the base units are taken, since these come from the form's
    // font.
    form.face = "Helv";
    form.pointSize = 8;
    // Nearly all of the screen, as far as names have use for it; in dialog units.
    const Size units = BaseUnitsOf(*FontOfDialog(form));
    // Pixels become dialog units here. On a screen of 640 by 480 with base units of 6 by 13, the
    // width is 616 * 4 / 6 = 410 and the height 380 * 8 / 13 = 233.
    form.width = std::min(GetSystemMetrics(Metric::kScreenWidth) - 24, 1000) * 4 / units.width;
    form.height = std::clamp(GetSystemMetrics(Metric::kScreenHeight) - 100, 170, 600) * 8 / units.height;
    constexpr int kLeft = 6, kGap = 8, kButtonWidth = 50;
    int top = 6;
    if (!dialog.prompt.empty()) {
        form.items.push_back(
            {"static", dialog.prompt, kFileDialogPrompt, kSsNoPrefix, kLeft, top, form.width - 2 * kLeft, 8});
        // Everything that add places moves down with top, and the lists lose the same height
        // through `below`.
        top += 14;
    }
    const int filesWidth = (form.width - 2 * kLeft - kGap) * 3 / 5;
    const int middle = kLeft + filesWidth + kGap;
    const int foldersWidth = form.width - kLeft - middle;
    const int below = form.height - top - 28;  // the lists
    const int right = form.width - kLeft - kButtonWidth;
    const int drivesWidth = 30;
    // The drive box stands under the folder list unless the buttons need the room. At a width of
    // 410 that is min(248, 258) = 248; at 300 it is min(182, 148) = 148, and the filter box
    // shrinks with it.
    const int drives = std::min(middle, right - kButtonWidth - drivesWidth - 2 * kGap);
    const int filterWidth = drives - kGap - kLeft;
    auto add = [&](std::string_view className, std::string_view text, int id, uint32_t style, int x, int y,
                   int width, int height) {
        form.items.push_back(
            {std::string(className), std::string(text), id, style, x, top + y, width, height});
    };
    add("static", "File &name:", 1090, 0, kLeft, 0, filesWidth, 8);
    add("edit", "", kFileDialogName, kEsAutoHScroll | kWsTabStop, kLeft, 10, filesWidth, 12);
    add("listbox", "", kFiles, kLbsNotify | kWsTabStop, kLeft, 26, filesWidth, below - 28);
    add("static", "&Folders:", 1091, 0, middle, 0, foldersWidth, 8);
    add("static", "", kFolderName, kSsNoPrefix, middle, 12, foldersWidth, 8);
    // The texts are kept in the list while DrawFolder paints the rows. It must not get kLbsSort:
    // its row numbers are used as places in folders_.
    add("listbox", "", kFolders, kLbsNotify | kLbsOwnerDrawFixed | kLbsHasStrings | kWsTabStop, middle, 26,
        foldersWidth, below - 28);
    add("static", "Files of &type:", 1089, 0, kLeft, below, filterWidth, 8);
    add("combobox", "", kFileDialogFilter, kCbsDropDownList | kWsTabStop, kLeft, below + 10, filterWidth, 70);
    add("static", "Dri&ves:", 1092, 0, drives, below, drivesWidth, 8);
    // Likewise without kCbsSort, as its rows stand for the places in drives_.
    add("combobox", "", kDrives, kCbsDropDownList | kWsTabStop, drives, below + 10, drivesWidth, 70);
    add("button", "OK", kIdOk, kBsDefPushButton | kWsTabStop, right - kButtonWidth - 4, below + 9,
        kButtonWidth, 14);
    add("button", "Cancel", kIdCancel, kBsPushButton | kWsTabStop, right, below + 9, kButtonWidth, 14);
    return form;
}

}  // namespace

// The window object can live on the stack because DialogBoxParam returns only when the dialog has
// ended. What counts is chosen(), not the number of the button; dialog.name changes only when a
// file was taken.
FileDialogResult RunFileDialog(FileDialog& dialog) {
    FileDialogWindow window(dialog);
    intptr_t result =
        DialogBoxParam(FormOf(dialog), dialog.owner, FileDialogProc, reinterpret_cast<LParam>(&window));
    if (result < 0) return FileDialogResult::kFailed;
    if (window.chosen().empty()) return FileDialogResult::kCancelled;
    dialog.name = window.chosen();
    return FileDialogResult::kChosen;
}

}  // namespace platform
