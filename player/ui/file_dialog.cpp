/*
 * Builds a dialog description from the question, runs it, and asks again while the chosen path is
 * too long. During the run the hook watches the list of filters and keeps the default extension in
 * step with it; it finds the description through a property of the dialog's window. The folder of
 * a chosen file goes to the settings under a key that StartFolder reads the next time. The
 * lesson's folder comes from a function that is handed in beforehand, and is passed over until
 * then.
 */
#include "player/ui/file_dialog.h"

#include <utility>
#include <vector>

#include "platform/controls/dialogs.h"
#include "platform/system/codepage.h"
#include "platform/system/modules.h"
#include "player/core/resources.h"
#include "player/core/settings.h"
#include "player/core/str.h"
#include "player/ui/show_message.h"

namespace player {

using namespace platform;

namespace {

constexpr int kTitles = 1264;
constexpr int kFilters = 6758;
constexpr int kFolderKeys = 6796;  // and the section that they are in
constexpr int kFindLibraryDialog = 1001;
constexpr size_t kTitleSize = 64;

constexpr int kNoFileName = 91;
constexpr int kDialogFailed = 0xFFFF;
constexpr int kPathProblem = 239;
constexpr int kPathTooLong = 1;

constexpr std::string_view kDialogProperty = "FileDialog";

std::function<std::string()> lessonFolder;

std::string RememberedFolder(FolderSetting setting) {
    if (setting == FolderSetting::kNone) return {};
    return ReadFolderSetting(LoadResString(static_cast<int>(setting), kFolderKeys));
}

// An empty one stands for the current folder.
std::string StartFolder(FolderSetting setting) {
    // The program's folder is fixed: it is neither looked up in the settings here nor written to
    // them by RememberFolder.
    if (setting == FolderSetting::kPlayer) return ProgramFolder();
    const std::string remembered = RememberedFolder(setting);
    // The lesson is asked only when nothing is remembered, and at each question anew, as the
    // running piece can change.
    return remembered.empty() && lessonFolder ? lessonFolder() : remembered;
}

void RememberFolder(FolderSetting setting, const std::string& path) {
    if (setting == FolderSetting::kNone || setting == FolderSetting::kPlayer) return;
    // A folder that cannot be remembered is only less convenient the next time.
    static_cast<void>(WriteSetting(LoadResString(kFolderKeys),
                                   LoadResString(static_cast<int>(setting), kFolderKeys),
                                   path.substr(0, AnsiFindLast(path, "\\") + 1)));
}

// Gives descriptions and patterns in turn: "Text|*.txt|All|*.*|" becomes four entries. A "|" at
// the end adds no empty fifth one, while an empty part between two bars stays, which keeps the
// pairs in step.
std::vector<std::string> SplitFilters(std::string_view text) {
    std::vector<std::string> filters;
    while (!text.empty()) {
        size_t end = AnsiFind(text, "|");
        filters.emplace_back(text.substr(0, end));
        text.remove_prefix(end == std::string_view::npos ? text.size() : end + 1);
    }
    return filters;
}

// The first extension that the filter asks for; a filter for all extensions leaves the one that there is.
void TakeExtensionOfFilter(FileDialog& dialog, size_t filter) {
    constexpr size_t kLongest = 3;
    // The pattern of filter 1 is entry 3, after its description at 2. A list without a selection
    // gives -1; as an unsigned number that makes the index the largest there is, so it ends here
    // too.
    if (filter * 2 + 1 >= dialog.filters.size()) return;
    const std::string& pattern = dialog.filters[filter * 2 + 1];
    size_t dot = pattern.find('.');
    if (dot == std::string::npos) return;
    // At most three characters count: "*.html" gives "htm". From "*.c;*.h" comes "c;*" at first,
    // which the next line cuts to "c"; without a semicolon the minimum keeps the whole length.
    std::string extension = pattern.substr(dot + 1, kLongest);
    extension.resize(std::min(extension.size(), extension.find(';')));
    if (!extension.empty() && extension[0] != '*' && extension[0] != '?') dialog.defaultExtension = extension;
}

LResult FileDialogHook(WindowId window, MessageNumber message, WParam wParam, LParam lParam) {
    // Later messages do not bring the description along, so its address is kept with the window
    // from the start.
    if (message == kWmInitDialog) SetProp(window, kDialogProperty, lParam);
    bool otherFilter =
        message == kWmCommand && wParam == kFileDialogFilter && HighWord(lParam) == kCbnSelChange;
    if (otherFilter) {
        // The notice comes after the change, so this is already the new row. It counts from 0, as
        // the pairs of filters do.
        LResult row = SendDlgItemMessage(window, kFileDialogFilter, kCbGetCurSel, 0, 0);
        auto* dialog = reinterpret_cast<FileDialog*>(GetProp(window, kDialogProperty));
        TakeExtensionOfFilter(*dialog, static_cast<size_t>(row));
    }
    return 0;
}

}  // namespace

void SetLessonFolder(std::function<std::string()> folder) { lessonFolder = std::move(folder); }

std::string FileDialogTitle(FileTitle title, const FormatArgument& name) {
    return FormatStringV(kTitleSize, LoadResString(static_cast<int>(title), kTitles), std::span(&name, 1));
}

const std::string& FileDialogFilters(FileFilter filter) {
    return LoadResString(static_cast<int>(filter), kFilters);
}

std::string FindLibraryPrompt(std::string_view library) {
    // The wording is the first item of a dialog template, so that item has to stay first and keep
    // a place for the library's name.
    return FormatString(FindDialogTemplate(kFindLibraryDialog)->items.front().text, library);
}

std::optional<std::string> ShowFileDialog(const FileQuestion& question) {
    // Each round starts with a fresh description, because the dialog writes its answer into `name`
    // and the hook may have changed the extension.
    for (;;) {
        FileDialog dialog;
        dialog.save = question.save;
        dialog.owner = GetMainWindow();
        dialog.title = question.title;
        dialog.filters = SplitFilters(question.filters);
        dialog.folder = StartFolder(question.folder);
        dialog.name = AnsiUpper(question.name);
        dialog.prompt = question.prompt;
        dialog.mustExist = !question.save;
        dialog.askBeforeOverwriting = question.save;
        dialog.hook = FileDialogHook;
        // The hook works on this very object, which therefore has to outlive RunFileDialog.
        dialog.hookParameter = reinterpret_cast<LParam>(&dialog);
        TakeExtensionOfFilter(dialog, 0);
        // An extension from the question replaces that of the first filter, but only until the
        // learner picks another filter.
        if (!question.extension.empty()) dialog.defaultExtension = question.extension;

        FileDialogResult result = RunFileDialog(dialog);
        if (result == FileDialogResult::kFailed) ShowMessage(kNoFileName, kDialogFailed);
        if (result != FileDialogResult::kChosen) return std::nullopt;
        // Done before the length is checked, so that after a path that is too long the next round
        // can open in the folder just chosen.
        RememberFolder(question.folder, dialog.name);
        if (dialog.name.size() <= question.longestPath) return dialog.name;
        ShowMessage(kPathProblem, kPathTooLong, question.longestPath);
    }
}

}  // namespace player
